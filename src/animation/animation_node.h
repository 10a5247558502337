#pragma once

// The parts of an animation tree. A blend node samples its children one after the other into its pose, each with the
// weight of its link (weight_modifier.h); a clip player samples its clip.

#include "animation/animation_clip.h"

namespace Kovra
{
class AnimationBlendNode;
class AnimationClipPlayer;
class AnimationWeightModifier;
struct AnimationTree;

enum class AnimationCommand : u32
{
    Play,
    Pause,
    Finish,
    FinishAndRemove,
    FinishCovered, // the siblings that the given node now hides
    Follow,        // take over the position of the given node
};

struct BoneRange
{
    u32 mFirst = 0, mLast = 0;
    u32 mLastOfAll = 0; // unwritten bones up to this one get the reference
};

class AnimationNode
{
public:
    enum Flag : u32
    {
        Active = 0x1, // its parent samples it
        RemoveWhenFinished = 0x2,
        AutomaticId = 0x4, // gets the next free id
        RemoveOnCommand = 0x8,
        // The root's motion counts in full, whatever the node's weight.
        FullRootTranslation = 0x10,
        FullRootRotation = 0x20,
        FullRootTransform = 0x40,

        // For blend nodes.
        FinishOnlyCovered = 0x10000, // can't be finished as a whole
        KeepPose = 0x20000,          // keeps its pose when deactivated
        SharePose = 0x40000,         // writes directly into its parent's pose

        // For clip players.
        Loop = 0x10000,
        Reversed = 0x20000,
        Mirrored = 0x40000,
        Overlay = 0x80000,           // plays on top of other clips and never finishes them
        FullBonePosition = 0x100000, // of bone 0
        FullBoneRotation = 0x200000,
        RootTranslation = 0x400000, // taken from the clip's root track
        RootRotation = 0x800000,
        RootTransform = 0x1000000,
        TranslationInRootFrame = 0x2000000,
    };

    virtual ~AnimationNode();
    AnimationNode(const AnimationNode &) = delete;
    AnimationNode &operator=(const AnimationNode &) = delete;

    virtual void Activate() { mFlags |= Active; }
    virtual void Deactivate() { mFlags &= ~Active; }

    /// Returns the tags that the clip has passed since the last update.
    virtual u32 GetEventTags() const = 0;
    /// Returns how many clips were sampled. layering: additive clips are merged into the additive pose below. parent:
    /// null for the root.
    virtual u32 SampleBones(const Skeleton &, const BoneRange &, f32 weight, bool layering, Pose *parent) = 0;
    virtual u32 SampleRootMotion(const Skeleton &, f32 weight, bool layering, bool separateSpeed, Pose *parent) = 0;
    virtual u32 ExtendBounds(Bounds &bounds) const = 0;

    /// Returns false if the command doesn't apply.
    virtual bool Command(AnimationCommand command, const AnimationNode *node = nullptr) = 0;
    /// force: updates even if the node was already updated in this frame.
    virtual void Update(f32 dt, bool force) = 0;

    virtual bool IsAdditive() const = 0;
    virtual bool IsOverlay() const = 0;
    virtual bool IsFinished() const = 0;
    virtual bool IsReadyForRemoval() const = 0;
    /// Seconds until the end; 1e30 if there is none.
    virtual f32 GetRemainingTime() const = 0;
    /// Clones the node under the parent's counterpart (same id) in another tree, else under its root. Returns null if
    /// the id is taken there.
    virtual AnimationNode *CloneInto(AnimationTree &tree) const = 0;

    virtual AnimationBlendNode *AsBlendNode() { return nullptr; }
    virtual AnimationClipPlayer *AsPlayer() { return nullptr; }
    const AnimationBlendNode *AsBlendNode() const { return const_cast<AnimationNode *>(this)->AsBlendNode(); }
    const AnimationClipPlayer *AsPlayer() const { return const_cast<AnimationNode *>(this)->AsPlayer(); }

    bool IsActive() const { return mFlags & Active; }
    bool HasFlag(u32 flag) const { return mFlags & flag; }

    AnimationTree *const mTree;
    const u32 mId;
    u32 mFlags;
    u32 mPriority;     // higher ones come earlier among their siblings
    u32 mUserWord = 0; // free for use by the code that added the node
    AnimationBlendNode *mParent = nullptr;
    AnimationWeightModifier *mOwnLink = nullptr; // owned; null for a first child, which has full weight

protected:
    AnimationNode(AnimationTree *tree, u32 id, u32 flags, u32 priority)
        : mTree(tree), mId(id), mFlags(flags), mPriority(priority)
    {
    }

    /// Copies the node's own link, for a clone.
    AnimationWeightModifier *CloneLink() const;
};

class AnimationBlendNode final : public AnimationNode
{
public:
    AnimationBlendNode(AnimationTree *tree, u32 id, u32 flags, u32 priority, AnimationBlendNode *parent);
    ~AnimationBlendNode() override;

    void Deactivate() override;
    u32 GetEventTags() const override;
    u32 SampleBones(const Skeleton &, const BoneRange &, f32 weight, bool layering, Pose *parent) override;
    u32 SampleRootMotion(const Skeleton &, f32 weight, bool layering, bool separateSpeed, Pose *parent) override;
    u32 ExtendBounds(Bounds &bounds) const override;
    /// FinishCovered applies only to the children before the given node.
    bool Command(AnimationCommand command, const AnimationNode *node = nullptr) override;
    void Update(f32 dt, bool force) override;
    bool IsAdditive() const override { return mPose->IsAllAdditive(); }
    bool IsOverlay() const override { return mAllOverlays; }
    bool IsFinished() const override { return mChildren.IsEmpty(); }
    bool IsReadyForRemoval() const override { return HasFlag(RemoveWhenFinished) && mChildren.IsEmpty(); }
    f32 GetRemainingTime() const override { return 1e30f; }
    AnimationNode *CloneInto(AnimationTree &tree) const override;
    AnimationBlendNode *AsBlendNode() override { return this; }

    Pose &GetPose() { return *mPose; }
    const Pose &GetPose() const { return *mPose; }

    /// In sampling order. Owned; changed by AttachAnimationNode and DetachAnimationNode.
    DynamicArray<AnimationNode *> mChildren;

private:
    friend bool ClearBlendNodeChildren(AnimationBlendNode &node);
    friend void CopyBlendNodeState(AnimationBlendNode &node, const AnimationBlendNode &source);

    Pose mOwnPose;
    Pose *mPose; // its own, or its parent's
    bool mAllOverlays = false;
    u32 mLastUpdateFrame = ~0u;
};

/// Inserts the node among its siblings by priority, after those of equal priority. Takes ownership of node and link.
/// Without a link the node replaces all children. Returns false if the node already has a parent.
bool AttachAnimationNode(AnimationBlendNode &parent, AnimationNode *node, AnimationWeightModifier *link);
/// Deletes the node. Returns false if it isn't a child.
bool DetachAnimationNode(AnimationBlendNode &parent, AnimationNode *node);
bool ClearBlendNodeChildren(AnimationBlendNode &node);
/// Returns null for the first child.
AnimationNode *GetPreviousSibling(const AnimationNode &node);
/// Copies the pose and clones all children.
void CopyBlendNodeState(AnimationBlendNode &node, const AnimationBlendNode &source);
}
