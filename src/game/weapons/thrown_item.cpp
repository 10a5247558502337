#include "game/weapons/thrown_item.h"

#include "animation/clip_tags.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_client.h"
#include "game/characters/item_holder.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
namespace
{
constexpr f32 kLongestState = 5; // seconds: messages may be lost

// Parameters that end a use.
constexpr u8 kRelease = 1;
constexpr u8 kCancel = 2;
constexpr u8 kGone = 3; // it went off in the hand
}

ThrownItem::ThrownItem(InventoryCategory &category, NameHash id) : Item(ItemKind::Thrown, category, id)
{
    AllowStates(0xE0);
}

ThrownItem::~ThrownItem()
{
    HideArc();
}

void ThrownItem::LoadItemData()
{
    Item::LoadItemData();
    mCooldown = GetBlueprintFloat(GetDataRecord(), ThrownAttribute::kCooldown, mCooldown);
    mModel = GetBlueprintInt(GetDataRecord(), ThrownAttribute::kModel, 0);
    mBeltLocator = GetBlueprintInt(GetDataRecord(), WeaponAttribute::kStowedLocator, 0);
}

bool ThrownItem::CanUseNow() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    const bool waits = owner && owner->IsControlledByPlayer() && gFrameTimer.mScaledTime < mReadyTime;
    return !IsEmpty() && !waits;
}

SpeedClass ThrownItem::GetMaxMoveLevel() const
{
    if (!TestItemStateForAction(GetState(), false))
    {
        return SpeedClass::Sprint;
    }
    const ActorClient *owner = GetHolder().GetActorClient();
    const bool stays = !owner || owner->IsProne() || (GetState() == ItemState::Recovering && !mIsQuick);
    return stays ? SpeedClass::Idle : SpeedClass::Slow;
}

f32 ThrownItem::GetFuseLeft() const
{
    const f32 left = mFuseEnd - gFrameTimer.mScaledTime;
    return left > 0 ? left : 0;
}

// The projectile, which belongs to the entity half

