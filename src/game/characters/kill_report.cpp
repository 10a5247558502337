#include "game/characters/kill_report.h"

#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/match_score.h"
#include "game/objects/vehicles/vehicle.h"
#include "game/weapons/shot_score.h"
#include "game/weapons/weapon_attributes.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
void (*gShowKill)(const KillReport &report) = nullptr;
static f32 sKillFactor = 1;

static bool HandleKillFactorMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::ResetKillFactor)
    {
        ResetKillFactor();
        return true;
    }
    const Blueprint *rules = GetGameRulesBlueprint();
    const f32 step = GetBlueprintFloat(rules, HashName("KillFactorStep"), 10) * 0.01f;
    sKillFactor = std::max(sKillFactor - step, GetBlueprintFloat(rules, HashName("KillFactorMinimum"), 0));
    return true;
}

void StartKillFactor()
{
    SetGameNotice(MessageId::LowerKillFactor, HandleKillFactorMessage);
    SetGameNotice(MessageId::ResetKillFactor, HandleKillFactorMessage);
}

void ResetKillFactor()
{
    sKillFactor = 1;
}

f32 GetKillFactor()
{
    return sKillFactor;
}

f32 GetRulesScoreFactor()
{
    f32 factor = 1;
    for (const Blueprint *rules : {GetAIRulesBlueprint(), GetGameRulesBlueprint(), GetActorBlueprint()})
    {
        factor *= GetBlueprintFloat(rules, WeaponAttribute::kScoreFactor, 1);
    }
    return factor;
}

/// Returns the score for the kill, before it is rounded for display.
static f32 ComputeKillValue(const GamePhysicalObject &victim, const Actor *character, const DamageEvent &event)
{
    f32 value = GetBlueprintFloat(FindObjectBlueprint(victim), ActorAttribute::kScore, 0);
    if (const Blueprint *item = FindBlueprint(kItemCategory, event.mWeapon))
    {
        value *= GetBlueprintFloat(item, WeaponAttribute::kScoreFactor, 1);
    }
    else if (const Blueprint *weapon = FindBlueprint(kWeaponCategory, event.mWeapon))
    {
        // A single bullet scores for its whole flight, not for each kill.
        value *= GetBlueprintInteger(weapon, WeaponAttribute::kPelletCount, 0) <= 1
                     ? 0
                     : GetBlueprintFloat(weapon, WeaponAttribute::kScoreFactor, 1);
    }
    else if (event.mType == kMeleeDamage)
    {
        constexpr NameHash kStrikes = 0xC53E9AE1, kFactor = 0x7E9797D1;
        const Blueprint *strikes = FindBlueprint(kScoreCategory, kStrikes);
        value *= strikes ? GetBlueprintFloat(strikes, kFactor, 2) : 1;
    }
    const bool sinks = character && character->mPlayer == kNoEntity && character->mBodyState != BodyState::Dropping;
    return value * GetRulesScoreFactor() * (sinks ? sKillFactor : 1);
}

static u32 GetVictimFlags(const Actor &victim, EntityId killer)
{
    const DownedState &downed = victim.GetDownedByHit();
    const bool wasHeld = victim.mBodyState == BodyState::Carried && victim.mCarrier == killer;
    return (wasHeld ? KillReport::WasHeldByKiller : 0u) |
           (victim.GetPosture() == Posture::Down ? KillReport::WasDown : 0u) |
           (downed.mIsInLastStand ? KillReport::InLastStand : 0u) | (downed.mIsLying ? KillReport::Lies : 0u) |
           (downed.mLiesForGood ? KillReport::LiesForGood : 0u) | (downed.mCount != 0 ? KillReport::HadRisen : 0u);
}

void ScoreObjectKill(const DamageEvent &event)
{
    const EntityId killerId = event.mSecondId != kNoEntity ? event.mSecondId : event.mInstigator;
    Actor *killer = FindActor(killerId);
    Actor *character = FindActor(event.mTarget);
    const GamePhysicalObject *victim = FindGamePhysicalObject(event.mTarget);
    if (!victim || (IsAdversarialGame() && !ScoreMatchKill(killer, character, event)))
    {
        return;
    }
    const bool isEnemy = IsAdversarialGame() || (killer && killer->GetTeam() != victim->GetTeam());
    if (killerId == event.mTarget || !killer || killer->mPlayer == kNoEntity || !isEnemy)
    {
        return;
    }
    const Blueprint *item = FindBlueprint(kItemCategory, event.mWeapon);
    const Blueprint *type = FindBlueprint(kDamageTypeCategory, event.mType);
    const bool isExplosion = event.mType == kBlastDamage;
    const bool isFinishing = GetBlueprintBool(type, DamageTypeAttribute::kIsFinishing, false);
    const bool isVehicle = FindVehicle(event.mTarget) != nullptr;
    KillReport report;
    report.mVictim = event.mTarget;
    report.mVictimPlayer = character ? character->mPlayer : kNoEntity;
    report.mShot = event.mShot;
    report.mValue = ComputeKillValue(*victim, character, event);
    report.mDistance = event.mDistance;
    report.mIsCharacterOrVehicle = character || isVehicle;
    report.mIsCharacter = character != nullptr;
    report.mItemType =
        GetBlueprintInteger(item ? item : FindBlueprint(kWeaponCategory, event.mWeapon), WeaponAttribute::kItemType, 0);
    report.mFlags = (event.mIsScoped ? KillReport::Scoped : 0u) | (event.mHitsHead ? KillReport::HitHead : 0u) |
                    (isVehicle || isExplosion ? KillReport::WasVehicle : 0u) |
                    (isExplosion ? KillReport::WasExplosion : 0u) | (isFinishing ? KillReport::WasFinishing : 0u) |
                    (character ? GetVictimFlags(*character, killerId) : 0u);
    if (EntityMessage *message = CreateEntityMessage(MessageId::KillReport, report))
    {
        message->mAddress = killer->mPlayer;
        message->mSecondId = killerId;
        message->mReliable = true;
        PostEntityMessage(message);
    }
    SwapRifleVsMGRoles(*killer, character);
}
}
