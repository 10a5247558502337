// Players of a co-operative game don't die at once: they go down, and others can help them up. Some enemies get up
// again by themselves.

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/down_rules.h"
#include "game/characters/player_info.h"
#include "game/moves/framework/move_requests.h"
#include "game/objects/markup_volume.h"
#include "game/objects/object_hooks.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr u16 kRevivedByHitEvent = 10025;
static constexpr f32 kReviveTime = 5;                              // seconds that helping somebody up takes
static constexpr u32 kUprightCategory = ~0u, kDownedCategory = 16; // of the body

DownRules gDownRules;

void DownRules::Read(const Blueprint *rules)
{
    mSecondChance = GetBlueprintFloat(rules, AiRulesAttribute::kRisingChance, mSecondChance);
    mSecondDelay = GetBlueprintFloat(rules, AiRulesAttribute::kRisingPause, mSecondDelay);
    mIsExtended = mIsExtended || mSecondChance > 0;
}

bool Actor::CanBeDowned() const
{
    const i32 limit = GetBlueprintInteger(FindObjectBlueprint(*this), ActorAttribute::kDownLimit, 0);
    return !mDowned.mIsLying && !mDowned.mLiesForGood && (limit == -1 || static_cast<i32>(mDowned.mCount) < limit);
}

f32 Actor::GetDownTime() const
{
    return IsNotPlayerSide() ? mDowned.mAiDownTime : mDowned.mPlayerDownTime;
}

void Actor::SetDownedCollision()
{
    if (PhysicsComponent *body = GetPhysicsComponent(); body && IsPlayerSide())
    {
        body->SetPhysicsBodyCollisionCategory(kDownedCategory);
    }
}

void Actor::StartDownedProtection()
{
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    mHealth = GetBlueprintFloat(blueprint, ActorAttribute::kDownedHealth, 50);
    mDowned.mProtectionTime = GetBlueprintFloat(blueprint, ActorAttribute::kDownedProtection, 5);
    if (mFlags.mIsHostSteered)
    {
        SendEntityMessage(*this, CreateEntityMessage(MessageId::ProtectionStarts));
    }
}

void Actor::EnterSecondDownedState()
{
    mDowned.mIsInLastStand = false;
    mDowned.mIsLying = true;
    SetDownedPose(false);
}

void Actor::ClearDownedState()
{
    mDowned.mIsInLastStand = mDowned.mIsLying = mDowned.mLiesForGood = false;
    mDowned.mWasByHit = mDowned.mWasByRevive = false;
    mDowned.mHealth = GetMaximumHealth();
    SetDownedPose(false);
}

void Actor::SetDownedPose(bool isHeld)
{
    mFlags.mHoldsDownedPose = isHeld;
}

void Actor::MarkRevivedByHit()
{
    mDowned.mWasRevivedByHit = true;
    FireEvent(kRevivedByHitEvent);
}

// Hits that put a character down instead of killing it

void Actor::TellSurvivedHit(bool wasDown)
{
    SendToClientObjects(*this, CreateEntityMessage(MessageId::SurvivedHit, FlagPayload{wasDown}, GetClassId()));
}

void Actor::ApplyDownRules(const DamageEvent &event, HitDecision &hit)
{
    const bool isCoop = IsCoopMultiplayerGame();
    if (mPosture == Posture::Down)
    {
        if (IsPlayerSide() && !mFlags.mHoldsDownedPose && isCoop && GetDownTime() > 0)
        {
            mFlags.mIsDownAndOut = true;
            hit.mAmount = GetHealth() - 2;
            hit.mKills = hit.mFinishes = false;
            TellSurvivedHit(true);
        }
        return;
    }
    if (IsPlayerSide())
    {
        if (hit.mKills && isCoop && GetPlayerInfos().GetCount() > 1 && GetDownTime() > 0)
        {
            hit.mAmount = 0;
            hit.mKills = hit.mFinishes = hit.mLasts = false;
            SetActorConditionState(Posture::Down);
            StartDownTimer();
            SetDownedCollision();
            StartDownedProtection();
            TellSurvivedHit(false);
        }
        return;
    }
    gDownRules.Read(GetAIRulesBlueprint());
    gDownRules.mIsExtended ? ApplyExtendedDownRules(event, hit) : ApplyBasicDownRules(event, hit);
}

/// Finds a point beside the character where it has room to fall.
bool Actor::FindDownPoint(Vector3 &outPosition) const
{
    constexpr Vector3 kOffsets[] = {{0, 0, -1}, {0, 0, 1}, {1, 0, 0}, {-1, 0, 0}};
    for (const Vector3 &offset : kOffsets)
    {
        if (IsOffsetClear(offset))
        {
            outPosition = GetPosition() + ToWorld(GetOrientation(), offset);
            return true;
        }
    }
    return false;
}

