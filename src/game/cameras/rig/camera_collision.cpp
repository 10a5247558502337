#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/moves/framework/game_move.h"
#include "game/objects/lift.h"
#include "physics/collision/clearance.h"
#include "physics/collision/ray_cast.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kCameraRadius = 0.1f;

/// Keeps the camera a little above the ground that the character stands on, and not too near when it has to rise.
static Vector3 RaiseAboveFloor(const Vector3 &focus, const Vector3 &camera, f32 floor, bool isProne)
{
    if (camera.y <= floor)
    {
        return camera;
    }
    if (focus.y >= floor)
    {
        return {camera.x, floor, camera.z};
    }
    Vector3 raised = LerpVector3(focus, camera, (floor - focus.y) / (camera.y - focus.y));
    constexpr f32 kNearest = 0.7f;
    const Vector3 aside = {raised.x - focus.x, 0, raised.z - focus.z};
    const f32 distance = Length3(aside);
    if (!isProne && distance < kNearest && distance > 0)
    {
        raised = Vector3{focus.x, raised.y, focus.z} + aside * (kNearest / distance);
    }
    return raised;
}

/// Returns how far the camera's box can move. Vehicles don't stop it.
static Vector3 SweepCamera(const ActorClient &character, const Vector3 &start, const Vector3 &way,
                           f32 radius = kCameraRadius, bool slides = false)
{
    constexpr u16 kPassedSurfaces = 0x8; // by rays too: they are invisible
    constexpr u32 kPassedBodies = 0x4;
    const PhysicsComponent *body = character.GetPhysicsComponent();
    SweepQuery query;
    query.mStart = start;
    query.mDelta = way;
    query.mShape.mHalfExtents = {radius, radius, radius};
    query.mFlags = (slides ? 0 : SweepStops) | SweepWorld | SweepFixedBodies | SweepFreeBodies | SweepAllSurfaces;
    query.mExcludeMask = kPassedSurfaces;
    query.mMask = ~kPassedBodies;
    query.mIgnoredBodies[0] = body ? body->GetBodyId() : kNoBody;
    return SweepPhysicsWorld(query).mTravel;
}

/// Returns how far the camera can be from the focus, so that no vehicle, wreck or gate is in between.
static f32 FindFreeDistance(const ActorClient &character, const Vector3 &focus, const Vector3 &way)
{
    constexpr f32 kReach = 10;    // metres: half of the longest vehicle, and the way to the camera
    constexpr f32 kBelow = 0.45f; // the camera doesn't look at him over another vehicle's load or gun
    const PhysicsComponent *body = character.GetPhysicsComponent();
    const EntityId own = body ? FindBodyCarrier(body->GetBodyId()) : kNoEntity; // the vehicle that carries him
    SweepQuery query;
    query.mStart = focus;
    query.mDelta = SweepCamera(character, focus, way);
    query.mFlags = SweepStops | SweepFrameMovedBodies | SweepOwnerMovedBodies | SweepFrontFaces;
    for (const PhysicalObjectClient *object : GetPhysicalObjectClients())
    {
        const bool isWreck = object->GetStateFlags() & PhysicalObject::Fixed;
        const bool isLift = object->GetClassId() == Lift::kClass; // or a gate
        const PhysicsComponent *vehicle = object->GetPhysicsComponent();
        if (vehicle && (isWreck || isLift || object->IsDrivenObject()) &&
            Length3(object->GetPosition() - focus) < kReach)
        {
            const f32 below = isLift || object->GetId() == own ? 0 : kBelow;
            query.mShape.mHalfExtents = {kCameraRadius, kCameraRadius + below, kCameraRadius};
            query.mShape.mCentre.y = below;
            query.mOnlyBody = vehicle->GetBodyId();
            query.mDelta = SweepPhysicsWorld(query).mTravel;
        }
    }
    return Length3(query.mDelta);
}

void ThirdPersonCamera::DriftCamera(const ActorClient &character, const Vector3 &way, f32 part)
{
    mPosition += SweepCamera(character, mPosition, way) * part;
}

