#pragma once

#include "animation/character/action_clips.h"
#include "core/maths/matrix.h"
#include "game/weapons/item.h"
#include "game/weapons/weapon_attributes.h"

namespace Kovra
{
class CharacterAnimationController;
class InstanceAttachment;

/// An item that is held with both hands, and has a model there. Clips of the owner accompany its states; without an
/// animated owner each state is over at once.
class Weapon : public Item
{
public:
    Weapon(InventoryCategory &category, NameHash id);
    ~Weapon() override;

    void LoadItemData() override;
    const Blueprint *GetDataRecord() const override;
    void ReleaseFromOwner() override;
    bool HasCount() const override { return true; }
    bool CanUseItem(u8 action, u8 parameter) const override;
    void OnItemStateChanged(ItemState before, ItemState now) override;
    void UpdateItemLocal() override;
    void UpdateItemMirror() override;

    /// Finds a locator of its model, in the world. Returns false if it has no model.
    bool FindPlace(NameHash locator, Vector3 &outPosition, Matrix3 &outOrientation) const;
    /// A hidden model still moves with its owner.
    void ShowModel(bool isShown) const;
    /// Plays a clip of the model's own parts once. Does nothing if there is no such clip.
    void PlayModelClip(NameHash clip) const;
    /// Returns the blueprint of its holder's clips (animation/character/clip_names.h).
    NameHash GetHolderClips() const { return mHolderClips; }
    /// Returns the poses of a character who holds it, or 0 for the usual ones.
    NameHash GetHolderPoseTable() const { return mPoseTable; }
    WeaponAnimationState &GetAnimationState() { return mAnimationState; }

    // Values for bullets and cameras.
    f32 mPenetrationPower = 0;
    f32 mBaseDamage = 50;
    f32 mHitWeight = 1; // how strongly a victim flinches
    NameHash mDamageType = 0;
    f32 mNearMissRadius[2] = {3, 3}; // of players, of others
    f32 mAimReach = 5;               // of the aim assist, beyond the camera's distance
    f32 mAimCosine = 0.7f;
    f32 mScopeFov[2] = {10, 60}; // degrees: narrowest and widest
    f32 mAimFov = 60;

protected:
    CharacterAnimationController *GetController() const;
    f32 GetActionLength(WeaponAction action) const;
    bool IsActionPlaying(WeaponAction action) const;
    /// Returns true if the playing clip has passed a mark, false without clip or mark.
    bool HasActionPassed(u32 tag) const;
    void PlayAction(WeaponAction action);
    /// Returns the seconds of game time since the last call in an earlier frame: an item may be updated several times
    /// in one.
    f32 TakeFrameTime();

private:
    /// Plays a clip of drawing or putting away. Returns its length in seconds.
    f32 PlayHolderClip(NameHash key);
    void UpdateModel();
    void DropModel();

    NameHash mModel = 0;
    NameHash mHolderClips = 0;
    NameHash mPoseTable = 0;
    NameHash mStowedLocator = kBackLocator;
    InstanceAttachment *mAttachment = nullptr; // carries the model
    bool mIsOnBack = true;
    f32 mClipLength = 0;
    u32 mLastFrame = ~0u;
    WeaponAnimationState mAnimationState;
};
}
