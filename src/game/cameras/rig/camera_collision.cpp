#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/objects/physical_object.h"
#include "physics/collision/clearance.h"
#include "physics/collision/ray_cast.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"

#include <cmath>
#include <initializer_list>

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

static BodyId GetOwnBody(const ActorClient &character)
{
    const PhysicsComponent *component = character.GetPhysicsComponent();
    return component ? component->GetBodyId() : kNoBody;
}

/// Returns the body of the vehicle on which he stands, or none.
static BodyId FindOwnVehicle(const ActorClient &character)
{
    const PhysicalObjectClient *below = FindPhysicalObjectClient(FindBodyCarrier(GetOwnBody(character)));
    const PhysicsComponent *component = below && below->IsDrivenObject() ? below->GetPhysicsComponent() : nullptr;
    return component ? component->GetBodyId() : kNoBody;
}

/// Returns how far the camera's box can move. Vehicles don't stop it: see AvoidVehicles.
static Vector3 SweepCamera(const ActorClient &character, const Vector3 &start, const Vector3 &way)
{
    constexpr u16 kPassedSurfaces = 0x40; // posts and rails
    constexpr u32 kPassedBodies = 0x4;
    SweepQuery query;
    query.mStart = start;
    query.mDelta = way;
    query.mShape.mHalfExtents = {kCameraRadius, kCameraRadius, kCameraRadius};
    query.mFlags = SweepStops | SweepWorld | SweepFixedBodies | SweepFreeBodies | SweepAllSurfaces;
    query.mExcludeMask = kPassedSurfaces;
    query.mMask = ~kPassedBodies;
    query.mIgnoredBodies[0] = GetOwnBody(character);
    return SweepPhysicsWorld(query).mTravel;
}

/// Returns true if the obstacle is narrow and stands free: the camera may stay behind it.
static bool IsPostInWay(const ActorClient &character, const Vector3 &focus, const Vector3 &camera)
{
    constexpr f32 kAside = 0.35f;
    constexpr f32 kTolerance = 0.05f;
    const Vector3 way = camera - focus;
    const Vector3 aside = Normalised(Cross3(kWorldDown, way)) * kAside;
    const auto isFree = [&](const Vector3 &start)
    { return Length3(SweepCamera(character, start, way)) > Length3(way) - kTolerance; };
    return isFree(focus + aside) && isFree(focus - aside) &&
           Length3(SweepCamera(character, camera, -way)) > kTolerance; // it isn't within the post
}

/// Moves the camera out of a narrow object that it passes, so that it doesn't look into it.
static Vector3 LeaveNarrowThings(const Vector3 &camera, const Vector3 &right)
{
    constexpr f32 kStep = 0.07f;
    constexpr u32 kSteps = 3;
    const Bounds lens = {
        {-kCameraRadius, kCameraRadius}, {-kCameraRadius, kCameraRadius}, {-kCameraRadius, kCameraRadius}};
    const auto isFree = [&](const Vector3 &place) { return IsBoxClear(place, lens, {.mBodies = 0}); };
    if (isFree(camera))
    {
        return camera;
    }
    for (u32 step = 1; step <= kSteps; ++step)
    {
        for (const Vector3 &way : {kWorldUp, right, -right})
        {
            const Vector3 place = camera + way * (kStep * static_cast<f32>(step));
            if (isFree(place))
            {
                return place;
            }
        }
    }
    return camera;
}

void ThirdPersonCamera::DriftCamera(const ActorClient &character, const Vector3 &way, f32 part)
{
    mPosition += SweepCamera(character, mPosition, way) * part;
}

