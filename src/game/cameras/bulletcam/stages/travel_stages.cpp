#include "game/cameras/bulletcam/stages/travel_stages.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/bullet_cam_attributes.h"
#include "game/characters/reference_points.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void TravelStageBase::Init(const StagePresets &presets)
{
    const Blueprint *preset = presets.mTravel;
    ReadPreset(preset);
    mImpactTime = ReadStageFloat(preset, "Duration.ImpactTime");
    mLateTimeScale = ReadStageFloat(preset, "TimeScale.AfterImpact");
    mStartDistance = ReadStageFloat(preset, "Bullet.Distance.Start");
    mEndOffset = ReadStageFloat(preset, "Bullet.Distance.EndOffset");
    ReadTravelPreset(preset);
    if (mOwner.IsMirrored() != GetEndSide())
    {
        MirrorSide();
    }
    const bool hasHit = presets.mHit && !GetBlueprintBool(preset, PhaseAttribute::kIsLast, false);
    mSound = GetBlueprintInt(preset, HashName(hasHit ? "Sound.Travel" : "Sound.Travel.NoHit"), 0);
    mSoundTime = ReadStageFloat(preset, hasHit ? "Sound.Travel.Time" : "Sound.Travel.NoHit.Time");
}

void TravelStageBase::Link(const BulletCamShot *previous, const BulletCamShot *next)
{
    mIsFirst = !previous;
    if (previous)
    {
        mStartDistance = std::max(mStartDistance, previous->GetEndDistance());
    }
    if (next)
    {
        mEndOffset = std::min(mEndOffset, next->GetStartDistance());
    }
    mIsLast = !next && mEndOffset >= 0;
    if (mEndOffset < 0)
    {
        mDuration = mImpactTime;
    }
}

void TravelStageBase::Enter()
{
    BulletCamShot::Enter();
    mHasHit = false;
    if (mIsFirst)
    {
        mOwner.ReleaseShooter();
    }
}

bool TravelStageBase::ConsumeTime(f32 &time)
{
    const f32 before = mElapsed;
    const bool goesOn = AdvanceStageTime(time);
    if (!mHasHit && mEndOffset >= 0 && (mElapsed >= mImpactTime || !goesOn))
    {
        const u32 segment = mOwner.GetFlightCursor();
        mHasHit = true;
        mOwner.OnBulletImpact(segment);
        mOwner.OnBulletExit(segment);
        mOwner.AdvanceFlightLeg();
    }
    if (before < mSoundTime && mElapsed >= mSoundTime)
    {
        mOwner.StartLoopSound(mSound);
    }
    return goesOn;
}

f32 TravelStageBase::GetBulletDistance(f32 start) const
{
    if (mHasHit)
    {
        const f32 span = mDuration - mImpactTime;
        return span > kShortest ? mEndOffset * (mElapsed - mImpactTime) / span : mEndOffset;
    }
    const f32 length = mOwner.GetFlightLength();
    const f32 end = std::min(length, length + mEndOffset);
    return mImpactTime > kShortest ? Interpolate(start, end, std::min(mElapsed / mImpactTime, 1.0f)) : end;
}

void TravelStageBase::PlaceBullet(StagePose &pose, f32 distance) const
{
    pose.mBulletPosition = GetBulletPosition(distance);
    pose.mBulletDirection = mOwner.GetFlightDirection();
}

// Beside the bullet

static constexpr f32 kWayHalfSize = 0.08f; // of the box that is swept along the camera's path
static constexpr u32 kWaySteps = 20;

void TravelStage::ReadTravelPreset(const Blueprint *preset)
{
    mWobble.mFirstAngle = ReadStageAngle(preset, "Wobble.Angle.Initial");
    mWobble.mLastAngle = ReadStageAngle(preset, "Wobble.Angle.Final");
    mWobble.mSwingAngle = ReadStageAngle(preset, "Wobble.Swing.Angle");
    mWobble.mSwingCount = static_cast<u32>(std::clamp(
        GetBlueprintInteger(preset, HashName("Wobble.Swing.Count"), 0), 0, static_cast<i32>(Wobble::kMostSwings)));
    mLeastFree = ReadStageFloat(preset, "Wobble.MinimumFree", 1);
    mObstructionSound = GetBlueprintInt(preset, HashName("Sound.CameraObstructed"), 0);
    mCameraRadius = ReadStageFloat(preset, "Camera.Radius", 1);
    mSlowest = ReadStageFloat(preset, "Bullet.Speed.Min", 0.1f);
    mFastest = ReadStageFloat(preset, "Bullet.Speed.Max", 1e30f);
    mLooksAtBullet = GetBlueprintBool(preset, HashName("Camera.LookAtBulletAfterImpact"), true);
    mKeepsWobble = GetBlueprintBool(preset, HashName("Wobble.KeepFull"), false);
}

void TravelStage::MirrorSide()
{
    mWobble.mFirstAngle = -mWobble.mFirstAngle;
    mWobble.mLastAngle = -mWobble.mLastAngle;
}

