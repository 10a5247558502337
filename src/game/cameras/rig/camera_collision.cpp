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
static constexpr f32 kCameraGap = 0.03f;   // between camera and a wall beside him
static constexpr f32 kTolerance = 0.05f;   // metres that may be missing on a free way
static constexpr f32 kFastestApproach = 9; // metres a second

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

/// Returns how far the camera's box can move. Vehicles don't stop it.
/// slides: goes on along what it touches.
static Vector3 SweepCamera(const ActorClient &character, const Vector3 &start, const Vector3 &way, bool slides = false)
{
    constexpr u16 kPassedSurfaces = 0x8; // by rays too: they are invisible
    constexpr u32 kPassedBodies = 0x4;
    SweepQuery query;
    query.mStart = start;
    query.mDelta = way;
    query.mShape.mHalfExtents = {kCameraRadius, kCameraRadius, kCameraRadius};
    query.mFlags = SweepWorld | SweepFixedBodies | SweepFreeBodies | SweepAllSurfaces;
    query.mFlags |= slides ? 0 : SweepStops;
    query.mExcludeMask = kPassedSurfaces;
    query.mMask = ~kPassedBodies;
    query.mIgnoredBodies[0] = GetOwnBody(character);
    return SweepPhysicsWorld(query).mTravel;
}

namespace
{
/// Measures how far the camera can move away from a character, with the vehicles around him.
class CameraRoom
{
public:
    CameraRoom(const ActorClient &character, const Vector3 &focus)
        : mCharacter(character), mOwnVehicle(FindOwnVehicle(character))
    {
        constexpr f32 kReach = 10; // metres: half of the longest vehicle, and the way to the camera
        for (const PhysicalObjectClient *object : GetPhysicalObjectClients())
        {
            const bool isVehicle =
                object->IsDrivenObject() || object->GetStateFlags() & PhysicalObject::Fixed; // or a wreck
            const bool isNear = isVehicle && Length3(object->GetPosition() - focus) < kReach;
            const PhysicsComponent *body = isNear ? object->GetPhysicsComponent() : nullptr;
            if (body && body->GetKind() != BodyKind::Fixed && mCount < kMostVehicles) // SweepCamera finds fixed ones
            {
                mVehicles[mCount++] = {body->GetBodyId(), object->GetVelocity()};
            }
        }
    }

    bool IsOnVehicle() const { return mOwnVehicle != kNoBody; }

    f32 FindFreeDistance(const Vector3 &start, const Vector3 &way) const
    {
        f32 free = Length3(SweepCamera(mCharacter, start, way));
        for (u32 i = 0; i < mCount; ++i)
        {
            free = std::fmin(free, FindDistanceToVehicle(mVehicles[i].mBody, start, way));
        }
        return free;
    }

    /// Returns how far away the camera may be, so that it has time to make room for vehicles that drive past.
    f32 FindDistanceToComing(const Vector3 &start, const Vector3 &way) const
    {
        constexpr f32 kApproach = 5;                    // metres a second
        constexpr f32 kStep = 0.04f, kForesight = 0.5f; // seconds
        f32 free = Length3(way);
        for (u32 i = 0; i < mCount && !IsOnVehicle(); ++i)
        {
            for (f32 time = kStep; time < kForesight && !(mVehicles[i].mVelocity == Vector3()); time += kStep)
            {
                const Vector3 before = start - mVehicles[i].mVelocity * time;
                free = std::fmin(free, FindDistanceToVehicle(mVehicles[i].mBody, before, way) + kApproach * time);
            }
        }
        return free;
    }

private:
    struct NearVehicle
    {
        BodyId mBody;
        Vector3 mVelocity;
    };
    static constexpr u32 kMostVehicles = 8;

    f32 FindDistanceToVehicle(BodyId vehicle, const Vector3 &start, const Vector3 &way) const
    {
        constexpr f32 kBelow = 0.45f; // the camera doesn't look at him over a load or a gun
        SweepQuery query;
        query.mStart = start;
        query.mDelta = way;
        query.mShape.mHalfExtents = {kCameraRadius, kCameraRadius, kCameraRadius};
        if (vehicle != mOwnVehicle)
        {
            query.mShape.mHalfExtents.y += kBelow;
            query.mShape.mCentre.y += kBelow;
        }
        query.mFlags = SweepStops | SweepFrameMovedBodies | SweepOwnerMovedBodies | SweepFrontFaces;
        query.mOnlyBody = vehicle;
        return Length3(SweepPhysicsWorld(query).mTravel);
    }

