#pragma once

#include "core/input/key_codes.h"
#include "core/maths/curve.h"

// Binding sources turn keys, buttons and sticks into the value of one action: pressed or held, tapped twice, held for a
// while, a stick with a dead zone. An action has a chain of sources, of which the strongest wins; see action_map.h.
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
    Tap = 2,         // several taps in a row
    Hold = 3,        // held for a while, optionally as a charge
    Stick = 4,       // two opposite values, and optionally the other axis
    Combination = 5, // two other sources
    Click = 7,       // several clicks of the pointer in a row
    Hover = 8,       // the pointer held still
    Inert = 9,       // always 0, like 11 to 13
    Drag = 10,       // the pointer moved while pressed
    Inert11 = 11,
    Inert12 = 12,
    Inert13 = 13
};

/// The state or event of a key that counts.
enum class PressMode : u32
{
    Held,
    Up,
    Pressed, // in the frame in which it goes down
    Released
};

/// Times in seconds, values in the device's units.
struct BindingSettings
{
    BindingType mType = BindingType::Key;
    u32 mInput = kNoInput; // sticks: the positive half
    u32 mNegativeInput = kNoInput;
    f32 mScale = 1; // weight in the action's value
    PressMode mMode = PressMode::Held;
    bool mNoThreshold = false; // any value above 0 counts
    bool mKeep = false;        // keeps its value while the map is inactive

    // From rest, a value counts once it reaches the dead zone, and then until it returns to rest. Values start at 0 at
    // the lower bound. Above the upper bound they don't count; 0: no bound.
    f32 mDeadZone = 0;
    f32 mLowerBound = 0;
    f32 mUpperBound = 0;

    // Taps and clicks
    u32 mCount = 1;
    f32 mMaximumHold = 0.25f; // a longer press is no tap
    f32 mMaximumGap = 1;      // a longer pause restarts the count

    // Holds and hovers. Charge: 0 gives 1 after the hold time, 2 the input's value; 1 and 3 do the same, but grow until
    // then.
    f32 mHoldTime = 0;
    u32 mChargeMode = 0;

    // Sticks. Times from rest to full deflection, back to rest, and for a change of direction; 0 follows at once. A
    // negative fall time means the rise time.
    bool mHasCrossAxis = false;
    f32 mRiseTime = 0;
    f32 mFallTime = 0;
    f32 mRotationTime = 0;
    f32 mExponent = 1;
    f32 mRampThreshold = 0; // above this deflection, the ramp's curve multiplies the value
    f32 mRampTime = 0;
    NameHash mRampCurve = 0;

    // Pointer gestures. False inverts the result.
    bool mReport = true;
    f32 mRadius = 10; // pixels that a still pointer may move
};

/// The pointer's position when a gesture was recognised. Fractions of the picture, except for the first two.
struct PointerGesture
{
    i32 mPixelX = 0;
    i32 mPixelY = 0;
    Vector2 mPosition;
    Vector2 mOffset;   // from the drag's start
    Vector2 mMovement; // of the drag in this frame
};

/// Finds ramp curves. Set by the owner of the control settings; if null there are no ramps.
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

    /// False for input that was held before the map became active, until it is released.
    bool IsContributing() const { return mIsContributing; }

    /// Clears presses, times and positions.
    virtual void Reset();

    virtual void SetOwner(const ActionMap *map) { mOwner = map; }

    /// Returns the input of a key, tap or hold, kNoInput for other sources. The player changes it in the control
    /// settings.
    virtual u32 GetInput() const { return mSettings.mInput; }
    virtual void SetInput(u32 input) { mSettings.mInput = input; }

    virtual void Write(Stream &stream) const;
    virtual void Read(Stream &stream);

    /// Returns all zeros for sources that are no gestures.
    virtual PointerGesture GetGesture() const { return {}; }

    BindingSettings mSettings;
    InputBindingSource *mNext = nullptr; // next source of the same action, owned

protected:
    virtual f32 Update() = 0;
    virtual bool CanStart() const { return true; }

    f32 GetValue(u32 input) const;
    f32 GetThreshold(u32 input) const;
    /// Returns a value above 0 if the input is down, 1 if it is fully pressed.
    f32 GetLevel() const;
    u32 GetDevice() const;

    f32 mOutput = 0;

private:
    const ActionMap *mOwner = nullptr;
    bool mIsContributing = false;
};

/// Returns null for a combination and for unknown types.
[[nodiscard]] InputBindingSource *CreateInputBindingSource(const BindingSettings &settings);

/// Takes ownership of both parts; either may be null. The values are added, limited to -1 to 1, or multiplied, so that
/// both keys of a chord must be down.
[[nodiscard]] InputBindingSource *CreateCombination(InputBindingSource *first, InputBindingSource *second, bool add);
}