void Actor::ApplyBasicDownRules(const DamageEvent &event, HitDecision &hit)
{
    const bool mayFall = !mDowned.mWasByHit && event.mHitsBelly && !event.mIsSpecialTarget && !event.mHitsHead &&
                         !event.mIsQuiet && mPartner == kNoEntity &&
                         RandomFloatInRange(GetThreadRandom(), 0, 100) <= gDownRules.mChance &&
                         gDownRules.mTimer > gDownRules.mDelay;
    Vector3 point;
    if (mayFall && GetBlueprintBool(hit.mType, DamageTypeAttribute::kPutsDownByChance, false) && FindDownPoint(point))
    {
        hit.mAmount = GetHealth() - 5;
        hit.mKills = false;
        SetActorConditionState(Posture::Down);
        StartDownTimer();
        gDownRules.mTimer = 0;
    }
}

void Actor::ApplyExtendedDownRules(const DamageEvent &event, HitDecision &hit)
{
    if (!hit.mKills)
    {
        return; // or a blow that it survives would make it lie down with its body upright
    }
    const bool wasMarked = mDowned.mWasByHit || mDowned.mWasByRevive;
    ClearDownedState();
    const bool finishes = mType == CharacterType::Suicide || mType == CharacterType::LastStand;
    const bool putsDown = GetBlueprintBool(hit.mType, DamageTypeAttribute::kPutsDown, true);
    const bool isMelee = event.mType == kMeleeDamage;
    const bool resurrects = hit.mType && !hit.mFinishes && (event.mType == kResurrectDamage || (isMelee && !finishes));
    Vector3 point;
    if ((CanBeDowned() || resurrects) && !wasMarked && mType != CharacterType::Big && mType != CharacterType::Suicide &&
        GetAi())
    {
        const bool isChosen = resurrects || (RandomFloatInRange(GetThreadRandom(), 0, 100) < gDownRules.mSecondChance &&
                                             gDownRules.mSecondTimer > gDownRules.mSecondDelay);
        const bool headCounts =
            !event.mHitsHead || GetBlueprintBool(hit.mType, DamageTypeAttribute::kSparesHeads, true);
        if (isChosen && putsDown && headCounts && (event.mType == kResurrectDamage || FindDownPoint(point)))
        {
            EnterSecondDownedState();
            gDownRules.mSecondTimer = 0;
            mDowned.mWasByHit = !resurrects;
            mDowned.mWasByRevive = resurrects;
            mDowned.mHealth = isMelee ? GetHealth() : GetMaximumHealth();
        }
    }
    if (!mDowned.mIsLying && putsDown && !mFlags.mIsInMarkup &&
        GetBlueprintBool(FindObjectBlueprint(*this), ActorAttribute::kHasLastStand, false) && FindDownPoint(point))
    {
        mDowned.mIsInLastStand = mDowned.mWasByHit = true;
        mDowned.mHealth = GetMaximumHealth();
        StartDownTimer();
    }
    if (mType == CharacterType::Special)
    {
        if (event.mType != kFinalDamage)
        {
            MarkRevivedByHit();
            SetAiInvulnerable(true);
            mHealth = GetMaximumHealth();
            hit.mAmount = 0;
            hit.mKills = hit.mFinishes = false;
        }
        SendReliably(*this, CreateEntityMessage(MessageId::ResetKillFactor, WordPayload{GetId()}), ToAllMachines);
    }
}

// Each frame

void Actor::UpdateMarkupVolumeFlags()
{
    const MarkupVolume *volume = FindMarkupVolumeAt(GetPosition(), mDowned.mMarkupVolume);
    mDowned.mMarkupVolume = volume ? volume->GetId() : mDowned.mMarkupVolume;
    mFlags.mIsInMarkup = volume && volume->mForbidsLastStand;
    mFlags.mHasLowVisibility = volume && volume->mHidesCharacters;
}

void Actor::UpdateDowned()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    mDowned.mProtectionTime = std::max(mDowned.mProtectionTime - time, 0.0f);
    if (mDowned.mIsLying && IsNotPlayerSide())
    {
        UpdateLying();
        return;
    }
    const bool canBeRevived = mPosture == Posture::Down && GetHealth() > 0;
    if (!mDowned.mIsInLastStand && (!canBeRevived || IsBeingRevived() || IsHeldByScene()))
    {
        return; // nobody could revive him in a scene
    }
    mDowned.mDownTimer -= time;
    if (mDowned.mDownTimer <= 0)
    {
        mDowned.mDownTimer = 0;
        ClearDownedState();
        Kill();
    }
}

// Enemies that get up again

/// Call it when a hit has put it down. It has no health, and its AI is paused.
void Actor::LieDown()
{
    StartDownTimer();
    SetAiPaused(true);
}