    const ActorClient &mCharacter;
    const BodyId mOwnVehicle;
    NearVehicle mVehicles[kMostVehicles];
    u32 mCount = 0;
};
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
/// to him doesn't look into it. While the view changes shoulders, they are on different sides.
/// focusGap: between focus and wall.
static void KeepOutOfSideWalls(const CameraRoom &room, const Vector3 &place, const Vector3 &right, f32 focusGap,
                               Vector3 &focus, Vector3 &camera)
{
    const Vector3 middle = {place.x, focus.y, place.z};
    for (const Vector3 &side : {right, -right})
    {
        const f32 wanted = std::fmax(Dot3(camera - middle, side), Dot3(focus - middle, side));
        if (wanted > 0)
        {
            const f32 free = room.FindFreeDistance(middle, side * (wanted + focusGap));
            focus -= side * std::fmax(Dot3(focus - middle, side) - std::fmax(free - focusGap, 0), 0);
            camera -= side * std::fmax(Dot3(camera - middle, side) - std::fmax(free - kCameraGap, 0), 0);
        }
    }
}

/// The distance is free in this direction. It also leaves time to come closer before something gets in the way, as soon
/// as the view has turned or he has walked on: so it changes evenly, however sharp the corner.
ThirdPersonCamera::ProbedPath ThirdPersonCamera::ProbeCameraPath(const Subject &subject, Vector3 &focus,
                                                                 const Vector3 &camera) const
{
    constexpr f32 kAngles[] = {0.04f, 0.08f, 0.13f, 0.18f, 0.24f, 0.31f, 0.39f, 0.48f};
    constexpr f32 kSlope = 3.5f;      // metres a radian
    constexpr f32 kForesight = 0.25f; // seconds
    // A focus close to the wall would let no camera stand behind it as soon as he turns. But while he aims, a camera
    // further away from the wall would look at the back of his head.
    const auto getGap = [](CameraState state) { return state == CameraState::Aim ? kCameraGap : 0.25f; };
    const f32 focusGap = BlendValue(getGap(mPreviousState), getGap(mState), mIsInTransition ? mTransitionProgress : 1);
    const CameraRoom room(subject.mCharacter, focus);
    const Vector3 right = GetLookFrame().GetRight();
    const Vector3 place = subject.mPosition;
    const auto probe = [&](f32 turn, const Vector3 &step, Vector3 &from, Vector3 &to)
    {
        const Matrix3 turned = MatrixFromEulerAngles({0, turn, 0});
        from = place + step + ToWorld(turned, focus - place);
        to = place + step + ToWorld(turned, camera - place);
        KeepOutOfSideWalls(room, place + step, ToWorld(turned, right), focusGap, from, to);
        to = RaiseAboveFloor(from, to, place.y + step.y - mLeastHeight, subject.mCharacter.IsProne());
        return room.FindFreeDistance(from, to - from);
    };
    ProbedPath path;
    Vector3 start;
    path.mDistance = probe(0, {}, start, path.mCamera);
    path.mDirection = Normalised(path.mCamera - start);
    if (path.mDistance > Length3(path.mCamera - start) - kTolerance)
    {
        path.mCamera = start + path.mDirection * path.mDistance;
    }
    path.mDistance = std::fmin(path.mDistance, room.FindDistanceToComing(start, path.mCamera - start));
    Vector3 from, to;
    for (const f32 angle : kAngles)
    {
        for (const f32 turn : {-angle, angle})
        {
            if (kSlope * angle < path.mDistance)
            {
                path.mDistance = std::fmin(path.mDistance, probe(turn, {}, from, to) + kSlope * angle);
            }
        }
    }
    Vector3 way = room.IsOnVehicle() ? Vector3() : subject.mCharacter.GetVelocity() * kForesight;
    if (const f32 length = Length3(way); length > 0.02f)
    {
        constexpr f32 kGain = 0.6f, kLongest = 7 * kForesight; // metres: he may begin to sprint
        way = way * (std::fmax(length, std::fmin(length + kGain, kLongest)) / length);
    }
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (!mSnap && time > 0 && !room.IsOnVehicle() && FindBodyCarrier(GetOwnBody(subject.mCharacter)) != kNoEntity)
    {
        way = (place - mTargetPosition) * (kForesight / time); // his velocity doesn't include that of his lift
    }
    if (!(way == Vector3()))
    {
        const Vector3 free = SweepCamera(subject.mCharacter, {place.x, focus.y, place.z}, way);
        constexpr f32 kStep = 0.1f;
        for (f32 share = kStep; share < 1.01f; share += kStep)
        {
            // What gets in the way there may already do so right after the last step.
            const f32 more = kFastestApproach * kForesight * (share - kStep);
            if (more < path.mDistance && share * Length3(way) <= Length3(free))
            {
                for (const f32 turn : {0.0f, mTurnRate * kForesight * share})
                {
                    path.mDistance = std::fmin(path.mDistance, probe(turn, way * share, from, to) + more);
                }
            }
        }
    }
    focus = start;
    return path;
}

/// Keeps the camera above the benches of the vehicle on which he stands.
void ThirdPersonCamera::UpdateLeastHeight(const ActorClient &character)
{
    constexpr f32 kRate = 2; // metres a second
    constexpr f32 kAboveGround = 0.3f, kAboveBed = 0.7f;
    const f32 most = mSnap ? 1 : kRate * gFrameTimer.mScaledFrameTime;
    const f32 wanted = FindOwnVehicle(character) != kNoBody ? kAboveBed : kAboveGround;
    mLeastHeight += ClampValue(wanted - mLeastHeight, -most, most);
}

void ThirdPersonCamera::UpdateTurnRate()
{
    constexpr f32 kBlendRate = 20; // a second: a mouse doesn't move in each frame
    const f32 time = gFrameTimer.mScaledFrameTime;
    const Vector3 now = mLookDirection, before = mPreviousLookDirection;
    const f32 turn = std::remainder(std::atan2(now.x, now.z) - std::atan2(before.x, before.z), 2 * kPi);
    mTurnRate = mSnap || time <= 0 ? 0 : BlendValue(mTurnRate, turn / time, ClampToUnit(kBlendRate * time));
}

void ThirdPersonCamera::SmoothCameraDistance(const Vector3 &focus, const ProbedPath &path)
{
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

void ThirdPersonCamera::RiseOverHead(const ActorClient &character, f32 share)
{
    const PhysicsComponent *body = character.GetPhysicsComponent();
    if (!body || character.IsProne())
    {
        return;
    }
    const bool aims = mState == CameraState::Aim;
    const f32 nearHead = aims ? 0.34f : 0.26f, besideHead = aims ? 0.54f : 0.36f; // metres from his middle
    const f32 above = character.IsCrouched() ? 0.3f : 0.1f; // his body, which a crouching man's head overtops
    const Vector3 place = character.GetPosition();
    const Vector3 top = Vector3{place.x, body->GetPhysicsBodyBounds().y.mMin, place.z} - mPosition;
    const Vector3 up = aims ? -mOrientation.GetDown() : kWorldUp;
    const f32 aside = aims ? std::fabs(Dot3(top, mOrientation.GetRight())) : std::hypot(top.x, top.z);
    const f32 rise = std::fmax(Dot3(top, up) + above, 0) * ClampToUnit((besideHead - aside) / (besideHead - nearHead));
    if (rise > 0)
    {
        // From behind his head, because the wall beside him may have a top that overhangs.
        const Vector3 right = mOrientation.GetRight();
        const Vector3 behindHead = aims ? right * Dot3(top, right) : Vector3{top.x, 0, top.z};
        const Vector3 inwards = SweepCamera(character, mPosition, behindHead);
        mPosition += inwards;
        mPosition += SweepCamera(character, mPosition, up * (rise * share));
        mPosition += SweepCamera(character, mPosition, -inwards);
    }
}

/// Lets the camera move over where it would leap, unless something stands in between.
void ThirdPersonCamera::SoftenLeap(const Subject &subject)
{
    const Vector3 before = (mIsAnchored ? mPivotAnchor : subject.mPosition) + ToWorld(mOrientation, mAimHold);
    const Vector3 back = before - mPosition;
    const f32 length = Length3(back);
    const f32 rest = length - kFastestApproach * gFrameTimer.mScaledFrameTime;
    if (rest > 0)
    {
        mPosition += SweepCamera(subject.mCharacter, mPosition, back * (rest / length), true);
    }
}

void ThirdPersonCamera::PlaceCamera(const Subject &subject, const Vector3 &wantedFocus, const Vector3 &wantedCamera)
{
    Vector3 focus = wantedFocus;
    Vector3 camera = wantedCamera;
    if (subject.mCharacter.IsProne())
    {
        KeepUnderCeiling(subject, focus, camera);
    }
    UpdateLeastHeight(subject.mCharacter);
    UpdateTurnRate();
    const ProbedPath path = ProbeCameraPath(subject, focus, camera);
    if (mSnap)
    {
        mCameraDistance = path.mDistance;
    }
    SmoothCameraDistance(focus, path);
    RiseOverHead(subject.mCharacter, 1);
    if (!mSnap)
    {
        SoftenLeap(subject);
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
