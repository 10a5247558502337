#include "game/cameras/bulletcam/stages/hit_stages.h"

#include "core/maths/random.h"
#include "effects/effects.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/clear_arcs.h"
#include "game/cameras/bulletcam/flight_model.h"
#include "game/cameras/bulletcam/shot_messages.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/physical_object_client.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static bool FindBone(EntityId entity, i32 bone, ModelPlace &outPlace)
{
    const PhysicalObjectClient *object = FindPhysicalObjectClient(entity);
    return bone >= 0 && object && object->GetModel() &&
           object->GetModel()->GetBoneModelSpaceTransform(bone, outPlace, true);
}

void BodyPoint::Set(EntityId entity, i32 bone, const Vector3 &point)
{
    mEntity = entity;
    mBone = bone;
    mPoint = point;
    ModelPlace place;
    mIsCarried = FindBone(entity, bone, place);
    mLocal = mIsCarried ? ToLocal(place.mOrientation, point - place.mPosition) : Vector3();
}

Vector3 BodyPoint::Get() const
{
    ModelPlace place;
    return mIsCarried && FindBone(mEntity, mBone, place) ? place.mPosition + ToWorld(place.mOrientation, mLocal)
                                                         : mPoint;
}

namespace
{
/// A value at a time of the stage.
struct StageKey
{
    f32 mTime, mValue;
};
}

/// Interpolates linearly between the keys.
static f32 FollowKeys(Span<const StageKey> keys, f32 time)
{
    for (u32 i = 1; i < keys.mCount; ++i)
    {
        const StageKey &from = keys[i - 1], &to = keys[i];
        if (time < to.mTime)
        {
            return Interpolate(from.mValue, to.mValue, std::max(time - from.mTime, 0.0f) / (to.mTime - from.mTime));
        }
    }
    return keys[keys.mCount - 1].mValue;
}

// Common to all hits

void HitStage::ReadHitPreset(const Blueprint *preset)
{
    mImpactTime = ReadStageFloat(preset, "Duration.ImpactTime");
    mExitTime = std::max(ReadStageFloat(preset, "Duration.ExitTime"), mImpactTime);
    mLateTimeScale = ReadStageFloat(preset, "TimeScale.AfterImpact");
    mStartDistance = ReadStageFloat(preset, "Hit.Distance.Start");
    mEndDistance = ReadStageFloat(preset, "Hit.Distance.End");
    mFlightSound = GetBlueprintInt(preset, HashName("Sound.Hit.Flight"), 0);
    mShowsParts = GetBlueprintBool(preset, HashName("Victim.ShowParts"), false);
    mDepthOffset = ReadStageFloat(preset, "Hit.Distance.Offset");
}

void HitStage::Init(const StagePresets &presets)
{
    ReadPreset(presets.mHit);
    ReadHitPreset(presets.mHit);
}

void HitStage::PrepareHitPassage()
{
    mEntrySegment = mOwner.GetFlightCursor();
    mEntry = mOwner.GetFlightEnd();
    mPassage = mOwner.GetFlightDirection();
    mExitDistance = 0;
    Vector3 exit;
    if (mOwner.FindExitPoint(mEntrySegment, exit) && Length3(exit - mEntry) > kShortest)
    {
        mPassage = exit - mEntry;
        mExitDistance = NormaliseVector3(mPassage);
    }
    else
    {
        mExitTime = mImpactTime;
    }
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    const i32 bone = mEntrySegment < path.mCount ? path[mEntrySegment].mBone : -1;
    mWound.Set(mOwner.GetVictim(), bone, mEntry);
    // A bullet that stays inside has no exit: its last place is shown at this depth.
    constexpr f32 kDepth = 0.15f;
    mExitWound.Set(mOwner.GetVictim(), bone, GetPassagePoint(mExitDistance > 0 ? mExitDistance : kDepth));
}

f32 HitStage::GetPartTime(const VictimPart &part) const
{
    const f32 depth = Dot3(part.mPosition - mEntry, mPassage) + mDepthOffset;
    return mExitDistance > 0 ? mImpactTime + depth / mExitDistance * (mExitTime - mImpactTime) : mImpactTime;
}

