#include "game/characters/player_hearing.h"

#include "audio/mixer/mixer_states.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "audio/space/listeners.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/characters/exertion_meter.h"
#include "game/moves/player/player_controller.h"
#include "game/weapons/item.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kLowHealth = 0.35f; // as a fraction of his maximum health

static f32 sQuietTime = 0;                // seconds since he has used or changed his weapon, or been hurt
static const Item *sLastWeapon = nullptr; // only compared
static f32 sLastHealth = 0;

static bool IsCalm(const ActorClient &character)
{
    constexpr f32 kCalmDelay = 30; // seconds
    const Item *weapon = character.GetCurrentWeapon();
    const f32 health = character.GetHealth();
    const bool isQuiet = health > 0 && health >= sLastHealth && weapon == sLastWeapon &&
                         (!weapon || weapon->GetState() == ItemState::Ready);
    sQuietTime = isQuiet ? sQuietTime + gFrameTimer.mScaledFrameTime : 0;
    sLastWeapon = weapon;
    sLastHealth = health;
    return sQuietTime >= kCalmDelay;
}

/// Returns 0 to 1.
static f32 GetHeartVolume(const ActorClient &character, const ExertionMeter &meter, f32 health, ViewMode view)
{
    constexpr f32 kRacing = 60; // beats a minute more than at rest
    const bool isListening = view == ViewMode::Scope || meter.IsHoldingBreath();
    const f32 effort = isListening ? (meter.GetHeartRate() - meter.GetRestingRate()) / kRacing : 0;
    return character.IsAlive() ? ClampToUnit(std::max(1.3f - health / kLowHealth, effort)) : 0;
}

void UpdatePlayerHearing(const ActorClient &character)
{
    SetListenerEntity(character.GetId(), 0);
    const f32 health = character.GetHealth() / character.GetMaximumHealth();
    const ViewMode view = character.GetPlayerController()->mViewMode;
    const Item *weapon = character.GetCurrentWeapon();
    SetMixerStateActive(health > 0 && health <= kLowHealth, kLowHealthMixerState);
    SetMixerStateActive(health <= 0, kDeadMixerState);
    SetMixerStateActive(view == ViewMode::Scope && weapon && weapon->GetState() == ItemState::Ready,
                        kPlayerMode3MixerState);
    SetMixerStateActive(view == ViewMode::Binoculars, kPlayerMode4MixerState);
    SetMixerStateActive(IsCalm(character), kCalmMixerState);

    const ExertionMeter *meter = character.GetExertionMeter();
    SetMixerStateActive(meter && meter->IsHoldingBreath(), kHeldBreathMixerState);
    const f32 volume = meter && meter->HasBeat() ? GetHeartVolume(character, *meter, health, view) : 0;
    if (volume > 0)
    {
        PlaySound({.mEvent = FindSoundEvent(HashName("Heart.Beat")), .mVolume = volume});
    }
}

void ResetPlayerHearing()
{
    SetListenerEntity(kNoEntity, 0);
    sQuietTime = 0;
    for (const NameHash state : {kLowHealthMixerState,
                                 kDeadMixerState,
                                 kPlayerMode3MixerState,
                                 kPlayerMode4MixerState,
                                 kCalmMixerState,
                                 kHeldBreathMixerState})
    {
        SetMixerStateActive(false, state);
    }
}
}
