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

    /// Each frame, with the character's state: who hangs on something or falls has free feet.
    void UpdateIkChainSwitches();

    void ApplyToPose(ModelInstance &instance) override;
    bool GetBoxOffset(Vector3 &outOffset) const override;

private:
    void HoldWeapon();

    CharacterAnimationController &mController;
    ModelInstance &mModel;
    IkRig mRig;
    LocatorChain *mLeftArm = nullptr;
    i32 mGripBone = kNoBone; // where the clips have the right hand, seen from the left one
};
}
