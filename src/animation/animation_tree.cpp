#include "animation/animation_tree.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static constexpr u32 kRootPriority = 0x4000;
static constexpr u32 kUnnamedPlayerId = 0xC1FF0752; // of players without a clip

AnimationTree::AnimationTree(const Vector3 *place) : mPlace(place)
{
    mRoot =
        new AnimationBlendNode(this, kRootId, AnimationNode::Active | AnimationNode::KeepPose, kRootPriority, nullptr);
}

AnimationTree::~AnimationTree()
{
    delete mRoot;
}

/// Returns the id for a new node, or 0 if the id is taken.
template <class T>
static u32 ChooseId(const HashTable<T *> &nodes, u32 id, u32 flags)
{
    if (flags & AnimationNode::AutomaticId)
    {
        while (id == 0 || nodes.FindHashEntry(id))
        {
            ++id;
        }
        return id;
    }
    return nodes.FindHashEntry(id) ? 0 : id;
}

/// Names the node and hangs it up. Null, and both are deleted, when there is no memory.
template <class T>
static T *EnterNode(HashTable<T *> &nodes, T *node, AnimationWeightModifier *link, AnimationBlendNode &parent)
{
    if (!node || !nodes.InsertHashEntry(node->mId, node))
    {
        delete link;
        delete node;
        return nullptr;
    }
    if (!AttachAnimationNode(parent, node, link))
    {
        delete node;
        return nullptr;
    }
    return node;
}

AnimationBlendNode *AddAnimationBlendNode(AnimationTree &tree, u32 id, u32 flags, u32 priority,
                                          AnimationWeightModifier *link, AnimationBlendNode *parent)
{
    parent = parent ? parent : tree.mRoot;
    id = ChooseId(tree.mBlendNodes, id, flags);
    if (id == 0)
    {
        delete link;
        return nullptr;
    }
    return EnterNode(
        tree.mBlendNodes, new (std::nothrow) AnimationBlendNode(&tree, id, flags, priority, parent), link, *parent);
}

AnimationClipPlayer *AddAnimationClipPlayer(AnimationTree &tree, u32 id, u32 flags, u32 priority, NameHash clip,
                                            AnimationWeightModifier *link, AnimationBlendNode *parent)
{
    id = ChooseId(tree.mPlayers, id, flags);
    if (id == 0)
    {
        delete link;
        return nullptr;
    }
    return EnterNode(tree.mPlayers,
                     new (std::nothrow) AnimationClipPlayer(&tree, id, flags, priority, clip),
                     link,
                     parent ? *parent : *tree.mRoot);
}

AnimationClipPlayer *AddAnimationPlayerAutoId(AnimationTree &tree, u32 flags, u32 priority, NameHash clip,
                                              AnimationWeightModifier *link, AnimationBlendNode *parent)
{
    const u32 id = clip != 0 ? clip : kUnnamedPlayerId;
    return AddAnimationClipPlayer(tree, id, flags | AnimationNode::AutomaticId, priority, clip, link, parent);
}

StoredPosePlayer *AddStoredPoseClip(AnimationTree &tree, u32 id, u32 flags, u32 priority, AnimationClip *clip,
                                    AnimationWeightModifier *link, AnimationBlendNode *parent)
{
    id = ChooseId(tree.mPlayers, id, flags);
    StoredPosePlayer *player =
        id != 0 && clip ? new (std::nothrow) StoredPosePlayer(&tree, id, flags, priority, clip) : nullptr;
    if (!player)
    {
        delete clip;
        delete link;
        return nullptr;
    }
    return static_cast<StoredPosePlayer *>(
        EnterNode<AnimationClipPlayer>(tree.mPlayers, player, link, parent ? *parent : *tree.mRoot));
}