/// Opens the body around the wound and along the bullet's path. Closes it some time after the bullet has left.
VictimCut HitStage::GetFocus() const
{
    constexpr f32 kRadius = 0.2f;
    constexpr f32 kOpenTime = 1.2f, kClosingTime = 0.4f; // seconds
    const Vector3 &bullet = mOwner.GetBulletPlace();
    if (!mHasHit)
    {
        return {mWound.Get(), bullet, std::max(kRadius - Length3(mEntry - bullet), 0.0f)};
    }
    const f32 left = std::clamp((mExitTime + kOpenTime + kClosingTime - mElapsed) / kClosingTime, 0.0f, 1.0f);
    return {mWound.Get(), mExitDistance > 0 && mElapsed < mExitTime ? bullet : mExitWound.Get(), kRadius * left};
}

VictimCut HitStage::GetExitFocus() const
{
    constexpr f32 kRadius = 0.15f;
    constexpr f32 kOpeningShare = 0.3f; // of the time in the body
    if (!mHasHit || mOwner.GetVictimView().GetParts().mCount == 0)
    {
        return {};
    }
    const Vector3 place = mOwner.GetVictimView().FindPartPlace(0);
    const f32 time = kOpeningShare * (mExitTime - mImpactTime);
    const f32 part = time > kShortest ? std::clamp((mElapsed - mImpactTime) / time, 0.0f, 1.0f) : 1;
    return {place, place, kRadius * part};
}

void HitStage::Enter()
{
    BulletCamShot::Enter();
    mHasHit = false;
    mOwner.ReleaseShooter();
    PrepareHitPassage();
    mNextPart = 0;
    if (mShowsParts)
    {
        mOwner.GetVictimView().Show(mOwner.GetVictim());
    }
    mOwner.StartFlightSound(mFlightSound);
}

void HitStage::Leave()
{
    mOwner.GetVictimView().Hide();
}

bool HitStage::ConsumeTime(f32 &time)
{
    const f32 before = mElapsed;
    const bool goesOn = AdvanceStageTime(time);
    if (!mHasHit && (mElapsed >= mImpactTime || !goesOn))
    {
        mHasHit = true;
        mOwner.OnBulletImpact(mEntrySegment);
        mOwner.AdvanceFlightLeg();
    }
    if (before < mExitTime && mElapsed >= mExitTime)
    {
        mOwner.OnBulletExit(mEntrySegment);
    }
    const Span<const VictimPart> parts = mOwner.GetVictimView().GetParts();
    while (mShowsParts && mHasHit && mNextPart < parts.mCount && mElapsed >= GetPartTime(parts.mData[mNextPart]))
    {
        mOwner.ShowVictimPart(mNextPart++);
    }
    return goesOn;
}

// Around the victim

void HitOrbitStage::ReadHitPreset(const Blueprint *preset)
{
    HitStage::ReadHitPreset(preset);
    mOrbitSpeed = std::fabs(ReadStageAngle(preset, "Camera.Orbit.Speed"));
    mMostAngle = std::fabs(ReadStageAngle(preset, "Camera.Orbit.MaxAngle", 180));
    mLeastRotation = std::fabs(ReadStageAngle(preset, "Camera.MinimumRotation"));
    mSlow = {.mStart = ReadStageFloat(preset, "SlowMotion.Start"),
             .mEnd = ReadStageFloat(preset, "SlowMotion.End"),
             .mTimeScale = ReadStageFloat(preset, "SlowMotion.TimeScale"),
             .mFirstDistance = ReadStageFloat(preset, "SlowMotion.Distance.Start"),
             .mLastDistance = ReadStageFloat(preset, "SlowMotion.Distance.End"),
             .mSpinRate = ReadStageAngle(preset, "SlowMotion.SpinRate"),
             .mFirstFov = ReadStageAngle(preset, "SlowMotion.FieldOfView.Initial", 46.7f),
             .mLastFov = ReadStageAngle(preset, "SlowMotion.FieldOfView.Final", 46.7f),
             .mFirstOffset = ReadStageFloat(preset, "SlowMotion.Offset.Initial"),
             .mLastOffset = ReadStageFloat(preset, "SlowMotion.Offset.Final"),
             .mOrbitSpeed = std::fabs(ReadStageAngle(preset, "SlowMotion.Orbit.Speed"))};
    const bool isNarrow = mSlow.mLastDistance - mSlow.mFirstDistance < mEndDistance - mStartDistance;
    const bool hasWound = mSlow.mFirstDistance < mDepthOffset && mDepthOffset < mSlow.mLastDistance;
    if (!HasWindow() || !isNarrow || !hasWound || mSlow.mStart >= mImpactTime || mSlow.mEnd <= mExitTime)
    {
        mSlow.mStart = mSlow.mEnd = mDuration; // the window must contain the whole hit
    }
}

