#pragma once

// Animations are read once and shared. An object refers to those it plays; what happens to the object starts and stops
// them, and so do conditions. They change how an element and all below it are drawn (elements/draw_overrides.h).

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

    /// Words of a key's value, 0 for a type that doesn't exist.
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

/// Null when there is none. Animations live until the GUI is reset.
const GUIAnimation *FindGUIAnimation(NameHash name);
/// Nobody finds them any more. They are deleted once the pages that play them are.
void ReleaseGUIAnimations();
void DeleteReleasedAnimations();

/// Takes it over. False, and it is deleted, when the name is taken.
bool RegisterGUIAnimation(GUIAnimation *animation);

/// Returns whether the animation asks for the legacy mode.
bool ReadGUIAnimation(Stream &stream, GUIAnimation &animation);
void WriteGUIAnimation(Stream &stream, const GUIAnimation &animation);

/// Animations in files.
struct NamedAnimation
{
    const char *mName;
    const GUIAnimation *mAnimation;
};
bool ReadAnimationsChunk(const ChunkHeader &header, Stream &stream);
void WriteAnimationsChunk(Stream &stream, Span<const NamedAnimation> animations);

/// Animations play by the state of their widget alone. The last one that was read decides for all.
bool IsLegacyAnimationMode();
void SetLegacyAnimationMode(bool on);

/// An object's own use of an animation.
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

    GUIConditionList mConditions; // starts over when they begin to hold
    DynamicString mName;
    const GUIAnimation *mAnimation = nullptr;
    f32 mTime = 0; // seconds of the animation, whatever the speed
    f32 mSpeed = 1;
    u32 mLastFrame = ~0u; // in which it went on
    f32 mDelay = 0;
    f32 mDelayLeft = 0;
    f32 mDrivenValue = 0; // the smoothed position
    u32 mConditionMask = 0;
    u32 mFlags = RewindOnReset;
};

void SetAnimation(GUIAnimationRef &ref, const char *name);
void CopyAnimationRef(GUIAnimationRef &ref, const GUIAnimationRef &source);
void ReadAnimationRef(Stream &stream, GUIAnimationRef &ref);
void WriteAnimationRef(Stream &stream, const GUIAnimationRef &ref);

/// Does what the animation's table says for the event.
void TriggerAnimationRef(GUIAnimationRef &ref, u32 event);
void RewindAnimationRef(GUIAnimationRef &ref);
void SetAnimationRefToEnd(GUIAnimationRef &ref);
void ResetAnimationRef(GUIAnimationRef &ref, bool restart);

/// Once a frame: conditions and condition events.
void UpdateAnimationRef(GUIAnimationRef &ref);

/// Without its delay. 0 for speed 0.
f32 GetAnimationRefDuration(const GUIAnimationRef &ref);

/// Endless ones don't count where something waits for an animation.
bool IsAnimationRefCounted(const GUIAnimationRef &ref);

/// Delay and duration if the event plays it, else 0.
f32 GetPlayDuration(const GUIAnimationRef &ref, u32 event);

/// Whether the track changes anything now. One that doesn't is rewound.
bool IsTrackApplied(GUIAnimationRef &ref, u32 drawMask);

/// The keys around a track's position. Up to four numbers each, the others are 0.
struct TrackValue
{
    Vector4 mBefore;
    Vector4 mBehind;
    f32 mFraction = 0;

    Vector4 Interpolate() const { return mBefore + (mBehind - mBefore) * mFraction; }
};

/// Goes on in time, once a frame. False, and nothing changes, when the animation has no keys or fewer numbers than
/// asked for.
bool EvaluateTrack(GUIAnimationRef &ref, u32 numbers, TrackValue &outValue);
}
