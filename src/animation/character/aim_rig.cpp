#include "animation/character/aim_rig.h"

#include "animation/character/animation_controller.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"

#include <cmath>

namespace Kovra
{
namespace
{
// Yaw below the action layer, so that a reload turns with the body; pitch above it.
constexpr u32 kYawPriority = 0x3800;
constexpr u32 kPitchPriority = 0x2800;
constexpr u32 kSecondPitchPriority = 0x2000;
constexpr u32 kPlayerPriority = 0x6000;

constexpr f32 kClipFade = 0.2f;  // seconds
constexpr f32 kLayerRate = 5;    // a second
constexpr f32 kRestRate = 2;     // when he has nothing to do
constexpr f32 kAiAimRate = 1.5f; // of the clip, a second: others' aims come in jumps
}

void AimRig::Init()
{
    struct Row
    {
        Layer *mLayer;
        const char *mName;
        u32 mPriority;
    };
    for (const Row &row : {Row{&mYaw, "AimYawLayer", kYawPriority},
                           Row{&mPitch, "AimPitchLayer", kPitchPriority},
                           Row{&mSecondPitch, "AimSecondPitchLayer", kSecondPitchPriority}})
    {
        const AnimationBlendNode *node =
            AddAnimationBlendNode(mController.GetTree(),
                                  HashName(row.mName),
                                  AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::FinishOnlyCovered,
                                  row.mPriority,
                                  new AnimationWeightModifier(0));
        row.mLayer->mNode = node ? node->mId : 0;
    }
}

void AimRig::Shutdown()
{
    for (Layer *layer : {&mYaw, &mPitch, &mSecondPitch})
    {
        RemoveAnimationNode(layer->mNode ? FindBlendNode(mController.GetTree(), layer->mNode) : nullptr);
        *layer = {};
    }
}

void AimRig::SetAimLayerClip(Layer &layer, NameHash clip)
{
    AnimationBlendNode *parent = layer.mNode ? FindBlendNode(mController.GetTree(), layer.mNode) : nullptr;
    if (clip == layer.mClip || !parent)
    {
        return;
    }
    // A layer that isn't seen takes it at once.
    const bool isSeen = layer.mClip != 0 && parent->mOwnLink && parent->mOwnLink->mWeight > 0;
    layer.mClip = clip;
    layer.mPlayer = 0;
    if (clip == 0)
    {
        return;
    }
    EnvelopeWeightModifier *link = new EnvelopeWeightModifier(isSeen ? kClipFade : 0);
    link->mFlags |= AnimationWeightModifier::Layering;
    layer.mPlayer =
        mController.PlayClip(AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand,
                             kPlayerPriority,
                             clip,
                             link,
                             parent);
    if (AnimationClipPlayer *player = FindAnimationNode(mController.GetTree(), layer.mPlayer))
    {
        player->RequestFinish(); // it stands where it is put
    }
}

void AimRig::SetAimLayer(const Layer &layer, f32 position, bool isActive, f32 dt)
{
    AnimationTree &tree = mController.GetTree();
    if (AnimationClipPlayer *player = layer.mPlayer ? FindAnimationNode(tree, layer.mPlayer) : nullptr)
    {
        SetAnimationNodePosition(*player, position, true);
    }
    const AnimationBlendNode *node = layer.mNode ? FindBlendNode(tree, layer.mNode) : nullptr;
    if (node && node->mOwnLink)
    {
        const f32 rate = mController.IsShowingIdleVariation() ? kRestRate : kLayerRate;
        node->mOwnLink->mWeight = MoveTowards(node->mOwnLink->mWeight, isActive ? 1 : 0, rate * dt);
    }
}

void AimRig::UpdateAimRig(const PoseClips *clips, f32 dt)
{
    const CharacterAnimationState &state = mController.mState;
    // The feet of prone characters are always free. They aim with their torso and arms.
    const bool isOffHisFeet =
        state.mStance != PoseStance::Prone && (CollectActiveChildFlags(mController.GetTree()) & ClipTag::FeetFree);
    const bool isActive = clips && state.mIsAlive && !state.mIsRagdoll && state.mHasWeapon && !isOffHisFeet &&
                          mController.GetAimState() != PoseAim::Neutral && !mController.IsShowingIdleVariation();
    if (isActive)
    {
        SetAimLayerClip(mYaw, clips->mAimYawClip);
        SetAimLayerClip(mPitch, clips->mAimPitchClip);
        SetAimLayerClip(mSecondPitch, clips->mAimSecondPitchClip);

        const Vector3 facing = state.mOrientation.GetForward();
        const Vector3 aim = Normalised(state.mAimDirection);
        const f32 yaw = WrapAngle(GetHeading(aim) - GetHeading(facing));
        const f32 pitch = std::asin(ClampValue(aim.y, -1, 1));
        const auto getPosition = [](f32 angle, f32 range)
        { return range > 0 ? ClampToUnit(0.5f - angle / (2 * range)) : 0.5f; };
        const f32 most = state.mIsPlayerControlled ? 1 : kAiAimRate * dt;
        mYawPosition = MoveTowards(mYawPosition, getPosition(yaw, clips->mYawRange), most);
        mPitchPosition = MoveTowards(mPitchPosition, getPosition(pitch, clips->mPitchRange), most);
    }
    SetAimLayer(mYaw, mYawPosition, isActive && mYaw.mClip != 0, dt);
    SetAimLayer(mPitch, mPitchPosition, isActive && mPitch.mClip != 0, dt);
    SetAimLayer(mSecondPitch, mPitchPosition, isActive && mSecondPitch.mClip != 0, dt);
}
}