void ThrownItem::SpawnHeldProjectile()
{
    if (mIsSpawned || IsEmpty() || !GetHolder().HasAuthority())
    {
        return;
    }
    mIsSpawned = true;
    mIsTakenBack = false;
    mAssociatedEntity = kNoEntity; // set by its client half
    if (EntityMessage *message =
            CreateEntityMessage(MessageId::LaunchProjectile, LaunchProjectilePayload{.mItem = GetId()}))
    {
        message->mAddress = message->mSecondId = GetHolder().GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
    RemoveCount(1);
}

void ThrownItem::ReleaseThrownItem()
{
    const ActorClient *owner = GetHolder().GetActorClient();
    const ItemDefinition *definition = FindOrCreateItemDefinition(GetId());
    if (!mIsSpawned || !owner || !definition)
    {
        return;
    }
    mIsSpawned = false;
    mReadyTime = gFrameTimer.mScaledTime + mCooldown;
    TellItemUse();
    const Vector3 aim = owner->GetAimDirection();
    const ReleaseProjectilePayload release{.mProjectile = mAssociatedEntity,
                                           .mPosition = FindThrowOrigin(*owner),
                                           .mRotation = QuaternionFromMatrix3(MatrixFromDirection(aim)),
                                           .mVelocity = ComputeLaunchVelocity(aim, definition),
                                           .mFuseLeft = GetFuseLeft()};
    mAssociatedEntity = kNoEntity;
    if (EntityMessage *message = CreateEntityMessage(MessageId::ReleaseProjectile, release))
    {
        message->mAddress = message->mSecondId = GetHolder().GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

/// Puts the item back into the inventory.
void ThrownItem::TakeBack()
{
    if (!mIsSpawned)
    {
        return;
    }
    mIsSpawned = false;
    mIsTakenBack = true;
    DestroyTakenBack();
    AddCount(1);
    if (!RunsEntities())
    {
        return; // the host keeps its own count
    }
    if (EntityMessage *message =
            CreateEntityMessage(MessageId::ItemCount, ItemPayload{GetCategory().GetKey(), GetId(), GetCount()}))
    {
        message->mAddress = message->mSecondId = GetHolder().GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void ThrownItem::DestroyTakenBack()
{
    if (!mIsTakenBack || mAssociatedEntity == kNoEntity)
    {
        return;
    }
    mIsTakenBack = false;
    if (EntityMessage *message = CreateEntityMessage(MessageId::Destroy, 0))
    {
        message->mAddress = std::exchange(mAssociatedEntity, kNoEntity);
        message->mSecondId = GetHolder().GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

// States

bool ThrownItem::RequestItemUse(bool atOnce, u8 parameter)
{
    if (GetHolder().HasAuthority() && TestItemStateForAction(GetState(), false))
    {
        if (parameter == kRelease && GetState() == ItemState::Starting)
        {
            mIsQuick = true;
            SpawnHeldProjectile();
        }
        else if (parameter == kCancel)
        {
            mIsCancelled = true;
            TakeBack();
        }
        else if (parameter == kGone)
        {
            mIsCancelled = true;
            mIsSpawned = false;
        }
    }
    return Item::RequestItemUse(atOnce, parameter);
}

static NameHash ChooseReleaseClip(const ActorClient &thrower, const Blueprint *data)
{
    using namespace ThrownAttribute;
    if (!thrower.IsStanding() || thrower.IsInCoverStance())
    {
        return kLowReleaseClip;
    }
    constexpr f32 kDown = -0.26f, kUp = 0.42f; // sines of 15 and 25 degrees
    const f32 pitch = -thrower.GetAimDirection().y;
    const NameHash clip = pitch < kDown ? kReleaseDownClip : pitch > kUp ? kReleaseUpClip : kReleaseAheadClip;
    return GetBlueprintInt(data, clip, 0) != 0 ? clip : kReleaseClip;
}

void ThrownItem::OnItemStateChanged(ItemState before, ItemState now)
{
    Item::OnItemStateChanged(before, now);
    const ActorClient *owner = GetHolder().GetActorClient();
    if (GetHolder().IsMirror() || !owner)
    {
        return;
    }
    mIsAiming = false;
    HideArc();
    const ItemDefinition *definition = FindOrCreateItemDefinition(GetId());
    switch (now)
    {
    case ItemState::Starting:
        mIsSpawned = mIsQuick = mIsCancelled = false;
        mClip.Play(*this, ThrownAttribute::kWindUpClip, ItemClip::End::KeepsPose);
        break;
    case ItemState::Acting:
        mArcStart = gFrameTimer.mScaledTime;
        mFuseEnd = gFrameTimer.mScaledTime + (definition ? definition->mFuseTime : 0);
        if (!mIsQuick && !mIsCancelled)
        {
            mClip.Play(*this, ThrownAttribute::kHoldClip, ItemClip::End::Never);
        }
        break;
    case ItemState::Recovering:
        if (mIsCancelled)
        {
            mClip.Stop(*this);
        }
        else
        {
            mClip.Play(*this, ChooseReleaseClip(*owner, GetDataRecord()));
        }
        break;
    default:
        break;
    }
}

void ThrownItem::UpdateAiming()
{
    const ActorClient &owner = *GetHolder().GetActorClient();
    if (!mIsCancelled)
    {
        SpawnHeldProjectile();
    }
    // A player aims until he lets go.
    mIsAiming = owner.IsControlledByPlayer() && !mIsQuick && !mIsCancelled && !IsOwnerOut() && GetFuseLeft() > 0;
    if (!mIsAiming)
    {
        StepItemState(GetState(), false, 0);
        return;
    }
    mArc.mDefinition = FindOrCreateItemDefinition(GetId());
    mArc.mThrower = owner.GetId();
    mArc.mStart = FindThrowOrigin(owner);
    mArc.mVelocity = ComputeLaunchVelocity(owner.GetAimDirection(), mArc.mDefinition);
    UpdateThrowArc(mArc);
}

void ThrownItem::UpdateRelease()
{
    if (mIsSpawned && IsOwnerOut())
    {
        TakeBack();
    }
    const bool isLeaving = mClip.HasPassed(ClipTag::ThingFromHand, GetTimeInState()) || GetFuseLeft() <= 0;
    if (mIsSpawned && isLeaving)
    {
        ReleaseThrownItem();
    }
    if ((!mIsSpawned && mClip.IsOver(GetTimeInState())) || GetTimeInState() > kLongestState)
    {
        AdvanceItemState();
    }
}

void ThrownItem::UpdateBelt()
{
    if (IsEmpty() || mBeltLocator == 0)
    {
        mOnBelt.Drop();
        mIsOnBelt = false;
        return;
    }
    mIsOnBelt = mOnBelt.Hang(GetHolder().GetActorClient()->GetModel(), mModel, mBeltLocator);
}

void ThrownItem::UpdateItemLocal()
{
    if (!GetHolder().GetActorClient())
    {
        return;
    }
    UpdateBelt();
    DestroyTakenBack();
    const bool decides = GetHolder().HasAuthority();
    switch (GetState())
    {
    case ItemState::Starting:
        if (!mIsCancelled && mClip.HasPassed(ClipTag::ThingToHand, GetTimeInState()))
        {
            SpawnHeldProjectile();
        }
        if (mClip.IsOver(GetTimeInState()) || GetTimeInState() > kLongestState)
        {
            BeginItemAction();
        }
        break;
    case ItemState::Acting:
        if (decides)
        {
            UpdateAiming();
        }
        break;
    case ItemState::Recovering:
        UpdateRelease();
        break;
    default:
        break;
    }
}

void ThrownItem::UpdateItemMirror()
{
    const Item *decider = FindAuthorityItem(*this);
    const bool isLate = GetTimeInState() > kLongestState;
    if (GetState() == ItemState::Starting)
    {
        if (!decider || decider->GetState() != ItemState::Starting || isLate)
        {
            BeginItemAction();
        }
    }
    else if (GetState() == ItemState::Recovering)
    {
        if (!decider || !decider->TestItemStateForAction(decider->GetState(), false) || isLate)
        {
            AdvanceItemState();
        }
    }
}

/// Lets the arc fade out.
void ThrownItem::HideArc()
{
    StopEffect(mArcEffect, false);
    mArcEffect = kNoEffect;
}

/// Shows the arc that it would take now, and where it would land.
void ThrownItem::UpdateItemEffects()
{
    if (!mIsAiming || !mArc.mDefinition)
    {
        return HideArc();
    }
    if (GetEffectState(mArcEffect) == EffectState::Finished)
    {
        mArcEffect = SpawnEffectAt(mArc.mStart, mArc.mVelocity, mArc.mDefinition->mArcEffect);
    }
    constexpr f32 kFadeIn = 0.25f; // seconds
    const f32 opacity = std::min((gFrameTimer.mScaledTime - mArcStart) / kFadeIn, 1.0f);
    constexpr u32 kFirst = 2; // not right in front of the camera
    SetEffectTrailPoints(mArcEffect, {mArc.mPoints + kFirst, mArc.mPointCount - kFirst});
    SetEffectTrailValue(mArcEffect, opacity);
    if (mArc.mHasLanded && opacity >= 1)
    {
        mMarker.Draw(0,
                     mArc.mDefinition->mLandingEffect,
                     mArc.mLandingPoint + mArc.mLandingNormal * 0.02f,
                     BasisFromAxis(mArc.mLandingNormal));
    }
}
}
