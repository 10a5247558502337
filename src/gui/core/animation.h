#pragma once

// Animations are read once and shared by all objects that play them. Events of an object start and stop its animations,
// and so do conditions. They change how an element and all below it are drawn (elements/draw_overrides.h).

#include "gui/core/event_actions.h"
#include "gui/core/property.h"

namespace Kovra
{
struct ChunkHeader;

/// A track of values over time.
struct GUIAnimation
{
    enum Flags : u32
    {
        Loop = 0x01,
        Interpolate = 0x02,
        PingPong = 0x04,
        Hold = 0x08,    // old data: applies between its ends in every state
        KeyPair = 0x10, // texture rectangles: cross-fades between two keys
    };

    /// Returns the size of a key's value in 32-bit words, 0 for an unknown type.
    u32 GetValueSize() const;

    u32 mStateMask = 0; // old data: the widget states in which it plays
    GUIPropertyType mType{};
    u32 mValueType = 1;           // 1 and 2: one word, 3: two, 4 and 5: four
    DynamicArray<f32> mKeyTimes;  // 0 to 1, ascending
    DynamicArray<f32> mKeyValues; // key by key
    f32 mLength = 0;              // seconds
    GUIVariableRef mVariable;     // drives the position, instead of time
    bool mUseGlobalTime = false;
    bool mSmoothing = false; // of the variable
    f32 mSmoothingTime = 0;  // seconds from one end to the other
    u32 mEasing = 0;
    u32 mFlags = 0;
    NameHash mNameHash = 0;
    GUIEventActionTable mEvents;
};

/// Returns null if there is no such animation. Animations live until the GUI is reset.
const GUIAnimation *FindGUIAnimation(NameHash name);
/// Removes all animations from the registry. They are deleted after the pages that play them.
void ReleaseGUIAnimations();
void DeleteReleasedAnimations();

/// Takes ownership. Returns false, and deletes the animation, if its name is taken.
bool RegisterGUIAnimation(GUIAnimation *animation);

/// Returns whether the animation asks for the legacy mode.
bool TransferGUIAnimation(RecordFields &fields, const GUIAnimation &animation);

/// An animation and its name, for files.
struct NamedAnimation
{
    const char *mName;
    const GUIAnimation *mAnimation;
};
bool ReadAnimationsChunk(const ChunkHeader &header, Stream &stream);
void WriteAnimationsChunk(Stream &stream, Span<const NamedAnimation> animations);

/// In legacy mode, only the state of its widget decides whether an animation plays. The last animation that was read
/// sets the mode for all.
bool IsLegacyAnimationMode();
void SetLegacyAnimationMode(bool on);

/// An object's playback state of a shared animation.
struct GUIAnimationRef
{
    enum Flags : u32
    {
        RewindOnReset = 0x01, // else to its end
        ConditionsHeld = 0x02,
        EndOnReset = 0x04, // old data
        Playing = 0x08,
        Backwards = 0x10,
        Stored = RewindOnReset | EndOnReset
    };

    GUIConditionList mConditions; // restarts when they become true
    DynamicString mName;
    const GUIAnimation *mAnimation = nullptr;
    f32 mTime = 0; // seconds of the animation, whatever the speed
    f32 mSpeed = 1;
    u32 mLastFrame = ~0u; // frame in which it last advanced
    f32 mDelay = 0;
    f32 mDelayLeft = 0;
    f32 mDrivenValue = 0; // the smoothed position
    u32 mConditionMask = 0;
    u32 mFlags = RewindOnReset;
};

void SetAnimation(GUIAnimationRef &ref, const char *name);
void CopyAnimationRef(GUIAnimationRef &ref, const GUIAnimationRef &source);
void TransferFields(RecordFields &fields, const GUIAnimationRef &ref);

/// Applies the actions that the animation's event table lists for the event.
void TriggerAnimationRef(GUIAnimationRef &ref, u32 event);
void RewindAnimationRef(GUIAnimationRef &ref);
void SetAnimationRefToEnd(GUIAnimationRef &ref);
void ResetAnimationRef(GUIAnimationRef &ref, bool restart);

/// Handles conditions and condition events. Call it once a frame.
void UpdateAnimationRef(GUIAnimationRef &ref);

/// Seconds without the delay; 0 if the speed is 0.
f32 GetAnimationRefDuration(const GUIAnimationRef &ref);

/// Returns false for endless animations, so that nothing waits for them.
bool IsAnimationRefCounted(const GUIAnimationRef &ref);

/// Returns delay plus duration in seconds if the event plays the animation, else 0.
f32 GetPlayDuration(const GUIAnimationRef &ref, u32 event);

/// Returns whether the track changes anything now. Rewinds it if not.
bool IsTrackApplied(GUIAnimationRef &ref, u32 drawMask);

/// The two keys around a track's position. Each has up to four numbers, the others are 0.
struct TrackValue
{
    Vector4 mBefore;
    Vector4 mBehind;
    f32 mFraction = 0;

    Vector4 Interpolate() const { return mBefore + (mBehind - mBefore) * mFraction; }
};

/// Advances the animation, at most once a frame, and gets its keys for the new position. Returns false, and changes
/// nothing, if the animation has no keys or fewer numbers than asked for.
bool EvaluateTrack(GUIAnimationRef &ref, u32 numbers, TrackValue &outValue);
}
