#include "animation/ik_chain.h"

#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kBlendRate = 10; // a second
static constexpr u32 kMostPasses = 5;

BoneTransform GetBonePlace(const Pose &pose, const Skeleton &skeleton, i32 bone)
{
    if (u32(bone) >= pose.GetBoneCount())
    {
        return {};
    }
    BoneTransform place = pose.mBones[u32(bone)];
    if (pose.mFlags & Pose::InWorldSpace)
    {
        return place;
    }
    for (i32 parent = skeleton.mParents[u32(bone)]; parent >= 0; parent = skeleton.mParents[u32(parent)])
    {
        place = pose.mBones[u32(parent)] * place;
    }
    return place;
}

/// Returns the rotation from one direction to another. They may have any length.
static Quaternion TurnBetween(const Vector3 &from, const Vector3 &to)
{
    return QuaternionFromVectors(Normalised(from), Normalised(to));
}

IkChain::IkChain(Span<const i32> bones, Span<const i32> followers)
{
    mTriangles.mExcludeMask = 32;
    mTriangles.mHasOutlines = false;
    for (u32 i = 0; i < bones.mCount && i < kMostBones; ++i)
    {
        mNodes[i].mBone = bones[i];
        mNodes[i].mFollower = i < followers.mCount ? followers[i] : kNoBone;
        ++mNodeCount;
    }
}

void IkChain::ComputeBendAxes(const Skeleton &skeleton)
{
    for (u32 i = 0; i + 1 < mNodeCount; ++i)
    {
        IkChainNode &node = mNodes[i];
        const u32 bone = u32(node.mBone);
        const u32 next = u32(mNodes[i + 1].mBone);
        if (bone >= skeleton.GetBoneCount() || next >= skeleton.GetBoneCount())
        {
            continue;
        }
        node.mDirection = Normalised(skeleton.mReference[next].mPosition);
        if (i > 0)
        {
            const Vector3 direction = RotateVector3ByQuaternion(skeleton.mReference[bone].mRotation, node.mDirection);
            Vector3 axis;
            const f32 angle = QuaternionToAxisAngle(TurnBetween(mNodes[i - 1].mDirection, direction), axis);
            // A straight limb bends as knees do: forward.
            node.mBendAxis = angle < -0.001f ? -axis : angle > 0.001f ? axis : Normalised(Cross3({0, 0, 1}, direction));
        }
    }
}

bool IkChain::Setup(const IkModel &model)
{
    const Pose &pose = model.GetPose();
    const Skeleton &skeleton = model.GetSkeleton();
    bool isUsable = pose.mFlags & Pose::HasBones && !(pose.mFlags & Pose::InWorldSpace) && mNodeCount > 0;
    for (u32 i = 0; i < mNodeCount && isUsable; ++i)
    {
        const u32 bone = u32(mNodes[i].mBone);
        isUsable = bone < pose.GetBoneCount() && Dot3(pose.mBones[bone].mPosition, pose.mBones[bone].mPosition) > 1e-4f;
    }
    mIsSetUp = isUsable;
    mTargetFrame = ~0u;
    if (!isUsable)
    {
        mHasHistory = false;
        mFlags |= NoTarget;
        mBlend = 0;
        return false;
    }
    mFlags &= ~u32(NoTarget);
    mModelPlace = model.mPlace;
    for (u32 i = 0; i < mNodeCount; ++i)
    {
        IkChainNode &node = mNodes[i];
        const i32 parent = skeleton.mParents[u32(node.mBone)];
        const bool isNext = i > 0 && parent == mNodes[i - 1].mBone;
        const BoneTransform above =
            isNext ? mNodes[i - 1].mAnimated : model.mPlace * GetBonePlace(pose, skeleton, parent);
        if (i == 0)
        {
            mBaseRotation = above.mRotation;
        }
        node.mPlace = node.mAnimated = above * pose.mBones[u32(node.mBone)];
        if (i > 0)
        {
            mNodes[i - 1].mLength = Length3(node.mPlace.mPosition - mNodes[i - 1].mPlace.mPosition);
        }
    }
    mEndHeight = -ToParentFrame(model.mPlace, GetEnd().mPlace).mPosition.y;
    return true;
}

void IkChain::Shift(const Vector3 &offset)
{
    for (u32 i = 0; i < mNodeCount; ++i)
    {
        mNodes[i].mPlace.mPosition += offset;
        mNodes[i].mAnimated.mPosition += offset;
    }
}

void IkChain::SetChainFlags(u32 bits, bool atOnce)
{
    mFlags |= bits & OffBits;
    mBlend = atOnce ? 0 : mBlend;
}

