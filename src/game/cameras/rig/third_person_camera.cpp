#include "game/cameras/rig/third_person_camera.h"

#include "core/maths/heading_smoother.h"
#include "core/maths/quaternion.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
static const FloatCurve *FindZoomCurve(NameHash blueprint)
{
    const NameHash curve = GetBlueprintInt(FindBlueprint(kPlayerCategory, blueprint), HashName("ZoomCurve"), 0);
    return curve ? FindBlueprintCurve(kPlayerCategory, curve) : nullptr;
}

ThirdPersonCamera::ThirdPersonCamera(EntityId target) : mTarget(target)
{
    mFraming.ReadFramingBlueprint(IsAdversarialGame());
    mFieldOfView = mFraming.mBaseFieldOfView;
    mScopeZoomCurve = FindZoomCurve(HashName("ScopeCamera"));
    mBinocularsZoomCurve = FindZoomCurve(HashName("BinocularsCamera"));
    mFrame = {mFraming.mStandOffset, mFraming.mStandPivot, mFraming.mStandFocus};
}

void ThirdPersonCamera::SetCameraLookDirection(const Vector3 &direction)
{
    mLookDirection = direction;
    if (mSnap)
    {
        mPreviousLookDirection = direction;
    }
}

Matrix3 ThirdPersonCamera::GetLookFrame() const
{
    return MatrixFromEulerAngles({0, GetHeading(mLookDirection), 0});
}

static Vector3 GetAngles(const Vector3 &direction)
{
    return {std::asin(ClampValue(-direction.y, -1, 1)), GetHeading(direction), 0};
}

static f32 GetFrameTime()
{
    return gFrameTimer.mScaledFrameTime;
}

static f32 GetBlendWeight(f32 rate)
{
    return ClampToUnit(rate * GetFrameTime());
}

f32 ThirdPersonCamera::ZoomFieldOfView() const
{
    const ActorClient *character = FindActorClient(mTarget);
    const bool isBinoculars = character && character->mFlags.mUsesBinoculars;
    const FloatCurve *curve = isBinoculars ? mBinocularsZoomCurve : mScopeZoomCurve;
    const f32 zoom = curve ? EvaluateCurve(*curve, mZoomLevel) : mZoomLevel;
    return (mZoomNarrowFov + (mZoomWideFov - mZoomNarrowFov) * (1 - zoom)) * gScopeZoomFactor;
}

void ThirdPersonCamera::SetCameraZoom(f32 level, bool snap)
{
    mZoomLevel = level;
    if (snap)
    {
        mScopeFov = ZoomFieldOfView();
    }
}

static bool IsQuickChange(CameraState from, CameraState to)
{
    const auto isFollow = [](CameraState state)
    { return state == CameraState::Follow || state == CameraState::AlternativeFollow; };
    return isFollow(from) && isFollow(to);
}

void ThirdPersonCamera::SetCameraState(CameraState state, bool animate)
{
    if (state == mState)
    {
        return;
    }
    mPreviousState = mState;
    mState = state;
    if (IsQuickChange(mPreviousState, mState))
    {
        return;
    }
    ActorClient *character = FindActorClient(mTarget);
    const bool isMoving = character && character->GetSpeedClass() != SpeedClass::Idle;
    const f32 scopeTime = isMoving ? mFraming.mTransitionTimeMoving : mFraming.mTransitionTimeIdle;
    if (state == CameraState::Scope)
    {
        const WeaponCamera weapon = character ? GetWeaponCamera(*character) : WeaponCamera();
        if (weapon.mIsHeld)
        {
            SetCameraZoom(mZoomLevel, true);
            mTransitionDuration = scopeTime;
        }
    }
    else
    {
        const bool isScopeToAim = mPreviousState == CameraState::Scope && state == CameraState::Aim;
        mTransitionDuration = isScopeToAim ? scopeTime : mFraming.mTransitionTimeDefault;
    }
    mTransitionDuration = animate ? mTransitionDuration : 0;
    mTransitionFromEye = mPreviousState == CameraState::Scope && !mIsInTransition;
    mTransitionStart = mTransitionFromEye ? mFrame.mCamera : mPosition - mTargetPosition;
    mIsInTransition = true;
    mTransitionStartFov = mFieldOfView; // the last transition may still be running
    mTransitionTime = 0;
    mTransitionProgress = 0;
}