/// Returns `otherwise` for 0 and half a turn, which lie on neither side.
static bool FindSide(f32 angle, f32 offset, bool otherwise)
{
    constexpr f32 kNothing = 0.00001f;
    const f32 a = WrapAngle(angle + (offset > 0 ? kPi : 0));
    return std::fabs(a) > kNothing && std::fabs(WrapAngle(a + kPi)) > kNothing ? a <= 0 : otherwise;
}

bool TravelStage::GetStartSide() const
{
    return FindSide(mWobble.mFirstAngle, mLastOffset, GetEndSide());
}

bool TravelStage::GetEndSide() const
{
    return FindSide(mWobble.mLastAngle, mLastOffset, mOwner.IsMirrored());
}

/// Keeps the nearest end of a swing on the line of flight wherever the camera would hit something.
void TravelStage::CheckSwings(f32 end)
{
    const f32 start = mWobble.mStart, step = (end - start) / kWaySteps;
    Vector3 place = GetBulletPosition(start, true);
    for (u32 i = 1; i <= kWaySteps; ++i)
    {
        const Vector3 next = GetBulletPosition(start + step * static_cast<f32>(i), true);
        if (SweepFreePart(place, next, kWayHalfSize, mOwner.GetShooter(), mTarget) < 1)
        {
            const f32 part = (static_cast<f32>(i) - 0.5f) / kWaySteps;
            mWobble.mIsZero[std::lround(part * static_cast<f32>(mWobble.mSwingCount + 1))] = true;
        }
        place = next;
    }
}

/// Finds the longest part of its path that the camera can fly. Returns false if there is none.
bool TravelStage::FindFreeInterval(f32 end)
{
    const f32 start = mWobble.mStart, step = (end - start) / kWaySteps;
    f32 stretch = start, longest = 0;
    Vector3 place = GetBulletPosition(start, true);
    for (u32 i = 1; i <= kWaySteps; ++i)
    {
        const f32 distance = start + step * static_cast<f32>(i);
        const Vector3 next = GetBulletPosition(distance, true);
        const f32 part = SweepFreePart(place, next, kWayHalfSize, mOwner.GetShooter(), mTarget);
        const f32 reached = distance - step * (1 - part);
        if (reached - stretch > longest)
        {
            longest = reached - stretch;
            mFreeStart = stretch;
            mFreeEnd = reached;
        }
        if (part < 1)
        {
            // The obstacle ends where a sweep back from the next place stops.
            stretch = distance - step * SweepFreePart(next, place, kWayHalfSize, mOwner.GetShooter(), mTarget);
        }
        place = next;
    }
    return longest > 0;
}

bool TravelStage::BuildPath()
{
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    const u32 hit = mOwner.FindTriggerSegment();
    if (!HasDuration() || hit >= path.mCount)
    {
        return false;
    }
    mLookPoint = path[hit].mPoint;
    mTarget = path[hit].mTarget;
    const f32 way = Length3(path[hit].mPoint - path[0].mPoint);
    const f32 speed = std::clamp(way / mDuration, mSlowest, std::max(mSlowest, mFastest));
    if (speed != way / mDuration)
    {
        mDuration += way / speed - mImpactTime;
        mImpactTime = way / speed;
    }
    const f32 length = SetFlight(path, 0, hit);
    const f32 end = std::min(length, length + mEndOffset);
    mWobble.mStart = mStartDistance;
    mWobble.mEndOffset = mEndOffset;
    mWobble.mFirstRadius = mFirstOffset;
    mWobble.mLastRadius = mLastOffset;
    mFreeStart = mStartDistance;
    mFreeEnd = end;
    if (end <= mStartDistance)
    {
        return false;
    }
    SetStageWobble(mWobble, length);
    if (mKeepsWobble)
    {
        return true;
    }
    CheckSwings(end);
    const bool *zeroes = mWobble.mIsZero;
    if (std::none_of(zeroes, zeroes + mWobble.mSwingCount + 2, [](bool isZero) { return isZero; }))
    {
        return true;
    }
    SetStageWobble(mWobble, length);
    return FindFreeInterval(end) && (mFreeEnd - mFreeStart) / (end - mStartDistance) >= mLeastFree;
}

void TravelStage::Enter()
{
    TravelStageBase::Enter();
    const f32 length = mOwner.GetFlightLength();
    SetStageWobble(mWobble, length);
    mFixedPlace = GetBulletPosition(std::min(length - kShortest, std::max(mFreeEnd - kShortest, 0.0f)), true);
    mLastPlace = GetBulletPosition(mFreeStart, true);
}

/// Plays a sound when the camera flies through a wall.
void TravelStage::NoteObstruction(const Vector3 &camera)
{
    if (mObstructionSound == 0 || Length3(camera - mLastPlace) < 0.003f)
    {
        return;
    }
    const bool isBlocked = SweepFreePart(mLastPlace, camera, mCameraRadius, mOwner.GetShooter(), mTarget) < 1;
    if (isBlocked && !mHasPlayedObstruction)
    {
        PlaySound({.mEvent = FindSoundEvent(mObstructionSound)});
    }
    mHasPlayedObstruction = isBlocked;
    mLastPlace = camera;
}

