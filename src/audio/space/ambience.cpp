#include "audio/space/ambience.h"

#include "audio/engine/sound_voice.h"
#include "audio/mixer/categories.h"
#include "audio/space/ambient_zones.h"
#include "audio/space/listeners.h"
#include "core/maths/easing.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"

namespace Kovra
{
namespace
{
/// The ambience at the listener's position: a zone, the default one, or none.
struct AmbienceSlot
{
    const AmbientZone *mZone = nullptr;
    NameHash mSample = 0;
    i32 mPriority = -1;
    f32 mWeight = 0;

    bool IsEmpty() const { return !mZone && mSample == 0; }
    bool IsDefault() const { return !mZone && mSample != 0; }
    bool Beats(const AmbienceSlot &other) const
    {
        return mPriority != other.mPriority ? mPriority > other.mPriority : mWeight > other.mWeight;
    }
    /// Zones of one sample share a player.
    bool SoundsLike(const AmbienceSlot &other) const
    {
        return mSample == other.mSample && IsDefault() == other.IsDefault();
    }
};

struct AmbiencePlayer
{
    VoiceHandle mVoice = kNoVoice; // none: it is free
    AmbienceSlot mSlot;
    f32 mVolume = 0;
    bool mIsFadingOut = false; // there is no way back

    bool IsLive() const { return mVoice != kNoVoice && !mIsFadingOut; }
};

using AmbienceSlots = AmbienceSlot[2];
}

static constexpr f32 kFadeRate = 0.33f; // per real second
static constexpr i32 kDefaultPriority = -2;

bool (*gIsMusicPlaying)();

static AmbiencePlayer sPlayers[2];

/// Keeps the two strongest samples, the stronger one first.
static void OfferZone(AmbienceSlots &slots, const AmbienceSlot &offer)
{
    AmbienceSlot &rival = !slots[0].IsEmpty() && slots[0].SoundsLike(offer) ? slots[0] : slots[1];
    if (offer.Beats(rival))
    {
        rival = offer;
    }
    if (slots[1].Beats(slots[0]))
    {
        std::swap(slots[0], slots[1]);
    }
}

static void ChooseAmbiences(AmbienceSlots &slots, const AmbientZoneSet &set, const Vector3 &listener)
{
    QueryZoneTree(set.mTree,
                  listener,
                  [&](u32 index)
                  {
                      const AmbientZone &zone = set.mZones[index];
                      const bool holds = zone.mFlags & kAmbientZoneEnabled && SoundZoneContainsPoint(zone, listener);
                      if (const f32 weight = holds ? GetAmbientZoneWeight(zone, listener) : 0; weight > 0)
                      {
                          OfferZone(slots, {&zone, zone.mSample, zone.mPriority, weight});
                      }
                      return true;
                  });
    if (slots[0].mWeight < 1 && slots[1].IsEmpty())
    {
        slots[1] = {nullptr, set.mDefault.mSample, kDefaultPriority};
    }
    else if (slots[0].mWeight == 1 && slots[1].mWeight == 1 && slots[0].mPriority > slots[1].mPriority)
    {
        slots[1] = {};
    }
}

static void StopPlayer(AmbiencePlayer &player)
{
    ReleaseVoice(player.mVoice);
    player = {};
}

/// Leaves the player free if there is no free voice.
static void StartPlayer(AmbiencePlayer &player, const AmbienceSlot &slot)
{
    player = {CreateStreamedVoice(slot.mSample, false, false, 0, 0), slot};
    if (SoundVoice *voice = GetSoundVoice(player.mVoice))
    {
        voice->SetVoiceVolume(0);
        voice->SetRearLevel(true);
        voice->Play();
    }
}

/// A slot that finds both players busy waits for one to fade out.
static void AssignPlayers(AmbienceSlots &slots)
{
    for (AmbiencePlayer &player : sPlayers)
    {
        AmbienceSlot &slot = slots[slots[0].SoundsLike(player.mSlot) ? 0 : 1];
        player.mIsFadingOut = !player.IsLive() || !slot.SoundsLike(player.mSlot);
        if (!player.mIsFadingOut)
        {
            player.mSlot = std::exchange(slot, {});
        }
    }
    for (const AmbienceSlot &slot : slots)
    {
        AmbiencePlayer &player = sPlayers[sPlayers[0].mVoice == kNoVoice ? 0 : 1];
        if (slot.mSample != 0 && player.mVoice == kNoVoice)
        {
            StartPlayer(player, slot);
        }
    }
}

/// Of two players, the one with the lower priority gets the volume that the other leaves.
static f32 GetTargetVolume(const AmbiencePlayer &player, const AmbiencePlayer &other)
{
    if (player.mIsFadingOut)
    {
        return 0;
    }
    const f32 left = other.IsLive() ? 1 - other.mSlot.mWeight : 1;
    if (player.mSlot.IsDefault())
    {
        return ClampToUnit(left * GetAmbientZones().mDefault.mVolume);
    }
    return other.IsLive() && player.mSlot.mPriority < other.mSlot.mPriority ? left : player.mSlot.mWeight;
}

static const SoundCategory *FindPlayerCategory(const AmbiencePlayer &player)
{
    const NameHash name = player.mSlot.mZone ? player.mSlot.mZone->mCategory : GetAmbientZones().mDefault.mCategory;
    return FindCategory(name ? name : DefaultAmbientCategory());
}

static void UpdatePlayer(AmbiencePlayer &player, f32 target)
{
    SoundVoice *voice = GetSoundVoice(player.mVoice);
    if (voice && !voice->IsNotLive())
    {
        player.mVolume = MoveTowards(player.mVolume, target, kFadeRate * gFrameTimer.mFrameTime);
    }
    if (!voice || !voice->IsPlaying() || (player.mIsFadingOut && player.mVolume == 0))
    {
        return StopPlayer(player);
    }
    const SoundCategory *category = FindPlayerCategory(player);
    voice->SetVoiceVolume(player.mVolume * GetCategoryVolume(category));
    voice->SetFollowsTimeScale(!CategoryIgnoresTimeScale(category));
    voice->SetEnvironmentSend(GetCategoryEnvironmentSend(category));
    voice->SetReverbSend(GetCategoryReverbSend(category));
}

void UpdateAmbientZones()
{
    const AmbientZoneSet &set = GetAmbientZones();
    AmbienceSlots slots;
    if (!(set.mDefault.mYieldsToMusic && gIsMusicPlaying && gIsMusicPlaying()))
    {
        Vector3 listener;
        GetListenerTransform(&listener, nullptr, 0);
        ChooseAmbiences(slots, set, listener);
    }
    AssignPlayers(slots);
    UpdatePlayer(sPlayers[0], GetTargetVolume(sPlayers[0], sPlayers[1]));
    UpdatePlayer(sPlayers[1], GetTargetVolume(sPlayers[1], sPlayers[0]));
}

void StopAmbience()
{
    for (AmbiencePlayer &player : sPlayers)
    {
        StopPlayer(player);
    }
}
}