void Actor::UpdateLying()
{
    mDowned.mDownTimer -= gFrameTimer.mScaledFrameTime;
    if (mDowned.mDownTimer > 0 || mCarrier != kNoEntity)
    {
        return;
    }
    if (GetHealth() <= 0)
    {
        RiseAgain();
        return;
    }
    // The move that was to raise it hasn't begun: makes it stand, so that it doesn't fight lying down.
    if (ActorClient *client = FindClient())
    {
        client->LeaveRagdoll(GetPosition(), GetOrientation());
        client->ResetRecoveryState();
        client->SetCharacterPosture(Posture::Stand, true);
    }
    ClearDownedState();
    MarkRevived();
    SetAiPaused(false);
}

/// Returns where a lying character will stand up: on the ground below its hips, facing where its feet point, or the
/// opposite way if it lies on its face.
static BodyPlace FindUprightPlace(const Vector3 &hips, const Matrix3 &lying)
{
    constexpr f32 kReach = 1; // metres
    const Vector3 feet = ToWorld(lying, kWorldDown);
    Vector3 heading = {feet.x, 0, feet.z};
    if (NormaliseVector3(heading) < 0.1f)
    {
        heading = Normalised({lying.GetForward().x, 0, lying.GetForward().z + 1e-3f});
    }
    heading = lying.GetForward().y > 0 ? -heading : heading;
    RayHit ground;
    const bool isFound = RayTestStaticWorld({.mStart = hips, .mDirection = kWorldDown, .mLength = kReach}, ground);
    return {hips + kWorldDown * (isFound ? ground.mDistance : 0), MatrixFromDirection(heading)};
}

void Actor::RiseAgain()
{
    constexpr f32 kPatience = 3; // seconds, for the move to begin
    ActorClient *client = FindClient();
    const NameHash clips = GetBlueprintInt(FindObjectBlueprint(*this), ActorAttribute::kRisingClips, 0);
    if (!client || clips == 0)
    {
        ClearDownedState();
        Kill();
        return;
    }
    const BodyPlace place = FindUprightPlace(client->GetPosition(), client->GetOrientation());
    client->SetHealth(std::clamp(mDowned.mHealth, 1.0f, GetMaximumHealth()));
    SetTransform(place.mPosition, place.mOrientation, false);
    mDowned.mDownTimer = kPatience;
    ResurrectMoveRequest request;
    request.mMove = MoveId::kResurrectRecover;
    request.mFlags = MoveForced; // it may have died in the middle of another one
    request.mPosition = place.mPosition;
    request.mDirection = place.mOrientation.GetForward();
    request.mAnimationSet = clips;
    SendEntityMessage(*this, CreateEntityMessage(MessageId::RequestMove, request));
}

void Actor::StartRevive(EntityId reviver, f32 deadline)
{
    if (mPosture != Posture::Down || GetHealth() <= 0 || IsBeingRevived())
    {
        return;
    }
    const f32 late = deadline > 0 ? std::clamp(gFrameTimer.mGameClock - deadline, 0.0f, 1.0f) : 0;
    mRevive = {.mReviver = reviver, .mRate = 1 - late, .mTimeLeft = kReviveTime, .mDuration = kReviveTime};
    if (Actor *helper = FindActor(reviver))
    {
        helper->mReviveTarget = GetId();
    }
}

void Actor::EndRevive()
{
    if (Actor *helper = FindActor(mRevive.mReviver); helper && helper->mReviveTarget == GetId())
    {
        helper->mReviveTarget = kNoEntity;
    }
    mRevive = {};
}

void Actor::UpdateRevive()
{
    if (!IsBeingRevived())
    {
        return;
    }
    const Actor *helper = FindActor(mRevive.mReviver);
    if (!helper || helper->GetHealth() <= 0 || helper->GetPosture() == Posture::Down || mPosture != Posture::Down ||
        GetHealth() <= 0)
    {
        EndRevive();
        return;
    }
    mRevive.mTimeLeft -= mRevive.mRate * gFrameTimer.mScaledFrameTime;
    if (mRevive.mTimeLeft > 0)
    {
        return;
    }
    EndRevive();
    ClearDownedState();
    mFlags.mIsDownAndOut = false;
    mHealth = GetMaximumHealth() / 2;
    MarkRevived();
    SetActorConditionState(Posture::Stand);
}

void Actor::ResetRecoveryState()
{
    mDowned.mCount += mDowned.mWasByHit;
    mDowned.mWasRevivedByHit = false;
    mDowned.mWasByHit = mDowned.mWasByRevive = mDowned.mIsLying = false;
}

void Actor::MarkRevived()
{
    mHasSentDeathNotice = false;
    if (GetHealth() > 0)
    {
        SetCollisionsOff(false);
        if (PhysicsComponent *body = GetPhysicsComponent())
        {
            body->SetPhysicsBodyCollisionCategory(kUprightCategory);
        }
    }
}
}
