// Feet on the ground. The body leads, and the clips follow it, so a foot that stands would slide whenever the two don't
// agree: at starts, stops and changes of gait. So it is held where it came down for as long as the clips say that it
// stands. Where that leaves it too far from its place, once the character has stopped, it takes a small step. So it
// does when the body turns on the spot, and when a quick start leaves it far behind.

#include "animation/ik_chain.h"
#include "core/maths/scalar.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kProbeDepth = 3;       // metres below the foot
static constexpr f32 kReuseSquared = 1e-3f; // of the way from the last probe
static constexpr f32 kNearGround = 0.05f;   // a foot that is higher hasn't come down yet
static constexpr f32 kHeldShare = 0.5f;
static constexpr f32 kToes = 0.13f;                 // metres ahead of the ankle
static constexpr f32 kStair = 0.05f, kWall = 0.35f; // metres above the ground on which the ankle stands

static constexpr f32 kBadOffset = 0.07f;      // metres from where the clip has the foot
static constexpr f32 kBadTime = 0.15f;        // seconds before it steps
static constexpr f32 kWorstOffset = 0.12f;    // steps at once
static constexpr f32 kFarOffset = 0.3f;       // also while the character moves
static constexpr f32 kFarthestOffset = 0.42f; // also while the other foot takes a step
static constexpr f32 kWorstTurn = 0.5f;       // radians
static constexpr f32 kMostTurn = 1.2f;        // an ankle doesn't go further
static constexpr f32 kRestSpeed = 0.1f;       // metres a second: slower means that the character stands
static constexpr f32 kStepTime = 0.25f;
static constexpr f32 kDecided = 0.7f;    // of a step: from then on it doesn't aim for another place
static constexpr f32 kMostAhead = 0.5f;  // metres
static constexpr f32 kMostAimSpeed = 10; // metres a second
static constexpr f32 kStepHeight = 0.06f;

GroundChain::GroundChain(Span<const i32> bones, Span<const i32> followers, const Vector3 &axis)
    : IkChain(bones, followers), mAxis(Normalised(axis))
{
}

void GroundChain::ComputeBendAxes(const Skeleton &skeleton)
{
    IkChain::ComputeBendAxes(skeleton);
    Pose reference;
    if (mNodeCount > 0 && ResizePose(reference, skeleton.GetBoneCount()))
    {
        FillUnwrittenBones(reference, skeleton, 0, skeleton.GetBoneCount() - 1);
        mRestHeight = -GetBonePlace(reference, skeleton, GetEnd().mBone).mPosition.y;
    }
}

static Vector3 Level(const Vector3 &v)
{
    return {v.x, 0, v.z};
}

/// Returns the part of a rotation that is about the vertical, in radians.
static f32 GetHeadingTurn(const Quaternion &rotation)
{
    const f32 angle = 2 * std::atan2(rotation.y, rotation.w);
    return std::remainder(angle, 2 * kPi);
}

/// Keeps the foot where it stands. wanted: where the clip has it.
void GroundChain::Hold(IkModel &model, const Vector3 &wanted)
{
    mHeldAt += model.mCarrierMotion;
    const Vector3 way = Level(mHeldAt - wanted);
    const f32 distance = Length3(way);
    if (distance > mMaxTargetOffset)
    {
        // Dragged along; or it was put somewhere else altogether.
        mHeldAt = distance > 2 * mMaxTargetOffset ? wanted : wanted + way * (mMaxTargetOffset / distance);
    }
    mHeldTurn = GetHeadingTurn(mHeldRotation * ConjugateQuaternion(GetEnd().mAnimated.mRotation));
    if (model.mTime <= 0)
    {
        return;
    }
    const f32 rest = kRestSpeed * model.mTime;
    const bool isBad = distance > kBadOffset || std::fabs(mHeldTurn) > kWorstTurn;
    mBadTime = isBad && Length3(Level(wanted - mLastWanted)) <= rest ? mBadTime + model.mTime : 0;
    const bool isWorst = distance > kWorstOffset || std::fabs(mHeldTurn) > kWorstTurn;
    const bool turnsOnTheSpot = isWorst && Length3(Level(model.mPlace.mPosition - mLastBody)) <= rest;
    const bool isPutElsewhere = distance > 2 * mMaxTargetOffset;
    const bool isLeftBehind = distance > kFarOffset && !isPutElsewhere;
    const bool cannotWait = distance > kFarthestOffset && !isPutElsewhere;
    if (((mBadTime > kBadTime || turnsOnTheSpot || isLeftBehind) && !model.mStepping) || cannotWait)
    {
        model.mStepping = this;
        mStepProgress = 0;
        mStepTo = wanted;
        mStepTurn = mHeldTurn;
    }
}