/// Returns true if he crouches behind low cover: the camera looks over it.
static bool IsRaised(const ActorClient &character)
{
    return character.mFlags.mIsLedgeAhead && character.IsCrouched();
}

const Vector3 &ThirdPersonCamera::GetEyeOffset(const Subject &subject) const
{
    const ActorClient &character = subject.mCharacter;
    return character.IsCrouched() || character.IsInCoverStance() ? mFraming.mScopeCrouchOffset
           : character.IsProne()                                 ? mFraming.mScopeProneOffset
                                                                 : mFraming.mScopeStandOffset;
}

/// Returns where the camera passes his head on its way into a scope or out of it: the head would fill the picture.
Vector3 ThirdPersonCamera::GetPlaceBesideHead(const Subject &subject, const Vector3 &eye, f32 side) const
{
    constexpr f32 kBehindEye = 0.3f, kAside = 0.32f;
    return subject.mPosition + ToWorld(subject.mHeading, eye) +
           ToWorld(mOrientation, {side < 0 ? -kAside : kAside, 0, -kBehindEye});
}

void ThirdPersonCamera::TurnTowardsAim(const Subject &subject)
{
    const Vector3 aim = GetAngles(subject.mCharacter.GetAimDirection());
    const f32 weight = mSnap ? 1 : GetBlendWeight(mFraming.mSpectateTurnRate);
    mTargetAngles.x = BlendValue(mTargetAngles.x, aim.x, weight);
    const f32 turn = std::remainder(aim.y - mTargetAngles.y, 2 * kPi);
    mTargetAngles.y = std::remainder(mTargetAngles.y + turn * weight, 2 * kPi);
    mTargetAngles.z = aim.z;
}

void ThirdPersonCamera::UpdateThirdPersonCamera()
{
    ActorClient *character = FindActorClient(mTarget);
    if (!character)
    {
        return;
    }
    const f32 heading = GetHeading(character->GetOrientation().GetForward());
    const Subject subject = {
        *character, character->GetPosition(), MatrixFromEulerAngles({0, heading, 0}), GetWeaponCamera(*character)};
    if (mSnap)
    {
        mLookDirection = mPreviousLookDirection = character->GetLookDirection();
    }
    if (mIsSpectating)
    {
        TurnTowardsAim(subject);
    }
    else
    {
        mTargetAngles = GetAngles(mLookDirection);
    }
    TakeWeaponFov(subject.mWeapon);
    TakeWeaponPlaces(subject.mWeapon.mName);
    if (mIsInTransition)
    {
        TransitionStep(subject);
    }
    if (!mIsInTransition)
    {
        (this->*(mState == CameraState::Scope ? &ThirdPersonCamera::ScopeStep
                 : mState == CameraState::Aim ? &ThirdPersonCamera::AimStep
                                              : &ThirdPersonCamera::FollowStep))(subject);
        mSnap = false;
    }
    HoldAim(subject);
    mTargetPosition = subject.mPosition;
    mLastFieldOfView = mFieldOfView;
}

void ThirdPersonCamera::TakeWeaponFov(const WeaponCamera &weapon)
{
    const f32 base = mFraming.mBaseFieldOfView / kDegree;
    const f32 narrow = weapon.mIsHeld ? weapon.mNarrowFov : base;
    const f32 wide = weapon.mIsHeld ? weapon.mWideFov : base;
    mAimFov = weapon.mIsHeld ? weapon.mAimFov : base;
    if (narrow != mZoomNarrowFov || wide != mZoomWideFov)
    {
        mZoomNarrowFov = narrow;
        mZoomWideFov = mScopeFov = wide;
    }
}