/// Looks at a prone character from above his back, if there is room above it.
void ThirdPersonCamera::KeepUnderCeiling(const Subject &subject, Vector3 &focus, Vector3 &camera)
{
    constexpr f32 kBack = 0.3f; // above the ground
    const Vector3 start = subject.mPosition + kWorldUp * kBack;
    const f32 wanted = start.y - std::fmin(focus.y, camera.y);
    if (wanted <= 0)
    {
        return;
    }
    const f32 highest = start.y - Length3(SweepCamera(subject.mCharacter, start, kWorldUp * wanted));
    focus.y = std::fmax(focus.y, highest);
    camera.y = std::fmax(camera.y, highest);
}

/// Pushes focus and camera towards him if there is a wall beside him. They lie beside his head, so that a camera close
/// to him doesn't look into it.
void ThirdPersonCamera::KeepOutOfSideWalls(const Subject &subject, Vector3 &focus, Vector3 &camera) const
{
    const Vector3 middle = {subject.mPosition.x, focus.y, subject.mPosition.z};
    const Vector3 right = GetLookFrame().GetRight();
    const Vector3 side = Dot3(camera - middle, right) < 0 ? -right : right;
    const f32 wanted = std::fmax(Dot3(camera - middle, side), Dot3(focus - middle, side));
    if (wanted <= 0)
    {
        return;
    }
    const f32 free = Length3(SweepCamera(subject.mCharacter, middle, side * wanted));
    for (Vector3 *place : {&focus, &camera})
    {
        *place -= side * std::fmax(Dot3(*place - middle, side) - free, 0);
    }
}

ThirdPersonCamera::ProbedPath ThirdPersonCamera::ProbeCameraPath(const Subject &subject, const Vector3 &focus,
                                                                 const Vector3 &camera) const
{
    const f32 floor = subject.mPosition.y - mLeastHeight;
    ProbedPath path;
    path.mCamera = RaiseAboveFloor(focus, camera, floor, subject.mCharacter.IsProne());
    path.mDirection = SweepCamera(subject.mCharacter, focus, path.mCamera - focus);
    path.mDistance = NormaliseVector3(path.mDirection);
    const f32 wanted = Length3(path.mCamera - focus);
    if (path.mDistance < wanted && IsPostInWay(subject.mCharacter, focus, path.mCamera))
    {
        path.mDirection = (path.mCamera - focus) / wanted;
        path.mDistance = wanted;
    }
    return path;
}

static SweepQuery GetVehicleSweep(BodyId vehicle, const Vector3 &start, const Vector3 &way)
{
    SweepQuery query;
    query.mStart = start;
    query.mDelta = way;
    query.mShape.mHalfExtents = {kCameraRadius, kCameraRadius, kCameraRadius};
    query.mFlags = SweepStops | SweepFrameMovedBodies | SweepOwnerMovedBodies | SweepFrontFaces;
    query.mOnlyBody = vehicle;
    return query;
}

/// Returns which part of the way from the focus to the camera the vehicle leaves free.
static f32 FindFreeShare(BodyId vehicle, const Vector3 &focus, const Vector3 &way)
{
    return Length3(SweepPhysicsWorld(GetVehicleSweep(vehicle, focus, way)).mTravel) / Length3(way);
}

/// Returns how far a character who climbs down the side of his vehicle still is above the ground. Returns 0 if he
/// stands on it. height: of a place above him.
static f32 FindWayDown(const ActorClient &character, BodyId vehicle, f32 height)
{
    constexpr f32 kReach = 4; // metres
    const Vector3 place = character.GetPosition();
    const Vector3 start = {place.x, height, place.z}, way = kWorldDown * kReach;
    if (SweepPhysicsWorld(GetVehicleSweep(vehicle, start, way)).HitSomething())
    {
        return 0;
    }
    const f32 ground = height + Length3(SweepCamera(character, start, way)) + kCameraRadius;
    return std::fmax(ground - place.y, 0);
}