void IkChain::ClearChainFlags(u32 bits, bool atOnce)
{
    mFlags &= ~(bits & OffBits);
    mBlend = atOnce && !IsOff() ? mTargetBlend : mBlend;
}

void IkChain::UpdateChainBlend(const IkModel &model)
{
    if (mBlendFrame != model.mFrame)
    {
        mBlendFrame = model.mFrame;
        mBlend = MoveTowards(mBlend, IsOff() ? 0 : mTargetBlend, kBlendRate * model.mTime);
    }
}

/// From a distance, nobody sees whether feet are on the ground.
void IkChain::UpdateDistanceWeight()
{
    const f32 scale = mReferenceFov / (2 * gAnimationView.mHalfFieldOfView);
    const f32 distance = Length3(mNodes[0].mPlace.mPosition - gAnimationView.mPosition);
    const f32 start = mFadeStart * scale;
    const f32 end = mFadeEnd * scale;
    mDistanceWeight = end > start ? ClampToUnit(1 - (distance - start) / (end - start)) : 1;
}

bool IkChain::EvaluateTarget(IkModel &model, bool force)
{
    if (!mIsSetUp)
    {
        return false;
    }
    if (mFlags & OffBits & ~u32(NoTarget) || mTargetBlend <= 0)
    {
        UpdateChainBlend(model);
        if (!HasWeight())
        {
            return false;
        }
    }
    UpdateDistanceWeight();
    if (mDistanceWeight <= 0)
    {
        return false;
    }
    if (mTargetFrame != model.mFrame || force)
    {
        mHasTarget = UpdateTarget(model);
        mTargetFrame = model.mFrame;
    }
    return mHasTarget;
}

void IkChain::RotateNodeAndBelow(u32 index, const Quaternion &turn)
{
    const Vector3 pivot = mNodes[index].mPlace.mPosition;
    mNodes[index].mPlace.mRotation = NormalisedQuaternion(turn * mNodes[index].mPlace.mRotation);
    for (u32 i = index + 1; i < mNodeCount; ++i)
    {
        BoneTransform &place = mNodes[i].mPlace;
        place.mPosition = pivot + RotateVector3ByQuaternion(turn, place.mPosition - pivot);
        place.mRotation = turn * place.mRotation;
    }
}

void IkChain::SetNodeRotation(u32 node, const Quaternion &rotation)
{
    RotateNodeAndBelow(node, rotation * ConjugateQuaternion(mNodes[node].mPlace.mRotation));
}

/// Turns the bone above it so that the node comes there, as near as its length allows.
void IkChain::SetNodePosition(u32 node, const Vector3 &position)
{
    const Vector3 pivot = mNodes[node - 1].mPlace.mPosition;
    RotateNodeAndBelow(node - 1, TurnBetween(mNodes[node].mPlace.mPosition - pivot, position - pivot));
}

bool IkChain::SolveChain(IkModel &model)
{
    if (!mIsSetUp)
    {
        return false;
    }
    if (IsOff() || mTargetBlend * mDistanceWeight <= 0)
    {
        UpdateChainBlend(model);
        if (!HasWeight())
        {
            mHasHistory = false;
            return false;
        }
    }
    if (mNodeCount < 3)
    {
        return false;
    }
    bool isReached = true;
    for (u32 pass = 0, changes = 1; pass < kMostPasses && changes; ++pass)
    {
        isReached &= SolveTwoBone(model);
        changes = Relax();
        changes |= Collide();
    }
    Smooth(model);
    KeepHistory();
    return isReached;
}

/// Returns the direction, at right angles to v, in which the middle joint bends.
static Vector3 GetBendSide(const Vector3 &root, const Vector3 &middle, const Vector3 &end, const Vector3 &v)
{
    const Vector3 along = Normalised(end - root);
    const Vector3 upper = Normalised(middle - root);
    return RotateVector3ByQuaternion(QuaternionFromVectors(along, v), Normalised(upper - Dot3(upper, along) * along));
}

