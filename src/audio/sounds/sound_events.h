#pragma once

// A sound event is what game code asks to play: ranges for volume, pitch and delay, distances, limits, and children to
// choose from. A child is another event or a sample, which names one wave. Both come from files (sound_chunks.h);
// play_sound.h plays them.
//
// A name is found as long as its load set is loaded. The event itself lives as long as it has users: its name, an
// alias, an outer event, a playing sound. Keep names across frames, or add a user to keep a pointer.
//
// Any thread may add events. Only the main thread may use those in the store.

#include "audio/music/fade_curve.h"
#include "audio/space/voice_gains.h"
#include "core/maths/random.h"
#include "core/maths/shuffled_sequence.h"

namespace Kovra
{
struct SoundCategory;

enum class ChildSelection : u32
{
    All,         // at once, at most 8
    Sequence,    // each after the previous has ended
    Cycle,       // the next one with each play, beginning with the second
    Random,      // repeats are possible
    Shuffle,     // each once before any repeats
    AllDrifting, // like All, and their volume and pitch wander
};

/// How to handle a play when the limit has been reached.
enum class OverLimitRule : u32
{
    StealOldest,
    RejectNew,
    StealFarthest,
};

enum SoundEventFlags : u32
{
    kSoundRestarts = 0x001, // chooses another child when one has ended
    kSoundOcclusion = 0x002,
    kSoundDistanceFilter = 0x004,
    kSoundDoppler = 0x008,
    kSoundReverb = 0x010,
    kSoundEnvironment = 0x020,
    kSoundWaitsForIntro = 0x040,
    kSoundHasDistanceTable = 0x080,
    kSoundDistanceDelay = 0x100, // delayed by the distance to the listener
    kSoundDucksOthers = 0x200,
    kSoundNoNearFloor = 0x400, // keeps its direction even close by

    /// A voice gets these options only if all events above it have them.
    kSoundVoiceOptions = kSoundOcclusion | kSoundDistanceFilter | kSoundDoppler | kSoundReverb | kSoundEnvironment |
                         kSoundDucksOthers | kSoundNoNearFloor,
    kDefaultSoundFlags = kSoundDistanceFilter | kSoundReverb | kSoundEnvironment | kSoundNoNearFloor,
};

/// Disables the test of the audible distance.
inline constexpr f32 kAudibleEverywhere = 1e30f;

/// A random value from this range is drawn for each use.
struct SoundRange
{
    f32 mMin, mMax;

    f32 Draw() const { return RandomFloatInRange(mMin, mMax); }
};

/// The settings that a sound designer makes in an event. Times in seconds, distances in world units.
struct SoundEventSettings
{
    ChildSelection mSelection = ChildSelection::Shuffle;
    u32 mFlags = kDefaultSoundFlags;
    bool mLooping = false; // plays until stopped, so the caller must keep the handle

    SoundRange mVolume = {1, 1};
    SoundRange mPitch = {1, 1};
    SoundRange mDelay = {0, 0};
    SoundRange mLifetime = {0, 0}; // then it fades out; 0 or less: never
    f32 mFadeInTime = 0;
    f32 mFadeOutTime = 0.1f;

    // AllDrifting: seconds between new values of volume and pitch, and the fraction of that time spent moving to them.
    SoundRange mDriftInterval = {1, 1};
    SoundRange mDriftVolumeRamp = {1, 1};
    SoundRange mDriftPitchRamp = {1, 1};

    /// Panned sounds are heard only when they have a position: those of menus need DistanceOnly.
    VoiceOutputMode mOutputMode = VoiceOutputMode::Panned;
    VoicePanMode mPanMode = VoicePanMode::FromPosition;
    f32 mPanX = 0.5f; // VoicePanMode::Fixed: 0 left to 1 right
    f32 mPanY = 1;    // 0 behind to 1 ahead
    bool mOnRearSpeakers = false;
    f32 mMinDistance = 5;
    f32 mMaxDistance = 30;                     // also how far the AI hears it
    f32 mAudibleDistance = kAudibleEverywhere; // not started if all listeners are farther away

