#pragma once

// A sound event is what game code asks to play: ranges for volume, pitch and delay, distances, limits, and children to
// choose from. A child is another event or a sample, which names one wave. Both come from files (sound_chunks.h);
// play_sound.h plays them.
//
// A name is found as long as its load set is loaded. The event itself stays as long as anybody uses it: its name, an
// alias, an outer event, a playing sound. Keep names across frames; who keeps a pointer adds a user.
//
// Any thread adds what it has read. Only the main thread uses what is in the store.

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
    Sequence,    // each when the one before has ended
    Cycle,       // the next one with each play, beginning with the second
    Random,      // the same may come again
    Shuffle,     // each once before any comes again
    AllDrifting, // like All, and their volume and pitch wander
};

/// What happens to a play when as many as the limit allows are playing.
enum class OverLimitRule : u32
{
    StealOldest,
    RejectNew,
    StealFarthest,
};

enum SoundEventFlags : u32
{
    kSoundRestarts = 0x001, // a child that has ended is followed by a new choice
    kSoundOcclusion = 0x002,
    kSoundDistanceFilter = 0x004,
    kSoundDoppler = 0x008,
    kSoundReverb = 0x010,
    kSoundEnvironment = 0x020,
    kSoundWaitsForIntro = 0x040,
    kSoundHasDistanceTable = 0x080,
    kSoundDistanceDelay = 0x100, // it takes its time to reach the listener
    kSoundDucksOthers = 0x200,
    kSoundNoNearFloor = 0x400, // it keeps its direction close by

    /// What a voice gets of these, all events above it must have.
    kSoundVoiceOptions = kSoundOcclusion | kSoundDistanceFilter | kSoundDoppler | kSoundReverb | kSoundEnvironment |
                         kSoundDucksOthers | kSoundNoNearFloor,
    kDefaultSoundFlags = kSoundDistanceFilter | kSoundReverb | kSoundEnvironment | kSoundNoNearFloor,
};

/// As an audible distance: no test.
inline constexpr f32 kAudibleEverywhere = 1e30f;

/// Each use draws a value from it.
struct SoundRange
{
    f32 mMin, mMax;

    f32 Draw() const { return RandomFloatInRange(mMin, mMax); }
};

/// What a sound designer sets in an event. Times in seconds, distances in world units.
struct SoundEventSettings
{
    ChildSelection mSelection = ChildSelection::Shuffle;
    u32 mFlags = kDefaultSoundFlags;
    bool mLooping = false; // sounds until it is stopped, so only who keeps the handle may play it

    SoundRange mVolume = {1, 1};
    SoundRange mPitch = {1, 1};
    SoundRange mDelay = {0, 0};
    SoundRange mLifetime = {0, 0}; // then it fades out; up to 0: never
    f32 mFadeInTime = 0;
    f32 mFadeOutTime = 0.1f;

    // AllDrifting: how often a new volume or pitch is drawn, and which part of that time the way there takes.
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
    f32 mAudibleDistance = kAudibleEverywhere; // farther from all listeners it isn't started

    u8 mPlayChance = 100; // percent
    f32 mRepeatInterval = 0;
    u32 mInstanceLimit = 0; // 0: the default limit
    u32 mLimitKey = 0;      // events with the same one are counted together; 0: its name
    OverLimitRule mOverLimitRule = OverLimitRule::RejectNew;

    NameHash mIntroEvent = 0; // starts with it
    NameHash mOutroEvent = 0; // when it ends or begins to fade out
    NameHash mMixerState = 0; // pushed while it sounds
    f32 mMixerStateTime = -1; // of the fade to it; below 0 the state's own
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

/// What can be the child of an event.
struct SoundItem
{
    const bool mIsLeaf; // a SoundSample, else a SoundEvent
    NameHash mNameHash = 0;
    u32 mDepth = 0; // how many events lie on the longest way down to a sample
    u32 mUsers = 1; // who creates it is the first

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

    DynamicArray<SoundItem *> mChildren; // it is a user of each
    NameHash mCategory = 0;              // 0: mixed by the master volume alone
    FadeCurve mDistanceTable;            // gain by distance, with kSoundHasDistanceTable

    // What its plays have left.
    ShuffledIndexSequence mShuffle;
    u32 mLastChild = 0;
    u32 mLastPlayMs = 0;
    bool mWasPlayed = false;
};

/// What the events above a sample have made of it.
struct SoundPlayParams
{
    f32 mVolume = 1;
    f32 mPitch = 1;
    f32 mDelay = 0;
    u32 mOptions = kSoundVoiceOptions;
    const SoundCategory *mCategory = nullptr; // of the outermost event that has one
};

/// Null when there is none.
SoundEvent *FindSoundEvent(NameHash name);
SoundSample *FindSoundSample(NameHash name);

// Any thread.
void AddSoundUser(SoundItem &item);
/// The last one deletes it. Null is fine.
void RemoveSoundUser(SoundItem *item);

/// Draws volume, pitch and delay, and adds the event's options and category.
void FillSoundPlayParams(const SoundEvent &event, SoundPlayParams &params);

/// By the event's selection; of a Sequence the first. Null when it has none.
SoundItem *ChooseSoundEventChild(SoundEvent &event);
/// Null beyond the last.
SoundItem *GetSoundEventChild(const SoundEvent &event, u32 index);

bool RollSoundEventChance(const SoundEvent &event);

// For the readers. Any thread; what is entered belongs to the current load set.

/// True when the name is taken: the current load set then needs what is there.
bool ShareSoundEvent(NameHash name);
bool ShareSoundSample(NameHash name);
/// Appends the sample or event of that name. One that isn't loaded is left out.
void AddSoundEventChild(SoundEvent &event, NameHash child, bool isEvent);
/// The store becomes a user of the complete item, under its name. The first of a name stays.
void StoreSoundItem(SoundItem &item);
/// A further name for an event. Nothing when that isn't loaded.
void AliasSoundEvent(NameHash alias, NameHash target);

/// Empties both stores.
void ClearSoundEvents();
}