void TravelStage::GetCameraPose(StagePose &pose)
{
    const f32 distance = GetBulletDistance(mFreeStart);
    PlaceBullet(pose, distance);
    pose.mPosition = !mHasHit && distance < mFreeEnd ? GetBulletPosition(distance, true) : mFixedPlace;
    const Vector3 look = (mHasHit && !mLooksAtBullet ? mLookPoint : pose.mBulletPosition) - pose.mPosition;
    if (Length3(look) > 0.001f)
    {
        pose.mOrientation = MatrixFromDirection(look);
    }
    NoteObstruction(pose.mPosition);
}

// Beside the victim

void TravelVictimStage::ReadTravelPreset(const Blueprint *preset)
{
    mShooterLocator = GetBlueprintInt(preset, HashName("Camera.Shooter"), 0);
    mTargetLocator = GetBlueprintInt(preset, HashName("Camera.Target.Victim"), 0);
    mAnchorLocator = GetBlueprintInt(preset, HashName("Camera.Anchor"), 0);
    mFirstLook = ReadStageFloat(preset, "Camera.Look.Initial");
    mLastLook = ReadStageFloat(preset, "Camera.Look.Final");
    mFirstSide = ReadStageFloat(preset, "Camera.Side.Initial");
    mLastSide = ReadStageFloat(preset, "Camera.Side.Final");
    mNearFov = ReadStageAngle(preset, "Camera.FieldOfView.Near", 46.7f);
    mNearDistance = ReadStageFloat(preset, "Camera.Distance.Near");
    mFarDistance = ReadStageFloat(preset, "Camera.Distance.Far");
}

void TravelVictimStage::MirrorSide()
{
    mFirstSide = -mFirstSide;
    mLastSide = -mLastSide;
}

bool TravelVictimStage::FindPlaces(EntityId victim)
{
    Matrix3 any;
    const bool hasShooter = mOwner.FindShooterPlace(mShooterLocator, mShooter, any);
    const bool hasTarget = GetEntityLocatorTransform(victim, mTargetLocator, &mTarget, nullptr);
    const bool hasAnchor = GetEntityLocatorTransform(victim, mAnchorLocator, &mAnchor, nullptr);
    return hasShooter && hasTarget && hasAnchor;
}

bool TravelVictimStage::BuildPath()
{
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    const u32 hit = mOwner.FindTriggerSegment();
    if (!HasDuration() || hit >= path.mCount || !FindPlaces(path[hit].mTarget) || Length3(mShooter - mTarget) < 0.001f)
    {
        return false;
    }
    const Matrix3 frame = MatrixFromDirection(mShooter - mTarget);
    Vector3 start = mAnchor + ToWorld(frame, {mFirstSide, 0, mFirstOffset});
    Vector3 end = mAnchor + ToWorld(frame, {mLastSide, 0, mLastOffset});
    if (!CheckCameraPath(start, end, mTarget, path[hit].mTarget))
    {
        return false;
    }
    const Vector3 first = ToLocal(frame, start - mAnchor), last = ToLocal(frame, end - mAnchor);
    mFirstSide = first.x;
    mFirstOffset = first.z;
    mLastSide = last.x;
    mLastOffset = last.z;
    return true;
}

void TravelVictimStage::Enter()
{
    TravelStageBase::Enter();
    mShooter = mOwner.GetFlightStart();
    mTarget = mAnchor = mOwner.GetFlightEnd();
    FindPlaces(mOwner.GetVictim());
    const f32 distance = std::max(Length3(mShooter - mTarget), mNearDistance);
    const f32 part = mNearDistance < mFarDistance
                         ? (std::min(distance, mFarDistance) - mNearDistance) / (mFarDistance - mNearDistance)
                         : 1;
    mStartFov = Interpolate(mNearFov, mFirstFov, part);
}

f32 TravelVictimStage::GetFieldOfView() const
{
    return HasDuration() ? Interpolate(mStartFov, mLastFov, GetProgress()) : mStartFov;
}

void TravelVictimStage::GetCameraPose(StagePose &pose)
{
    PlaceBullet(pose, GetBulletDistance(mStartDistance));
    const f32 part = GetProgress();
    const Matrix3 frame = MatrixFromDirection(mShooter - mTarget);
    pose.mPosition =
        mAnchor +
        ToWorld(frame, {Interpolate(mFirstSide, mLastSide, part), 0, Interpolate(mFirstOffset, mLastOffset, part)});
    const Vector3 look = LerpVector3(mShooter, mTarget, Interpolate(mFirstLook, mLastLook, part));
    pose.mOrientation = MatrixFromDirection(look - pose.mPosition);
}
}