/// The focus is over his head, so that a camera close to him looks over it, or lower under a low ceiling.
ThirdPersonCamera::ProbedPath ThirdPersonCamera::ProbeCameraPath(const Subject &subject, Vector3 &focus,
                                                                 const Vector3 &camera)
{
    constexpr f32 kAboveFloor = 0.3f, kFocusRadius = 0.13f;
    // The distance leaves time to come closer before something gets in the way, while the view turns or he walks on.
    constexpr f32 kAngles[] = {0.03f, 0.08f, 0.15f, 0.24f, 0.35f, 0.47f, 0.6f};
    constexpr f32 kSlope = 2.5f; // metres a radian
    const ActorClient &character = subject.mCharacter;
    const bool isVaulting = character.GetCurrentMoveKind() == MoveKind::Vault; // his position is in the wall
    const f32 chin = character.IsProne() ? 0.3f : character.IsCrouched() && !isVaulting ? 1 : 1.55f;
    const Vector3 head = subject.mPosition + kWorldUp * chin;
    const Vector3 wanted = focus;
    focus = head + SweepCamera(character, head, {0, wanted.y - head.y, 0}, kFocusRadius);
    mFrame.mFocus.y += focus.y - wanted.y; // from there it rises evenly
    focus += SweepCamera(character, focus, {wanted.x - head.x, 0, wanted.z - head.z}, kFocusRadius); // in cover
    ProbedPath path;
    path.mCamera = RaiseAboveFloor(focus, camera, subject.mPosition.y - kAboveFloor, character.IsProne());
    const Vector3 way = path.mCamera - focus;
    path.mDirection = Normalised(way);
    path.mDistance = FindFreeDistance(character, focus, way);
    const Vector3 right = mOrientation.GetRight() * Length3(way), down = mOrientation.GetDown() * Length3(way);
    for (const f32 angle : kAngles)
    {
        for (const Vector3 &side : {right, -right, down, -down})
        {
            if (kSlope * angle < path.mDistance)
            {
                const f32 free = FindFreeDistance(character, focus, way + side * angle);
                path.mDistance = std::fmin(path.mDistance, free + kSlope * angle);
            }
        }
    }
    return path;
}

void ThirdPersonCamera::SmoothCameraDistance(const Vector3 &focus, const ProbedPath &path)
{
    constexpr f32 kTolerance = 0.05f; // metres
    const f32 wanted = Length3(path.mCamera - focus);
    const bool isBlocked = path.mDistance < wanted - kTolerance;
    if (!isBlocked && mCameraDistance >= wanted)
    {
        mPosition = path.mCamera;
        return;
    }
    const f32 target = isBlocked ? path.mDistance : wanted;
    const f32 rate = target < mCameraDistance ? mFraming.mPullInRate : mFraming.mRecoverRate;
    mCameraDistance = BlendValue(mCameraDistance, target, ClampToUnit(rate * gFrameTimer.mScaledFrameTime));
    mPosition = focus + path.mDirection * mCameraDistance;
}

void ThirdPersonCamera::PlaceCamera(const Subject &subject, Vector3 focus, const Vector3 &camera)
{
    const ProbedPath path = ProbeCameraPath(subject, focus, camera);
    mCameraDistance = mSnap ? path.mDistance : mCameraDistance;
    SmoothCameraDistance(focus, path);
    // Where it would leap, it moves over instead, past what stands in between.
    constexpr f32 kFastest = 9; // metres a second
    const Vector3 place = mIsAnchored ? mPivotAnchor : subject.mPosition;
    const Vector3 back = place + ToWorld(mOrientation, mAimHold) - mPosition;
    const f32 rest = Length3(back) - kFastest * gFrameTimer.mScaledFrameTime;
    if (rest > 0 && !mSnap)
    {
        mPosition += SweepCamera(subject.mCharacter, mPosition, Normalised(back) * rest, kCameraRadius, true);
    }
}

bool ThirdPersonCamera::GetScopeNearDistance(f32 &outDistance) const
{
    constexpr f32 kNear = 0.1f;
    constexpr f32 kFar = 0.5f;
    if (mState != CameraState::Scope || mIsInTransition)
    {
        return false;
    }
    // Cuts away edges and posts close to the eye, but no walls: that would show what is behind them.
    const Bounds ahead = {{-kNear, kNear}, {-kNear, kNear}, {0, kFar}};
    const OrientedBox box = MakeOrientedBox(ahead, TransposeMatrix3ToRows(mOrientation), mPosition);
    RayHit wall;
    if (IsOrientedBoxClear(box, {.mBodies = 0}) ||
        RayTestStaticWorld({.mStart = mPosition, .mDirection = mOrientation.GetForward(), .mLength = kFar}, wall))
    {
        return false;
    }
    const f32 range = mZoomNarrowFov - mZoomWideFov;
    outDistance = BlendValue(kNear, kFar, range != 0 ? ClampToUnit((mScopeFov - mZoomWideFov) / range) : 0);
    return true;
}
}
