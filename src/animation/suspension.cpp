#include "animation/suspension.h"

#include "animation/ik_chain.h"
#include "animation/weight_modifier.h"
#include "core/maths/easing.h"
#include "core/maths/scalar.h"
#include "physics/collision/ray_cast.h"
#include "render/models/model_instance.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kProbeDistance = 1590;           // squared, by the view's angle: further away nobody sees it
static constexpr f32 kJump = 100;                     // squared metres in a frame: it was put somewhere else
static constexpr f32 kLiftRate = 2.5f, kSinkRate = 1; // metres a second

bool SuspensionModifier::AddSuspensionBone(i32 bone)
{
    Follower follower;
    follower.mBone = bone;
    return mFollowers.GrowAndAppend(follower);
}

void SuspensionModifier::Update(f32 dt)
{
    mTime += dt;
    ++mFrame;
}

/// Subtracts the vehicle's own rise and fall.
void SuspensionModifier::FollowMotion(Follower &follower, const Vector3 &position)
{
    const Vector3 way = position - follower.mLastPosition;
    if (follower.mHasLast && Dot3(way, way) < kJump)
    {
        const f32 rise = Dot3(way, mOrientation.GetDown());
        follower.mTarget = ClampValue(follower.mTarget - rise, -mMaxRaise, mMaxLower);
        follower.mSmoothed = ClampValue(follower.mSmoothed - rise, -mMaxRaise, mMaxLower);
    }
    follower.mLastPosition = position;
    follower.mHasLast = true;
}

bool SuspensionModifier::ProbeGround(const Vector3 &position, f32 &outOffset) const
{
    outOffset = 0;
    const Vector3 way = position - gAnimationView.mPosition;
    if (Dot3(way, way) >= kProbeDistance / (2 * gAnimationView.mHalfFieldOfView))
    {
        return true;
    }
    const f32 height = std::fabs(Dot3(mPosition - position, mOrientation.GetDown()));
    RayQuery query;
    query.mStart = position - Vector3{0, height, 0};
    query.mDirection = kWorldDown;
    query.mLength = 2 * height + 1;
    query.mIgnoredEntity = mVehicle;
    RayHit hit;
    if (!RayTestStaticWorld(query, hit)) // perhaps in a job, where things that move can't be asked
    {
        return false;
    }
    outOffset = ClampValue(hit.mDistance - 2 * height, -mMaxRaise, mMaxLower);
    return true;
}

void SuspensionModifier::Apply(u32 first, u32 last)
{
    ModelInstance *model = GetModel();
    if (!model)
    {
        return;
    }
    const f32 time = mTime;
    mTime = 0;
    for (u32 i = 0; i < mFollowers.GetCount(); ++i)
    {
        Follower &follower = mFollowers[i];
        ModelPlace place;
        if (!model->GetBoneModelSpaceTransform(follower.mBone, place, true))
        {
            follower.mTarget = 0;
            continue;
        }
        FollowMotion(follower, place.mPosition);
        if ((i ^ mFrame) & 1) // half of them in each frame
        {
            f32 offset;
            follower.mTarget = ProbeGround(place.mPosition, offset) ? mRestOffset + offset : 0;
        }
    }
    for (u32 i = 0; i < mFollowers.GetCount(); ++i)
    {
        Follower &follower = mFollowers[i];
        const f32 before = i > 0 ? mFollowers[i - 1].mTarget : 0;
        const f32 after = i + 1 < mFollowers.GetCount() ? mFollowers[i + 1].mTarget : 0;
        const f32 neighbours = (before + after) * 0.5f;
        const f32 wanted = std::fabs(follower.mTarget) > std::fabs(neighbours) ? follower.mTarget : neighbours;
        follower.mSmoothed =
            MoveTowards(follower.mSmoothed, wanted, time * (wanted > follower.mSmoothed ? kSinkRate : kLiftRate));
        const u32 bone = u32(follower.mBone);
        const Skeleton *skeleton = model->GetAnimationTree().mSkeleton;
        Pose &pose = model->GetAnimationTree().GetPose();
        if (bone < first || bone > last || !skeleton || bone >= pose.GetBoneCount() || skeleton->mParents[bone] < 0)
        {
            continue;
        }
        BoneTransform place = GetBonePlace(pose, *skeleton, follower.mBone);
        place.mPosition.y += follower.mSmoothed;
        pose.mBones[bone].mPosition =
            ToParentFrame(GetBonePlace(pose, *skeleton, skeleton->mParents[bone]), place).mPosition;
    }
}
}