/// Keeps the camera out of the vehicles around him, and above the benches of the one on which he stands. It moves
/// gently, because it would leap whenever one drives past behind him, he looks past the edge of a cab, or gets off.
void ThirdPersonCamera::AvoidVehicles(const ActorClient &character, const Vector3 &focus, Vector3 &camera)
{
    constexpr f32 kReach = 10;       // metres: half of the longest vehicle, and the way to the camera
    constexpr f32 kRate = 2;         // shares, or metres, a second
    constexpr f32 kForesight = 0.3f; // seconds
    constexpr f32 kAboveGround = 0.3f, kAboveBed = 0.7f;
    const Vector3 way = camera - focus;
    const BodyId own = FindOwnVehicle(character);
    f32 free = 1;
    for (const PhysicalObjectClient *object : GetPhysicalObjectClients())
    {
        const bool isVehicle =
            object->IsDrivenObject() || object->GetStateFlags() & PhysicalObject::Fixed; // or a wreck
        const bool isNear = isVehicle && Length3(object->GetPosition() - focus) < kReach;
        const PhysicsComponent *vehicle = isNear ? object->GetPhysicsComponent() : nullptr;
        if (vehicle && vehicle->GetKind() != BodyKind::Fixed && !(way == Vector3())) // fixed ones stop it: SweepCamera
        {
            const BodyId body = vehicle->GetBodyId();
            // The camera leaves the bed before he has reached the ground, while it still passes above the boards.
            const f32 down = body == own ? FindWayDown(character, body, focus.y) : 0;
            free = std::fmin(free, FindFreeShare(body, focus + kWorldDown * down, way));
            if (own == kNoBody) // makes room in time for one that drives past
            {
                free = std::fmin(free, FindFreeShare(body, focus - object->GetVelocity() * kForesight, way));
            }
        }
    }
    const f32 most = mSnap ? 1 : kRate * gFrameTimer.mScaledFrameTime;
    mShareBesideVehicle += ClampValue(free - mShareBesideVehicle, -most, most);
    mLeastHeight += ClampValue((own != kNoBody ? kAboveBed : kAboveGround) - mLeastHeight, -most, most);
    camera = focus + way * mShareBesideVehicle;
}

void ThirdPersonCamera::SmoothCameraDistance(const Vector3 &focus, const ProbedPath &path)
{
    constexpr f32 kTolerance = 0.05f;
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

/// Raises a camera that walls have pushed to his neck, until it looks over his head.
static Vector3 RiseOverHead(const ActorClient &character, const Vector3 &place, const Vector3 &camera)
{
    constexpr f32 kBesideHead = 0.36f, kInNeck = 0.26f; // metres from his middle
    constexpr f32 kAboveHead = 0.2f;
    const PhysicsComponent *body = character.GetPhysicsComponent();
    const f32 aside = Length3({camera.x - place.x, 0, camera.z - place.z});
    const f32 share = ClampToUnit((kBesideHead - aside) / (kBesideHead - kInNeck));
    const f32 wanted = body ? camera.y - (body->GetPhysicsBodyBounds().y.mMin - kAboveHead) : 0;
    return share > 0 && wanted > 0 ? camera + SweepCamera(character, camera, kWorldUp * (wanted * share)) : camera;
}

void ThirdPersonCamera::PlaceCamera(const Subject &subject, const Vector3 &wantedFocus, const Vector3 &wantedCamera)
{
    Vector3 focus = wantedFocus;
    Vector3 camera = wantedCamera;
    if (subject.mCharacter.IsProne())
    {
        KeepUnderCeiling(subject, focus, camera);
    }
    KeepOutOfSideWalls(subject, focus, camera);
    ProbedPath path = ProbeCameraPath(subject, focus, camera);
    AvoidVehicles(subject.mCharacter, focus, path.mCamera);
    if (mSnap)
    {
        mCameraDistance = path.mDistance;
    }
    SmoothCameraDistance(focus, path);
    mPosition = LeaveNarrowThings(mPosition, GetLookFrame().GetRight());
    if (!subject.mCharacter.IsProne())
    {
        mPosition = RiseOverHead(subject.mCharacter, subject.mPosition, mPosition);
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