bool IkChain::SolveTwoBone(IkModel &model)
{
    const bool hasTarget = EvaluateTarget(model, false);
    mFlags |= hasTarget ? 0 : u32(NoTarget);
    if (mNodeCount != 3)
    {
        return false;
    }
    const IkChainNode &root = mNodes[0], &middle = mNodes[1], &end = mNodes[2];
    const Vector3 offset = mTargetPosition - end.mPlace.mPosition;
    bool isReached = hasTarget;
    if (Dot3(offset, offset) >= 1e-10f)
    {
        Vector3 toTarget = mTargetPosition - end.mAnimated.mPosition;
        const f32 distance = Length3(toTarget);
        toTarget *= distance > mMaxTargetOffset ? mMaxTargetOffset / distance : 1;
        Vector3 v = end.mAnimated.mPosition + toTarget - root.mPlace.mPosition;
        f32 length = NormaliseVector3(v);
        if (length == 0)
        {
            return false;
        }
        const f32 upper = root.mLength, lower = middle.mLength;
        const f32 reach =
            std::max(Length3(end.mAnimated.mPosition - root.mPlace.mPosition), upper + lower - mReachMargin);
        isReached &= length <= reach;
        length = std::min(length, reach);

        const bool hasPole = Dot3(mPole, mPole) > 0;
        const Vector3 side = hasPole
                                 ? RotateVector3ByQuaternion(mModelPlace.mRotation, mPole)
                                 : GetBendSide(root.mPlace.mPosition, middle.mPlace.mPosition, end.mPlace.mPosition, v);
        // Points the upper bone at the target, turns it about itself until it bends the right way, then bends it.
        const Quaternion aim = QuaternionFromVectors(root.mDirection, v);
        const Vector3 bentSide = RotateVector3ByQuaternion(aim, Cross3(root.mDirection, middle.mBendAxis));
        const Vector3 wantedSide = Normalised(side - Dot3(side, v) * v);
        const f32 twist = std::atan2(Dot3(Cross3(bentSide, wantedSide), v), Dot3(bentSide, wantedSide));
        const auto angleOf = [](f32 cosine) { return std::acos(ClampValue(cosine, -1, 1)); };
        const f32 bend = angleOf((upper * upper + length * length - lower * lower) / (2 * upper * length));
        const Quaternion rootRotation =
            aim * QuaternionFromAxisAngle(root.mDirection, twist) * QuaternionFromAxisAngle(middle.mBendAxis, -bend);
        SetNodeRotation(0, rootRotation);
        const f32 knee = angleOf(-(lower * lower + upper * upper - length * length) / (2 * lower * upper));
        SetNodeRotation(1,
                        rootRotation * QuaternionFromAxisAngle(middle.mBendAxis, knee) *
                            QuaternionFromVectors(middle.mDirection, root.mDirection));
    }
    SetNodeRotation(2, mTargetRotation * end.mAnimated.mRotation);
    return isReached;
}

/// Limits how fast the chain may move and turn relative to its clip.
void IkChain::Smooth(const IkModel &model)
{
    if (!mHasHistory || IsHeldInPlace())
    {
        return;
    }
    for (u32 i = 1; i < mNodeCount && !(mFlags & JumpsAtOnce); ++i)
    {
        const IkChainNode &node = mNodes[i];
        const Vector3 expected = node.mOldPlace.mPosition + node.mAnimated.mPosition - node.mOldAnimated.mPosition;
        Vector3 way = node.mPlace.mPosition - expected;
        const f32 most = mMaxSpeed * model.mTime;
        if (NormaliseVector3(way) > most)
        {
            SetNodePosition(i, expected + way * most);
        }
    }
    const u32 last = mNodeCount - 1;
    const IkChainNode &end = mNodes[last];
    if (!(mFlags & TurnsAtOnce))
    {
        const Quaternion expected =
            end.mAnimated.mRotation * ConjugateQuaternion(end.mOldAnimated.mRotation) * end.mOldPlace.mRotation;
        Vector3 axis;
        const f32 angle = QuaternionToAxisAngle(end.mPlace.mRotation * ConjugateQuaternion(expected), axis);
        const f32 most = mMaxTurnRate * model.mTime;
        if (std::fabs(angle) > most)
        {
            SetNodeRotation(last, QuaternionFromAxisAngle(axis, angle < 0 ? -most : most) * expected);
        }
    }
}

void IkChain::KeepHistory()
{
    for (u32 i = 0; i < mNodeCount; ++i)
    {
        mNodes[i].mOldPlace = mNodes[i].mPlace;
        mNodes[i].mOldAnimated = mNodes[i].mAnimated;
    }
    mHasHistory = true;
}

/// Returns how far behind the triangle the point is, along its normal. Negative if it isn't behind it.
static f32 GetDepth(const CachedTriangle &triangle, const Vector3 &point)
{
    const f32 depth = Dot3(triangle.mCorners[0] - point, triangle.mNormal);
    for (u32 i = 0; i < 3 && depth > 0; ++i)
    {
        const Vector3 &corner = triangle.mCorners[i];
        const Vector3 edge = triangle.mCorners[(i + 1) % 3] - corner;
        if (Dot3(Cross3(edge, point - corner), triangle.mNormal) < 0)
        {
            return -1;
        }
    }
    return depth;
}

