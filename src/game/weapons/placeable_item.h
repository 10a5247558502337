#pragma once

#include "core/maths/quaternion.h"
#include "game/objects/model_row.h"
#include "game/weapons/carried_model.h"
#include "game/weapons/item.h"
#include "game/weapons/item_clip.h"

namespace Kovra
{
class ActorClient;

/// A place on the ground, and how a thing lies there.
struct GroundPlace
{
    Vector3 mPosition;
    Matrix3 mOrientation;
};

/// Ground in front of somebody, `distance` metres away, that isn't steeper than 45 degrees. isFlat: other ground around
/// the place counts too, so that nothing hangs over an edge.
bool ProbePlacement(const ActorClient &owner, f32 distance, f32 height, bool isFlat, GroundPlace &outPlace);

/// Mines and charges: its owner lays one on the ground in front of him.
class PlaceableItem : public Item
{
public:
    PlaceableItem(InventoryCategory &category, NameHash id);

    void LoadItemData() override;
    void ReleaseFromOwner() override { mInHand.Drop(); }
    bool CanUseNow() const override;
    bool CanUseItem(u8 action, u8 parameter) const override;
    SpeedClass GetMaxMoveLevel() const override;
    void OnItemStateChanged(ItemState before, ItemState now) override;
    void UpdateItemLocal() override;
    void UpdateItemMirror() override;

    /// How far off a part of it may lie, metres.
    virtual f32 GetReach() const { return mProbeDistance; }
    /// Looks once in a frame, however often it is asked.
    bool IsPlacementValid() const;

protected:
    /// Tells the entity half to lay it, with a wire from there to the place or without, and takes it from the others.
    void AnnounceItemUse(const GroundPlace &place, const GroundPlace *wireEnd);
    const GroundPlace &GetPlace() const { return mPlace; }
    /// Each frame: what he lays is in his hand from when he takes it until it lies there.
    void UpdateHand(NameHash model);

    ItemClip mClip;

private:
    f32 mProbeDistance = 2, mProbeHeight = 0.5f; // metres
    i32 mPlacementMode = 0;                      // 1: the ground isn't looked at again while it is laid
    bool mIsLaid = false;
    CarriedModel mInHand;

    mutable GroundPlace mPlace;
    mutable u32 mProbeFrame = ~0u;
    mutable bool mIsValid = false;
};

/// A trip-mine: laid first, then its owner carries the wire to where it is to end.
class CarriedPlaceableItem : public PlaceableItem
{
public:
    CarriedPlaceableItem(InventoryCategory &category, NameHash id);

    void LoadItemData() override;
    bool CanUseNow() const override;
    bool RequestItemUse(bool atOnce, u8 parameter) override;
    Posture GetPostureOverride() const override;
    SpeedClass GetMaxMoveLevel() const override;
    bool WaitsForRelease() const override { return GetState() == ItemState::Acting; }
    f32 GetReach() const override { return PlaceableItem::GetReach() + mSlack * mMostLength; }
    void OnItemStateChanged(ItemState before, ItemState now) override;
    void UpdateItemLocal() override;
    void UpdateItemMirror() override;
    void UpdateItemEffects() override;

private:
    bool IsWireValid() const;

    GroundPlace mAnchor;
    f32 mLeastLength = 0, mMostLength = 10; // metres
    f32 mSlack = 1.05f;
    f32 mTimeLimit = 2; // seconds beyond that
    f32 mOutOfRangeSince = 0;
    bool mIsCancelled = false;
    ModelRow mMine, mWire, mPeg;
};
}