StoredPosePlayer *AddStoredPosePlayer(AnimationTree &tree, u32 id, u32 flags, u32 priority,
                                      AnimationWeightModifier *link, const BoneTransform &reference,
                                      AnimationBlendNode *parent)
{
    AnimationClip *clip = CaptureStoredPose(tree.GetPose(), tree.mSkeleton, reference);
    return AddStoredPoseClip(tree, id, flags, priority, clip, link, parent);
}

AnimationClip *CaptureStoredPose(const Pose &pose, const Skeleton *skeleton, const BoneTransform &reference)
{
    AnimationClip *clip = pose.GetBoneCount() > 0 ? new (std::nothrow) AnimationClip : nullptr;
    if (!clip)
    {
        return nullptr;
    }
    clip->mName.AssignText("Stored Pose");
    for (u32 bone = 0; bone < pose.GetBoneCount(); ++bone)
    {
        if (!pose.IsWritten(bone))
        {
            AddClipTrack(*clip, {}, {});
            continue;
        }
        BoneTransform transform = pose.mBones[bone];
        if (pose.mFlags & Pose::InWorldSpace)
        {
            const i32 parent = skeleton && bone < skeleton->GetBoneCount() ? skeleton->mParents[bone] : kNoBone;
            transform = bone == 0     ? ToParentFrame(reference, transform)
                        : parent >= 0 ? ToParentFrame(pose.mBones[u32(parent)], transform)
                                      : transform;
        }
        const RotationKey key{transform.mRotation, 0};
        AddClipTrack(*clip, {&key, 1}, {&transform.mPosition, 1});
    }
    return clip;
}

AnimationClipPlayer *FindAnimationNode(const AnimationTree &tree, u32 id)
{
    AnimationClipPlayer *const *player = tree.mPlayers.FindHashEntry(id);
    return player ? *player : nullptr;
}

AnimationBlendNode *FindBlendNode(const AnimationTree &tree, u32 id)
{
    AnimationBlendNode *const *node = tree.mBlendNodes.FindHashEntry(id);
    return node ? *node : nullptr;
}

void RemoveAnimationNode(AnimationNode *node)
{
    if (node && node->mParent)
    {
        DetachAnimationNode(*node->mParent, node);
    }
}

bool RemoveAnimationNode(AnimationTree &tree, u32 id)
{
    AnimationNode *node = FindBlendNode(tree, id);
    node = node ? node : FindAnimationNode(tree, id);
    RemoveAnimationNode(node);
    return node != nullptr;
}

bool AdvanceAnimationTree(AnimationTree &tree, f32 dt, bool force)
{
    if (!tree.mRoot->IsActive())
    {
        return false;
    }
    tree.mRoot->Update(dt, force);
    ++tree.mUpdateCount;
    return true;
}

void SampleTreeRootBone(AnimationTree &tree)
{
    if (tree.mRootBoneStamp == tree.mUpdateCount)
    {
        return;
    }
    tree.mRootBoneStamp = tree.mUpdateCount;
    if (tree.mRoot->IsActive() && tree.mSkeleton)
    {
        tree.mRoot->SampleBones(*tree.mSkeleton, {0, 0, 0}, 1, false, nullptr);
    }
}

bool SampleTreeBones(AnimationTree &tree, u32 last)
{
    SampleTreeRootBone(tree);
    if (tree.mBonesStamp == tree.mUpdateCount)
    {
        return false;
    }
    tree.mBonesStamp = tree.mUpdateCount;
    const u32 count = tree.mSkeleton ? tree.mSkeleton->GetBoneCount() : 0;
    if (tree.mRoot->IsActive() && count > 1)
    {
        tree.mRoot->SampleBones(*tree.mSkeleton, {1, std::min(last, count - 1), count - 1}, 1, false, nullptr);
    }
    return true;
}

void SyncAnimationTreePose(AnimationTree &tree)
{
    if (tree.mRootMotionStamp == tree.mUpdateCount)
    {
        return;
    }
    tree.mRootMotionStamp = tree.mUpdateCount;
    if (tree.mRoot->IsActive() && tree.mSkeleton)
    {
        SampleTreeRootBone(tree);
        tree.mRoot->SampleRootMotion(*tree.mSkeleton, 1, false, false, nullptr);
    }
}

