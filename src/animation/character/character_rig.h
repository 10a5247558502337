#pragma once

#include "animation/ik_chain.h"
#include "render/models/model_instance.h"

namespace Kovra
{
class CharacterAnimationController;

/// Puts a character's feet on the ground and its left hand on its weapon, after all clips of its model.
class CharacterRig final : public PoseRig
{
public:
    CharacterRig(CharacterAnimationController &controller, ModelInstance &model);
    ~CharacterRig();

    /// Makes the right hand hold a mounted weapon. place: the weapon's transform in the world, as if attached to the
    /// hand. Null: the clips move the hands.
    void HoldMounted(const BoneTransform *place);
    /// Once a frame: frees the feet from the ground where the character's state or clips require it, and fades the rig
    /// out for the dead and for ragdolls.
    void UpdateIkChainSwitches();

    void ApplyToPose(ModelInstance &instance) override;
    bool GetBoxOffset(Vector3 &outOffset) const override;

private:
    void HoldWeapon();
    void ReachForMounted(const IkModel &model);

    CharacterAnimationController &mController;
    ModelInstance &mModel;
    IkRig mRig;
    LocatorChain *mLeftArm = nullptr, *mRightArm = nullptr;
    BoneTransform mMounted, mInHand; // in the world, and relative to the hand's bone
    i32 mHandBone = kNoBone;
    bool mIsMountedHeld = false;
    i32 mGripBone = kNoBone; // its transform is the right hand's, relative to the left one
};
}