void GroundChain::TakeStep(IkModel &model, const Vector3 &wanted, f32 &outLift)
{
    const f32 before = EvaluateEasing(mStepProgress, Easing::SlowEnds);
    mStepProgress = std::min(mStepProgress + model.mTime / kStepTime, 1.0f);
    const f32 part = EvaluateEasing(mStepProgress, Easing::SlowEnds);
    if (mStepProgress < kDecided && model.mTime > 0)
    {
        // Where the clip will have it when it comes down: whoever starts is faster than his step.
        const f32 framesLeft = kStepTime * (1 - mStepProgress) / model.mTime;
        const Vector3 ahead = Level(wanted - mLastWanted) * framesLeft;
        const Vector3 aim = wanted + ahead * (kMostAhead / std::max(Length3(ahead), kMostAhead));
        // When the clips change, it seems to leap for a frame.
        const Vector3 change = aim - mStepTo - model.mCarrierMotion;
        const f32 most = kMostAimSpeed * model.mTime;
        mStepTo += model.mCarrierMotion + change * (most / std::max(Length3(change), most));
    }
    // From where it is: its aim jumps when the clips change.
    mHeldAt = LerpVector3(mHeldAt, mStepTo, before < 1 ? (part - before) / (1 - before) : 1);
    mHeldTurn = mStepTurn * (1 - part);
    mHeldRotation = QuaternionFromAxisAngle({0, 1, 0}, mHeldTurn) * GetEnd().mAnimated.mRotation;
    outLift = kStepHeight * std::sqrt(std::max(std::sin(kPi * mStepProgress), 0.0f)); // up first, then on
    mBadTime = 0;
    mStepProgress = mIsHeld ? mStepProgress : 1;
    if (mStepProgress >= 1 && model.mStepping == this)
    {
        model.mStepping = nullptr;
    }
}

Vector3 GroundChain::ChoosePlace(IkModel &model, f32 &outLift)
{
    const Vector3 wanted = GetEnd().mAnimated.mPosition;
    const bool stands = mHoldBits != 0 && GetTagShare(model.mTree, mHoldBits, u32(GetEnd().mBone)) > kHeldShare;
    outLift = 0;
    if (!stands)
    {
        mIsHeld = false;
        mHeldTurn = 0;
    }
    else if (!mIsHeld && mEndHeight - mRestHeight < kNearGround)
    {
        mIsHeld = true;
        mHeldAt = mHasHistory ? GetEnd().mOldPlace.mPosition : wanted;
        mHeldRotation = GetEnd().mAnimated.mRotation;
        mBadTime = 0;
    }
    if (mIsHeld && mStepProgress >= 1)
    {
        Hold(model, wanted);
    }
    if (mStepProgress < 1)
    {
        TakeStep(model, wanted, outLift);
    }
    if (model.mTime > 0)
    {
        mLastWanted = wanted;
        mLastBody = model.mPlace.mPosition;
    }
    return mIsHeld ? Vector3{mHeldAt.x, wanted.y, mHeldAt.z} : wanted;
}

bool GroundChain::FindGround(const IkModel &model, const Vector3 &start, f32 &outDistance, Vector3 &outNormal)
{
    const Vector3 direction = RotateVector3ByQuaternion(model.mPlace.mRotation, mAxis);
    if (model.mIsCarried)
    {
        // Moving objects aren't part of the static world. Their surface is taken to be as level as the body's position
        // on it.
        outNormal = -direction;
        outDistance = Dot3(model.mPlace.mPosition - start, direction);
        return true;
    }
    const Vector3 way = start - mCastStart;
    if (Dot3(way, way) < kReuseSquared)
    {
        const f32 slope = Dot3(direction, mGroundNormal);
        outDistance = mGroundDistance - (slope != 0 ? Dot3(way, mGroundNormal) / slope : 0);
        outNormal = mGroundNormal;
        return mHasGround;
    }
    RayQuery query;
    query.mStart = start;
    query.mDirection = direction;
    query.mLength = kProbeDepth + std::max(mEndHeight, 0.0f);
    RayHit hit;
    mCastStart = start;
    mHasGround = RayTestStaticWorld(query, hit);
    mGroundDistance = hit.mDistance;
    mGroundNormal = hit.mNormal;
    // Half a foot on the next stair stands on that one.
    const Vector3 toes = RotateVector3ByQuaternion(model.mPlace.mRotation, {0, 0, kToes});
    const f32 slope = Dot3(direction, mGroundNormal);
    query.mStart = start + toes;
    if (mHasGround && slope != 0 && RayTestStaticWorld(query, hit))
    {
        const f32 rise = mGroundDistance - Dot3(toes, mGroundNormal) / slope - hit.mDistance;
        mGroundDistance -= rise > kStair && rise < kWall ? rise : 0;
    }
    outDistance = mGroundDistance;
    outNormal = mGroundNormal;
    return mHasGround;
}

bool GroundChain::UpdateTarget(IkModel &model)
{
    f32 lift;
    const Vector3 place = ChoosePlace(model, lift);
    const Vector3 direction = RotateVector3ByQuaternion(model.mPlace.mRotation, mAxis);
    const Vector3 start = place - direction;
    f32 distance;
    Vector3 normal;
    if (!FindGround(model, start, distance, normal) || Dot3(normal, -direction) <= std::max(mMinFacing, 0.0f))
    {
        return false;
    }
    // Below a ledge there is no place to stand.
    const f32 depth = Dot3(start + direction * distance - model.mPlace.mPosition, direction);
    if (std::fabs(depth) > mMaxTargetOffset + 0.1f)
    {
        return false;
    }
    const Quaternion toModel = ConjugateQuaternion(model.mPlace.mRotation);
    const f32 steepness = std::max(0.5f, -RotateVector3ByQuaternion(toModel, normal).y);
    // Half-way between two clips a leg may be too long for the ground.
    const f32 height = mIsHeld ? std::max(mEndHeight, mRestHeight) : mEndHeight;
    mTargetPosition = start + direction * (distance - (height + lift) / steepness);
    mTargetRotation = QuaternionFromVectors(-direction, normal) *
                      QuaternionFromAxisAngle({0, 1, 0}, ClampValue(mHeldTurn, -kMostTurn, kMostTurn));
    return true;
}
}
