#include "game/weapons/placeable_item.h"

#include "animation/clip_tags.h"
#include "core/time/frame_timer.h"
#include "entity/classes/triggers/action_trigger.h"
#include "entity/messages/message_router.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/actor_client.h"
#include "game/characters/actor_state.h"
#include "game/characters/character_types.h"
#include "game/characters/game_statistics.h"
#include "game/characters/item_holder.h"
#include "game/objects/thing_attributes.h"
#include "game/objects/trap.h"
#include "game/weapons/consumable_item.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/item_types.h"
#include "game/weapons/shot_score.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kLongestState = 5; // seconds: messages may be lost
static constexpr u8 kCancel = 2;

// The ground

/// Finds the ground straight below. Returns false if there is none, or if it is a ceiling.
static bool FindGround(const Vector3 &from, Vector3 &outPoint, Vector3 &outNormal)
{
    RayQuery query;
    query.mStart = from;
    query.mDirection = kWorldDown;
    query.mLength = 2;
    RayHit hit;
    if (!RayTestStaticWorld(query, hit) || hit.mNormal.y >= 0)
    {
        return false;
    }
    outPoint = from + kWorldDown * hit.mDistance;
    outNormal = hit.mNormal;
    return true;
}

bool ProbePlacement(const ActorClient &owner, f32 distance, f32 height, bool isFlat, GroundPlace &outPlace)
{
    constexpr f32 kSteepest = 0.70710677f; // cosine of 45 degrees
    constexpr f32 kAround = 0.15f;         // metres
    const Vector3 facing = owner.GetFacing();
    const Vector3 ahead = Normalised(Vector3{facing.x, 0, facing.z});
    const Vector3 above = owner.GetPosition() + kWorldUp * (height + 0.5f);
    RayQuery way; // places behind a wall can't be reached
    way.mStart = above;
    way.mDirection = ahead;
    way.mLength = distance + kAround;
    RayHit wall;
    Vector3 normal;
    if (RayTestStaticWorld(way, wall) || !FindGround(above + ahead * distance, outPlace.mPosition, normal))
    {
        return false;
    }
    if (isFlat)
    {
        Vector3 points[3];
        f32 mean = 0;
        for (u32 i = 0; i < 3; ++i)
        {
            const f32 angle = 2 * kPi / 3 * static_cast<f32>(i);
            const Vector3 side = ahead * std::cos(angle) + Cross3(kWorldUp, ahead) * std::sin(angle);
            Vector3 ignored;
            if (!FindGround(outPlace.mPosition + side * kAround + kWorldUp * height, points[i], ignored))
            {
                return false;
            }
            mean += points[i].y / 3;
        }
        if (mean < outPlace.mPosition.y) // the place lies in a hollow
        {
            outPlace.mPosition.y = mean;
            normal = Normalised(Cross3(points[1] - points[0], points[2] - points[0]));
            normal = normal.y > 0 ? -normal : normal;
        }
    }
    if (-normal.y < kSteepest)
    {
        return false;
    }
    outPlace.mOrientation = BasisFromDirection(normal, ahead);
    return true;
}

// Items that are placed at once

PlaceableItem::PlaceableItem(InventoryCategory &category, NameHash id) : Item(ItemKind::Placeable, category, id)
{
    AllowStates(0x40);
}

void PlaceableItem::LoadItemData()
{
    Item::LoadItemData();
    const Blueprint *data = GetDataRecord();
    mProbeDistance = GetBlueprintFloat(data, 1062940391, 2);
    mProbeHeight = GetBlueprintFloat(data, 0xF9FF2197, 0.5f);
    mPlacementMode = GetBlueprintInteger(data, TrapAttribute::kKind, 0);
}

bool PlaceableItem::IsPlacementValid() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    if (mProbeFrame != gFrameTimer.mFrameCounter)
    {
        mProbeFrame = gFrameTimer.mFrameCounter;
        GroundPlace place;
        // From a vehicle's bed he would lay it on the road below.
        const bool isOnVehicle = owner && GetHolder().HasAuthority() && FindVehicleBelow(*owner);
        mIsValid =
            owner && !isOnVehicle && ProbePlacement(*owner, mProbeDistance, mProbeHeight, mPlacementMode != 1, place);
        mPlace = mIsValid ? place : mPlace;
    }
    return mIsValid;
}

