#include "frontend/hud/awareness_meter.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/time/frame_timer.h"
#include "entity/core/friend_place.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/player_hud.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kKnowsNobody = 2; // doubt of an enemy who doesn't see the player

static AwarenessMeter sMeter;

AwarenessMeter &GetAwarenessMeter()
{
    return sMeter;
}

AwarenessIndicator *AwarenessMeter::FindAwarenessIndicator(EntityId enemy)
{
    AwarenessIndicator *end = mIndicators + mCount;
    AwarenessIndicator *found =
        std::find_if(mIndicators, end, [enemy](const AwarenessIndicator &other) { return other.mEnemy == enemy; });
    return found != end ? found : nullptr;
}

AwarenessIndicator *AwarenessMeter::CreateAwarenessIndicator(EntityId enemy)
{
    if (mCount == kCapacity)
    {
        return nullptr;
    }
    PlaySound({.mEvent = FindSoundEvent(gHUDTuning.mNoticedSound)});
    mIndicators[mCount] = {.mEnemy = enemy};
    return &mIndicators[mCount++];
}

void AwarenessMeter::FollowEnemy(EntityId enemy, const Vector3 &place, f32 doubt, f32 warningDoubt)
{
    AwarenessIndicator *indicator = FindAwarenessIndicator(enemy);
    if (!indicator && doubt <= warningDoubt)
    {
        indicator = CreateAwarenessIndicator(enemy);
    }
    if (indicator)
    {
        indicator->mPlace = place;
        indicator->mDoubt = doubt;
    }
}

void AwarenessMeter::ForgetEnemy(EntityId enemy)
{
    if (AwarenessIndicator *indicator = FindAwarenessIndicator(enemy))
    {
        std::move(indicator + 1, mIndicators + mCount, indicator);
        --mCount;
    }
}

static void UpdateIndicator(AwarenessIndicator &indicator, f32 seconds)
{
    constexpr f32 kMostInDoubt = 0.8f; // highest vision while in doubt
    using enum AwarenessIndicator::State;
    indicator.mFadeIn = std::min(indicator.mFadeIn + seconds, 1.0f);
    if (indicator.mDoubt <= 1)
    {
        indicator.mState = indicator.mDoubt <= 0 ? Sees : Watching;
        indicator.mVision = indicator.mState == Sees ? 1 : (1 - indicator.mDoubt) * kMostInDoubt;
        indicator.mFadeOut = 0;
    }
    else if (indicator.mState == Lost)
    {
        indicator.mFadeOut = std::min(indicator.mFadeOut + seconds, 1.0f);
    }
    else if (indicator.mFadeIn == 1) // even a short look is shown for a second
    {
        PlaySound({.mEvent = FindSoundEvent(gHUDTuning.mLostSound)});
        indicator.mState = Lost;
    }
    indicator.mDoubt = kKnowsNobody;
}

void AwarenessMeter::UpdateIndicators(f32 seconds)
{
    AwarenessIndicator *end = mIndicators + mCount;
    std::for_each(mIndicators, end, [seconds](AwarenessIndicator &indicator) { UpdateIndicator(indicator, seconds); });
    end = std::remove_if(mIndicators, end, [](const AwarenessIndicator &indicator) { return indicator.mFadeOut == 1; });
    mCount = static_cast<u32>(end - mIndicators);
}

static bool IsUp(const ActorClient &character)
{
    return character.IsAlive() && !character.IsDowned();
}

static void FollowCharacters(const ActorClient &player, f32 warningDoubt)
{
    for (const ActorClient *character : GetActorClients())
    {
        if (IsUp(*character) && character->GetTeam() != player.GetTeam())
        {
            const f32 doubt = character->GetDoubt(player.GetPlayerId());
            sMeter.FollowEnemy(
                character->GetId(), character->GetPosition(), doubt < 1 ? doubt : kKnowsNobody, warningDoubt);
        }
    }
}

/// Armed vehicles look for the player, too.
static void FollowVehicles(const ActorClient &player, f32 warningDoubt)
{
    const u32 place = GetFriendPlace(player.GetPlayerId());
    for (const PhysicalObjectClient *object : GetPhysicalObjectClients())
    {
        const auto *vehicle = object->IsDrivenObject() ? static_cast<const VehicleClient *>(object) : nullptr;
        const VehicleAwareness *awareness = vehicle ? vehicle->GetAwareness() : nullptr;
        if (awareness && place < VehicleAwareness::kPlayers && vehicle->GetTeam() != player.GetTeam() &&
            !vehicle->IsDestroyed())
        {
            const f32 doubt = awareness->mDoubts[place];
            sMeter.FollowEnemy(
                vehicle->GetId(), vehicle->GetPosition(), doubt >= 1 ? kKnowsNobody : doubt, warningDoubt);
        }
    }
}

static void ForgetTheFallen()
{
    for (u32 i = sMeter.Get().mCount; i-- > 0;)
    {
        const EntityId enemy = sMeter.Get()[i].mEnemy;
        const ActorClient *character = FindActorClient(enemy);
        const PhysicalObjectClient *object = character ? nullptr : FindPhysicalObjectClient(enemy);
        const bool isVehicle = object && object->IsDrivenObject();
        if (isVehicle ? static_cast<const VehicleClient *>(object)->IsDestroyed() : !character || !IsUp(*character))
        {
            sMeter.ForgetEnemy(enemy);
        }
    }
}

bool UpdateAwarenessMeter()
{
    const ActorClient *player = !GetPlayerHUD() ? nullptr : FindActorClient(GetPlayerHUD()->GetOwnerId());
    if (!player)
    {
        return true;
    }
    const f32 warningDoubt = GetBlueprintFloat(GetActorBlueprint(), ActorRulesAttribute::kWarningDoubt, 1);
    FollowCharacters(*player, warningDoubt);
    FollowVehicles(*player, warningDoubt);
    ForgetTheFallen();
    sMeter.UpdateIndicators(gFrameTimer.mScaledFrameTime);
    return true;
}
}