void ThirdPersonCamera::TakeWeaponPlaces(NameHash weapon)
{
    if (weapon != mPlacingWeapon)
    {
        mPlacingWeapon = weapon;
        mFraming = {}; // without the last weapon's places
        mFraming.ReadFramingBlueprint(IsAdversarialGame());
        mFraming.ReadWeaponPlaces(FindBlueprint(kWeaponCategory, weapon));
    }
}

void ThirdPersonCamera::AimAt(const Vector3 &angles)
{
    mAngles = angles;
    mOrientation = MatrixFromEulerAngles(mAngles);
}

static bool IsCrouchedAtRest(const ActorClient &character)
{
    return character.IsCrouched() && character.GetSpeedClass() == SpeedClass::Idle;
}

static bool IsInCover(const ActorClient &character)
{
    return character.IsMovingCoverToCover() || character.IsInCoverStance() || character.IsCoverEmerging();
}

void ThirdPersonCamera::UpdateCoverSide(const ActorClient &character)
{
    const Stance stance = character.GetCharacterStance();
    if (IsCoverStance(stance))
    {
        mIsCoverSideLeft = stance == Stance::EmergedRight;
        mIsCoverFramingOff = stance == Stance::EmergedOver;
    }
    else if (character.IsCoverEmerging())
    {
        const Stance stored = character.GetCharacterStance(true);
        mIsCoverSideLeft = stored == Stance::AtRightEnd || stored == Stance::EmergedRight;
        mIsCoverFramingOff = stored != Stance::AtRightEnd && stored != Stance::AtLeftEnd;
    }
}

ThirdPersonCamera::FollowFrame ThirdPersonCamera::ChooseFollowFrame(const Subject &subject)
{
    const ActorClient &character = subject.mCharacter;
    const CameraFraming &framing = mFraming;
    const Stance stance = character.GetCharacterStance();
    const bool isInCover = mWasMovingCoverToCover || IsInCover(character);
    const bool isAtEnd = stance == Stance::AtRightEnd || stance == Stance::AtLeftEnd;
    if (character.IsProne())
    {
        return {{framing.mProneOffset, framing.mPronePivot, framing.mProneFocus}};
    }
    if ((isAtEnd && (character.GetLocomotion() && character.GetLocomotion()->mCanEmerge)) ||
        (isInCover && !mIsCoverFramingOff))
    {
        const bool isRight =
            stance == Stance::FacingLeft || stance == Stance::AtLeftEnd || (isInCover && !mIsCoverSideLeft);
        const Vector3 &base = isRight ? framing.mCoverBaseRight : framing.mCoverBaseLeft;
        const Vector3 &offset = isRight ? framing.mAimOffsetLeft : framing.mAimOffset;
        return {{base + offset, base + framing.mAimPivot, framing.mCoverFocus}, base, true};
    }
    if (stance != Stance::None && !character.mFlags.mAimsThrow)
    {
        const Vector3 shift = IsRaised(character) ? framing.mRaisedShift : Vector3();
        return {{framing.mAimOffset + shift, framing.mAimPivot, framing.mCoverFocus}};
    }
    if (character.GetCurrentMoveKind() == MoveKind::Fall)
    {
        const Vector3 dip = {0, mFallHeight, 0};
        return {{framing.mStandOffset + dip, framing.mStandPivot + dip, framing.mStandFocus + dip}};
    }
    if (character.IsDowned())
    {
        return {{framing.mDownOffset, framing.mDownPivot, framing.mDownFocus}};
    }
    if (character.IsCrouched())
    {
        return IsCrouchedAtRest(character)
                   ? FollowFrame{{framing.mCrouchOffset, framing.mCrouchPivot, framing.mCrouchFocus}}
                   : FollowFrame{{framing.mCrouchMoveOffset, framing.mCrouchPivot, framing.mCrouchMoveFocus}};
    }
    return {{framing.mStandOffset, framing.mStandPivot, framing.mStandFocus}};
}

