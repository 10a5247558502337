// Intros and outros are plays of their own, and a play may steal any instance of its key. So an instance is through
// with itself before it plays its outro, and can't be stolen while it starts its intro.

#include "audio/sounds/play_sound.h"

#include "audio/mixer/categories.h"
#include "audio/sounds/sound_events.h"
#include "audio/sounds/sound_nodes.h"
#include "audio/space/listeners.h"
#include "core/memory/index_pool.h"
#include "core/threads/main_thread.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_object.h"

#include <algorithm>
#include <atomic>

namespace Kovra
{
namespace
{
/// From StartingIntro on it counts under its limit key, and its mixer state is pushed.
enum class SoundState : u8
{
    Silent,        // not begun yet, or at its end: only its holder keeps the slot
    Waiting,       // a looping sound whose listeners are far away, or which is over its limit
    StartingIntro, // for the length of a call
    InIntro,       // its own nodes come afterwards
    Playing,
};

/// One play of an event.
struct SoundInstance : SoundTree
{
    bool IsStarted() const { return mState >= SoundState::StartingIntro; }
    /// It starts and stops with the listeners in its range, until it is given up.
    bool IsDeferred() const
    {
        return mState != SoundState::Silent && mEvent->mLooping && mPositioned && !mHasRegion && mFadeRate == 0;
    }

    SoundState mState = SoundState::Silent;
    u32 mLimitKey = 0;
    SoundHandle mIntro = kNoSound;
    NameHash mMixerState = 0; // to pop at the end
    f32 mStartTime = 0;       // game time
    u32 mHookCount = 1;       // how often the AI has been told
    f32 mFadeRate = 0;        // per real second, after it was given up; 0: it doesn't fade
};

struct SoundSlot
{
    SoundHandle mHandle = kNoSound; // while it is taken
    bool mAutoRelease = false;      // nobody holds the handle
    SoundInstance mInstance;
};

constexpr u32 kSoundInstanceCount = 300;

struct SoundTable
{
    SoundSlot mSlots[kSoundInstanceCount];
    IndexStack mTaken{kSoundInstanceCount};

