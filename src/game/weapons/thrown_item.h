#pragma once

#include "effects/effect_types.h"
#include "game/objects/model_row.h"
#include "game/weapons/carried_model.h"
#include "game/weapons/item.h"
#include "game/weapons/item_clip.h"
#include "game/weapons/throw_arc.h"

namespace Kovra
{
/// Grenades: taken into the hand, held while its owner aims, thrown. The fuse burns from the moment when it is ready to
/// be thrown, so it can be held for long enough to go off in the air.
class ThrownItem : public Item
{
public:
    ThrownItem(InventoryCategory &category, NameHash id);
    ~ThrownItem() override;

    void LoadItemData() override;
    void ReleaseFromOwner() override { mOnBelt.Drop(); }
    NameHash GetCarriedAt() const override { return mIsOnBelt ? mBeltLocator : 0; }
    bool CanUseNow() const override;
    bool RequestItemUse(bool atOnce, u8 parameter) override;
    SpeedClass GetMaxMoveLevel() const override;
    bool WaitsForRelease() const override { return GetState() != ItemState::Recovering; }
    void OnItemStateChanged(ItemState before, ItemState now) override;
    void UpdateItemLocal() override;
    void UpdateItemMirror() override;
    void UpdateItemEffects() override;

    const ThrowArc &GetArc() const { return mArc; }
    /// Seconds until it goes off, while it is held.
    f32 GetFuseLeft() const;

private:
    void UpdateBelt();
    void SpawnHeldProjectile();
    void ReleaseThrownItem();
    void TakeBack();
    void DestroyTakenBack();
    void UpdateAiming();
    void UpdateRelease();
    void HideArc();

    f32 mCooldown = 0;                // seconds
    f32 mReadyTime = 0, mFuseEnd = 0; // scaled time
    bool mIsSpawned = false;          // there is one in the hand
    bool mIsTakenBack = false;        // to be destroyed once the host has sent its id
    bool mIsQuick = false;            // thrown without aiming
    bool mIsCancelled = false;
    bool mIsAiming = false; // its path is shown
    f32 mArcStart = 0;      // scaled time, when the path appeared
    ItemClip mClip;
    ThrowArc mArc;
    EffectHandle mArcEffect = kNoEffect;
    ModelRow mMarker;
    CarriedModel mOnBelt; // as long as there are some
    NameHash mModel = 0, mBeltLocator = 0;
    bool mIsOnBelt = false;
};
}
