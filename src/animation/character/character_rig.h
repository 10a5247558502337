#pragma once

#include "animation/ik_chain.h"
#include "render/models/model_instance.h"

namespace Kovra
{
class CharacterAnimationController;

/// Puts a character's feet on the ground and his left hand at his weapon, after all clips of its model.
class CharacterRig final : public PoseRig
{
public:
    CharacterRig(CharacterAnimationController &controller, ModelInstance &model);
    ~CharacterRig();

    /// Where the right hand has what is mounted there, as it would hang on the hand: in the world. Null: the clips lead
    /// his hands.
    void HoldMounted(const BoneTransform *place);
    /// Each frame, with the character's state: who hangs on something or falls has free feet.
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
    BoneTransform mMounted, mInHand; // in the world, and against the bone of the hand
    i32 mHandBone = kNoBone;
    bool mIsMountedHeld = false;
    i32 mGripBone = kNoBone; // where the clips have the right hand, seen from the left one
};
}
