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
    FinishCovered, // those that the given node hides now
    Follow,        // the position of the given node
};

struct BoneRange
{
    u32 mFirst = 0, mLast = 0;
    u32 mLastOfAll = 0; // those up to here that nobody writes get the reference
};

class AnimationNode
{
public:
    enum Flag : u32
    {
        Active = 0x1, // its parent samples it
        RemoveWhenFinished = 0x2,
        AutomaticId = 0x4, // takes the next free id
        RemoveOnCommand = 0x8,
        // The root's motion counts in full, whatever the node's weight.
        FullRootTranslation = 0x10,
        FullRootRotation = 0x20,
        FullRootTransform = 0x40,

        // Of blend nodes.
        FinishOnlyCovered = 0x10000, // can't be finished as a whole
        KeepPose = 0x20000,          // when it is deactivated
        SharePose = 0x40000,         // writes straight into its parent's

        // Of clip players.
        Loop = 0x10000,
        Reversed = 0x20000,
        Mirrored = 0x40000,
        Overlay = 0x80000,           // lies over other clips, so it finishes none
        FullBonePosition = 0x100000, // of bone 0
        FullBoneRotation = 0x200000,
        RootTranslation = 0x400000, // takes it from the clip's root track
        RootRotation = 0x800000,
        RootTransform = 0x1000000,
        TranslationInRootFrame = 0x2000000,
    };

    virtual ~AnimationNode();
    AnimationNode(const AnimationNode &) = delete;
    AnimationNode &operator=(const AnimationNode &) = delete;

    virtual void Activate() { mFlags |= Active; }
    virtual void Deactivate() { mFlags &= ~Active; }

    /// Of the clip's time since the last update.
    virtual u32 GetEventTags() const = 0;
    /// Returns how many clips were sampled. layering: a change goes into the changes below it. parent: null for the
    /// root.
    virtual u32 SampleBones(const Skeleton &, const BoneRange &, f32 weight, bool layering, Pose *parent) = 0;
    virtual u32 SampleRootMotion(const Skeleton &, f32 weight, bool layering, bool separateSpeed, Pose *parent) = 0;
    virtual u32 ExtendBounds(Bounds &bounds) const = 0;

    /// False when it doesn't apply.
    virtual bool Command(AnimationCommand command, const AnimationNode *node = nullptr) = 0;
    /// force: also a second time in the same frame.
    virtual void Update(f32 dt, bool force) = 0;

    virtual bool IsAdditive() const = 0;
    virtual bool IsOverlay() const = 0;
    virtual bool IsFinished() const = 0;
    virtual bool IsReadyForRemoval() const = 0;
    /// 1e30 for no end.
    virtual f32 GetRemainingTime() const = 0;
    /// Under the node of the same id in another tree, else under its root. Null when the id is taken there.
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
    u32 mPriority;     // the higher, the earlier among its siblings
    u32 mUserWord = 0; // whoever added the node may use it
    AnimationBlendNode *mParent = nullptr;
    AnimationWeightModifier *mOwnLink = nullptr; // owned; null for a first child, which has full weight

protected:
    AnimationNode(AnimationTree *tree, u32 id, u32 flags, u32 priority)
        : mTree(tree), mId(id), mFlags(flags), mPriority(priority)
    {
    }

    /// Takes a copy of the own link for a clone.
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
    /// With FinishCovered only the children before the given node.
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

    /// In the order in which they are sampled. Owned; AttachAnimationNode and DetachAnimationNode change them.
    DynamicArray<AnimationNode *> mChildren;

private:
    friend bool ClearBlendNodeChildren(AnimationBlendNode &node);
    friend void CopyBlendNodeState(AnimationBlendNode &node, const AnimationBlendNode &source);

    Pose mOwnPose;
    Pose *mPose; // its own, or its parent's
    bool mAllOverlays = false;
    u32 mLastUpdateFrame = ~0u;
};

/// Places the node among its siblings: by priority, among equals as the last. Takes node and link over. Without a link
/// the node replaces all children. False when it hangs somewhere already.
bool AttachAnimationNode(AnimationBlendNode &parent, AnimationNode *node, AnimationWeightModifier *link);
/// Deletes the node. False when it isn't a child.
bool DetachAnimationNode(AnimationBlendNode &parent, AnimationNode *node);
bool ClearBlendNodeChildren(AnimationBlendNode &node);
/// Null for a first child.
AnimationNode *GetPreviousSibling(const AnimationNode &node);
/// The pose, and clones of all children.
void CopyBlendNodeState(AnimationBlendNode &node, const AnimationBlendNode &source);
}