/// Changes the frame while something is thrown or used.
void ThirdPersonCamera::ApplyAlternativeFrame(const ActorClient &character, FollowFrame &frame) const
{
    const CameraFraming &framing = mFraming;
    CameraFrame &place = frame.mFrame;
    if (character.IsStanding())
    {
        place = {framing.mAltStandOffset, framing.mAltStandPivot, framing.mStandFocus};
    }
    else if (character.IsProne())
    {
        place = {framing.mAltProneOffset, framing.mAltPronePivot, framing.mProneFocus};
    }
    else if (!mWasMovingCoverToCover && !IsInCover(character))
    {
        place.mCamera += framing.mAltCrouchOffset - framing.mCrouchOffset;
        place.mPivot += framing.mAltCrouchPivot - framing.mCrouchPivot;
    }
    else if (mIsCoverFramingOff && !mIsCoverSideLeft)
    {
        frame.mIsInCover = true;
        place.mCamera = framing.mAltCrouchOffset;
        place.mPivot = framing.mAltCrouchPivot;
    }
    else
    {
        frame.mIsInCover = true;
        frame.mCoverBase = mIsCoverSideLeft ? framing.mCoverBaseLeft : framing.mCoverBaseRight;
        place.mCamera += framing.mAltCrouchOffset - (mIsCoverSideLeft ? framing.mAimOffset : framing.mAimOffsetLeft);
        place.mPivot += framing.mAltCrouchPivot - framing.mAimPivot;
    }
}

static void Blend(Vector3 &value, const Vector3 &target, f32 weight)
{
    value = LerpVector3(value, target, weight);
}

void ThirdPersonCamera::EndSprint()
{
    mSprintFovBoost = 0;
    mSprintClock = 0;
    mSprintFovRampClock = 0;
}

void ThirdPersonCamera::SprintStep(const Subject &subject, f32 blend)
{
    const CameraFraming &framing = mFraming;
    const Vector3 velocity = subject.mCharacter.GetVelocity();
    const f32 speed = std::fmin(std::hypot(velocity.x, velocity.z), framing.mSprintSpeedMax);
    if (speed <= framing.mSprintSpeedMin)
    {
        return;
    }
    const f32 effect = (speed - framing.mSprintSpeedMin) / (framing.mSprintSpeedMax - framing.mSprintSpeedMin);
    constexpr f32 kStepsASecond = 1.5f;
    const f32 wave = std::sin(gFrameTimer.mScaledTime * kStepsASecond * 2 * kPi);
    const Vector3 sway =
        effect *
        Vector3{-framing.mSprintSwayX * wave, -framing.mSprintSwayY * std::fabs(wave), -framing.mSprintPullBack};
    mSprintClock += GetFrameTime();
    mSprintFovBoost = 0;
    if (mSprintClock > framing.mSprintFovDelay)
    {
        const f32 rampTime = framing.mSprintFovRampTime;
        mSprintFovRampClock = std::fmin(mSprintFovRampClock + GetFrameTime(), rampTime);
        mSprintFovBoost = framing.mSprintFovGain * (rampTime > 0 ? mSprintFovRampClock / rampTime : 1);
    }
    mFieldOfView = framing.mBaseFieldOfView + mSprintFovBoost;
    mFrame.mCamera -= mSprintSway;
    Blend(mFrame.mCamera, framing.mSprintOffset, blend);
    mFrame.mCamera += sway;
    mSprintSway = sway;
}

