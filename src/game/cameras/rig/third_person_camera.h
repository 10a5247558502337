#pragma once

// Follows a character from behind its shoulder, leans over it for aiming, and sits at its eye behind a scope.
//
//     ThirdPersonCamera camera(character);
//     camera.SetCameraLookDirection(direction); // from the controls
//     camera.UpdateThirdPersonCamera();         // once a frame, from view_driver.cpp alone
//     ... camera.mPosition, mOrientation, mFieldOfView
//
// Three offsets from the character's place frame every situation: the pivot that the camera turns about, the camera
// itself, and the focus, from which it must be seen. They turn with the character; x right, y down, z forward.
//
// Angles in radians. Main thread.

#include "core/maths/curve.h"
#include "core/maths/matrix.h"
#include "core/maths/scalar.h"
#include "game/cameras/rig/weapon_camera.h"

namespace Kovra
{
class ActorClient;
struct Blueprint;
struct BlueprintAttributeData;

enum class CameraState : i32
{
    Follow,
    Scope,
    Aim,
    AlternativeFollow,
};

struct CameraFrame
{
    Vector3 mCamera, mPivot, mFocus;
};

/// Where the camera stands in each situation. From the blueprint "Camera" of the category "Player"; the values here are
/// the defaults. camera_framing.cpp lists their attributes.
struct CameraFraming
{
    Vector3 mCrouchPivot{0, -1.6f, 0}, mStandPivot{0, -2, 0}, mPronePivot{0, -0.5f, 0};
    Vector3 mTurretPivot{0, -2, 0}, mAimStandPivot{0, -1.7f, 0}, mAimPivot{0, -1, 0}, mAimPronePivot{0, -0.5f, 0};
    Vector3 mDownPivot{0, -1, 0};
    Vector3 mAltStandPivot{0, -2, 0}, mAltCrouchPivot{0, -1.6f, 0}, mAltPronePivot{0, -0.5f, 0};
    Vector3 mCrouchOffset{0.5f, -1.3f, -2.5f}, mCrouchMoveOffset{0.5f, -1.3f, -2.5f}, mStandOffset{0.5f, -1.7f, -2.5f};
    Vector3 mProneOffset{0.5f, -0.75f, -2.5f}, mTurretOffset{0, -2, 0};
    // The held weapon can replace these five.
    Vector3 mAimOffset, mAimOffsetLeft, mAimCrouchOffset, mAimStandOffset, mAimProneOffset;
    Vector3 mScopeCrouchOffset, mScopeStandOffset, mScopeProneOffset; // the eye
    Vector3 mDownOffset{0.5f, -1.3f, -2.5f};
    Vector3 mRaisedShift;
    Vector3 mAltStandOffset{0.5f, -1.7f, -2.5f}, mAltCrouchOffset{0.5f, -1.3f, -2.5f};
    Vector3 mAltProneOffset{0.5f, -0.75f, -2.5f};
    Vector3 mCrouchFocus{0, -1.6f, 0}, mCrouchMoveFocus{0, -1.6f, 0}, mCoverFocus{0, -1.6f, 0}, mStandFocus{0, -2, 0};
    Vector3 mProneFocus{0, -0.5f, 0}, mTurretFocus{0, -2, 0}, mDownFocus{0, -1.6f, 0};
    Vector3 mCoverBaseLeft{-1, 0, 0.234f}, mCoverBaseRight{1.5f, 0, 0.534f};
    Vector3 mSprintOffset;

    // Rates, a second.
    f32 mBlendRate = 5;
    f32 mPullInRate = 9; // towards the character, away from a wall
    f32 mRecoverRate = 1;
    f32 mSpectateTurnRate = 2;
    f32 mScopeFovRate = 8;

    f32 mBaseFieldOfView = 46.7f * kDegree;
    f32 mPitchLift = 0.2f; // metres that the camera sinks when it looks up
    // At full speed; metres, and radians for the last.
    f32 mSprintSwayX = 0.2f, mSprintSwayY = 0.2f, mSprintPullBack = 1, mSprintFovGain = 0.5f;
    f32 mSprintSpeedMin = 5, mSprintSpeedMax = 9;
    f32 mSprintFovDelay = 0.5f, mSprintFovRampTime = 1; // seconds
    // Seconds from one state to another.
    f32 mTransitionTimeDefault = 0.18f, mTransitionTimeIdle = 0.18f, mTransitionTimeMoving = 0.25f;

    void ReadFramingBlueprint(bool isAdversarial);
    /// weapon: may be null, or have none of the places.
    void ReadWeaponPlaces(const Blueprint *weapon);
};

/// Lists the values as attributes of a blueprint.
void DescribeFraming(const CameraFraming &framing, DynamicArray<BlueprintAttributeData> &outAttributes);

class ThirdPersonCamera
{
public:
    explicit ThirdPersonCamera(EntityId target);
    ThirdPersonCamera(const ThirdPersonCamera &) = default;
    ThirdPersonCamera &operator=(const ThirdPersonCamera &) = default;
    virtual ~ThirdPersonCamera() = default;

