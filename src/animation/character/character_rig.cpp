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
    IkChain *arm = mRig.FindIkChain(HashName(IkChainName::kLeftArm));
    mLeftArm = arm ? arm->AsLocatorChain() : nullptr;
    const ModelResource *body = model.GetPart(0);
    const ModelLocator *grip = mLeftArm && body ? body->FindLocator(mLeftArm->mLocator) : nullptr;
    const ModelLocator *hand = grip ? body->FindLocator(HashName("RightHand")) : nullptr;
    IkChain *rightArm = mRig.FindIkChain(HashName(IkChainName::kRightArm));
    if (hand)
    {
        mGripBone = grip->mBone;
        mLeftArm->mHolder = mHandBone = hand->mBone;
        mInHand = {hand->mPosition, QuaternionFromMatrix3(hand->mOrientation)};
        mRightArm = rightArm ? rightArm->AsLocatorChain() : nullptr;
    }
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
    const bool hasFreeFeet = state.mIsMounted || state.mCarriesBody || state.mIsCarried ||
                             CollectActiveChildFlags(mController.GetTree()) & ClipTag::FeetFree;
    for (const char *leg : {IkChainName::kRightLeg, IkChainName::kLeftLeg})
    {
        mRig.SetChainEnabled(HashName(leg), !hasFreeFeet);
    }
}

/// Clips that move both arms leave the hand beside the weapon, so it goes back where the clips wanted it.
void CharacterRig::HoldWeapon()
{
    const Pose &pose = mController.GetTree().GetPose();
    if (u32(mGripBone) >= pose.GetBoneCount())
    {
        return;
    }
    mLeftArm->mGrip = ToParentFrame(pose.mBones[u32(mGripBone)], {});
    mLeftArm->mHasGrip = mController.mState.mHasWeapon;
    mLeftArm->mTargetBlend = GetTagShare(mController.GetTree(), ClipTag::LeftHandHeld, u32(mLeftArm->GetEnd().mBone));
}

void CharacterRig::HoldMounted(const BoneTransform *place)
{
    mIsMountedHeld = place && mRightArm;
    mMounted = place ? *place : mMounted;
}

/// Puts the hands on the mounted gun as on a weapon of his own.
void CharacterRig::ReachForMounted(const IkModel &model)
{
    mRightArm->mTargetBlend = mIsMountedHeld ? 1 : 0;
    mRightArm->mHasGrip = mIsMountedHeld;
    if (!mIsMountedHeld)
    {
        return;
    }
    const auto place = [&](i32 bone) { return GetBonePlace(model.GetPose(), model.GetSkeleton(), bone); };
    mRightArm->mGrip = mMounted * ToParentFrame(place(mHandBone) * mInHand, place(mRightArm->GetEnd().mBone));
    mLeftArm->mHasGrip = true;
    mLeftArm->mTargetBlend = 1;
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
    HoldWeapon();
    if (mRightArm)
    {
        ReachForMounted(model);
    }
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