bool PlaceableItem::CanUseNow() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    return !IsEmpty() && owner && !owner->IsProne() && !owner->IsDowned() && GetHolder().AllowsItemUse() &&
           IsPlacementValid();
}

bool PlaceableItem::CanUseItem(u8 action, u8 parameter) const
{
    return CanUseBesideWeapon(*this) && Item::CanUseItem(action, parameter);
}

SpeedClass PlaceableItem::GetMaxMoveLevel() const
{
    return TestItemStateForAction(GetState(), false) ? SpeedClass::Idle : SpeedClass::Sprint;
}

void PlaceableItem::AnnounceItemUse(const GroundPlace &place, const GroundPlace *wireEnd)
{
    constexpr NameHash kMinePlaced = 0xFD66961B, kWirePlaced = 0x5A1291C1;
    PlacementRecord record{
        .mPosition = place.mPosition, .mRotation = QuaternionFromMatrix3(place.mOrientation), .mItem = GetId()};
    if (wireEnd)
    {
        record.mWireEnd = wireEnd->mPosition;
        record.mPegRotation = QuaternionFromMatrix3(wireEnd->mOrientation);
    }
    const u32 size = wireEnd ? sizeof(record) : kPlacementSizeWithoutWire;
    if (EntityMessage *message = CreateEntityMessage(MessageId::PlaceItem, size))
    {
        __builtin_memcpy(message->mPayload, &record, size);
        message->mAddress = message->mSecondId = GetHolder().GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
    TellItemUse();
    const ActorClient *owner = GetHolder().GetActorClient();
    if (owner && QueryOwnerState(GetHolder()))
    {
        if (owner->IsControlledByPlayer())
        {
            const bool isSatchel = mPlacementMode == static_cast<i32>(TrapKind::Satchel);
            AddToStatistic(wireEnd     ? Statistic::WiresLaid
                           : isSatchel ? Statistic::SatchelsLaid
                                       : Statistic::MinesLaid,
                           1);
        }
        if (wireEnd || mItemType == ItemType::kMine)
        {
            FireActionTriggers(wireEnd ? kWirePlaced : kMinePlaced);
        }
    }
    RemoveCount(1);
    StartCameraShake(0xAB3ABBE4, GetHolder().GetOwnerId());
}

void PlaceableItem::UpdateHand(NameHash model)
{
    constexpr NameHash kHand = HashName("LeftHand");
    const f32 time = GetTimeInState();
    const bool isHeld = mClip.IsPlaying() && GetState() >= ItemState::Starting && GetState() <= ItemState::Recovering &&
                        mClip.HasPassed(ClipTag::ThingToHand, time) && !mClip.HasPassed(ClipTag::ThingFromHand, time);
    if (isHeld)
    {
        mInHand.Hang(GetHolder().GetActorClient()->GetModel(), model, kHand);
    }
    else
    {
        mInHand.Drop();
    }
}

void PlaceableItem::OnItemStateChanged(ItemState before, ItemState now)
{
    Item::OnItemStateChanged(before, now);
    if (now == ItemState::Acting && !GetHolder().IsMirror())
    {
        mIsLaid = false;
        mClip.Play(*this, ThrownAttribute::kReleaseClip);
    }
}

void PlaceableItem::UpdateItemLocal()
{
    const ActorClient *owner = GetHolder().GetActorClient();
    if (!owner)
    {
        return;
    }
    UpdateHand(GetBlueprintInt(GetDataRecord(), ThrownAttribute::kModel, 0));
    if (GetState() != ItemState::Acting || !GetHolder().HasAuthority())
    {
        return;
    }
    const bool isPossible = mIsLaid || mPlacementMode == 1 || IsPlacementValid();
    if (IsOwnerOut() || !isPossible)
    {
        mClip.Stop(*this);
        StepItemState(GetState(), false, kCancel);
        return;
    }
    if (!mIsLaid && mClip.HasPassed(ClipTag::ThingFromHand, GetTimeInState()))
    {
        mIsLaid = true;
        AnnounceItemUse(mPlace, nullptr);
    }
    if (mIsLaid && mClip.IsOver(GetTimeInState()))
    {
        StepItemState(GetState(), false, 0);
    }
}

/// It follows the copy with authority.
void PlaceableItem::UpdateItemMirror() {}

// Items with a wire

static const CarriedPlaceableItem *sPreviewed = nullptr; // the last one that was drawn

CarriedPlaceableItem::CarriedPlaceableItem(InventoryCategory &category, NameHash id) : PlaceableItem(category, id)
{
    AllowStates(0xE0);
}

CarriedPlaceableItem::~CarriedPlaceableItem()
{
    sPreviewed = sPreviewed == this ? nullptr : sPreviewed;
}

void CarriedPlaceableItem::LoadItemData()
{
    PlaceableItem::LoadItemData();
    const Blueprint *data = GetDataRecord();
    mLeastLength = GetBlueprintFloat(data, ItemAttribute::kShortestWire, mLeastLength);
    mMostLength = GetBlueprintFloat(data, ItemAttribute::kLongestWire, mMostLength);
    mSlack = GetBlueprintFloat(data, 0x9DF60A6A, mSlack);
    mTimeLimit = GetBlueprintFloat(data, 1334208690, mTimeLimit);
}

static constexpr Vector3 kWireHeight = kWorldUp * 0.2f;

bool CarriedPlaceableItem::IsWireValid() const
{
    Vector3 way = GetPlace().mPosition - mAnchor.mPosition;
    const f32 length = NormaliseVector3(way);
    if (length < mLeastLength || length > mMostLength)
    {
        return false;
    }
    RayQuery query;
    query.mStart = mAnchor.mPosition + kWireHeight;
    query.mDirection = way;
    query.mLength = length;
    query.mIgnoredEntity = GetHolder().GetOwnerId();
    RayHit hit;
    return !CastRay(query, hit);
}

bool CarriedPlaceableItem::CanUseNow() const
{
    return TestItemStateForAction(GetState(), false) ? IsPlacementValid() && IsWireValid() : PlaceableItem::CanUseNow();
}

/// He crouches, because the wire runs low above the ground.
Posture CarriedPlaceableItem::GetPostureOverride() const
{
    const ActorClient *owner = GetHolder().GetActorClient();
    return GetState() == ItemState::Acting && owner && owner->IsStanding() ? Posture::Crouch : Posture::None;
}

SpeedClass CarriedPlaceableItem::GetMaxMoveLevel() const
{
    return GetState() == ItemState::Acting ? SpeedClass::Slow : PlaceableItem::GetMaxMoveLevel();
}

bool CarriedPlaceableItem::RequestItemUse(bool atOnce, u8 parameter)
{
    if (GetHolder().HasAuthority() && GetState() == ItemState::Acting)
    {
        mIsCancelled = parameter == kCancel || !CanUseNow();
    }
    return Item::RequestItemUse(atOnce, parameter);
}

void CarriedPlaceableItem::OnItemStateChanged(ItemState before, ItemState now)
{
    Item::OnItemStateChanged(before, now);
    if (GetHolder().IsMirror())
    {
        return;
    }
    switch (now)
    {
    case ItemState::Starting:
        mIsCancelled = false;
        mClip.Play(*this, ThrownAttribute::kReleaseClip);
        break;
    case ItemState::Acting:
        mAnchor = GetPlace();
        mOutOfRangeSince = 0;
        break;
    case ItemState::Recovering:
        if (mIsCancelled)
        {
            mClip.Stop(*this);
        }
        else
        {
            mClip.Play(*this, ThrownAttribute::kReleaseClip);
        }
        break;
    default:
        break;
    }
}

void CarriedPlaceableItem::UpdateItemLocal()
{
    const ActorClient *owner = GetHolder().GetActorClient();
    if (!owner)
    {
        return;
    }
    const bool isPeg = GetState() == ItemState::Recovering;
    UpdateHand(GetBlueprintInt(GetDataRecord(), isPeg ? TrapAttribute::kPegModel : ThrownAttribute::kModel, 0));
    if (isPeg && !mIsCancelled && IsOwnerOut())
    {
        mIsCancelled = true;
        mClip.Stop(*this);
    }
    const bool decides = GetHolder().HasAuthority();
    const bool isOver = mClip.IsOver(GetTimeInState()) || GetTimeInState() > kLongestState;
    if (GetState() == ItemState::Starting && isOver)
    {
        BeginItemAction();
    }
    else if (GetState() == ItemState::Acting && decides)
    {
        // An owner who goes too far drops the wire.
        IsPlacementValid();
        const f32 length = Length3(GetPlace().mPosition - mAnchor.mPosition);
        const f32 now = gFrameTimer.mScaledTime;
        mOutOfRangeSince = length <= mSlack * mMostLength ? now : mOutOfRangeSince;
        if (IsOwnerOut() || now - mOutOfRangeSince >= mTimeLimit)
        {
            mIsCancelled = true;
            StepItemState(GetState(), false, kCancel);
        }
        else if (!owner->IsControlledByPlayer())
        {
            mIsCancelled = !CanUseNow();
            StepItemState(GetState(), false, 0);
        }
    }
    else if (GetState() == ItemState::Recovering && isOver)
    {
        if (decides && !mIsCancelled)
        {
            const GroundPlace end = GetPlace();
            mIsCancelled = true; // announced only once
            AnnounceItemUse(mAnchor, &end);
        }
        AdvanceItemState();
    }
}

void CarriedPlaceableItem::UpdateItemMirror()
{
    const Item *decider = FindAuthorityItem(*this);
    if (GetState() == ItemState::Starting)
    {
        BeginItemAction();
    }
    else if (GetState() == ItemState::Recovering &&
             (!decider || !decider->TestItemStateForAction(decider->GetState(), false) ||
              GetTimeInState() > kLongestState))
    {
        AdvanceItemState();
    }
}

/// Returns green or red, unless the difficulty of the weapons has colours of its own.
static Vector3 ReadTint(bool isValid)
{
    static constexpr struct
    {
        NameHash mParts[3];
        Vector3 mStandard;
    } kTints[] = {
        {{HashName("InvalidPlaceRed"), HashName("InvalidPlaceGreen"), HashName("InvalidPlaceBlue")}, {24, 1.6f, 1}},
        {{HashName("ValidPlaceRed"), HashName("ValidPlaceGreen"), HashName("ValidPlaceBlue")}, {2, 16, 4}}};
    const Blueprint *tuning = FindBlueprint(kScoreCategory, gGameSettings.mOptions.mWeaponDifficulty);
    Vector3 tint = kTints[isValid].mStandard;
    for (u32 part = 0; part < 3; ++part)
    {
        tint[part] = GetBlueprintFloat(tuning, kTints[isValid].mParts[part], tint[part]);
    }
    return tint;
}

void CarriedPlaceableItem::TintPreview(const ModelInstance *model, u32, Vector3 &albedo)
{
    if (sPreviewed && model && (sPreviewed->mWire.Contains(model) || sPreviewed->mPeg.Contains(model)))
    {
        albedo = sPreviewed->mTint;
    }
}

/// Previews the trap.
void CarriedPlaceableItem::UpdateItemEffects()
{
    if (GetState() != ItemState::Acting)
    {
        return;
    }
    sPreviewed = this;
    mTint = ReadTint(CanUseNow());
    const Blueprint *data = GetDataRecord();
    const GroundPlace &end = GetPlace();
    mMine.Draw(0, GetBlueprintInt(data, ThrownAttribute::kModel, 0), mAnchor.mPosition, mAnchor.mOrientation);
    DrawWire(mWire,
             GetBlueprintInt(data, TrapAttribute::kWireModel, 0),
             mAnchor.mPosition + kWireHeight,
             end.mPosition + kWireHeight);
    mPeg.Draw(0, GetBlueprintInt(data, TrapAttribute::kPegModel, 0), end.mPosition, end.mOrientation);
}
}
