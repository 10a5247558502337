#pragma once

#include "core/input/key_codes.h"
#include "core/maths/curve.h"

// What turns keys, buttons and sticks into the value of one action: pressed or held, tapped twice, held for a while, a
// stick with a dead zone. An action has a chain of sources, and the strongest wins; see action_map.h.
//
// Main thread.

namespace Kovra
{
class Stream;
struct ActionMap;

/// Stored in control settings.
enum class BindingType : u32
{
    Key = 1,         // one value
    Tap = 2,         // pressed several times in a row
    Hold = 3,        // held for a while, as a charge
    Stick = 4,       // two opposite values, and the axis across if wanted
    Combination = 5, // two other sources
    Click = 7,       // several clicks of the pointer in a row
    Hover = 8,       // the pointer held still
    Inert = 9,       // always 0, like 11 to 13
    Drag = 10,       // the pointer moved while pressed
    Inert11 = 11,
    Inert12 = 12,
    Inert13 = 13
};

/// When a key counts.
enum class PressMode : u32
{
    Held,
    Up,
    Pressed, // in the frame in which it goes down
    Released
};

/// Times in seconds, values as those of the device.
struct BindingSettings
{
    BindingType mType = BindingType::Key;
    u32 mInput = kNoInput; // sticks: the positive half
    u32 mNegativeInput = kNoInput;
    f32 mScale = 1; // weight of the value in the action
    PressMode mMode = PressMode::Held;
    bool mNoThreshold = false; // the smallest value counts
    bool mKeep = false;        // holds its value while the map is off

    // Below the dead zone a value counts only until it has come back to rest. Above the upper bound it doesn't count at
    // all; 0 is no bound. Sticks start to count at the lower bound.
    f32 mDeadZone = 0;
    f32 mLowerBound = 0;
    f32 mUpperBound = 0;

    // Taps and clicks.
    u32 mCount = 1;
    f32 mMaximumHold = 0.25f; // longer is no tap
    f32 mMaximumGap = 1;      // longer starts anew

    // Holds and hovers. Charge: 0 full at the end, 1 grows until then, 2 the value from then on, 3 both.
    f32 mHoldTime = 0;
    u32 mChargeMode = 0;

    // Sticks. The times are those from rest to full and back, and of a turn; 0 follows at once. A negative fall time is
    // the rise time.
    bool mHasCrossAxis = false;
    f32 mRiseTime = 0;
    f32 mFallTime = 0;
    f32 mRotationTime = 0;
    f32 mExponent = 1;
    f32 mRampThreshold = 0; // while pushed farther, the ramp's curve multiplies the value
    f32 mRampTime = 0;
    NameHash mRampCurve = 0;

    // Pointer gestures. False turns the meaning round.
    bool mReport = true;
    f32 mRadius = 10; // pixels that a still pointer may move
};

/// Where the pointer was when a gesture counted. Fractions of the picture, but for the first two.
struct PointerGesture
{
    i32 mPixelX = 0;
    i32 mPixelY = 0;
    Vector2 mPosition;
    Vector2 mOffset;   // from where a drag began
    Vector2 mMovement; // of a drag, in this frame
};

/// Finds ramp curves. Set by the owner of the control settings; without it there are no ramps.
extern const FloatCurve *(*gFindRampCurve)(NameHash name);

class InputBindingSource
{
public:
    explicit InputBindingSource(const BindingSettings &settings) : mSettings(settings) {}
    virtual ~InputBindingSource() { delete mNext; }
    InputBindingSource(const InputBindingSource &) = delete;
    InputBindingSource &operator=(const InputBindingSource &) = delete;

    /// Once a frame, with the state of the device that the map reads.
    f32 Evaluate(bool isMapEnabled);

    /// What was held before the map came on doesn't count until it is let go.
    bool IsContributing() const { return mIsContributing; }

    /// Forgets presses, times and places.
    virtual void Reset();

    virtual void SetOwner(const ActionMap *map) { mOwner = map; }

    /// Of a key, tap or hold, kNoInput for others. The player changes it in the control settings.
    virtual u32 GetInput() const { return mSettings.mInput; }
    virtual void SetInput(u32 input) { mSettings.mInput = input; }

    virtual void Write(Stream &stream) const;
    virtual void Read(Stream &stream);

    /// All 0 for other sources.
    virtual PointerGesture GetGesture() const { return {}; }

    BindingSettings mSettings;
    InputBindingSource *mNext = nullptr; // of the same action, owned

protected:
    virtual f32 Update() = 0;
    virtual bool CanStart() const { return true; }

    f32 GetValue(u32 input) const;
    f32 GetThreshold(u32 input) const;
    /// Above 0 when the input is down, 1 when it is fully pressed.
    f32 GetLevel() const;
    u32 GetDevice() const;

    f32 mOutput = 0;

private:
    const ActionMap *mOwner = nullptr;
    bool mIsContributing = false;
};

/// Null for a combination and for numbers that are no type.
[[nodiscard]] InputBindingSource *CreateInputBindingSource(const BindingSettings &settings);

/// Takes both parts over; either may be null. The values are added up to 1, or multiplied: then both keys of a chord
/// must be down.
[[nodiscard]] InputBindingSource *CreateCombination(InputBindingSource *first, InputBindingSource *second, bool add);
}
