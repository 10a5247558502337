#include "core/maths/scalar.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/clear_arcs.h"
#include "game/cameras/bulletcam/flight_model.h"
#include "game/cameras/bulletcam/stages/hit_stages.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace Kovra
{
/// Values that a victim lacks are taken from the previous one.
void HitVictimStage::ReadVictim(const Blueprint *preset, u32 index, const Victim *previous, Victim &victim)
{
    char prefix[16];
    std::snprintf(prefix, sizeof(prefix), "Victim.%02u.", index + 1);
    const NameHash base = HashName(prefix);
    const auto getFloat = [&](const char *name, f32 otherwise = 0)
    { return GetBlueprintFloat(preset, HashNameContinue(base, name), otherwise); };
    const auto getAngle = [&](const char *name, f32 otherwise = 0) { return getFloat(name, otherwise) * kDegree; };
    const auto getBool = [&](const char *name, bool otherwise)
    { return GetBlueprintBool(preset, HashNameContinue(base, name), otherwise); };

    victim.mInheritsCamera = getBool("InheritCamera", previous != nullptr) && previous;
    if (victim.mInheritsCamera)
    {
        victim.mFirstAngle = victim.mLastAngle = previous->mLastAngle;
        victim.mFirstOffset = victim.mLastOffset = previous->mLastOffset;
        victim.mFirstFov = victim.mLastFov = previous->mLastFov;
        victim.mLooksAtBullet = previous->mLooksAtBullet;
        victim.mTracksBullet = previous->mTracksBullet;
    }
    else
    {
        victim.mFirstAngle = getAngle("Camera.Angle.Initial");
        victim.mLastAngle = getAngle("Camera.Angle.Final");
        victim.mFirstOffset = getFloat("Camera.Offset.Initial");
        victim.mLastOffset = getFloat("Camera.Offset.Final");
        victim.mFirstFov = getAngle("Camera.FieldOfView.Initial", 46.7f);
        victim.mLastFov = getAngle("Camera.FieldOfView.Final", 46.7f);
        victim.mLooksAtBullet = getBool("Camera.LookAtBullet", true);
        victim.mTracksBullet = getBool("Camera.TrackBullet", true);
    }
    const bool inheritsPace = getBool("InheritTimeScale", previous != nullptr) && previous;
    victim.mEarlyTimeScale = inheritsPace ? previous->mEarlyTimeScale : getFloat("TimeScale.PreHit");
    victim.mInnerTimeScale = inheritsPace ? previous->mInnerTimeScale : getFloat("TimeScale.Internal");
    victim.mLateTimeScale = inheritsPace ? previous->mLateTimeScale : getFloat("TimeScale.PostExit");
    const bool inheritsTime = getBool("InheritDuration", previous != nullptr) && previous;
    victim.mDuration = inheritsTime ? previous->mDuration : getFloat("Duration");
    victim.mImpactTime = inheritsTime ? previous->mImpactTime : getFloat("Duration.ImpactTime");
    victim.mExitTime = inheritsTime ? previous->mExitTime : getFloat("Duration.ExitTime");
    victim.mExitTime = std::max(victim.mExitTime, victim.mImpactTime);
}

void HitVictimStage::ReadHitPreset(const Blueprint *preset)
{
    HitStage::ReadHitPreset(preset);
    for (u32 i = 0; i < kMostVictims; ++i)
    {
        ReadVictim(preset, i, i > 0 ? &mVictims[i - 1] : nullptr, mVictims[i]);
    }
}

/// Returns false for objects on the bullet's path: the camera doesn't show those.
static bool EntersVictim(const BulletPathSegment &segment)
{
    return segment.mKind == BulletPathSegment::Kind::Entry && FindActorClient(segment.mTarget);
}

/// Computes when the bullet reaches each victim, and from how far it is followed.
bool HitVictimStage::PlaceVictims()
{
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    Vector3 previous;
    mVictimCount = 0;
    mDuration = 0;
    for (u32 i = mOwner.FindTriggerSegment(); i < path.mCount && mVictimCount < kMostVictims; ++i)
    {
        if (!EntersVictim(path[i]))
        {
            continue;
        }
        Victim &victim = mVictims[mVictimCount];
        victim.mStart = mDuration;
        victim.mFirstDistance = mStartDistance;
        victim.mLastDistance = mEndDistance;
        victim.mPoint = path[i].mPoint;
        if (mVictimCount > 0)
        {
            Victim &before = mVictims[mVictimCount - 1];
            const f32 apart = Length3(victim.mPoint - previous);
            const f32 shown = mEndDistance - mStartDistance;
            before.mLastDistance *= apart < shown ? apart / shown : 1;
            victim.mFirstDistance = before.mLastDistance - apart;
            if (victim.mFirstDistance >= -kShortest || mEndDistance <= kShortest)
            {
                return false;
            }
        }
        previous = victim.mPoint;
        mDuration += victim.mDuration;
        ++mVictimCount;
    }
    return mVictimCount > 0 && HasDuration();
}

Vector3 HitVictimStage::GetCameraOffset(const Victim &victim, f32 part) const
{
    const f32 angle = Interpolate(victim.mFirstAngle, victim.mLastAngle, part);
    return ToWorld(MatrixFromDirection(mCameraDirection), {-std::sin(angle), 0, -std::cos(angle)}) *
           Interpolate(victim.mFirstOffset, victim.mLastOffset, part);
}

bool HitVictimStage::CheckCamera(Victim &victim, const Vector3 &place, EntityId entity)
{
    if (victim.mTracksBullet)
    {
        constexpr u32 kSteps = 20;
        const auto getCamera = [&](f32 part)
        {
            return place + mCameraDirection * Interpolate(victim.mFirstDistance, victim.mLastDistance, part) +
                   GetCameraOffset(victim, part);
        };
        for (u32 i = 0; i < kSteps && victim.mTracksBullet; ++i)
        {
            const Vector3 from = getCamera(static_cast<f32>(i) / kSteps),
                          to = getCamera(static_cast<f32>(i + 1) / kSteps);
            victim.mTracksBullet = SweepFreePart(from, to, 0.08f, entity) >= 1;
        }
        victim.mInheritsCamera = victim.mInheritsCamera && victim.mTracksBullet;
    }
    if (victim.mTracksBullet)
    {
        return true;
    }
    const f32 change = victim.mLastAngle - victim.mFirstAngle;
    const f32 sign = change > 0 ? 1.0f : -1.0f;
    const f32 first = victim.mFirstAngle, near = victim.mFirstOffset, far = victim.mLastOffset;
    const ClearArc arc = FindWidestClearArc({.mCentre = place,
                                             .mStartDirection = Normalised(GetCameraOffset(victim, 0)),
                                             .mAngle = change,
                                             .mFirstDistance = near,
                                             .mLastDistance = far,
                                             .mIgnored = entity});
    if (arc.mSteps == 0)
    {
        return false;
    }
    victim.mFirstAngle = first + sign * arc.mStartAngle;
    victim.mLastAngle = first + sign * arc.mEndAngle;
    if (std::fabs(change) > kShortest)
    {
        victim.mFirstOffset = Interpolate(near, far, arc.mStartAngle / std::fabs(change));
        victim.mLastOffset = Interpolate(near, far, arc.mEndAngle / std::fabs(change));
    }
    return true;
}

bool HitVictimStage::BuildPath()
{
    if (!PlaceVictims())
    {
        return false;
    }
    const bool isLeft = mVictims[0].mFirstAngle < 0 || (mVictims[0].mFirstAngle == 0 && mVictims[0].mLastAngle < 0);
    mCameraDirection = -mOwner.GetSideDirection();
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    u32 segment = mOwner.FindTriggerSegment();
    for (u32 i = 0; i < mVictimCount; ++i, ++segment)
    {
        while (!EntersVictim(path[segment]))
        {
            ++segment;
        }
        if (isLeft != mOwner.IsMirrored())
        {
            mVictims[i].mFirstAngle = -mVictims[i].mFirstAngle;
            mVictims[i].mLastAngle = -mVictims[i].mLastAngle;
        }
        if (!CheckCamera(mVictims[i], path[segment].mPoint, path[segment].mTarget))
        {
            return false;
        }
    }
    return true;
}

void HitVictimStage::Enter()
{
    mCurrent = 0;
    mImpactTime = mVictims[0].mImpactTime;
    mExitTime = mVictims[0].mExitTime;
    HitStage::Enter();
    mCameraDirection = mOwner.GetFlightDirection();
}

void HitVictimStage::TakeNextVictim()
{
    const Victim &victim = mVictims[++mCurrent];
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    while (mOwner.GetFlightCursor() + 1 < path.mCount && !EntersVictim(path[mOwner.GetFlightCursor()]))
    {
        mOwner.AdvanceFlightLeg();
    }
    mOwner.TakeVictimFromCursor();
    mImpactTime = victim.mStart + victim.mImpactTime;
    mExitTime = victim.mStart + victim.mExitTime;
    mHasHit = false;
    PrepareHitPassage();
    if (mShowsParts)
    {
        mOwner.GetVictimView().ForgetParts(); // they belong to the previous victim
        mOwner.GetVictimView().Show(mOwner.GetVictim());
    }
}

bool HitVictimStage::ConsumeTime(f32 &time)
{
    if (mCurrent + 1 < mVictimCount && mVictims[mCurrent + 1].mStart < mElapsed + time)
    {
        // The previous hit must have happened: the leg to the next victim begins with it.
        f32 rest = std::max(mVictims[mCurrent + 1].mStart - mElapsed, 0.0f);
        time -= rest;
        HitStage::ConsumeTime(rest);
        TakeNextVictim();
    }
    return HitStage::ConsumeTime(time);
}

f32 HitVictimStage::GetVictimPart() const
{
    const f32 duration = mVictims[mCurrent].mDuration;
    return duration > kShortest ? std::clamp(GetVictimTime() / duration, 0.0f, 1.0f) : 0;
}

f32 HitVictimStage::GetTimeScale() const
{
    const Victim &victim = mVictims[mCurrent];
    return mElapsed < mImpactTime ? victim.mEarlyTimeScale
           : mElapsed < mExitTime ? victim.mInnerTimeScale
                                  : victim.mLateTimeScale;
}

f32 HitVictimStage::GetFieldOfView() const
{
    return Interpolate(mVictims[mCurrent].mFirstFov, mVictims[mCurrent].mLastFov, GetVictimPart());
}

void HitVictimStage::GetCameraPose(StagePose &pose)
{
    const Victim &victim = mVictims[mCurrent];
    f32 distance = victim.mFirstDistance;
    const f32 end = victim.mStart + victim.mDuration;
    if (mElapsed < mImpactTime)
    {
        distance *= (mImpactTime - mElapsed) / std::max(mImpactTime - victim.mStart, kShortest);
    }
    else if (mElapsed < mExitTime)
    {
        distance = mExitDistance * (mElapsed - mImpactTime) / (mExitTime - mImpactTime);
    }
    else
    {
        const f32 part = end - mExitTime > kShortest ? std::min((mElapsed - mExitTime) / (end - mExitTime), 1.0f) : 1;
        distance = Interpolate(mExitDistance, std::max(victim.mLastDistance, mExitDistance), part);
    }
    pose.mBulletPosition = GetPassagePoint(distance);
    pose.mBulletDirection = mPassage;
    const Vector3 wound = mWound.Get();
    // The camera doesn't follow a bullet that stays in the body.
    const bool looksAtBullet = victim.mLooksAtBullet && (!mHasHit || mExitDistance > 0);
    const Vector3 anchor = victim.mTracksBullet && looksAtBullet ? pose.mBulletPosition : victim.mPoint;
    pose.mPosition = anchor + GetCameraOffset(victim, GetVictimPart());
    const Vector3 look = (looksAtBullet ? pose.mBulletPosition : wound) - pose.mPosition;
    if (Length3(look) > 0.001f)
    {
        pose.mOrientation = MatrixFromDirection(look);
    }
}
}