f32 HitOrbitStage::GetPlannedTurn() const
{
    const f32 window = mSlow.mEnd - mSlow.mStart;
    return (mDuration - window) * mOrbitSpeed + window * mSlow.mOrbitSpeed;
}

bool HitOrbitStage::BuildPath()
{
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    const u32 hit = mOwner.FindTriggerSegment();
    if (!HasDuration() || hit >= path.mCount)
    {
        return false;
    }
    mSign = mOwner.IsMirrored() ? -1.0f : 1.0f;
    mCentre = path[hit].mPoint;
    const Vector3 side = mOwner.GetVictimPartDirection();
    const ClearArc arc = FindWidestClearArc({.mCentre = mCentre,
                                             .mStartDirection = side,
                                             .mAngle = mMostAngle * mSign,
                                             .mFirstDistance = mFirstOffset,
                                             .mLastDistance = mLastOffset,
                                             .mIgnored = path[hit].mTarget});
    if (arc.mSteps == 0 || arc.GetWidth() < mLeastRotation)
    {
        return false;
    }
    const f32 turn = GetPlannedTurn();
    if (arc.GetWidth() < turn)
    {
        mOrbitSpeed *= arc.GetWidth() / turn;
        mSlow.mOrbitSpeed *= arc.GetWidth() / turn;
    }
    mBase = TurnAboutVertical(side, arc.mStartAngle * mSign);
    if (mMostAngle > kShortest)
    {
        const f32 first = mFirstOffset, last = mLastOffset;
        mFirstOffset = Interpolate(first, last, arc.mStartAngle / mMostAngle);
        mLastOffset = Interpolate(first, last, std::min((GetPlannedTurn() + arc.mStartAngle) / mMostAngle, 1.0f));
    }
    return true;
}

void HitOrbitStage::Enter()
{
    HitStage::Enter();
    mAngle = 0;
}

bool HitOrbitStage::ConsumeTime(f32 &time)
{
    const f32 before = mElapsed;
    const bool goesOn = HitStage::ConsumeTime(time);
    const f32 slow = std::max(std::min(mElapsed, mSlow.mEnd) - std::max(before, mSlow.mStart), 0.0f);
    mAngle += (slow * mSlow.mOrbitSpeed + (mElapsed - before - slow) * mOrbitSpeed) * mSign;
    return goesOn;
}

f32 HitOrbitStage::GetTimeScale() const
{
    return !mIsLast || !mHasHit ? mTimeScale : IsInWindow() ? mSlow.mTimeScale : mLateTimeScale;
}

/// Goes from `first` to `last` outside the slow-motion window, as if the window weren't there.
f32 HitOrbitStage::FollowWindow(f32 first, f32 last, f32 slowFirst, f32 slowLast) const
{
    const f32 window = mSlow.mEnd - mSlow.mStart;
    if (!HasWindow() || mDuration - window <= kShortest)
    {
        return Interpolate(first, last, GetProgress());
    }
    if (IsInWindow())
    {
        return Interpolate(slowFirst, slowLast, (mElapsed - mSlow.mStart) / window);
    }
    const f32 time = mElapsed < mSlow.mStart ? mElapsed : mElapsed - window;
    return Interpolate(first, last, time / (mDuration - window));
}

f32 HitOrbitStage::GetFieldOfView() const
{
    return FollowWindow(mFirstFov, mLastFov, mSlow.mFirstFov, mSlow.mLastFov);
}

