#include "animation/character/character_rig.h"

#include "animation/character/animation_controller.h"
#include "animation/clip_tags.h"
#include "animation/ik_chain_set.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"

namespace Kovra
{
static constexpr f32 kFadeTime = 0.2f; // seconds
static constexpr f32 kMostRootDrop = 0.5f;

CharacterRig::CharacterRig(CharacterAnimationController &controller, ModelInstance &model)
    : mController(controller), mModel(model)
{
    const IkChainSet *set = FindIkChainSet(HashName(IkChainName::kPersonSet));
    const Skeleton *skeleton = model.GetAnimationTree().mSkeleton;
    if (set && skeleton)
    {
        BuildIkRig(*set, *skeleton, mRig);
    }
    mRig.mMaxRootDrop = kMostRootDrop;
    model.SetPoseRig(this);
}

CharacterRig::~CharacterRig()
{
    if (mModel.GetPoseRig() == this)
    {
        mModel.SetPoseRig(nullptr);
    }
}

void CharacterRig::UpdateIkChainSwitches()
{
    const CharacterAnimationState &state = mController.mState;
    state.mIsAlive && !state.mIsRagdoll ? mRig.FadeIn(kFadeTime) : mRig.FadeOut(kFadeTime);
    const bool hasFreeFeet = state.mLegsOff || state.mIsMounted || state.mCarriesBody || state.mIsCarried ||
                             CollectActiveChildFlags(mController.GetTree()) & ClipTag::FeetFree;
    for (const char *leg : {IkChainName::kRightLeg, IkChainName::kLeftLeg})
    {
        mRig.SetChainEnabled(HashName(leg), !hasFreeFeet);
    }
}

void CharacterRig::ApplyToPose(ModelInstance &instance)
{
    const CharacterAnimationState &state = mController.mState;
    IkModel model{instance.GetAnimationTree(),
                  instance.GetPlace(),
                  gFrameTimer.mFrameCounter,
                  gFrameTimer.mScaledFrameTime,
                  state.mIsOnMover,
                  state.mMoverMotion};
    mRig.EvaluateIkRig(model);
    if (const FacialAnimation *face = mController.GetFace())
    {
        face->ApplyToPose(model.GetPose());
    }
}

bool CharacterRig::GetBoxOffset(Vector3 &outOffset) const
{
    outOffset = mRig.mRootOffset;
    return outOffset.y > 0;
}
}