bool IkChain::Collide()
{
    if (!(mFlags & Collides))
    {
        return false;
    }
    Bounds box;
    for (u32 i = 0; i < mNodeCount; ++i)
    {
        box.IncludePoint(mNodes[i].mPlace.mPosition - Vector3{mCollisionRadius, mCollisionRadius, mCollisionRadius});
        box.IncludePoint(mNodes[i].mPlace.mPosition + Vector3{mCollisionRadius, mCollisionRadius, mCollisionRadius});
    }
    RefreshTriangleCache(mTriangles, box, 0.1f);
    bool hasMoved = false;
    for (const CachedTriangle &triangle : mTriangles.mTriangles)
    {
        for (u32 i = 1; i < mNodeCount; ++i)
        {
            const Vector3 &position = mNodes[i].mPlace.mPosition;
            const f32 depth = GetDepth(triangle, position - mCollisionRadius * triangle.mNormal);
            if (depth > 0 && depth < 4 * mCollisionRadius)
            {
                SetNodePosition(i, position + depth * triangle.mNormal);
                hasMoved = true;
            }
        }
    }
    return hasMoved;
}

bool IkChain::ApplyToPose(const IkModel &model, f32 weight)
{
    UpdateChainBlend(model);
    const f32 part = mDistanceWeight * mBlend * weight;
    if (part <= 0 || !mIsSetUp)
    {
        return false;
    }
    Pose &pose = model.GetPose();
    for (u32 i = 0; i < mNodeCount; ++i)
    {
        const IkChainNode &node = mNodes[i];
        Quaternion &rotation = pose.mBones[u32(node.mBone)].mRotation;
        const Quaternion old = rotation;
        const Quaternion above = i > 0 ? mNodes[i - 1].mPlace.mRotation : mBaseRotation;
        rotation = SlerpQuaternion(old, ConjugateQuaternion(above) * node.mPlace.mRotation, part);
        if (u32(node.mFollower) < pose.GetBoneCount())
        {
            Quaternion &follower = pose.mBones[u32(node.mFollower)].mRotation;
            follower = rotation * ConjugateQuaternion(old) * follower;
        }
    }
    return true;
}

bool LocatorChain::UpdateTarget(IkModel &model)
{
    const BoneTransform grip =
        mHolder == kNoBone ? mGrip : model.mPlace * GetBonePlace(model.GetPose(), model.GetSkeleton(), mHolder) * mGrip;
    mTargetPosition = grip.mPosition;
    mTargetRotation =
        mAlignsRotation ? grip.mRotation * ConjugateQuaternion(GetEnd().mAnimated.mRotation) : Quaternion{};
    return mHasGrip;
}

bool DanglingChain::Relax()
{
    bool hasTurned = false;
    for (u32 i = 0; i < mNodeCount; ++i)
    {
        if (i > 0)
        {
            SetNodePosition(i, mNodes[i].mPlace.mPosition + Vector3{0, mSag, 0});
        }
        Collide();
        const IkChainNode &node = mNodes[i];
        if (i + 1 == mNodeCount ||
            std::fabs(DotQuaternion(node.mPlace.mRotation, node.mAnimated.mRotation)) >= 0.999999f)
        {
            continue;
        }
        // Back towards the clip by a part of what is left.
        const Quaternion left = node.mAnimated.mRotation * ConjugateQuaternion(node.mPlace.mRotation);
        const Quaternion turn = NlerpQuaternion({}, left, mStiffness);
        RotateNodeAndBelow(i, turn);
        if (i > 0)
        {
            RotateNodeAndBelow(i - 1, SlerpQuaternion({}, ConjugateQuaternion(turn), mParentFollow));
        }
        hasTurned = true;
    }
    return hasTurned;
}

/// Inertia and damping are meant for 60 frames a second. At other rates it lags as far behind.
void DanglingChain::Smooth(const IkModel &model)
{
    constexpr f32 kFrame = 1 / 60.0f; // seconds
    const f32 damping = std::clamp(mDamping, 0.01f, 0.99f);
    const f32 lag = std::max(kFrame * (damping / (mInertia * (1 - damping)) - 1), 0.0f); // seconds
    const f32 kept = std::pow(1 - damping, model.mTime / kFrame);
    for (u32 i = 1; i < mNodeCount && mHasHistory; ++i)
    {
        IkChainNode &node = mNodes[i];
        if (model.mTime > 0) // else it stays where it is: the frame's pose is sampled again, or the game is paused
        {
            const Vector3 change = node.mPlace.mPosition - node.mOldPlace.mPosition;
            node.mVelocity = node.mVelocity * kept + change * ((1 - kept) / (lag + model.mTime));
        }
        SetNodePosition(i, node.mOldPlace.mPosition + node.mVelocity * model.mTime);
    }
}

