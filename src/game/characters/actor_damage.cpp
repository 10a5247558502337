// How characters take damage. GamePhysicalObject::TakeDamage runs the steps, and calls the overrides in this file.

#include "core/maths/random.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/objects/pickup.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <cstring>

namespace Kovra
{
bool FilterDuplicateDamageEvent(const DamageEvent &event, f32 time)
{
    if (!IsMultiplayerGame())
    {
        return true;
    }
    const Actor *attacker = FindActor(event.mInstigator);
    if (attacker && attacker->mPlayer != kNoEntity && !FindPlayerRecord(attacker->mPlayer))
    {
        return false;
    }
    Actor *target = FindActor(event.mTarget);
    return !target || target->RememberDamageEvent(event, time);
}

bool Actor::RememberDamageEvent(const DamageEvent &event, f32 time)
{
    if (time == mLastDamageTime && std::memcmp(&event, &mLastDamage, sizeof(event)) == 0)
    {
        return false;
    }
    mLastDamage = event;
    mLastDamageTime = time;
    return true;
}

/// Friends don't hurt each other unless the game says so; everybody can hurt himself.
bool Actor::AcceptsDamage(const DamageEvent &event) const
{
    const EntityId attackerId = event.mSecondId != kNoEntity ? event.mSecondId : event.mInstigator;
    if (attackerId == GetId() || attackerId == kNoEntity || gGameSettings.mOptions.mFriendlyFire)
    {
        return true;
    }
    const Actor *attacker = FindActor(attackerId);
    if (!attacker || !IsPlayerSide() || !attacker->IsPlayerSide())
    {
        return true;
    }
    const i32 team = GetActorTeam();
    return IsAdversarialGame() && (team == kNoTeam || team != attacker->GetActorTeam());
}

/// A tank's commander can be hurt only while his hatch is open. The hull shields him from blasts below.
bool Actor::AcceptsDamageInTank(const DamageEvent &event) const
{
    bool isOpen = false;
    if (mVehicle == kNoEntity || !gCharacterHooks.mFindTankHatch || !gCharacterHooks.mFindTankHatch(mVehicle, isOpen))
    {
        return true;
    }
    const bool comesFromBelow = event.mDirection.y < 0; // +y is down
    return isOpen && !(event.mType == kBlastDamage && comesFromBelow);
}

bool Actor::IsHeldByScene() const
{
    return mPlayer != kNoEntity && IsInCutscene();
}

bool Actor::IsInvulnerable() const
{
    if (mDowned.mIsInvulnerable)
    {
        return true;
    }
    if (!IsPlayerSide())
    {
        return mDowned.mIsAiInvulnerable;
    }
    return mDowned.mProtectionTime > 0 || IsHeldByScene() ||
           (mPosture == Posture::Down && mFlags.mIsDownAndOut && mDowned.mDownTimer > 0) ||
           (!IsAdversarialGame() && IsHeldByBulletCam(GetId()));
}

bool Actor::IsFinishedBy(const DamageEvent &event, const Blueprint *type) const
{
    if (!IsDown())
    {
        return false;
    }
    const bool sparesHead = GetBlueprintBool(type, DamageTypeAttribute::kSparesHeads, true);
    return (event.mHitsHead && IsFinishable() && type && !sparesHead) ||
           (event.mHitsHeart && IsLastStandFinishable() && mType == CharacterType::LastStand);
}

/// Limits the damage to a big character: one hit takes it at most down to the next fifth of its health.
static f32 LimitToBand(f32 amount, f32 health, f32 maximum)
{
    const f32 band = maximum * 0.2f;
    if (band <= 0)
    {
        return amount;
    }
    const f32 rest = std::fmod(health, band);
    return std::fmin(amount, rest > 0 ? rest : band);
}

/// Counts melee hits of players in co-operative games.
static void CountBlow(const Actor &victim, const DamageEvent &event)
{
    const Actor *attacker =
        event.mType == kMeleeDamage && IsCoopMultiplayerGame() ? FindActor(event.mInstigator) : nullptr;
    if (attacker && attacker->mPlayer != kNoEntity)
    {
        SendEntityMessage(
            victim,
            CreateEntityMessage(MessageId::RaiseAchievementEvent, KeyValuePayload{AchievementEvent::kBlow}),
            attacker->GetId());
    }
}

void Actor::DecideHit(const DamageEvent &event, HitDecision &hit)
{
    const DownedState before = mDowned;
    CountBlow(*this, event);
    if (hit.mApplies && mType == CharacterType::Big && event.mType != kUnbandedDamage)
    {
        hit.mAmount = LimitToBand(hit.mAmount, GetHealth(), GetMaximumHealth());
    }
    GamePhysicalObject::DecideHit(event, hit);
    if (IsInvulnerable())
    {
        hit.mAmount = 0;
        hit.mKills = hit.mFinishes = hit.mLasts = false;
        return;
    }
    if (hit.mWasDown && !hit.mFinishes && hit.mApplies)
    {
        hit.mFinishes = hit.mKills = hit.mAmount + 0.1f >= mDowned.mHealth;
        mDowned.mHealth -= hit.mAmount;
        hit.mAmount = 0; // its downed health has taken the hit
    }
    if (hit.mApplies && (hit.mKills || event.mType == kMeleeDamage))
    {
        ApplyDownRules(event, hit);
    }
    // A character in its last stand has already been reported dead.
    hit.mIsReported = !(hit.mWasDown && mType == CharacterType::LastStand);
    mDownedByHit = mDowned;
    if (hit.mWasDown && hit.mFinishes)
    {
        mDownedByHit.mIsInLastStand = before.mIsInLastStand;
        mDownedByHit.mIsLying = before.mIsLying;
        mDownedByHit.mLiesForGood = true;
    }
    if (hit.mFinishes)
    {
        ClearDownedState(); // else it can't die
    }
}

void Actor::TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal)
{
    const bool wasAlive = GetHealth() > 0;
    if (!AcceptsDamageInTank(event))
    {
        return;
    }
    GamePhysicalObject::TakeDamage(event, isCounted, isLocal);
    if (!IsEntityLive(*this) || GetHealth() > 0 || !wasAlive)
    {
        return;
    }
    if (mDowned.mIsLying)
    {
        LieDown();
    }
    if (!ApplyDeathReaction(event))
    {
        ApplyFinalDeathReaction(event);
    }
    else if (gCharacterHooks.mSpeak)
    {
        gCharacterHooks.mSpeak(*this, CharacterSpeech::Death);
    }
}

