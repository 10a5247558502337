#include "animation/turret_aim.h"

#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kYawRange = 2.0943951f, kPitchRange = 1.0471976f; // radians, from the middle to a clip's end
static constexpr f32 kLayerRate = 5;                                   // a second
static constexpr f32 kCentring = 0.9f;                                 // a frame of 1/60 s
static constexpr u32 kPriority = 0x6000, kIdlePriority = 0x14000;

TurretAim::~TurretAim()
{
    for (const Layer *layer : {&mYaw, &mPitch})
    {
        RemoveAnimationNode(layer->mNode ? FindBlendNode(mTree, layer->mNode) : nullptr);
    }
}

static AnimationWeightModifier *MakeLink()
{
    EnvelopeWeightModifier *link = new EnvelopeWeightModifier(0.2f);
    link->mFlags |= AnimationWeightModifier::Layering;
    return link;
}

void TurretAim::UpdateLayer(Layer &layer, const char *name, NameHash clip, bool isActive, f32 dt)
{
    constexpr u32 kFlags = AnimationNode::Active | AnimationNode::AutomaticId;
    AnimationBlendNode *node = layer.mNode ? FindBlendNode(mTree, layer.mNode) : nullptr;
    if (!node)
    {
        node = AddAnimationBlendNode(mTree, HashName(name), kFlags, kPriority, new AnimationWeightModifier(0));
        layer.mNode = node ? node->mId : 0;
        layer.mPlayer = 0;
    }
    AnimationClipPlayer *player = layer.mPlayer ? FindAnimationNode(mTree, layer.mPlayer) : nullptr;
    if (!player && node)
    {
        player =
            AddAnimationPlayerAutoId(mTree, kFlags | AnimationNode::RemoveOnCommand, kPriority, clip, MakeLink(), node);
        layer.mPlayer = player ? player->mId : 0;
        if (player)
        {
            player->RequestFinish(); // it stands where it is put
        }
    }
    if (player)
    {
        SetAnimationNodePosition(*player, layer.mPosition, true);
    }
    if (node && node->mOwnLink)
    {
        node->mOwnLink->mWeight = MoveTowards(node->mOwnLink->mWeight, isActive ? 1 : 0, kLayerRate * dt);
    }
}

void TurretAim::UpdateIdle(NameHash clip)
{
    AnimationClipPlayer *player = mIdle ? FindAnimationNode(mTree, mIdle) : nullptr;
    if (clip == 0 || (player && player->GetClipId() == clip))
    {
        return;
    }
    if (player)
    {
        player->mFlags &= ~u32(AnimationNode::Loop); // it ends by itself
    }
    AnimationClipPlayer *next = AddAnimationPlayerAutoId(mTree,
                                                         AnimationNode::Active | AnimationNode::AutomaticId |
                                                             AnimationNode::RemoveOnCommand | AnimationNode::Loop,
                                                         kIdlePriority,
                                                         clip,
                                                         MakeLink());
    mIdle = next ? next->mId : 0;
    if (next)
    {
        next->RequestPlay();
    }
}

/// Returns the position in the clip. The clip may turn further than the turret can.
static f32 GetPlace(f32 angle, f32 range, f32 limit)
{
    const f32 rest = ClampToUnit((range - limit) / (2 * range));
    return ClampValue(0.5f - angle / (2 * range), rest, 1 - rest);
}

void TurretAim::UpdateTurretAim(const Operator *gunner, const Matrix3 &orientation, f32 dt)
{
    if (gunner)
    {
        const Vector3 aim = Normalised(ToLocal(orientation, gunner->mAimDirection));
        mYaw.mPosition = GetPlace(GetHeading(aim), kYawRange, mYawLimit);
        mPitch.mPosition = GetPlace(std::asin(ClampValue(aim.y, -1, 1)), kPitchRange, mPitchLimit);
    }
    else
    {
        const f32 left = std::pow(kCentring, 60 * dt);
        mYaw.mPosition = 0.5f + (mYaw.mPosition - 0.5f) * left;
        mPitch.mPosition = 0.5f;
    }
    const bool isActive = !gunner || !gunner->mIsLeaving;
    UpdateLayer(mYaw, "TurretYaw", mYawClip, isActive, dt);
    UpdateLayer(mPitch, "TurretPitch", mPitchClip, isActive, dt);
    UpdateIdle(gunner && !gunner->mIsLeaving ? mMannedClip : mUnmannedClip);
}

bool TurretAim::IsTurretAtRest() const
{
    const AnimationClipPlayer *player = mIdle ? FindAnimationNode(mTree, mIdle) : nullptr;
    return player && player->GetClipId() == mUnmannedClip && std::fabs(mYaw.mPosition - 0.5f) < 0.001f &&
           (!player->mOwnLink || player->mOwnLink->GetFullWeight() >= 1);
}
}