bool IkRig::AddIkChain(NameHash name, IkChain *chain)
{
    const bool isTaken = name != 0 && FindIkChain(name); // those of old sets have no names
    if (isTaken || !mChains.GrowAndAppend({name, chain}))
    {
        delete chain;
        return false;
    }
    return true;
}

IkChain *IkRig::FindIkChain(NameHash name) const
{
    for (const Entry &entry : mChains)
    {
        if (entry.mName == name)
        {
            return entry.mChain;
        }
    }
    return nullptr;
}

void IkRig::ReleaseIkChains()
{
    for (const Entry &entry : mChains)
    {
        delete entry.mChain;
    }
    mChains.ClearBuffer();
    mStepping = nullptr;
}

bool IkRig::SetChainEnabled(NameHash name, bool enable)
{
    IkChain *chain = FindIkChain(name);
    if (chain)
    {
        enable ? chain->ClearChainFlags(IkChain::SwitchedOff, false)
               : chain->SetChainFlags(IkChain::SwitchedOff, false);
    }
    return chain != nullptr;
}

void IkRig::FadeIn(f32 time)
{
    mBlendTarget = 1;
    mFadeTime = time;
}

void IkRig::FadeOut(f32 time)
{
    mBlendTarget = 0;
    mFadeTime = time;
}

/// Lowers the hips until the lowest foot stands: a leg can't get longer.
void IkRig::DropRoot(IkModel &model)
{
    f32 drop = 0;
    for (const Entry &entry : mChains)
    {
        IkChain &chain = *entry.mChain;
        if (!(chain.mFlags & IkChain::MovesRoot) || chain.IsOff() || !mDropsRoot)
        {
            continue;
        }
        if (chain.EvaluateTarget(model, false))
        {
            drop = std::max(drop, chain.GetTargetPosition().y - chain.GetEnd().mPlace.mPosition.y);
        }
        else
        {
            chain.mFlags |= IkChain::NoTarget;
        }
    }
    if (Dot3(mRootOffset, mRootOffset) <= 1e-10f && !(drop > 0.01f && drop < 2 * mMaxRootDrop))
    {
        return;
    }
    drop = std::max(drop > mMaxRootDrop ? 2 * mMaxRootDrop - drop : drop, 0.0f);
    const f32 part = 1 - std::pow(0.8f, 60 * model.mTime);
    mRootOffset = mRootOffset * (1 - part) + Vector3{0, drop * mWeight * mBlendIn * part, 0};
    Pose &pose = model.GetPose();
    pose.mBones[0].mPosition += mRootOffset;
    const Vector3 offset = RotateVector3ByQuaternion(model.mPlace.mRotation, mRootOffset);
    for (const Entry &entry : mChains)
    {
        entry.mChain->Shift(offset);
    }
}

void IkRig::EvaluateIkRig(IkModel &model)
{
    if (!model.mTree.mSkeleton || model.GetPose().GetBoneCount() == 0)
    {
        return;
    }
    // A pose may be sampled more than once in a frame. Time passes only the first time.
    if (mLastFrame == model.mFrame)
    {
        model.mTime = 0;
        model.mCarrierMotion = {};
    }
    mLastFrame = model.mFrame;
    mBlendIn = mFadeTime > 0 ? MoveTowards(mBlendIn, mBlendTarget, model.mTime / mFadeTime) : mBlendTarget;
    const f32 weight = mWeight * mBlendIn;
    if (weight <= 0)
    {
        mRootOffset = {};
        return;
    }
    model.mStepping = mStepping;
    for (const Entry &entry : mChains)
    {
        entry.mChain->Setup(model);
    }
    DropRoot(model);
    for (const Entry &entry : mChains)
    {
        IkChain &chain = *entry.mChain;
        if (!chain.EvaluateTarget(model, false))
        {
            chain.mFlags |= IkChain::NoTarget;
        }
        if (!chain.IsOff() || chain.HasWeight())
        {
            chain.SolveChain(model);
            chain.ApplyToPose(model, weight);
        }
    }
    mStepping = model.mStepping;
}
}