    u8 mPlayChance = 100; // percent
    f32 mRepeatInterval = 0;
    u32 mInstanceLimit = 0; // 0: the default limit
    u32 mLimitKey = 0;      // events with the same key share a limit; 0: its name
    OverLimitRule mOverLimitRule = OverLimitRule::RejectNew;

    NameHash mIntroEvent = 0; // starts with it
    NameHash mOutroEvent = 0; // starts when the event ends or begins to fade out
    NameHash mMixerState = 0; // pushed while it sounds
    f32 mMixerStateTime = -1; // fade time; below 0: the state's own
    NameHash mEffectChain = 0;
    u32 mStimulusKind = 0; // for the AI; 0: not heard
};

struct SoundSampleSettings
{
    NameHash mWave = 0; // a wave in memory, or a streamed source
    f32 mVolume = 1;
    f32 mPitch = 1;
    f32 mPlayLength = 0; // real seconds, then it fades out; 0: the wave's own
    bool mLoops = false; // as the wave does
    bool mStreamed = false;
};

/// A possible child of an event.
struct SoundItem
{
    const bool mIsLeaf; // a SoundSample, else a SoundEvent
    NameHash mNameHash = 0;
    u32 mDepth = 0; // number of events on the longest path down to a sample
    u32 mUsers = 1; // the creator is the first

protected:
    explicit SoundItem(bool isLeaf) : mIsLeaf(isLeaf) {}
    ~SoundItem() = default;
};

struct SoundSample final : SoundItem, SoundSampleSettings
{
    SoundSample() : SoundItem(true) {}
};

struct SoundEvent final : SoundItem, SoundEventSettings
{
    SoundEvent() : SoundItem(false) {}
    ~SoundEvent();

    bool IsLooping() const { return mLooping; }
    u32 GetLimitKey() const { return mLimitKey ? mLimitKey : mNameHash; }

    DynamicArray<SoundItem *> mChildren; // the event is a user of each
    NameHash mCategory = 0;              // 0: mixed by the master volume alone
    FadeCurve mDistanceTable;            // gain by distance, with kSoundHasDistanceTable

    // State left by earlier plays.
    ShuffledIndexSequence mShuffle;
    u32 mLastChild = 0;
    u32 mLastPlayMs = 0;
    bool mWasPlayed = false;
};

/// Settings that a sample inherits from the events above it.
struct SoundPlayParams
{
    f32 mVolume = 1;
    f32 mPitch = 1;
    f32 mDelay = 0;
    u32 mOptions = kSoundVoiceOptions;
    const SoundCategory *mCategory = nullptr; // of the outermost event that has one
};

/// Both return null if there is none.
SoundEvent *FindSoundEvent(NameHash name);
SoundSample *FindSoundSample(NameHash name);

// Any thread.
void AddSoundUser(SoundItem &item);
/// Deletes the item when its last user is removed. Null is fine.
void RemoveSoundUser(SoundItem *item);

/// Draws volume, pitch and delay, and adds the event's options and category.
void FillSoundPlayParams(const SoundEvent &event, SoundPlayParams &params);

/// Chooses a child by the event's selection mode; the first one for Sequence. Returns null if it has none.
SoundItem *ChooseSoundEventChild(SoundEvent &event);
/// Returns null beyond the last child.
SoundItem *GetSoundEventChild(const SoundEvent &event, u32 index);

bool RollSoundEventChance(const SoundEvent &event);

// For the readers. Thread-safe; new entries belong to the current load set.

/// Returns true if the name is taken, and makes the current load set a user of the existing entry.
bool ShareSoundEvent(NameHash name);
bool ShareSoundSample(NameHash name);
/// Appends the sample or event of that name. Does nothing if it isn't loaded.
void AddSoundEventChild(SoundEvent &event, NameHash child, bool isEvent);
/// Adds the complete item under its name; the store becomes a user. The first item of a name stays.
void StoreSoundItem(SoundItem &item);
/// Adds another name for an event. Does nothing if the event isn't loaded.
void AliasSoundEvent(NameHash alias, NameHash target);

/// Empties both stores.
void ClearSoundEvents();
}
