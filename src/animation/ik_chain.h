#pragma once

// Chains of bones that are corrected after the clips (inverse kinematics): a leg whose foot stands on the ground, an
// arm whose hand holds a grip, a loose tail that swings. A chain copies its bones from the pose, moves them, and writes
// them back.

#include "animation/animation_tree.h"
#include "physics/collision/triangle_cache.h"

namespace Kovra
{
class IkChain;
class LocatorChain;

/// The data of a model that its chains need.
struct IkModel
{
    AnimationTree &mTree;
    BoneTransform mPlace; // in the world
    u32 mFrame = 0;
    f32 mTime = 0;                      // seconds since the last frame
    bool mIsCarried = false;            // stands on a moving object: a lift
    Vector3 mCarrierMotion;             // the object's movement since the last frame
    const IkChain *mStepping = nullptr; // the chain taking a step; others wait unless far behind. Kept by the rig.

    Pose &GetPose() const { return mTree.GetPose(); }
    const Skeleton &GetSkeleton() const { return *mTree.mSkeleton; }
};

struct IkChainNode
{
    i32 mBone = kNoBone;
    i32 mFollower = kNoBone; // turns along with the bone

    // In the world.
    BoneTransform mPlace, mAnimated;
    BoneTransform mOldPlace, mOldAnimated; // from the last frame
    Vector3 mVelocity;

    f32 mLength = 0; // to the next node
    Vector3 mDirection{1, 0, 0};
    Vector3 mBendAxis{0, 1, 0};
};

class IkChain
{
public:
    static constexpr u32 kMostBones = 16;

    enum Flag : u32
    {
        // Any of these switches the chain off.
        NoTarget = 0x1,
        SwitchedOff = 0x4,
        OffBits = 0xFF,

        MovesRoot = 0x100, // lowers the model's root so that the end reaches its target
        Collides = 0x400,
        JumpsAtOnce = 0x1000, // no limit on the end's speed
        TurnsAtOnce = 0x2000,
    };

    IkChain(Span<const i32> bones, Span<const i32> followers);
    virtual ~IkChain() = default;
    IkChain(const IkChain &) = delete;
    IkChain &operator=(const IkChain &) = delete;

    /// Call it once. Uses the skeleton's reference pose.
    virtual void ComputeBendAxes(const Skeleton &skeleton);
    virtual LocatorChain *AsLocatorChain() { return nullptr; }

    // Call these for each pose, in this order. They return false if the chain is off.
    bool Setup(const IkModel &model);
    bool EvaluateTarget(IkModel &model, bool force);
    bool SolveChain(IkModel &model);
    bool ApplyToPose(const IkModel &model, f32 weight);

    /// Moves the whole chain along with its model.
    void Shift(const Vector3 &offset);

    /// bits: of OffBits. atOnce: without fading.
    void SetChainFlags(u32 bits, bool atOnce);
    void ClearChainFlags(u32 bits, bool atOnce);
    bool IsOff() const { return mFlags & OffBits; }
    /// True while the chain still has some weight.
    bool HasWeight() const { return mBlend * mDistanceWeight > 0; }
    const IkChainNode &GetEnd() const { return mNodes[mNodeCount - 1]; }
    const Vector3 &GetTargetPosition() const { return mTargetPosition; }

    u32 mFlags = 0;
    f32 mTargetBlend = 1;
    Vector3 mPole;                      // bend direction, in model space; zero: as in the clip
    f32 mFadeStart = 15, mFadeEnd = 30; // metres from the view
    f32 mReferenceFov = 0.8150688f;     // radians
    f32 mReachMargin = 0.05f;
    f32 mMaxTargetOffset = 0.5f; // from the end's position in the clip
    f32 mMaxSpeed = 2;           // metres a second
    f32 mMaxTurnRate = kPi;      // radians a second
    f32 mCollisionRadius = 0.05f;

protected:
    /// Sets mTargetPosition and mTargetRotation. Returns false if there is no target.
    virtual bool UpdateTarget(IkModel &model) = 0;
    /// True while the target is fixed in the world, whatever the clip does.
    virtual bool IsHeldInPlace() const { return false; }
    virtual bool SolveTwoBone(IkModel &model);
    virtual bool Relax() { return false; }
    virtual void Smooth(const IkModel &model);

    bool Collide();
    /// Rotates the node and all nodes after it.
    void RotateNodeAndBelow(u32 node, const Quaternion &turn);
    void SetNodePosition(u32 node, const Vector3 &position);
    void SetNodeRotation(u32 node, const Quaternion &rotation);
    void KeepHistory();

    IkChainNode mNodes[kMostBones];
    u32 mNodeCount = 0;
    bool mIsSetUp = false; // its nodes match the current pose
    bool mHasHistory = false;
    BoneTransform mModelPlace;
    Quaternion mBaseRotation; // of the bone above the first one, in the world
    Vector3 mTargetPosition;
    Quaternion mTargetRotation;
    f32 mEndHeight = 0; // above the model's ground

private:
    void UpdateChainBlend(const IkModel &model);
    void UpdateDistanceWeight();