void ThirdPersonCamera::FollowStep(const Subject &subject)
{
    const ActorClient &character = subject.mCharacter;
    AimAt(mTargetAngles);
    if (mIsRemote)
    {
        mLookDirection = character.GetAimDirection();
        mPreviousLookDirection = mSnap ? mLookDirection : mPreviousLookDirection;
    }
    UpdateCoverSide(character);
    const bool isInCover = mWasMovingCoverToCover || IsInCover(character);
    FollowFrame wanted = ChooseFollowFrame(subject);
    if (mState == CameraState::AlternativeFollow || character.mFlags.mAimsThrow)
    {
        ApplyAlternativeFrame(character, wanted);
    }
    if (character.IsCoverEmerging())
    {
        const MotionPlace &begin = character.GetMoveManager()->mMotion.mBegin;
        mAnchorPosition = begin.mPosition;
        mAnchorFrame = MatrixFromQuaternion(begin.mOrientation);
    }

    const f32 blend = mSnap ? 1 : GetBlendWeight(mFraming.mBlendRate);
    if (character.GetSpeedClass() == SpeedClass::Sprint)
    {
        SprintStep(subject, blend);
    }
    else
    {
        Blend(mFrame.mCamera, wanted.mFrame.mCamera, blend);
        Blend(mFrame.mPivot, wanted.mFrame.mPivot, blend);
        Blend(mFrame.mFocus, wanted.mFrame.mFocus, blend);
        mSprintSway = {};
        if (mSprintFovBoost > 0)
        {
            mSprintFovBoost = std::fmax(mSprintFovBoost - 0.5f * GetFrameTime(), 0);
        }
        else
        {
            EndSprint();
        }
        mFieldOfView = mFraming.mBaseFieldOfView + mSprintFovBoost;
    }
    mWasMovingCoverToCover = character.IsMovingCoverToCover();

    const bool isFree = !isInCover || mIsCoverFramingOff;
    const Vector3 pivot = isFree ? subject.mPosition + ToWorld(subject.mHeading, mFrame.mPivot)
                                 : mAnchorPosition + ToWorld(mAnchorFrame, mFrame.mPivot);
    const Vector3 lift = {0, std::sin(mAngles.x) * mFraming.mPitchLift, 0};
    const Vector3 camera = pivot + ToWorld(mOrientation, mFrame.mCamera - mFrame.mPivot + lift);
    Vector3 focus = subject.mPosition + ToWorld(GetLookFrame(), mFrame.mFocus);
    if (wanted.mIsInCover)
    {
        focus = ToWorld(GetLookFrame(), mFrame.mFocus) +
                (IsInCover(character) ? mAnchorPosition + ToWorld(mAnchorFrame, wanted.mCoverBase)
                                      : subject.mPosition + ToWorld(subject.mHeading, wanted.mCoverBase));
    }
    PlaceCamera(subject, focus, camera);
}

CameraFrame ThirdPersonCamera::ChooseAimFrame(const Subject &subject) const
{
    const ActorClient &character = subject.mCharacter;
    const CameraFraming &framing = mFraming;
    if (character.mTurret != kNoEntity)
    {
        return {framing.mTurretOffset, framing.mTurretPivot, framing.mTurretFocus};
    }
    const Stance stance = character.GetCharacterStance();
    if (stance != Stance::None)
    {
        const bool isLeft = stance == Stance::EmergedLeft;
        return {isLeft ? framing.mAimOffsetLeft : framing.mAimOffset, framing.mAimPivot, framing.mCrouchFocus};
    }
    if (character.IsCrouched())
    {
        return IsCrouchedAtRest(character)
                   ? CameraFrame{framing.mAimOffset, framing.mAimPivot, framing.mCrouchFocus}
                   : CameraFrame{framing.mAimCrouchOffset, framing.mAimPivot, framing.mCrouchMoveFocus};
    }
    return character.IsProne() ? CameraFrame{framing.mAimProneOffset, framing.mAimPronePivot, framing.mProneFocus}
                               : CameraFrame{framing.mAimStandOffset, framing.mAimStandPivot, framing.mStandFocus};
}

void ThirdPersonCamera::AimStep(const Subject &subject)
{
    AimAt(mTargetAngles);
    CameraFrame wanted = ChooseAimFrame(subject);
    if (IsRaised(subject.mCharacter))
    {
        wanted.mCamera += mFraming.mRaisedShift;
    }
    if (mMirrorsShoulder && !subject.mCharacter.HasStance())
    {
        wanted.mCamera.x = -wanted.mCamera.x;
        wanted.mFocus.x = -wanted.mFocus.x;
    }
    const f32 blend = mSnap ? 1 : GetBlendWeight(mFraming.mBlendRate);
    Blend(mFrame.mCamera, wanted.mCamera, blend);
    Blend(mFrame.mFocus, wanted.mFocus, blend);
    const Vector3 pivot = subject.mPosition + ToWorld(subject.mHeading, wanted.mPivot);
    const Vector3 camera = pivot + ToWorld(mOrientation, mFrame.mCamera - wanted.mPivot);
    PlaceCamera(subject, subject.mPosition + ToWorld(GetLookFrame(), mFrame.mFocus), camera);
    mFieldOfView = mAimFov * kDegree;
    EndSprint();
}

