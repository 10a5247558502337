#include "audio/space/phonons.h"

#include "audio/sounds/sound_events.h"
#include "audio/space/listeners.h"
#include "core/containers/tree_map.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"

namespace Kovra
{
// Fresh GUIDs count up from the first, behind those of the data. Data also has GUIDs from the second on.
static constexpr u32 kFirstLowGuid = 100000;
static constexpr u32 kFirstHighGuid = 200000;

static TreeMap<Phonon *> sPhonons; // its own
static u32 sNextLowGuid = kFirstLowGuid;
static u32 sPlayingCount;

Phonon::~Phonon()
{
    StopSound(&mSound, 0);
    RemoveSoundUser(mSoundEvent);
}

Phonon *FindPhonon(u32 guid)
{
    Phonon **phonon = sPhonons.FindTreeMapEntry(guid);
    return phonon ? *phonon : nullptr;
}

static u32 AllocatePhononGuid()
{
    while (FindPhonon(sNextLowGuid))
    {
        ++sNextLowGuid;
    }
    return sNextLowGuid++;
}

Phonon *CreatePhonon(u32 guid)
{
    if (guid == kNoEntity)
    {
        guid = AllocatePhononGuid();
    }
    else if (guid >= sNextLowGuid && guid < kFirstHighGuid)
    {
        sNextLowGuid = guid + 1;
    }
    Phonon **place = sPhonons.InsertTreeMapEntry(guid, nullptr);
    if (!place)
    {
        return nullptr;
    }
    *place = new Phonon;
    (*place)->mGuid = guid;
    return *place;
}

void RemovePhononNode(u32 guid)
{
    if (Phonon *phonon = FindPhonon(guid))
    {
        sPhonons.RemoveTreeMapEntry(guid);
        StopSoundsOfZone(phonon->mShapes);
        delete phonon;
    }
}

void SetPhononActive(Phonon &phonon)
{
    phonon.mIsActive = true;
}

void SetPhononInactive(Phonon &phonon)
{
    phonon.mIsActive = false;
}

static bool IsIntervalOver(const Phonon &phonon)
{
    return phonon.mRetriggerInterval == 0 || gFrameTimer.mUnscaledTime > phonon.mLastStart + phonon.mRetriggerInterval;
}

void PlayPhononOnce(Phonon &phonon)
{
    phonon.mIsActive = true;
    phonon.mIsPlayRequested |= IsIntervalOver(phonon);
}

void SetPhononPosition(Phonon &phonon, const Vector3 &position)
{
    phonon.mPosition = position;
    SetSoundPosition(phonon.mSound, position);
}

static bool IsListenerInRange(const Phonon &phonon)
{
    const Quaternion *rotation = phonon.mFlags & kPhononIsTurned ? &phonon.mOrientation : nullptr;
    return phonon.mFlags & kPhononIsBox ? IsListenerInBox(rotation, phonon.mPosition, phonon.mHalfExtents)
                                        : IsWithinListenerRange(phonon.mPosition, phonon.mRadius);
}

static bool IsListenerInOuterRadius(const Phonon &phonon)
{
    return phonon.mFlags & kPhononHasOuterRadius && IsWithinListenerRange(phonon.mPosition, phonon.mOuterRadius);
}

/// Returns whether the listeners make a silent phonon start.
static bool UpdateTrigger(Phonon &phonon, bool isInRange)
{
    if (phonon.mSoundEvent->IsLooping())
    {
        return isInRange;
    }
    if (!(phonon.mFlags & kPhononRetriggers) || !IsIntervalOver(phonon))
    {
        return false;
    }
    const bool isInside = phonon.mFlags & kPhononTriggeredByRadius
                              ? IsWithinListenerRange(phonon.mPosition, phonon.mTriggerRadius)
                          : phonon.mFlags & kPhononTriggeredByBox ? IsListenerInAabb(phonon.mTriggerBox)
                                                                  : isInRange;
    phonon.mIsArmed |= !isInside;
    return isInside && phonon.mIsArmed;
}

static void StartPhononSound(Phonon &phonon)
{
    const SoundRegion region = {.mIsBox = bool(phonon.mFlags & kPhononIsBox),
                                .mMinDistance = phonon.mMinDistance,
                                .mMaxDistance = phonon.mRadius,
                                .mInnerHalfExtents = phonon.mInnerHalfExtents,
                                .mOuterHalfExtents = phonon.mHalfExtents,
                                .mRotation = phonon.mFlags & kPhononIsTurned ? phonon.mOrientation : Quaternion(),
                                .mZoneShapes = phonon.mFlags & kPhononHasZone ? &phonon.mShapes : nullptr,
                                .mZoneInverted = bool(phonon.mFlags & kPhononZoneInverted),
                                .mZoneFadeDistance = phonon.mZoneFadeDistance};
    const PhononSound sound = {phonon.mGuid, phonon.mSoundEvent, phonon.mPosition, region};
    if (phonon.mSound == kNoSound)
    {
        phonon.mLastStart = gFrameTimer.mUnscaledTime;
        phonon.mSound = CreatePhononInstance(sound);
    }
    PlayPhononInstance(phonon.mSound, sound);
    phonon.mIsPlayRequested = false;
    phonon.mIsArmed = false;
}

/// Returns true if its sound is playing.
static bool UpdatePhonon(Phonon &phonon)
{
    const bool isInRange = IsListenerInRange(phonon);
    const bool mayStart = isInRange || !(phonon.mFlags & kPhononWaitsForListener);
    const bool wasRequested = phonon.mIsPlayRequested;
    phonon.mIsPlayRequested &= !mayStart;
    if (!phonon.mIsActive)
    {
        StopSound(&phonon.mSound);
        return false;
    }
    if (phonon.mSound != kNoSound && !isInRange && !IsListenerInOuterRadius(phonon))
    {
        StopSound(&phonon.mSound, kOwnFadeTime, false);
    }
    if (phonon.mSoundEvent && !IsSoundPlaying(phonon.mSound))
    {
        phonon.mIsPlayRequested |= UpdateTrigger(phonon, isInRange);
        if ((phonon.mIsPlayRequested || wasRequested) && mayStart)
        {
            StartPhononSound(phonon);
        }
    }
    if (!IsSoundPlaying(phonon.mSound)) // it has ended, or was refused
    {
        StopSound(&phonon.mSound, kOwnFadeTime, false);
    }
    return phonon.mSound != kNoSound;
}

static void StopAllPhonons()
{
    for (auto &entry : sPhonons)
    {
        StopSound(&entry.mValue->mSound, kOwnFadeTime, false);
    }
}

void UpdatePhonons()
{
    sPlayingCount = 0;
    if (IsMessageRoutingSetUp() && GetMachine(0).mPlayerCapacity == 0)
    {
        return StopAllPhonons();
    }
    for (auto &entry : sPhonons)
    {
        sPlayingCount += UpdatePhonon(*entry.mValue);
    }
}

u32 GetPlayingPhononCount()
{
    return sPlayingCount;
}

void ResetPhononRegistry()
{
    for (auto &entry : sPhonons)
    {
        delete entry.mValue;
    }
    sPhonons.ClearTreeMap();
    sNextLowGuid = kFirstLowGuid;
    sPlayingCount = 0;
}
}
