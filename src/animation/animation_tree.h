#pragma once

// Animates a model by a small tree that blends clips. The owner (a model instance, a test) holds it by value, sets its
// skeleton and updates it:
//
//     AdvanceAnimationTree(tree, dt, true);          // once a frame
//     SampleTreeBones(tree, lastBone);               // as often as needed; samples once a frame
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

    /// place: position of the model in the world; must outlive the tree. Null disables fades by distance.
    explicit AnimationTree(const Vector3 *place = nullptr);
    ~AnimationTree();
    AnimationTree(const AnimationTree &) = delete;
    AnimationTree &operator=(const AnimationTree &) = delete;

    /// The animated pose. Valid after the first sampling.
    Pose &GetPose() { return mRoot->GetPose(); }
    const Pose &GetPose() const { return mRoot->GetPose(); }

    const Skeleton *mSkeleton = nullptr; // the owner's; set it before clips are added
    const Vector3 *const mPlace;
    AnimationBlendNode *mRoot = nullptr;
    HashTable<AnimationBlendNode *> mBlendNodes{4}; // all but the root
    HashTable<AnimationClipPlayer *> mPlayers{4};

    u32 mActiveTags = 0; // result of CollectActiveChildFlags
    // The update for which each result was computed; 0: never.
    u32 mUpdateCount = 1;
    u32 mRootBoneStamp = 0;
    u32 mBonesStamp = 0;
    u32 mRootMotionStamp = 0;
    u32 mActiveTagsStamp = 0;
};

// These add nodes. flags: AnimationNode::Flag. parent: null for the root. They take ownership of the link; without one,
// the node replaces its parent's children. They return null if the id is 0 or taken.
AnimationBlendNode *AddAnimationBlendNode(AnimationTree &tree, u32 id, u32 flags, u32 priority,
                                          AnimationWeightModifier *link, AnimationBlendNode *parent = nullptr);
AnimationClipPlayer *AddAnimationClipPlayer(AnimationTree &tree, u32 id, u32 flags, u32 priority, NameHash clip,
                                            AnimationWeightModifier *link, AnimationBlendNode *parent = nullptr);
/// Uses the clip's id for the node, or the next free one.
AnimationClipPlayer *AddAnimationPlayerAutoId(AnimationTree &tree, u32 flags, u32 priority, NameHash clip,
                                              AnimationWeightModifier *link, AnimationBlendNode *parent = nullptr);
/// Adds a player that holds the tree's current pose. reference: transform of the model, for poses in world space.
StoredPosePlayer *AddStoredPosePlayer(AnimationTree &tree, u32 id, u32 flags, u32 priority,
                                      AnimationWeightModifier *link, const BoneTransform &reference,
                                      AnimationBlendNode *parent = nullptr);
/// Adds a player for a clip made by CaptureStoredPose, and takes ownership of the clip.
StoredPosePlayer *AddStoredPoseClip(AnimationTree &tree, u32 id, u32 flags, u32 priority, AnimationClip *clip,
                                    AnimationWeightModifier *link, AnimationBlendNode *parent = nullptr);
/// Captures a pose as a clip, with one key for each written bone. Returns null if the pose has no bones, or out of
/// memory.
AnimationClip *CaptureStoredPose(const Pose &pose, const Skeleton *skeleton, const BoneTransform &reference);

/// Finds clip players only.
AnimationClipPlayer *FindAnimationNode(const AnimationTree &tree, u32 id);
AnimationBlendNode *FindBlendNode(const AnimationTree &tree, u32 id);
/// Looks for a blend node first, then for a player.
bool RemoveAnimationNode(AnimationTree &tree, u32 id);
void RemoveAnimationNode(AnimationNode *node);

/// Returns false and changes nothing if the root is paused.
bool AdvanceAnimationTree(AnimationTree &tree, f32 dt, bool force);
/// Samples only bone 0.
void SampleTreeRootBone(AnimationTree &tree);
/// Samples the bones up to `last`; the others get the reference. Returns true if they were sampled now, so that changes
/// to the finished pose must be applied again.
bool SampleTreeBones(AnimationTree &tree, u32 last = kMaxBones - 1);
void SyncAnimationTreePose(AnimationTree &tree);
/// Returns the tags of all active players. The tree keeps the result.
u32 CollectActiveChildFlags(AnimationTree &tree);
/// Returns how much of a bone's movement, 0 to 1, comes from clips that currently have one of the tags.
f32 GetTagShare(const AnimationTree &tree, u32 tags, u32 bone);
/// Makes the next sampling compute the pose again without advancing time. For when the input of a pose modifier has
/// changed.
void ResampleAnimationTree(AnimationTree &tree);
/// Like ResampleAnimationTree, but keeps the sampled pose. For owners that have restored the pose as the clips left it.
void KeepSampledTree(AnimationTree &tree);
/// Discards all cached results.
void ResetAnimationTreeStamps(AnimationTree &tree);

/// Replaces the tree's nodes by copies of the source's, in the same state.
void CopyAnimationTree(AnimationTree &tree, const AnimationTree &source);
}