    virtual void UpdateThirdPersonCamera();
    /// Gets the distance from which a scope's view is drawn, so that the weapon in front of it isn't. Returns false for
    /// the usual distance.
    virtual bool GetScopeNearDistance(f32 &outDistance) const;

    void SetCameraLookDirection(const Vector3 &direction);
    /// Changes at once unless `animate`.
    void SetCameraState(CameraState state, bool animate);
    /// snap: changes the view at once.
    void SetCameraZoom(f32 level, bool snap);
    /// Returns the scope's field of view, in degrees.
    f32 ZoomFieldOfView() const;
    /// Call it after the view has been set from this camera.
    void FinishUpdate() { mPreviousLookDirection = mLookDirection; }

    EntityId mTarget;
    CameraFraming mFraming;

    // The result.
    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mFieldOfView;

    bool mSnap = true; // the next update places it without smoothing
    bool mMirrorsShoulder = false;
    CameraState mState = CameraState::Follow;
    CameraState mPreviousState = CameraState::Follow;
    bool mIsInTransition = false;
    f32 mTransitionProgress = 0; // 0 to 1
    f32 mZoomLevel = 1;          // 0 widest, 1 narrowest
    f32 mScopeFov = 60;          // degrees
    f32 mFallHeight = 0;         // landings lower it, metres
    Vector3 mLookDirection{0, 0, 1};
    Vector3 mPreviousLookDirection{0, 0, 1};
    bool mIsSpectating = false; // follows the aim of another character
    bool mIsRemote = false;     // takes the look from the character that it follows

protected:
    /// The character's place, and how it is turned about the vertical.
    struct Subject
    {
        ActorClient &mCharacter;
        Vector3 mPosition;
        Matrix3 mHeading;
        WeaponCamera mWeapon;
    };

    /// Result of the follow states.
    struct FollowFrame
    {
        CameraFrame mFrame;
        Vector3 mCoverBase; // the focus is seen from there
        bool mIsInCover = false;
    };

    /// How far the camera can go from the focus.
    struct ProbedPath
    {
        Vector3 mCamera; // where it wants to be, above the floor
        Vector3 mDirection;
        f32 mDistance = 0; // less where something would soon be in the way
    };

    void AimAt(const Vector3 &angles);
    void TurnTowardsAim(const Subject &subject);
    void TakeWeaponFov(const WeaponCamera &weapon);
    void TakeWeaponPlaces(NameHash weapon);

    void FollowStep(const Subject &subject);
    void SprintStep(const Subject &subject, f32 blend);
    void EndSprint();
    void AimStep(const Subject &subject);
    void ScopeStep(const Subject &subject);
    void TransitionStep(const Subject &subject);
    void HoldAim(const Subject &subject);

    void UpdateCoverSide(const ActorClient &character);
    FollowFrame ChooseFollowFrame(const Subject &subject);
    void ApplyAlternativeFrame(const ActorClient &character, FollowFrame &frame) const;
    CameraFrame ChooseAimFrame(const Subject &subject) const;
    CameraFrame ChooseTransitionFrame(const Subject &subject);
    const Vector3 &GetEyeOffset(const Subject &subject) const;
    Vector3 GetPlaceBesideHead(const Subject &subject, const Vector3 &eye, f32 side) const;
    f32 GetStateFov(CameraState state) const;
    Matrix3 GetLookFrame() const;

    // camera_collision.cpp
    /// Moves by a part of `way`, as far as there is room.
    void DriftCamera(const ActorClient &character, const Vector3 &way, f32 part);
    ProbedPath ProbeCameraPath(const Subject &subject, Vector3 &focus, const Vector3 &camera);
    void SmoothCameraDistance(const Vector3 &focus, const ProbedPath &path);
    void PlaceCamera(const Subject &subject, Vector3 focus, const Vector3 &camera);

    NameHash mPlacingWeapon = 0; // the one whose places mFraming has
    f32 mCameraDistance = 0;     // from the focus
    f32 mTransitionTime = 0, mTransitionDuration = 0;
    bool mTransitionFromEye = false;
    Vector3 mTransitionStart; // relative to the character; if it begins at the eye: its offset
    Vector3 mTargetPosition;  // the character's, at the last update
    f32 mTransitionStartFov = 0;
    f32 mZoomWideFov = 75, mZoomNarrowFov = 75, mAimFov = 75; // degrees
    const FloatCurve *mScopeZoomCurve = nullptr;
    const FloatCurve *mBinocularsZoomCurve = nullptr;
    CameraFrame mFrame; // as it is now
    Vector3 mAngles, mTargetAngles;

    // Cover.
    bool mIsCoverSideLeft = false;
    bool mIsCoverFramingOff = false;
    bool mWasMovingCoverToCover = false;
    bool mIsAnchored = false, mWasAnchored = false;
    Vector3 mAnchorPosition;
    Matrix3 mAnchorFrame;
    Vector3 mPivotAnchor;

    // Keeps the aimed point in the middle while the camera moves.
    Vector3 mAimHold;
    f32 mLastFieldOfView = 0;

    Vector3 mSprintSway;
    f32 mSprintFovBoost = 0;
    f32 mSprintClock = 0, mSprintFovRampClock = 0; // seconds
};
}
