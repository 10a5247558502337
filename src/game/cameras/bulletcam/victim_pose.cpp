#include "game/cameras/bulletcam/victim_pose.h"

#include "animation/character/animation_controller.h"
#include "core/maths/scalar.h"
#include "core/streams/packed_values.h"
#include "game/characters/actor_client.h"

#include <cmath>

namespace Kovra
{
using Node = BulletCamAnimState::Node;

static constexpr u32 kHeldPose = HashName("BulletCamPose");
static constexpr u32 kMostChildren = 15; // stored in 4 bits
static constexpr u32 kBaseFlags = 15, kTypeShift = 16;
static constexpr u32 kPlayerTypeBits = 13, kBlendTypeBits = 3;

// Capturing an animation tree

/// Returns false for nodes that don't affect the pose.
static bool IsSampled(const AnimationNode &node)
{
    return !node.mOwnLink || (node.IsActive() && node.mOwnLink->GetFullWeight() > 0);
}

/// Returns false if there is no more room.
static bool AddNode(BulletCamAnimState &state, const AnimationNode &source)
{
    if (state.mNodeCount == BulletCamAnimState::kMostNodes)
    {
        return false;
    }
    Node &node = state.mNodes[state.mNodeCount++];
    node = {.mFlags = source.mFlags, .mPriority = source.mPriority};
    if (source.mOwnLink)
    {
        node.mWeight = source.mOwnLink->GetFullWeight();
        node.mLinkFlags = source.mOwnLink->mFlags;
    }
    if (const AnimationClipPlayer *player = source.AsPlayer())
    {
        node.mClip = player->GetClipId();
        node.mDuration = player->GetDuration();
        node.mPosition = source.HasFlag(AnimationNode::Reversed) ? 1 - player->GetTime() : player->GetTime();
        node.mIsPlaying = player->GetState() == AnimationClipPlayer::Playing;
        node.mIsPaused = player->GetState() == AnimationClipPlayer::Paused;
        node.mIsLooping = source.HasFlag(AnimationNode::Loop);
        return true;
    }
    node.mIsBlend = true;
    for (const AnimationNode *child : source.AsBlendNode()->mChildren)
    {
        if (IsSampled(*child) && (++node.mChildCount > kMostChildren || !AddNode(state, *child)))
        {
            return false;
        }
    }
    return true;
}

void CaptureBulletCamAnimState(BulletCamAnimState &outState, const ActorClient &character)
{
    const CharacterAnimationController *controller = character.GetAnimationController();
    outState.mNodeCount = 0;
    if (!controller)
    {
        return;
    }
    outState.mStance = u32(controller->mState.mStance);
    outState.mSpeed = u32(controller->mState.mSpeed);
    outState.mAim = u32(controller->GetAimState());
    if (!AddNode(outState, *controller->GetTree().mRoot))
    {
        outState.mNodeCount = 0;
    }
}

// Packing for the network

/// Writes one bit before the point, 6 after it, and the sign.
static void WriteFixedFloat8(BitWriter &writer, f32 value)
{
    const f32 size = std::fabs(value), whole = std::trunc(size);
    writer.PackBits(whole >= 1, 1);
    writer.PackBits(u32((size - whole) * 64), 6);
    writer.WriteBool(value < 0);
}

static f32 ReadFixedFloat8(BitReader &reader)
{
    const u32 whole = reader.ReadBits(1), part = reader.ReadBits(6);
    const f32 size = f32(whole) + f32(part) / 64;
    return reader.ReadBool() ? -size : size;
}

static void WriteNode(BitWriter &writer, const BulletCamAnimState &state, u32 &cursor)
{
    const Node &node = state.mNodes[cursor++];
    writer.PackBits(node.mFlags & kBaseFlags, 4);
    writer.PackBits(node.mFlags >> kTypeShift, node.mIsBlend ? kBlendTypeBits : kPlayerTypeBits);
    WriteQuantisedValue5(writer, node.mPriority);
    if (!node.mIsBlend)
    {
        writer.WriteOptionalInt32(node.mClip);
        writer.WriteBool(node.mDuration > 0);
        if (node.mDuration > 0)
        {
            WritePackedFloat(writer, node.mDuration);
        }
        WriteFixedFloat8(writer, 0); // it plays from its beginning
        WriteFixedFloat8(writer, 1); // to its end
        WriteFixedFloat8(writer, node.mPosition);
        writer.WriteBool(node.mIsPlaying);
        writer.WriteBool(node.mIsPaused);
        writer.WriteBool(node.mIsLooping);
        return;
    }
    writer.PackBits(node.mChildCount, 4);
    for (u32 child = 0; child < node.mChildCount; ++child)
    {
        const Node &next = state.mNodes[cursor];
        if (child > 0)
        {
            WriteFixedFloat8(writer, next.mWeight);
            for (u32 flag = 0; flag < 3; ++flag)
            {
                writer.WriteBool(next.mLinkFlags >> flag & 1);
            }
        }
        writer.WriteBool(next.mIsBlend);
        WriteNode(writer, state, cursor);
    }
}

/// `node` already has its kind and its link.
static bool ReadNode(BitReader &reader, BulletCamAnimState &state, Node node)
{
    if (state.mNodeCount == BulletCamAnimState::kMostNodes || reader.HasFailed())
    {
        return false;
    }
    Node &stored = state.mNodes[state.mNodeCount++];
    node.mFlags = reader.ReadBits(4);
    node.mFlags |= reader.ReadBits(node.mIsBlend ? kBlendTypeBits : kPlayerTypeBits) << kTypeShift;
    node.mPriority = ReadQuantisedValue5(reader);
    if (!node.mIsBlend)
    {
        node.mClip = reader.ReadOptionalInt32();
        node.mDuration = reader.ReadBool() ? ReadPackedFloat(reader) : 1;
        ReadFixedFloat8(reader);
        ReadFixedFloat8(reader);
        node.mPosition = ClampToUnit(ReadFixedFloat8(reader));
        node.mIsPlaying = reader.ReadBool();
        node.mIsPaused = reader.ReadBool();
        node.mIsLooping = reader.ReadBool();
        stored = node;
        return true;
    }
    node.mChildCount = reader.ReadBits(4);
    stored = node;
    for (u32 i = 0; i < node.mChildCount; ++i)
    {
        Node child;
        if (i > 0)
        {
            child.mWeight = ClampToUnit(ReadFixedFloat8(reader));
            for (u32 flag = 0; flag < 3; ++flag)
            {
                child.mLinkFlags |= u32(reader.ReadBool()) << flag;
            }
        }
        child.mIsBlend = reader.ReadBool();
        if (!ReadNode(reader, state, child))
        {
            return false;
        }
    }
    return true;
}

void WriteBulletCamAnimState(BitWriter &writer, const BulletCamAnimState &state)
{
    constexpr u32 kNone[] = {4, 4, 5, 5}; // directions of a transition move: there is none
    writer.PackBits(state.mStance, 4);
    writer.PackBits(state.mSpeed, 3);
    writer.PackBits(state.mAim, 3);
    writer.PackBits(0, 3);
    WriteFixedFloat8(writer, 0);
    for (const u32 none : kNone)
    {
        writer.PackBits(none, 3);
    }
    writer.WriteBool(state.mNodeCount > 0);
    if (u32 cursor = 0; state.mNodeCount > 0)
    {
        WriteNode(writer, state, cursor);
    }
}

bool ReadBulletCamAnimState(BitReader &reader, BulletCamAnimState &outState)
{
    outState.mNodeCount = 0;
    outState.mStance = reader.ReadBits(4);
    outState.mSpeed = reader.ReadBits(3);
    outState.mAim = reader.ReadBits(3);
    reader.ReadBits(3);
    ReadFixedFloat8(reader);
    reader.ReadBits(12);
    return !reader.ReadBool() || (ReadNode(reader, outState, {.mIsBlend = true}) && !reader.HasFailed());
}

// Rebuilding it in another tree

static void BuildNode(const BulletCamAnimState &state, u32 &cursor, AnimationTree &tree, AnimationBlendNode &parent,
                      bool isFirst)
{
    const u32 index = cursor++;
    const Node &node = state.mNodes[index];
    AnimationWeightModifier *link = isFirst ? nullptr : new AnimationWeightModifier(node.mWeight);
    if (link)
    {
        link->mFlags = node.mLinkFlags & ~u32(AnimationWeightModifier::SyncToPrevious); // its position is fixed
    }
    const u32 flags = (node.mFlags & ~kBaseFlags) | (node.mFlags & AnimationNode::Active);
    if (!node.mIsBlend)
    {
        AnimationClipPlayer *player = AddAnimationPlayerAutoId(tree, flags, node.mPriority, node.mClip, link, &parent);
        if (player)
        {
            SetAnimationNodePosition(*player, node.mPosition);
        }
        return;
    }
    AnimationBlendNode *blend = AddAnimationBlendNode(tree, index + 1, flags, node.mPriority, link, &parent);
    for (u32 child = 0; child < node.mChildCount; ++child)
    {
        BuildNode(state, cursor, tree, blend ? *blend : parent, child == 0 && blend);
    }
}

void ApplyBulletCamAnimState(const BulletCamAnimState &state, const ActorClient &character)
{
    const CharacterAnimationController *controller = character.GetAnimationController();
    if (!controller || state.mNodeCount == 0 || !controller->GetTree().mSkeleton)
    {
        return;
    }
    AnimationTree &tree = controller->GetTree();
    AnimationTree shown;
    shown.mSkeleton = tree.mSkeleton;
    u32 cursor = 1;
    for (u32 child = 0; child < state.mNodes[0].mChildCount; ++child)
    {
        BuildNode(state, cursor, shown, *shown.mRoot, child == 0);
    }
    SampleTreeBones(shown);
    ReleaseBulletCamAnimState(character);
    AddStoredPoseClip(tree,
                      kHeldPose,
                      AnimationNode::Active,
                      0, // above everything else
                      CaptureStoredPose(shown.GetPose(), tree.mSkeleton, {}),
                      new AnimationWeightModifier);
    ResampleAnimationTree(tree);
}

void ReleaseBulletCamAnimState(const ActorClient &character)
{
    if (const CharacterAnimationController *controller = character.GetAnimationController())
    {
        RemoveAnimationNode(controller->GetTree(), kHeldPose);
    }
}
}