void ThirdPersonCamera::ScopeStep(const Subject &subject)
{
    const Vector3 eye = ToWorld(GetLookFrame(), mFrame.mCamera);
    mPosition = subject.mPosition + Vector3{0, eye.y, 0};
    DriftCamera(subject.mCharacter, {eye.x, 0, eye.z}, 1); // a wall that he touches would be behind the eye
    AimAt(mTargetAngles);
    const Vector3 shift = IsRaised(subject.mCharacter) ? mFraming.mRaisedShift : Vector3();
    Blend(mFrame.mCamera, GetEyeOffset(subject) + shift, GetBlendWeight(mFraming.mBlendRate));
    mScopeFov = BlendValue(mScopeFov, ZoomFieldOfView(), GetBlendWeight(mFraming.mScopeFovRate));
    mFieldOfView = mScopeFov * kDegree;
    EndSprint();
}

/// Returns where the new state wants the camera. For scopes that is the eye, without a pivot.
CameraFrame ThirdPersonCamera::ChooseTransitionFrame(const Subject &subject)
{
    const ActorClient &character = subject.mCharacter;
    const CameraFraming &framing = mFraming;
    const Vector3 shift = IsRaised(character) ? framing.mRaisedShift : Vector3();
    CameraFrame frame;
    switch (mState)
    {
    case CameraState::Follow:
        if (!character.IsInCoverStance() && !character.IsMovingCoverToCover())
        {
            return ChooseFollowFrame(subject).mFrame;
        }
        if (mIsCoverSideLeft)
        {
            return {framing.mCoverBaseLeft + framing.mAimOffset, framing.mCoverBaseLeft + framing.mAimPivot, {}};
        }
        if (mIsCoverFramingOff)
        {
            return {framing.mAimOffset + shift, framing.mAimPivot, {}};
        }
        return {framing.mCoverBaseRight + framing.mAimOffsetLeft, framing.mCoverBaseRight + framing.mAimPivot, {}};
    case CameraState::Scope:
        return {GetEyeOffset(subject) + shift, {}, {}};
    case CameraState::Aim:
        frame = ChooseAimFrame(subject);
        frame.mCamera += shift;
        if (mMirrorsShoulder && !character.HasStance())
        {
            frame.mCamera.x = -frame.mCamera.x;
            frame.mPivot.x = -frame.mPivot.x;
        }
        return frame;
    case CameraState::AlternativeFollow:
        return character.IsStanding() ? CameraFrame{framing.mAltStandOffset, framing.mAltStandPivot, {}}
               : character.IsProne()  ? CameraFrame{framing.mAltProneOffset, framing.mAltPronePivot, {}}
                                      : CameraFrame{framing.mAltCrouchOffset, framing.mAltCrouchPivot, {}};
    }
    return frame;
}

f32 ThirdPersonCamera::GetStateFov(CameraState state) const
{
    return state == CameraState::Scope ? mScopeFov * kDegree
           : state == CameraState::Aim ? mAimFov * kDegree
                                       : mFraming.mBaseFieldOfView;
}

