#include "animation/animation_node.h"

#include "animation/animation_tree.h"
#include "core/time/frame_timer.h"

#include <new>

namespace Kovra
{
AnimationNode::~AnimationNode()
{
    delete mOwnLink;
}

AnimationWeightModifier *AnimationNode::CloneLink() const
{
    // A first child has no link, but without one the clone would replace its siblings.
    return mOwnLink ? mOwnLink->Clone() : new (std::nothrow) AnimationWeightModifier;
}

AnimationBlendNode::AnimationBlendNode(AnimationTree *tree, u32 id, u32 flags, u32 priority, AnimationBlendNode *parent)
    : AnimationNode(tree, id, flags, priority), mPose(flags & SharePose && parent ? &parent->GetPose() : &mOwnPose)
{
}

AnimationBlendNode::~AnimationBlendNode()
{
    ClearBlendNodeChildren(*this);
    AnimationBlendNode *const *found = mTree->mBlendNodes.FindHashEntry(mId);
    if (found && *found == this)
    {
        mTree->mBlendNodes.RemoveHashEntry(mId);
    }
}

void AnimationBlendNode::Deactivate()
{
    if (!HasFlag(KeepPose) && mPose == &mOwnPose)
    {
        EmptyPose(mOwnPose);
    }
    AnimationNode::Deactivate();
}

u32 AnimationBlendNode::GetEventTags() const
{
    u32 tags = 0;
    for (const AnimationNode *child : mChildren)
    {
        tags |= child->GetEventTags();
    }
    return tags;
}

u32 AnimationBlendNode::ExtendBounds(Bounds &bounds) const
{
    u32 count = 0;
    for (const AnimationNode *child : mChildren)
    {
        count += child->IsActive() ? child->ExtendBounds(bounds) : 0;
    }
    return count;
}

bool AnimationBlendNode::Command(AnimationCommand command, const AnimationNode *node)
{
    const bool isFinish = command == AnimationCommand::FinishAndRemove || command == AnimationCommand::FinishCovered;
    if (HasFlag(FinishOnlyCovered) && isFinish && !node)
    {
        return false;
    }
    bool isDone = false;
    for (AnimationNode *child : mChildren)
    {
        if (command == AnimationCommand::FinishCovered && child == node)
        {
            break;
        }
        isDone |= child->Command(command, command == AnimationCommand::FinishCovered ? nullptr : node);
    }
    return isDone;
}

void AnimationBlendNode::Update(f32 dt, bool force)
{
    if (!force && mLastUpdateFrame == gFrameTimer.mFrameCounter)
    {
        return;
    }
    mLastUpdateFrame = gFrameTimer.mFrameCounter;
    ResetPoseForUpdate(*mPose);
    mAllOverlays = true;
    for (u32 i = 0; i < mChildren.GetCount();)
    {
        AnimationNode *child = mChildren[i];
        child->Update(dt, force);
        mAllOverlays &= child->IsOverlay();
        if (i + 1 < mChildren.GetCount())
        {
            mChildren[i + 1]->mOwnLink->Update(dt, *child);
        }
        if (child->IsReadyForRemoval())
        {
            DetachAnimationNode(*this, child);
        }
        else
        {
            ++i;
        }
    }
}

u32 AnimationBlendNode::SampleBones(const Skeleton &skeleton, const BoneRange &range, f32 weight, bool layering,
                                    Pose *parent)
{
    if (!ResizePose(*mPose, skeleton.GetBoneCount()))
    {
        return 0;
    }
    u32 count = 0;
    for (AnimationNode *child : mChildren)
    {
        const AnimationWeightModifier *link = child->mOwnLink;
        const f32 childWeight = link ? link->GetFullWeight() : 1;
        if (child->IsActive() && childWeight > 0)
        {
            const bool childLayering = link && link->mFlags & AnimationWeightModifier::Layering;
            count += child->SampleBones(skeleton, range, childWeight, childLayering, mPose);
        }
    }
    if (!parent)
    {
        FillUnwrittenBones(*mPose, skeleton, range.mFirst, range.mLastOfAll);
        mPose->mFlags = static_cast<u8>((mPose->mFlags | Pose::HasBones) & ~Pose::InWorldSpace);
        return count;
    }
    if (count == 0 || mPose == parent)
    {
        return count;
    }
    for (u32 bone = range.mFirst; bone <= range.mLast && bone < mPose->GetBoneCount(); ++bone)
    {
        if (!mPose->IsWritten(bone))
        {
            continue;
        }
        const bool isAdditive = mPose->IsAdditive(bone);
        if (!isAdditive || (layering && mOwnLink && parent->IsWritten(bone) && parent->IsAdditive(bone)))
        {
            BlendBoneTransform(*parent, bone, mPose->mBones[bone], isAdditive, weight);
        }
        else
        {
            ApplyAdditiveTransform(*parent, bone, mPose->mBones[bone], weight);
        }
    }
    parent->mFlags |= mPose->mFlags & Pose::IsIncomplete;
    return count;
}

static void MergeRootMotion(const AnimationNode &node, const Pose &pose, f32 weight, bool separateSpeed, Pose &parent)
{
    const bool isAdditive = pose.IsAdditive(0);
    if (pose.mFlags & Pose::HasRootTranslation)
    {
        const f32 part = node.HasFlag(AnimationNode::FullRootTranslation) ? 1 : weight;
        BlendRootTranslation(parent, pose.mRootTranslation, isAdditive, part, separateSpeed);
    }
    if (pose.mFlags & Pose::HasRootRotation)
    {
        const f32 part = node.HasFlag(AnimationNode::FullRootRotation) ? 1 : weight;
        BlendRootRotation(parent, pose.mRootRotationAxis, pose.mRootRotationAngle, isAdditive, part);
    }
    if (pose.mFlags & Pose::HasRootTransform)
    {
        const f32 part = node.HasFlag(AnimationNode::FullRootTransform) ? 1 : weight;
        BlendRootTransform(parent, {pose.mRootPosition, pose.mRootOrientation}, isAdditive, part);
    }
}

static void AddRootMotion(const AnimationNode &node, const Pose &pose, f32 weight, Pose &parent)
{
    if (pose.mFlags & Pose::HasRootTranslation)
    {
        const f32 part = node.HasFlag(AnimationNode::FullRootTranslation) ? 1 : weight;
        AddRootTranslation(parent, pose.mRootTranslation, part);
    }
    if (pose.mFlags & Pose::HasRootRotation)
    {
        const f32 part = node.HasFlag(AnimationNode::FullRootRotation) ? 1 : weight;
        AddRootRotation(parent, pose.mRootRotationAxis, pose.mRootRotationAngle, part);
    }
    if (pose.mFlags & Pose::HasRootTransform)
    {
        const f32 part = node.HasFlag(AnimationNode::FullRootTransform) ? 1 : weight;
        ComposeRootTransform(parent, {pose.mRootPosition, pose.mRootOrientation}, part);
    }
}

u32 AnimationBlendNode::SampleRootMotion(const Skeleton &skeleton, f32 weight, bool layering, bool separateSpeed,
                                         Pose *parent)
{
    u32 count = 0;
    for (AnimationNode *child : mChildren)
    {
        const AnimationWeightModifier *link = child->mOwnLink;
        const f32 childWeight = link ? link->GetFullWeight() : 1;
        if (child->IsActive() && childWeight > 0)
        {
            const u32 flags = link ? link->mFlags : 0;
            count += child->SampleRootMotion(skeleton,
                                             childWeight,
                                             flags & AnimationWeightModifier::Layering,
                                             flags & AnimationWeightModifier::SeparateSpeed,
                                             mPose);
        }
    }
    if (!parent || count == 0 || mPose == parent)
    {
        return count;
    }
    if (!mPose->IsAdditive(0) || (layering && mOwnLink && parent->IsAdditive(0)))
    {
        MergeRootMotion(*this, *mPose, weight, separateSpeed, *parent);
    }
    else
    {
        AddRootMotion(*this, *mPose, weight, *parent);
    }
    parent->mFlags |= mPose->mFlags & Pose::IsIncomplete;
    return count;
}

AnimationNode *AnimationBlendNode::CloneInto(AnimationTree &tree) const
{
    AnimationBlendNode *parent = mParent ? FindBlendNode(tree, mParent->mId) : nullptr;
    AnimationBlendNode *clone = AddAnimationBlendNode(tree, mId, mFlags & ~AutomaticId, mPriority, CloneLink(), parent);
    if (!clone)
    {
        return nullptr;
    }
    clone->mFlags = mFlags;
    CopyBlendNodeState(*clone, *this);
    return clone;
}

void CopyBlendNodeState(AnimationBlendNode &node, const AnimationBlendNode &source)
{
    if (node.mPose == &node.mOwnPose)
    {
        CopyPose(node.mOwnPose, *source.mPose);
    }
    node.mUserWord = source.mUserWord;
    node.mAllOverlays = source.mAllOverlays;
    node.mLastUpdateFrame = source.mLastUpdateFrame;
    for (const AnimationNode *child : source.mChildren)
    {
        child->CloneInto(*node.mTree);
    }
}

static u32 FindChild(const AnimationBlendNode &parent, const AnimationNode *node)
{
    u32 i = 0;
    while (i < parent.mChildren.GetCount() && parent.mChildren[i] != node)
    {
        ++i;
    }
    return i;
}

AnimationNode *GetPreviousSibling(const AnimationNode &node)
{
    const u32 index = node.mParent ? FindChild(*node.mParent, &node) : 0;
    return index > 0 && index < node.mParent->mChildren.GetCount() ? node.mParent->mChildren[index - 1] : nullptr;
}

static void SetLink(AnimationNode &node, AnimationWeightModifier *link)
{
    delete node.mOwnLink;
    node.mOwnLink = link;
    if (link)
    {
        link->mNode = &node;
    }
}

bool AttachAnimationNode(AnimationBlendNode &parent, AnimationNode *node, AnimationWeightModifier *link)
{
    if (node->mParent ||
        (parent.mChildren.GetCount() == parent.mChildren.GetCapacity() && !parent.mChildren.GrowArray()))
    {
        delete link;
        return false;
    }
    if (!link)
    {
        ClearBlendNodeChildren(parent);
    }
    u32 index = parent.mChildren.GetCount();
    while (index > 0 && node->mPriority > parent.mChildren[index - 1]->mPriority)
    {
        --index;
    }
    parent.mChildren.InsertArrayElement(index, node);
    node->mParent = &parent;
    if (index > 0)
    {
        SetLink(*node, link);
        return true;
    }
    delete link;
    if (parent.mChildren.GetCount() > 1)
    {
        SetLink(*parent.mChildren[1], new AnimationWeightModifier);
    }
    return true;
}

bool DetachAnimationNode(AnimationBlendNode &parent, AnimationNode *node)
{
    const u32 index = FindChild(parent, node);
    if (index == parent.mChildren.GetCount())
    {
        return false;
    }
    // The child after the first one loses its link, too, and with it the fade-in that would have played it.
    AnimationNode *unlinked = index > 0 ? node : parent.mChildren.GetCount() > 1 ? parent.mChildren[1] : nullptr;
    if (unlinked)
    {
        unlinked->mOwnLink->Detach();
    }
    parent.mChildren.RemoveArrayElements(index);
    if (index == 0 && !parent.mChildren.IsEmpty())
    {
        SetLink(*parent.mChildren[0], nullptr); // full weight from now on
    }
    delete node;
    return true;
}

bool ClearBlendNodeChildren(AnimationBlendNode &node)
{
    while (!node.mChildren.IsEmpty())
    {
        AnimationNode *last = node.mChildren[node.mChildren.GetCount() - 1];
        node.mChildren.TruncateArray(node.mChildren.GetCount() - 1);
        delete last;
    }
    node.mAllOverlays = false;
    return true;
}
}