void HitOrbitStage::GetCameraPose(StagePose &pose)
{
    const StageKey plain[] = {
        {0, mStartDistance}, {mImpactTime, 0}, {mExitTime, mExitDistance}, {mDuration, mEndDistance}};
    const StageKey slow[] = {{0, mStartDistance},
                             {mSlow.mStart, mSlow.mFirstDistance},
                             {mImpactTime, 0},
                             {mExitTime, mExitDistance},
                             {mSlow.mEnd, mSlow.mLastDistance},
                             {mDuration, mEndDistance}};
    pose.mBulletPosition =
        GetPassagePoint(HasWindow() ? FollowKeys({slow, 6}, mElapsed) : FollowKeys({plain, 4}, mElapsed));
    pose.mBulletDirection = mPassage;
    const f32 distance = FollowWindow(mFirstOffset, mLastOffset, mSlow.mFirstOffset, mSlow.mLastOffset);
    pose.mPosition = mCentre + TurnAboutVertical(mBase, mAngle) * distance;
    // After the hit the camera turns from the bullet to the wound.
    constexpr f32 kTurnTime = 0.4f; // seconds
    const f32 part = std::clamp((mElapsed - mImpactTime) / kTurnTime, 0.0f, 1.0f);
    const Vector3 look = LerpVector3(pose.mBulletPosition, mWound.Get(), part) - pose.mPosition;
    if (Length3(look) > 0.001f)
    {
        pose.mOrientation = MatrixFromDirection(look);
    }
}

// Along a line

void HitDollyStage::ReadHitPreset(const Blueprint *preset)
{
    HitStage::ReadHitPreset(preset);
    mImpactOffset = ReadStageFloat(preset, "Camera.Offset.Impact");
    mImpactFov = ReadStageAngle(preset, "Camera.FieldOfView.Impact", 46.7f);
    constexpr i32 kMost = VictimView::kMostParts;
    mWave.mDistance = ReadStageFloat(preset, "Wave.Distance");
    mWave.mRadius = ReadStageFloat(preset, "Wave.Radius");
    mWave.mOffset = ReadStageFloat(preset, "Wave.Distance.Offset");
    mWave.mMostCount = std::clamp(GetBlueprintInteger(preset, HashName("Wave.Count.Max"), 0), 0, kMost);
    mWave.mLeastCount = std::clamp(GetBlueprintInteger(preset, HashName("Wave.Count.Min"), 0), 0, mWave.mMostCount);
    mWoundEffect = GetBlueprintInt(preset, HashName("Victim.Effect"), 0);
    mFocusBone = GetBlueprintInt(preset, HashName("Victim.Focus"), 0);
}

bool HitDollyStage::BuildPath()
{
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    const u32 hit = mOwner.FindTriggerSegment();
    if (!HasDuration() || hit >= path.mCount || !FindActorClient(path[hit].mTarget))
    {
        return false;
    }
    constexpr f32 kAside = 0.6f; // radians, so that the bullet doesn't hide the wound
    mDirection = mOwner.GetVictimView().GetParts().mCount > 0
                     ? mOwner.GetVictimPartDirection()
                     : TurnAboutVertical(mOwner.GetSideDirection(), mOwner.IsMirrored() ? -kAside : kAside);
    mPlace = path[hit].mPoint;
    Vector3 first = mPlace + mDirection * mFirstOffset, impact = mPlace + mDirection * mImpactOffset;
    Vector3 last = mPlace + mDirection * mLastOffset;
    if (!CheckCameraPath(first, impact, mPlace, path[hit].mTarget) ||
        !CheckCameraPath(impact, last, mPlace, path[hit].mTarget))
    {
        return false;
    }
    mFirstOffset = Dot3(first - mPlace, mDirection);
    mImpactOffset = Dot3(impact - mPlace, mDirection);
    mLastOffset = Dot3(last - mPlace, mDirection);
    return true;
}

void HitDollyStage::Enter()
{
    HitStage::Enter();
    RemoveShotMessages(MessageId::HitRecord, mOwner.GetShot(), mEntrySegment);
    RemoveShotMessages(MessageId::PackedHitRecord, mOwner.GetShot(), mEntrySegment);
    if (mShowsParts && mWave.mDistance > kShortest)
    {
        const u32 count = static_cast<u32>(RandomIntInRange(mWave.mLeastCount, mWave.mMostCount));
        mOwner.GetVictimView().TakePartsAround(mOwner.GetVictim(), mPlace, mWave.mRadius, count);
    }
}