u32 CollectActiveChildFlags(AnimationTree &tree)
{
    tree.mActiveTags = 0;
    tree.mActiveTagsStamp = tree.mUpdateCount;
    if (tree.mRoot->IsActive())
    {
        for (const auto &entry : tree.mPlayers)
        {
            tree.mActiveTags |= entry.mValue->IsActive() ? entry.mValue->GetEventTags() : 0;
        }
    }
    return tree.mActiveTags;
}

/// share: of the nodes below. Clips that don't move the bone leave it unchanged.
static void AddTagShare(const AnimationNode &node, u32 tags, u32 bone, f32 weight, f32 &share)
{
    if (!node.IsActive() || weight <= 0)
    {
        return;
    }
    if (const AnimationClipPlayer *player = node.AsPlayer())
    {
        const AnimationClip *clip = player->GetClip();
        if (clip && !clip->IsAdditive() && bone < clip->mTracks.GetCount() && clip->mTracks[bone].mKeyCount > 0)
        {
            const f32 own = player->GetEventTags() & tags ? 1 : 0;
            share += (own - share) * std::min(weight, 1.0f);
        }
        return;
    }
    const AnimationBlendNode &group = *node.AsBlendNode();
    f32 own = share; // what the group doesn't write shows through
    for (const AnimationNode *child : group.mChildren)
    {
        AddTagShare(*child, tags, bone, child->mOwnLink ? child->mOwnLink->GetFullWeight() : 1, own);
    }
    share += (own - share) * std::min(weight, 1.0f);
}

f32 GetTagShare(const AnimationTree &tree, u32 tags, u32 bone)
{
    f32 share = 0;
    AddTagShare(*tree.mRoot, tags, bone, 1, share);
    return share;
}

/// Changes are put on top of what a pose holds, so it must be empty before it is sampled again.
static void ResetPoses(AnimationBlendNode &node)
{
    ResetPoseForUpdate(node.GetPose());
    for (AnimationNode *child : node.mChildren)
    {
        if (AnimationBlendNode *group = child->AsBlendNode())
        {
            ResetPoses(*group);
        }
    }
}

void ResampleAnimationTree(AnimationTree &tree)
{
    ResetPoses(*tree.mRoot);
    ++tree.mUpdateCount;
}

void KeepSampledTree(AnimationTree &tree)
{
    const u32 before = tree.mUpdateCount++;
    for (u32 *stamp : {&tree.mRootBoneStamp, &tree.mRootMotionStamp, &tree.mActiveTagsStamp})
    {
        *stamp = *stamp == before ? tree.mUpdateCount : *stamp;
    }
}

void ResetAnimationTreeStamps(AnimationTree &tree)
{
    ResetPoses(*tree.mRoot);
    tree.mRootBoneStamp = 0;
    tree.mBonesStamp = 0;
    tree.mRootMotionStamp = 0;
    tree.mActiveTagsStamp = 0;
}

void CopyAnimationTree(AnimationTree &tree, const AnimationTree &source)
{
    if (&tree == &source)
    {
        return;
    }
    ClearBlendNodeChildren(*tree.mRoot);
    tree.mSkeleton = source.mSkeleton;
    tree.mRoot->mFlags = source.mRoot->mFlags;
    CopyBlendNodeState(*tree.mRoot, *source.mRoot);
    tree.mActiveTags = source.mActiveTags;
    tree.mUpdateCount = source.mUpdateCount;
    tree.mRootBoneStamp = source.mRootBoneStamp;
    tree.mBonesStamp = source.mBonesStamp;
    tree.mRootMotionStamp = source.mRootMotionStamp;
    tree.mActiveTagsStamp = source.mActiveTagsStamp;
}
}
