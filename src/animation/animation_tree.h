#pragma once

// What moves a model: clips, blended by a small tree. The owner (a model instance, a test) keeps one by value, gives it
// a skeleton and drives it:
//
//     AdvanceAnimationTree(tree, dt, true);          // once a frame
//     SampleTreeBones(tree, lastBone);               // as often as somebody asks, works once
//     tree.GetPose().mBones[...];
//
// One thread at a time for each tree: jobs may sample many at once.

#include "animation/clip_player.h"
#include "animation/weight_modifier.h"
#include "core/containers/hash_table.h"

namespace Kovra
{
struct AnimationTree
{
    static constexpr u32 kRootId = 0x003580E2; // "Root"

    /// place: of the model in the world; lives as long as the tree. Null: fades over distance never happen.
    explicit AnimationTree(const Vector3 *place = nullptr);
    ~AnimationTree();
    AnimationTree(const AnimationTree &) = delete;
    AnimationTree &operator=(const AnimationTree &) = delete;

    /// The animated pose. Valid from the first sampling on.
    Pose &GetPose() { return mRoot->GetPose(); }
    const Pose &GetPose() const { return mRoot->GetPose(); }

    const Skeleton *mSkeleton = nullptr; // the owner's; set it before clips are added
    const Vector3 *const mPlace;
    AnimationBlendNode *mRoot = nullptr;
    HashTable<AnimationBlendNode *> mBlendNodes{4}; // all but the root
    HashTable<AnimationClipPlayer *> mPlayers{4};

    u32 mActiveTags = 0; // as CollectActiveChildFlags found them
    // What was computed for which update; 0: never.
    u32 mUpdateCount = 1;
    u32 mRootBoneStamp = 0;
    u32 mBonesStamp = 0;
    u32 mRootMotionStamp = 0;
    u32 mActiveTagsStamp = 0;
};

// Add nodes, with a flag of AnimationNode each. parent: null for the root. link: taken over; null: the node replaces
// its parent's children. Null when the id is 0 or taken.
AnimationBlendNode *AddAnimationBlendNode(AnimationTree &tree, u32 id, u32 flags, u32 priority,
                                          AnimationWeightModifier *link, AnimationBlendNode *parent = nullptr);
AnimationClipPlayer *AddAnimationClipPlayer(AnimationTree &tree, u32 id, u32 flags, u32 priority, NameHash clip,
                                            AnimationWeightModifier *link, AnimationBlendNode *parent = nullptr);
/// The clip's id, or the next free one.
AnimationClipPlayer *AddAnimationPlayerAutoId(AnimationTree &tree, u32 flags, u32 priority, NameHash clip,
                                              AnimationWeightModifier *link, AnimationBlendNode *parent = nullptr);
/// Holds the pose that the tree has now. reference: where the model stands, for poses in the world.
StoredPosePlayer *AddStoredPosePlayer(AnimationTree &tree, u32 id, u32 flags, u32 priority,
                                      AnimationWeightModifier *link, const BoneTransform &reference,
                                      AnimationBlendNode *parent = nullptr);
/// The same with a clip that was caught before, which is taken over.
StoredPosePlayer *AddStoredPoseClip(AnimationTree &tree, u32 id, u32 flags, u32 priority, AnimationClip *clip,
                                    AnimationWeightModifier *link, AnimationBlendNode *parent = nullptr);
/// One key for each written bone. Null when the pose has no bones.
AnimationClip *CaptureStoredPose(const Pose &pose, const Skeleton *skeleton, const BoneTransform &reference);

/// Only players are found.
AnimationClipPlayer *FindAnimationNode(const AnimationTree &tree, u32 id);
AnimationBlendNode *FindBlendNode(const AnimationTree &tree, u32 id);
/// Blend nodes first.
bool RemoveAnimationNode(AnimationTree &tree, u32 id);
void RemoveAnimationNode(AnimationNode *node);

/// False: the root is paused, and nothing changes.
bool AdvanceAnimationTree(AnimationTree &tree, f32 dt, bool force);
/// Bone 0 alone.
void SampleTreeRootBone(AnimationTree &tree);
/// Bone 0, and the others up to `last`; those behind it get the reference. True: they were sampled now, so whatever
/// changes a finished pose has to do it again.
bool SampleTreeBones(AnimationTree &tree, u32 last = kMaxBones - 1);
void SyncAnimationTreePose(AnimationTree &tree);
/// Tags of all players that are active. Also kept in the tree.
u32 CollectActiveChildFlags(AnimationTree &tree);
/// How much of what a bone shows comes from clips that have one of the tags now, 0 to 1.
f32 GetTagShare(const AnimationTree &tree, u32 tags, u32 bone);
/// The same moment once more, for all who ask from now on: something that changes the finished pose has moved.
void ResampleAnimationTree(AnimationTree &tree);
/// The same, for a pose that its owner has put back to what the clips say.
void KeepSampledTree(AnimationTree &tree);
/// Everything is computed anew when it is asked for.
void ResetAnimationTreeStamps(AnimationTree &tree);

/// The same nodes in the same state.
void CopyAnimationTree(AnimationTree &tree, const AnimationTree &source);
}