f32 HitDollyStage::GetPartTime(const VictimPart &part) const
{
    return mWave.mDistance > kShortest
               ? mImpactTime + (part.mOffLine + mWave.mOffset) / mWave.mDistance * (mDuration - mImpactTime)
               : HitStage::GetPartTime(part);
}

/// Returns the position of the bone that was hit, or of the preset's if the hit names none.
Vector3 HitDollyStage::FindFocusPlace() const
{
    const EntityId victim = mOwner.GetVictim();
    const Span<const BulletPathSegment> path = mOwner.GetPath();
    ModelPlace bone;
    Vector3 place = mPlace;
    if (mEntrySegment < path.mCount && FindBone(victim, path[mEntrySegment].mBone, bone))
    {
        return bone.mPosition;
    }
    return mFocusBone != 0 && GetEntityLocatorTransform(victim, mFocusBone, &place, nullptr) ? place : mPlace;
}

/// The wave opens the body as far as it has come. Without one it stays closed.
VictimCut HitDollyStage::GetFocus() const
{
    const Vector3 place = FindFocusPlace();
    return {place, place, FollowImpact(0, 0, mWave.mDistance)};
}

bool HitDollyStage::ConsumeTime(f32 &time)
{
    const bool hadHit = mHasHit;
    const bool goesOn = HitStage::ConsumeTime(time);
    if (mHasHit && !hadHit && mWoundEffect)
    {
        mEffect = SpawnEffectAt(mPlace, mDirection, mWoundEffect);
    }
    SetEffectTransform(mEffect, mWound.Get(), MatrixFromDirection(mDirection));
    return goesOn;
}

void HitDollyStage::Leave()
{
    StopEffect(mEffect, false);
    HitStage::Leave();
}

f32 HitDollyStage::FollowImpact(f32 first, f32 atImpact, f32 last) const
{
    const StageKey keys[] = {{0, first}, {mImpactTime, atImpact}, {mDuration, last}};
    return FollowKeys({keys, 3}, mElapsed);
}

f32 HitDollyStage::GetFieldOfView() const
{
    return FollowImpact(mFirstFov, mImpactFov, mLastFov);
}

void HitDollyStage::GetCameraPose(StagePose &pose)
{
    const StageKey way[] = {
        {0, mStartDistance}, {mImpactTime, 0}, {mExitTime, mExitDistance}, {mDuration, mEndDistance}};
    pose.mBulletPosition = GetPassagePoint(FollowKeys({way, 4}, mElapsed));
    pose.mBulletDirection = mPassage;
    pose.mPosition = mPlace + mDirection * FollowImpact(mFirstOffset, mImpactOffset, mLastOffset);
    constexpr f32 kTurnTime = 4; // seconds
    const f32 part = std::clamp((mElapsed - mImpactTime) / kTurnTime, 0.0f, 1.0f);
    const Vector3 look = LerpVector3(mHasHit ? mPlace : pose.mBulletPosition, FindFocusPlace(), part) - pose.mPosition;
    if (Length3(look) > 0.001f)
    {
        pose.mOrientation = MatrixFromDirection(look);
    }
}

// Explosive objects

void HitHoldStage::ReadHitPreset(const Blueprint *preset)
{
    HitStage::ReadHitPreset(preset);
    mContainer = GetBlueprintInt(preset, HashName("Target.Container"), 0);
}

/// Finds the first container of the preset's kind that hasn't gone off.
bool HitHoldStage::BuildPath()
{
    mTarget = kNoEntity;
    for (const ContainerClient *container : GetContainerClients())
    {
        if (mContainer != 0 && container->GetTemplateId() == mContainer && container->GetContent())
        {
            mTarget = container->GetId();
            break;
        }
    }
    return HasDuration() && mTarget != kNoEntity && (IsHost() || !mOwner.IsPrivate());
}

void HitHoldStage::Enter()
{
    BulletCamShot::Enter();
    // The host sets it off when it shows a guest's shot.
    if (EntityMessage *message = IsHost() ? CreateEntityMessage(MessageId::Activate) : nullptr)
    {
        message->mAddress = mTarget;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void HitHoldStage::GetCameraPose(StagePose &pose)
{
    pose.mBulletDirection = mOwner.GetFlightDirection();
}
}