    bool mHasTarget = false;
    u32 mTargetFrame = ~0u;
    u32 mBlendFrame = ~0u;
    f32 mBlend = 1;
    f32 mDistanceWeight = 1;
    TriangleCache mTriangles;
};

/// Keeps its end on the ground. While a clip marks the foot as planted, it also stays in place.
class GroundChain final : public IkChain
{
public:
    GroundChain(Span<const i32> bones, Span<const i32> followers, const Vector3 &axis);

    u32 mHoldBits = 0;   // ClipTag
    f32 mMinFacing = -1; // minimum cosine of the ground's slope

    void ComputeBendAxes(const Skeleton &skeleton) override;

protected:
    bool UpdateTarget(IkModel &model) override;
    bool IsHeldInPlace() const override { return mIsHeld; }

private:
    /// Chooses the foot's horizontal position. outLift: its height above the ground there.
    Vector3 ChoosePlace(IkModel &model, f32 &outLift);
    void Hold(IkModel &model, const Vector3 &wanted);
    void TakeStep(IkModel &model, const Vector3 &wanted, f32 &outLift);
    bool FindGround(const IkModel &model, const Vector3 &place, f32 &outDistance, Vector3 &outNormal);

    Vector3 mAxis;       // down, in the model's space
    f32 mRestHeight = 0; // height of the end above the ground, in the reference pose

    // While the foot is planted.
    bool mIsHeld = false;
    Vector3 mHeldAt;
    Quaternion mHeldRotation; // the clip's rotation when the foot touched down
    f32 mHeldTurn = 0;        // relative to the clip, radians about the vertical axis
    Vector3 mLastWanted, mLastBody;
    f32 mBadTime = 0; // seconds spent too far from the clip's position

    // A foot too far from the clip's position takes a step back to it.
    f32 mStepProgress = 1; // 0 to 1; 1: not stepping
    Vector3 mStepTo;
    f32 mStepTurn = 0;

    // The last probe, reused until the foot has moved.
    Vector3 mCastStart{1e15f, 1e15f, 1e15f};
    bool mHasGround = false;
    f32 mGroundDistance = 0;
    Vector3 mGroundNormal;
};

/// Its end reaches for a grip, which the owner sets for each pose.
class LocatorChain final : public IkChain
{
public:
    using IkChain::IkChain;
    LocatorChain *AsLocatorChain() override { return this; }

    NameHash mLocator = 0;        // of the grip
    bool mAlignsRotation = false; // the end takes the grip's orientation too
    bool mHasGrip = false;
    BoneTransform mGrip;   // in the world, or relative to mHolder
    i32 mHolder = kNoBone; // a bone of the same model

protected:
    bool UpdateTarget(IkModel &model) override;
};

/// Hangs loosely, sways and settles.
class DanglingChain final : public IkChain
{
public:
    using IkChain::IkChain;
    void ComputeBendAxes(const Skeleton &) override {}

    f32 mInertia = 0.5f;
    f32 mDamping = 0.65f;
    f32 mSag = 0.01f;
    f32 mStiffness = 0.2f;
    f32 mParentFollow = 0.5f;

protected:
    bool UpdateTarget(IkModel &) override { return true; }
    bool SolveTwoBone(IkModel &) override { return false; }
    bool Relax() override;
    void Smooth(const IkModel &model) override;
};

/// The chains of one model.
class IkRig
{
public:
    IkRig() = default;
    ~IkRig() { ReleaseIkChains(); }
    IkRig(const IkRig &) = delete;
    IkRig &operator=(const IkRig &) = delete;

    /// Takes ownership of the chain. Returns false if there is already one of that name.
    bool AddIkChain(NameHash name, IkChain *chain);
    IkChain *FindIkChain(NameHash name) const;
    void ReleaseIkChains();
    /// Fades the chain in or out. Returns false if there is no such chain.
    bool SetChainEnabled(NameHash name, bool enable);

    /// Applies all chains to a pose that has just been sampled.
    void EvaluateIkRig(IkModel &model);

    void FadeIn(f32 time);
    void FadeOut(f32 time);

    f32 mWeight = 1;
    f32 mMaxRootDrop = 1;
    bool mDropsRoot = true;
    Vector3 mRootOffset;

private:
    struct Entry
    {
        NameHash mName;
        IkChain *mChain;
    };

    void DropRoot(IkModel &model);

    DynamicArray<Entry> mChains;
    f32 mBlendIn = 1;
    f32 mBlendTarget = 1;
    f32 mFadeTime = 0;
    u32 mLastFrame = ~0u;
    const IkChain *mStepping = nullptr;
};

/// Returns a bone's transform in model space, or in world space if the pose is stored in that.
BoneTransform GetBonePlace(const Pose &pose, const Skeleton &skeleton, i32 bone);
}
