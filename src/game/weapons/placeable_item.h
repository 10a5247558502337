#pragma once

#include "core/maths/quaternion.h"
#include "game/objects/model_row.h"
#include "game/weapons/carried_model.h"
#include "game/weapons/item.h"
#include "game/weapons/item_clip.h"

namespace Kovra
{
class ActorClient;

/// A position on the ground, and the orientation of an object there.
struct GroundPlace
{
    Vector3 mPosition;
    Matrix3 mOrientation;
};

/// Finds ground in front of a character, `distance` metres away, that isn't steeper than 45 degrees. isFlat: checks the
/// ground around it too, so that nothing hangs over an edge.
bool ProbePlacement(const ActorClient &owner, f32 distance, f32 height, bool isFlat, GroundPlace &outPlace);

/// Mines and charges: the owner places one on the ground in front of him.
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

    /// Returns how far away a part of it may be placed, in metres.
    virtual f32 GetReach() const { return mProbeDistance; }
    /// Probes the ground only once a frame, however often it is called.
    bool IsPlacementValid() const;
    /// Returns the last valid place.
    const GroundPlace &GetPlace() const { return mPlace; }

protected:
    /// Tells the entity half to place the item, with a wire from there to wireEnd unless that is null, and takes one
    /// from the owner.
    void AnnounceItemUse(const GroundPlace &place, const GroundPlace *wireEnd);
    /// Each frame: shows the item in the owner's hand from when he takes it until he has placed it.
    void UpdateHand(NameHash model);

    ItemClip mClip;

private:
    f32 mProbeDistance = 2, mProbeHeight = 0.5f; // metres
    i32 mPlacementMode = 0;                      // 1: the ground isn't probed again while it is placed
    bool mIsLaid = false;
    CarriedModel mInHand;

    mutable GroundPlace mPlace;
    mutable u32 mProbeFrame = ~0u;
    mutable bool mIsValid = false;
};

/// A trip mine: its owner places it, then carries the wire to its end.
class CarriedPlaceableItem : public PlaceableItem
{
public:
    CarriedPlaceableItem(InventoryCategory &category, NameHash id);
    ~CarriedPlaceableItem() override;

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

    /// Shows by the colour of wire and peg whether the wire may end there. For gAlbedoHook.
    static void TintPreview(const ModelInstance *model, u32 materialClass, Vector3 &albedo);

private:
    bool IsWireValid() const;

    GroundPlace mAnchor;
    f32 mLeastLength = 0, mMostLength = 10; // metres
    f32 mSlack = 1.05f;
    f32 mTimeLimit = 2; // seconds beyond that
    f32 mOutOfRangeSince = 0;
    bool mIsCancelled = false;
    ModelRow mMine, mWire, mPeg;
    Vector3 mTint; // of wire and peg
};
}