    Span<const i32> GetTaken() const { return {mTaken.GetTaken(), mTaken.GetCount()}; }
};
}

// A handle is the slot's index, and above it the number of the play.
static constexpr u32 kIndexBits = 9;
static constexpr u32 kIndexMask = (1 << kIndexBits) - 1;
static_assert(kSoundInstanceCount <= kIndexMask);

static constexpr f32 kHearingInterval = 2; // game seconds

static SoundTable *sTable;
static u32 sPlayCount;
static std::atomic<u32> sDefaultLimit;
static SoundHearingHook sHearingHook;
static bool sHearsRejected;

// Voices end by the time of the sound card.
static RandomState sRandom;

static SoundSlot *FindSlot(SoundHandle handle)
{
    const u32 index = u32(handle) & kIndexMask;
    const bool isTaken = sTable && index < kSoundInstanceCount && sTable->mSlots[index].mHandle == handle;
    return isTaken ? &sTable->mSlots[index] : nullptr;
}

static SoundInstance *FindInstance(SoundHandle handle)
{
    SoundSlot *slot = FindSlot(handle);
    return slot ? &slot->mInstance : nullptr;
}

static SoundSlot *TakeSlot(bool autoRelease)
{
    const i32 index = sTable ? sTable->mTaken.Take() : kNoIndex;
    if (index == kNoIndex)
    {
        return nullptr;
    }
    SoundSlot &slot = sTable->mSlots[index];
    slot.mHandle = SoundHandle((++sPlayCount << kIndexBits | u32(index)) & 0x7fffffff);
    slot.mAutoRelease = autoRelease;
    return &slot;
}

/// Visits the latest sound first. `visit` may start and stop sounds; those that it starts aren't visited.
template <class Visit>
static void ForEachSoundInstance(Visit &&visit)
{
    SoundHandle handles[kSoundInstanceCount];
    u32 count = 0;
    for (const i32 index : sTable->GetTaken())
    {
        handles[count++] = sTable->mSlots[index].mHandle;
    }
    while (count > 0)
    {
        if (SoundSlot *slot = FindSlot(handles[--count]))
        {
            visit(*slot);
        }
    }
}

/// Takes back what BeginSound has done, but for the intro.
static void FinishSound(SoundInstance &sound, SoundState next = SoundState::Silent)
{
    if (sound.mMixerState != 0)
    {
        ReleaseMixerState(std::exchange(sound.mMixerState, 0));
    }
    ReleaseSoundNodes(sound);
    sound.mState = next;
}

/// Frees the slot, unless somebody still holds the sound.
static void StopSoundNow(SoundSlot &slot)
{
    SoundInstance &sound = slot.mInstance;
    FinishSound(sound);
    StopSound(&sound.mIntro, 0);
    RemoveSoundUser(sound.mEvent);
    sound = {};
    if (slot.mAutoRelease)
    {
        sTable->mTaken.Release(std::exchange(slot.mHandle, kNoSound) & kIndexMask);
    }
}

u32 GetPlayingCount(u32 limitKey)
{
    u32 count = 0;
    for (const i32 index : sTable ? sTable->GetTaken() : Span<const i32>())
    {
        const SoundInstance &sound = sTable->mSlots[index].mInstance;
        count += sound.mLimitKey == limitKey && sound.IsStarted();
    }
    return count;
}

static bool IsAtLimit(const SoundEvent &event)
{
    const u32 limit = event.mInstanceLimit ? event.mInstanceLimit : GetDefaultSoundLimit();
    return limit != 0 && GetPlayingCount(event.GetLimitKey()) >= limit;
}

static bool IsTooSoon(const SoundEvent &event)
{
    return event.mWasPlayed && f32(gFrameTimer.mMilliseconds - event.mLastPlayMs) < event.mRepeatInterval * 1000;
}

static bool IsAudible(const SoundEvent &event, const Vector3 &position)
{
    return !(event.mAudibleDistance < kAudibleEverywhere) || IsWithinListenerRange(position, event.mAudibleDistance);
}

/// Measures to the nearest listener. The result is never more than it is without listeners.
static f32 GetSquaredListenerDistance(const Vector3 &position)
{
    constexpr f32 kFarthest = 999999;
    const u32 nearest = FindNearestListener(position);
    if (nearest == kNoListener)
    {
        return kFarthest;
    }
    Vector3 listener;
    GetListenerTransform(&listener, nullptr, nearest);
    return std::min(Dot3(position - listener, position - listener), kFarthest);
}

/// Stops the oldest or the farthest of the event's key, also one that is silent but still held.
static void StealInstance(const SoundEvent &event)
{
    const bool takesOldest = event.mOverLimitRule == OverLimitRule::StealOldest;
    SoundSlot *victim = nullptr;
    f32 best = takesOldest ? -1e30f : 0;
    for (SoundSlot &slot : sTable->mSlots)
    {
        const SoundInstance &sound = slot.mInstance;
        if (sound.mEvent && sound.mLimitKey == event.GetLimitKey() && sound.mState != SoundState::StartingIntro)
        {
            const f32 merit = takesOldest ? -sound.mStartTime : GetSquaredListenerDistance(sound.mPosition);
            victim = merit > best ? &slot : victim;
            best = std::max(best, merit);
        }
    }
    if (victim)
    {
        StopSoundNow(*victim);
    }
}

static void TellAI(const SoundEvent &event, EntityId owner, const Vector3 *position)
{
    if (sHearingHook && owner != kNoEntity)
    {
        sHearingHook(owner, position, event.mStimulusKind, event.mMaxDistance);
    }
}

namespace
{
/// An intro or outro: at the place of its sound, as loud, and of the same owner. Outlives that sound.
struct SideSound
{
    SideSound(const SoundInstance &sound, NameHash name)
        : mEvent(name ? FindSoundEvent(name) : nullptr), mPosition(sound.mPosition), mPositioned(sound.mPositioned),
          mVolume(sound.mVolume), mOwner(sound.mOwner)
    {
    }

