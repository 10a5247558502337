#include "core/time/frame_timer.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/damage_event.h"
#include "game/characters/item_holder.h"
#include "game/characters/kill_report.h"
#include "game/moves/player/player_object.h"
#include "game/objects/game_physical_object.h"
#include "game/objects/object_hooks.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"
#include "world/blast_definition.h"

#include <cmath>

namespace Kovra
{
bool gIsDamageOff = false;

// Hits, once the target's damage table has been applied.

void GamePhysicalObject::ApplyTypeRules(HitDecision &hit) const
{
    if (IsNotPlayerSide() && !GetBlueprintBool(hit.mType, DamageTypeAttribute::kHurtsOthers, true))
    {
        hit.mFinishes = hit.mApplies = false;
    }
    if (IsPlayerSide() && !GetBlueprintBool(hit.mType, DamageTypeAttribute::kHurtsPlayers, true))
    {
        hit.mFinishes = hit.mLasts = false;
        hit.mAmount = 0;
    }
}

void GamePhysicalObject::DecideHit(const DamageEvent &, HitDecision &hit)
{
    hit.mKills = hit.mIsCounted || hit.mFinishes || (hit.mAmount >= mHealth && !hit.mWasDown);
}

void GamePhysicalObject::TakeDamage(const DamageEvent &event, bool isCounted, bool)
{
    if (!IsEntityLive(*this) || !AcceptsDamage(event))
    {
        return;
    }
    const bool wasDead = mHealth <= 0;
    HitDecision hit{.mType = FindBlueprint(kDamageTypeCategory, event.mType),
                    .mCredited = event.mSecondId != kNoEntity ? event.mSecondId : event.mInstigator,
                    .mAmount = event.mAmount,
                    .mIsCounted = isCounted,
                    .mWasDown = IsDown()};
    hit.mApplies = (IsDamageable() && !wasDead && !gIsDamageOff) || hit.mWasDown;
    if (IsPlayerSide() && !IsAdversarialGame() && IsBulletCamActive())
    {
        hit.mApplies = false;
    }
    hit.mFinishes = IsFinishedBy(event, hit.mType);
    ApplyTypeRules(hit);
    if (hit.mApplies)
    {
        mLastAttacker = RemembersAttacker() ? hit.mCredited : mLastAttacker;
        DecideHit(event, hit);
        if (hit.mKills)
        {
            OnKilled(hit.mCredited);
        }
        if (hit.mAmount > 0)
        {
            ApplyDamageToHealth(hit.mAmount);
        }
        if (hit.mFinishes)
        {
            Kill();
        }
        if (hit.mLasts)
        {
            StartDamageOverTime(hit, event.mType);
        }
    }

    DamageRecord record = MakeDamageRecord(event);
    record.mInstigator = hit.mCredited;
    record.mAmount = hit.mApplies ? hit.mAmount : 0;
    record.mWasDown = hit.mWasDown;
    const GamePhysicalObject *attacker = FindGamePhysicalObject(hit.mCredited);
    if (record.mDistance < 0 && attacker)
    {
        record.mDistance = Length3(attacker->GetPosition() - GetPosition());
    }
    const bool hasDied = !wasDead && mHealth <= 0;
    SendDamageToClients(record, hasDied);
    OnDamaged(record);
    // An inactive body would fly off as soon as it becomes active again.
    if (PhysicsComponent *physics = GetPhysicsComponent();
        physics && event.mImpulse != 0 && !physics->IsPhysicsBodyInactive())
    {
        physics->WakeComponentBody();
        ApplyImpulse(Normalised(event.mDirection) * event.mImpulse, event.mPosition);
    }
    if ((hasDied || hit.mFinishes) && hit.mIsReported)
    {
        DamageEvent death = event;
        death.mDistance = record.mDistance;
        ScoreObjectKill(death);
    }
}

void GamePhysicalObject::SendDamageToClients(const DamageRecord &record, bool isReliable)
{
    EntityMessage *message = CreateDamageRecordMessage(record);
    if (message)
    {
        message->mReliable = isReliable;
        SendEntityMessage(*this, message, ToClientObjects);
    }
}

void GamePhysicalObject::ApplyDamageToHealth(f32 amount)
{
    if (!IsDamageable() || mHealth <= 0 || IsMarkedForDestroy() || gIsDamageOff)
    {
        return;
    }
    const f32 before = mHealth;
    mHealth -= amount;
    if (!(mHealth > 0))
    {
        mHealth = 0;
        Kill();
    }
    FireScaledThresholdEvents(*this, before, mHealth, mMaximumHealth);
}

void GamePhysicalObject::RefillGauge(f32 seconds)
{
    HealthChange &change = mHealthChange;
    if (mHealth <= 0)
    {
        return;
    }
    const f32 time = std::fmin(seconds, change.mDuration - change.mElapsed);
    const f32 step = change.mDuration > 0 ? change.mAmount / change.mDuration * time : change.mAmount;
    change.mElapsed += seconds;
    if (!change.mDrains || change.mAddsAtOnce)
    {
        mHealth += change.mDrains ? change.mAmount : step;
        change.mIsRunning = change.mDrains || mHealth <= mMaximumHealth;
        change.mAddsAtOnce = false;
        mHealth = std::fmin(mHealth, mMaximumHealth);
    }
    else
    {
        mHealth -= step;
        change.mIsRunning = mHealth >= change.mFloor;
    }
    if (change.mElapsed >= change.mDuration || !change.mIsRunning)
    {
        change.mIsRunning = false;
        change.mElapsed = 0;
    }
}

// Damage over time, such as fire

void GamePhysicalObject::StartDamageOverTime(const HitDecision &hit, NameHash type)
{
    Wake();
    const f32 duration = GetBlueprintFloat(hit.mType, DamageTypeAttribute::kLastingTime, 0);
    const f32 total = GetBlueprintFloat(hit.mType, DamageTypeAttribute::kLastingTotal, 0);
    if (duration > 0 && total > 0)
    {
        mBurnTimeLeft = duration;
        mBurnRate = total / duration;
        mBurnType = type;
        mBurnCredited = hit.mCredited;
        SetStatusEffect(GetBlueprintInt(hit.mType, DamageTypeAttribute::kStatusEffect, 0));
    }
}

void GamePhysicalObject::EndDamageOverTime()
{
    mBurnTimeLeft = mBurnRate = 0;
    SetStatusEffect(0);
}

void GamePhysicalObject::ApplyDamageOverTime()
{
    if (mBurnTimeLeft <= 0 || mBurnRate <= 0)
    {
        return;
    }
    const f32 frame = gFrameTimer.mScaledFrameTime;
    const f32 time = frame < mBurnTimeLeft ? frame : mBurnTimeLeft;
    mBurnTimeLeft -= time;
    const f32 amount = mBurnRate * time;
    const bool isDeadly = mHealth > 0 && amount >= mHealth;
    if (isDeadly)
    {
        // A hit like any other: players may go down instead, and somebody gets the credit.
        TakeDamage(MakeDamageEvent(mBurnType, GetId(), amount, mBurnCredited), false, true);
    }
    if (isDeadly || mBurnTimeLeft <= 0)
    {
        EndDamageOverTime();
    }
    if (!isDeadly)
    {
        ApplyDamageToHealth(amount);
    }
}

// Explosions

void GamePhysicalObject::ApplyBlastImpulse(const Vector3 &origin, const Vector3 &, const BlastDefinition &blast)
{
    Vector3 centre;
    f32 radius;
    if (!GetTargetSphere(centre, radius))
    {
        return;
    }
    Vector3 direction = centre - origin;
    if (Dot3(direction, direction) < 1e-6f)
    {
        direction.y = -1;
    }
    const f32 distance = NormaliseVector3(direction);
    DamageEvent event = MakeDamageEvent(blast.mDamageType, GetId(), blast.GetDamage(distance));
    event.mPosition = centre;
    event.mDirection = direction;
    event.mNormal = -direction;
    event.mImpulse = blast.GetImpulse(distance);
    TakeDamage(event, false, true);
}

// Messages about hits and items

bool GamePhysicalObject::HandleDamageMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::Damage:
    case MessageId::PackedDamage:
        if (DamageEvent event; ReadDamageEvent(message, event) && FilterDuplicateDamageEvent(event, message.mTimeStamp))
        {
            ApplyDamageEvent(event);
        }
        return true;
    case MessageId::SelectItem:
    case MessageId::ChangeItem:
    case MessageId::ItemCount:
    case MessageId::ItemCleared:
        if (ItemHolder *inventory = GetInventory())
        {
            inventory->DispatchItemMessage(message);
        }
        RepostEntityMessage(message, ToClientObjects, GetId());
        return true;
    default:
        return false;
    }
}
}