void ThirdPersonCamera::TransitionStep(const Subject &subject)
{
    const ActorClient &character = subject.mCharacter;
    AimAt(mTargetAngles);
    const bool isFirst = mTransitionTime == 0;
    mTransitionTime += GetFrameTime();
    mTransitionProgress = mTransitionDuration > 0 ? ClampToUnit(mTransitionTime / mTransitionDuration) : 1;
    CameraFrame frame = ChooseTransitionFrame(subject);
    if (!isFirst)
    {
        // He may stand up or crouch on the way. In the last frame the new state's step blends.
        const f32 blend = mTransitionProgress < 1 ? GetBlendWeight(mFraming.mBlendRate) : 0;
        frame.mCamera = LerpVector3(mFrame.mCamera, frame.mCamera, blend);
        frame.mPivot = LerpVector3(mFrame.mPivot, frame.mPivot, blend);
    }
    const Vector3 start = mTransitionFromEye ? GetPlaceBesideHead(subject, mTransitionStart, frame.mCamera.x)
                                             : subject.mPosition + mTransitionStart;

    mFrame.mCamera = frame.mCamera;
    Vector3 focus = subject.mPosition + ToWorld(GetLookFrame(), mFrame.mFocus), end;
    if (mState == CameraState::Scope)
    {
        mScopeFov = ZoomFieldOfView();
        end = mTransitionProgress < 1
                  ? GetPlaceBesideHead(subject, frame.mCamera, ToLocal(mOrientation, start - subject.mPosition).x)
                  : subject.mPosition + ToWorld(GetLookFrame(), frame.mCamera);
    }
    else
    {
        mFrame.mPivot = frame.mPivot;
        const bool isAnchored = mState == CameraState::Follow && !mIsCoverFramingOff &&
                                (character.IsInCoverStance() || character.IsMovingCoverToCover());
        const Vector3 pivot = isAnchored ? mAnchorPosition + ToWorld(mAnchorFrame, frame.mPivot)
                                         : subject.mPosition + ToWorld(subject.mHeading, frame.mPivot);
        const bool lifts =
            mState == CameraState::Follow || (mState == CameraState::AlternativeFollow && !character.mFlags.mAimsThrow);
        const Vector3 lift = {0, lifts ? std::sin(mAngles.x) * mFraming.mPitchLift : 0, 0};
        end = pivot + ToWorld(mOrientation, frame.mCamera - frame.mPivot + lift);
    }

    mPosition = LerpVector3(start, end, mTransitionProgress);
    if (mState != CameraState::Scope)
    {
        const ProbedPath path = ProbeCameraPath(subject, focus, mPosition);
        mCameraDistance = BlendValue(mCameraDistance, Length3(focus - end), mTransitionProgress);
        // Obstacles count immediately.
        const bool isBlocked = path.mDistance < Length3(focus - path.mCamera);
        mPosition = isBlocked ? focus + path.mDirection * path.mDistance : path.mCamera;
        mCameraDistance = isBlocked ? path.mDistance : mCameraDistance;
    }
    mFieldOfView = BlendValue(mTransitionStartFov, GetStateFov(mState), mTransitionProgress);
    if (mTransitionProgress >= 1)
    {
        mIsInTransition = false;
    }
}

/// Keeps the aimed point in the middle of the picture while the camera moves and its field of view changes.
void ThirdPersonCamera::HoldAim(const Subject &subject)
{
    ActorClient &character = subject.mCharacter;
    const Stance stance = character.GetCharacterStance();
    if (stance == Stance::AtRightEnd || stance == Stance::AtLeftEnd || stance == Stance::InCover ||
        stance == Stance::FacingRight || stance == Stance::FacingLeft)
    {
        mPivotAnchor = subject.mPosition;
    }
    mWasAnchored = mIsAnchored;
    mIsAnchored = IsInCover(character);
    const Vector3 offset = mPosition - (mIsAnchored ? mPivotAnchor : subject.mPosition);
    const Vector3 before = mAimHold;
    mAimHold = ToLocal(mOrientation, offset);
    if (before == Vector3() || !subject.mWeapon.mIsHeld || mIsSpectating || mIsRemote ||
        (!mIsAnchored && mWasAnchored) || mFieldOfView == mLastFieldOfView)
    {
        return;
    }
    const Vector3 change = mAimHold - before;
    const f32 depth = Dot3(FindAimedPoint(character) - mPosition, mOrientation.GetForward());
    constexpr f32 kNearest = 6;
    constexpr f32 kLargest = 0.7f;
    if (depth > kNearest && std::fabs(change.y / depth) < kLargest && std::fabs(change.x / depth) < kLargest &&
        !(change == Vector3()))
    {
        AimAt({mAngles.x + std::asin(change.y / depth), mAngles.y - std::asin(change.x / depth), mAngles.z});
        mLookDirection = mOrientation.GetForward();
    }
}
}