    /// Events that could go on for ever that way aren't played.
    void Play(SoundHandle *outHandle) const
    {
        if (mEvent && !mEvent->mLooping && mEvent->mOutroEvent == 0)
        {
            PlaySound({mEvent, outHandle, mPositioned ? &mPosition : nullptr, mVolume, mOwner});
        }
    }

    SoundEvent *mEvent;
    Vector3 mPosition;
    bool mPositioned;
    f32 mVolume;
    EntityId mOwner;
};
}

static void StartIntro(SoundInstance &sound)
{
    const SideSound intro(sound, sound.mEvent->mIntroEvent);
    if (intro.mEvent && intro.mEvent->mIntroEvent == 0)
    {
        intro.Play(&sound.mIntro);
    }
}

static void BeginSound(SoundInstance &sound, bool withIntro)
{
    SoundEvent &event = *sound.mEvent;
    sound.mState = SoundState::StartingIntro;
    sound.mStartTime = gFrameTimer.mScaledTime;
    if (event.mMixerState != 0 && HoldMixerState(event.mMixerState, event.mMixerStateTime))
    {
        sound.mMixerState = event.mMixerState;
    }
    event.mLastPlayMs = gFrameTimer.mMilliseconds;
    event.mWasPlayed = true;
    if (withIntro)
    {
        StartIntro(sound);
    }
    const bool waits = event.mFlags & kSoundWaitsForIntro && IsSoundPlaying(sound.mIntro);
    sound.mState = waits ? SoundState::InIntro : SoundState::Playing;
    if (!waits)
    {
        BeginSoundNodes(sound);
    }
}

static void CheckDeferredSound(SoundInstance &sound, bool withIntro)
{
    const bool isInRange = IsAudible(*sound.mEvent, sound.mPosition);
    if (sound.IsStarted() && !isInRange)
    {
        FinishSound(sound, SoundState::Waiting);
    }
    else if (!sound.IsStarted() && isInRange && !IsAtLimit(*sound.mEvent))
    {
        BeginSound(sound, withIntro);
    }
}

/// Call it once the instance has its position, volume and owner.
static void StartSoundInstance(SoundInstance &sound, SoundEvent &event)
{
    AddSoundUser(event);
    sound.mEvent = &event;
    sound.mLimitKey = event.GetLimitKey();
    sound.mState = SoundState::Waiting;
    sound.IsDeferred() ? CheckDeferredSound(sound, true) : BeginSound(sound, true);
}

/// May make room by stopping another one.
static bool AdmitPlay(const SoundEvent &event, const Vector3 *position)
{
    if (!RollSoundEventChance(event) || IsTooSoon(event))
    {
        return false;
    }
    if (position && event.mLooping)
    {
        return true; // range and limit are looked at in each frame
    }
    if (position && !IsAudible(event, *position))
    {
        return false;
    }
    const OverLimitRule rule = event.mOverLimitRule;
    if (!IsAtLimit(event))
    {
        return true;
    }
    if (rule == OverLimitRule::StealOldest || rule == OverLimitRule::StealFarthest)
    {
        StealInstance(event);
    }
    return rule != OverLimitRule::RejectNew;
}

void PlaySound(const PlaySoundRequest &request)
{
    const RandomScope scope(sRandom);
    CheckMainThread();
    SoundEvent *event = request.mEvent;
    if (request.mOutHandle)
    {
        *request.mOutHandle = kNoSound;
    }
    if (!event || (event->mLooping && !request.mOutHandle))
    {
        return;
    }
    const bool isAdmitted = AdmitPlay(*event, request.mPosition);
    if (isAdmitted || sHearsRejected)
    {
        TellAI(*event, request.mOwner, request.mPosition);
    }
    SoundSlot *slot = isAdmitted ? TakeSlot(!request.mOutHandle) : nullptr;
    if (!slot)
    {
        return;
    }
    if (request.mOutHandle)
    {
        *request.mOutHandle = slot->mHandle;
    }
    SoundInstance &sound = slot->mInstance;
    sound.mPositioned = request.mPosition != nullptr;
    sound.mPosition = request.mPosition ? *request.mPosition : Vector3();
    sound.mVolume = request.mVolume;
    sound.mPitch = request.mPitch;
    sound.mOwner = request.mOwner;
    StartSoundInstance(sound, *event);
}

bool PlaySoundAtEntity(const EntityObject &entity, NameHash name, f32 volume, SoundHandle *outHandle,
                       const Vector3 *position)
{
    SoundEvent *event = name ? FindSoundEvent(name) : nullptr;
    if (!event)
    {
        return false;
    }
    Vector3 ownPosition;
    if (!position && entity.GetPosition(ownPosition))
    {
        position = &ownPosition;
    }
    PlaySound({event, outHandle, position, volume, entity.GetId()});
    return true;
}

SoundHandle CreatePhononInstance(const PhononSound &phonon)
{
    const SoundSlot *slot = phonon.mEvent ? TakeSlot(false) : nullptr;
    return slot ? slot->mHandle : kNoSound;
}

void PlayPhononInstance(SoundHandle handle, const PhononSound &phonon)
{
    const RandomScope scope(sRandom);
    SoundSlot *slot = FindSlot(handle);
    if (!slot || !phonon.mEvent || !RollSoundEventChance(*phonon.mEvent))
    {
        return;
    }
    TellAI(*phonon.mEvent, phonon.mId, &phonon.mPosition);
    if (IsAtLimit(*phonon.mEvent) || IsTooSoon(*phonon.mEvent))
    {
        return;
    }
    StopSoundNow(*slot);
    SoundInstance &sound = slot->mInstance;
    sound.mPositioned = true;
    sound.mPosition = phonon.mPosition;
    sound.mHasRegion = true;
    sound.mRegion = phonon.mRegion;
    StartSoundInstance(sound, *phonon.mEvent);
}

void StopSound(SoundHandle *handle, f32 fadeSeconds, bool playOutro)
{
    SoundSlot *slot = FindSlot(std::exchange(*handle, kNoSound));
    if (!slot)
    {
        return;
    }
    slot->mAutoRelease = true;
    SoundInstance &sound = slot->mInstance;
    if (!sound.IsStarted())
    {
        return StopSoundNow(*slot);
    }
    const SideSound outro(sound, playOutro && fadeSeconds != 0 ? sound.mEvent->mOutroEvent : 0);
    const f32 seconds = fadeSeconds < 0 ? sound.mEvent->mFadeOutTime : fadeSeconds;
    sound.mFadeRate = seconds > 0 ? 1 / seconds : 0;
    if (sound.mFadeRate == 0)
    {
        StopSoundNow(*slot);
    }
    outro.Play(nullptr);
}

void ReleaseSound(SoundHandle *handle)
{
    if (IsSoundLooping(*handle) || !IsSoundPlaying(*handle))
    {
        return StopSound(handle, 0);
    }
    FindSlot(std::exchange(*handle, kNoSound))->mAutoRelease = true;
}

void StopAllSounds()
{
    if (sTable)
    {
        ForEachSoundInstance(
            [](SoundSlot &slot)
            {
                slot.mAutoRelease = true;
                StopSoundNow(slot);
            });
    }
}

void StopPassingSounds()
{
    constexpr f32 kFade = 0.05f; // seconds
    if (sTable)
    {
        ForEachSoundInstance(
            [](SoundSlot &slot)
            {
                if (SoundHandle handle = slot.mHandle; !IsSoundLooping(handle))
                {
                    StopSound(&handle, kFade, false);
                }
            });
    }
}

void StopSoundsOfZone(const VolumeShapeSet &shapes)
{
    if (sTable)
    {
        ForEachSoundInstance(
            [&shapes](SoundSlot &slot)
            {
                if (slot.mInstance.mRegion.mZoneShapes == &shapes)
                {
                    StopSoundNow(slot);
                }
            });
    }
}

bool IsSoundPlaying(SoundHandle handle)
{
    const SoundInstance *sound = FindInstance(handle);
    return sound && sound->mState != SoundState::Silent;
}

bool IsSoundLooping(SoundHandle handle)
{
    const SoundInstance *sound = FindInstance(handle);
    return sound && sound->mEvent && sound->mEvent->mLooping;
}

void SetSoundPosition(SoundHandle handle, const Vector3 &position)
{
    SoundInstance *sound = FindInstance(handle);
    if (!sound || sound->mState == SoundState::Silent)
    {
        return;
    }
    sound->mPosition = position;
    ApplySoundPosition(*sound);
    SetSoundPosition(sound->mIntro, position);
    if (gFrameTimer.mScaledTime - sound->mStartTime >= kHearingInterval * f32(sound->mHookCount))
    {
        ++sound->mHookCount;
        TellAI(*sound->mEvent, sound->mOwner, &position);
    }
}

static void SetInstanceVolume(SoundInstance &sound, f32 volume)
{
    sound.mVolume = volume;
    ApplySoundVolume(sound);
    SetSoundVolume(sound.mIntro, volume * sound.mFadeLevel);
}

void SetSoundVolume(SoundHandle handle, f32 volume)
{
    if (SoundInstance *sound = FindInstance(handle))
    {
        SetInstanceVolume(*sound, volume);
    }
}

void SetSoundPitch(SoundHandle handle, f32 pitch)
{
    if (SoundInstance *sound = FindInstance(handle))
    {
        sound->mPitch = pitch;
        ApplySoundPitch(*sound);
    }
}

/// Returns true if the sound's nodes are playing or haven't begun yet.
static bool UpdateStartedSound(SoundInstance &sound, const SoundStep &step)
{
    const bool areNodesPlaying = UpdateSoundNodes(sound, step);
    if (IsSoundPlaying(sound.mIntro))
    {
        return areNodesPlaying || sound.mState == SoundState::InIntro;
    }
    ReleaseSound(&sound.mIntro);
    if (std::exchange(sound.mState, SoundState::Playing) == SoundState::InIntro && sound.mFadeRate == 0)
    {
        BeginSoundNodes(sound);
        return true;
    }
    return areNodesPlaying;
}

static void UpdateSoundInstance(SoundSlot &slot, const SoundStep &step)
{
    SoundInstance &sound = slot.mInstance;
    if (sound.IsDeferred())
    {
        if (sound.IsStarted())
        {
            UpdateStartedSound(sound, step);
        }
        CheckDeferredSound(sound, false);
    }
    else if (sound.mFadeRate > 0)
    {
        sound.mFadeLevel -= sound.mFadeRate * step.mRealSeconds;
        if (sound.mFadeLevel <= 0 || !UpdateStartedSound(sound, step))
        {
            return StopSoundNow(slot);
        }
        SetInstanceVolume(sound, sound.mVolume);
    }
    else if (sound.IsStarted() && !UpdateStartedSound(sound, step))
    {
        const SideSound outro(sound, sound.mEvent->mOutroEvent);
        slot.mAutoRelease ? StopSoundNow(slot) : FinishSound(sound);
        outro.Play(nullptr);
    }
}

void UpdateSounds()
{
    const RandomScope scope(sRandom);
    if (!sTable)
    {
        return;
    }
    const SoundStep step = {gFrameTimer.mFrameTime, gFrameTimer.mScaledFrameTime, MixerUpdatedThisFrame()};
    ForEachSoundInstance([&step](SoundSlot &slot) { UpdateSoundInstance(slot, step); });
}

u32 GetDefaultSoundLimit()
{
    return sDefaultLimit.load(std::memory_order_relaxed);
}

void SetDefaultSoundLimit(u32 limit)
{
    sDefaultLimit.store(limit, std::memory_order_relaxed);
}

void SetSoundHearingHook(SoundHearingHook hook, bool hearsRejected)
{
    sHearingHook = hook;
    sHearsRejected = hearsRejected;
}

void InitSounds()
{
    if (!sTable)
    {
        sTable = new SoundTable;
    }
}

void ShutdownSounds()
{
    StopAllSounds();
    delete std::exchange(sTable, nullptr);
    ClearSoundEvents();
    SetDefaultSoundLimit(0);
}
}