void Actor::SendDeathNotice()
{
    SendToClientObjects(*this, MessageId::DeathNotice);
}

bool Actor::ApplyDeathReaction(const DamageEvent &event)
{
    if (mHasSentDeathNotice)
    {
        return false;
    }
    const bool isHeard = event.mIsQuiet || event.mIsSpecialTarget || event.mHitsHead;
    if (!isHeard && mPosture != Posture::Down &&
        !GetBlueprintBool(FindBlueprint(kDamageTypeCategory, event.mType), DamageTypeAttribute::kIsFinishing, false))
    {
        return true;
    }
    mHasSentDeathNotice = !event.mIsQuiet && (event.mIsSpecialTarget || !event.mHitsHead);
    SendDeathNotice();
    return false;
}

bool Actor::ApplyFinalDeathReaction(const DamageEvent &event)
{
    if (mHasSentDeathNotice)
    {
        return false;
    }
    const bool isLoud = event.mIsQuiet ? event.mType == kMeleeDamage
                                       : !event.mHitsHead && (event.mIsSpecialTarget || mPosture == Posture::Down);
    if (isLoud)
    {
        mHasSentDeathNotice = true;
        SendDeathNotice();
        return false;
    }
    return event.mIsQuiet || event.mHitsHead;
}

void Actor::Kill()
{
    if (mDowned.mIsInLastStand || mDowned.mIsLying || mDowned.mLiesForGood)
    {
        return; // it lies, and can still be finished or get up
    }
    EndRevive();
    if (Actor *target = FindActor(mReviveTarget))
    {
        target->EndRevive();
    }
    mHealthChange.mIsRunning = false;
    mFlags.mCarriesFlag = false;
    if (mPlayer == kNoEntity)
    {
        DropWeapon(*this);
    }
    GamePhysicalObject::Kill();
    if (ActorClient *client = FindClient())
    {
        client->NoteDeath();
    }
}

bool Actor::IsOffsetClear(const Vector3 &offset) const
{
    const Vector3 position = GetPosition();
    const Vector3 target = position + ToWorld(GetOrientation(), offset);
    Vector3 way = target - position;
    const f32 length = NormaliseVector3(way);
    RayQuery query;
    query.mStart = position + kWorldUp * 0.5f;
    query.mDirection = way;
    query.mLength = length + 1.5f;
    query.mIgnoredEntity = GetId();
    RayHit hit;
    if (length > 0 && CastRay(query, hit))
    {
        return false;
    }
    const auto hasGround = [](const Vector3 &place)
    {
        RayQuery down;
        down.mStart = place + kWorldUp * 0.1f;
        down.mDirection = kWorldDown;
        down.mLength = 1;
        RayHit ground;
        return RayTestStaticWorld(down, ground) && ground.mDistance <= 0.15f;
    };
    return hasGround(target) && hasGround(target + way * 1.5f);
}

f32 Actor::GetHealthToCome() const
{
    const HealthChange &change = mHealthChange;
    return change.mIsRunning && change.mDuration > 0 ? change.mAmount * (1 - change.mElapsed / change.mDuration) : 0;
}

void Actor::Heal(f32 health, f32 duration)
{
    if (GetHealth() <= 0 || health <= 0)
    {
        return;
    }
    // Adds what the previous healing hasn't given yet.
    mHealthChange = {.mIsRunning = true, .mAmount = health + GetHealthToCome(), .mDuration = std::fmax(duration, 0.0f)};
}
}
