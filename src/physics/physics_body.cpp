#include "physics/physics_body.h"

#include "core/maths/quaternion.h"
#include "core/maths/scalar.h"
#include "physics/physics_world.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kTimeToSleep = 0.75f; // seconds

Vector3 BodyTracker::CarryPoint(const Vector3 &point) const
{
    return ToWorld(mRotation, ToLocal(mPreviousRotation, point - mPreviousPosition)) + mPosition;
}

static Vector4 ToRow(const Vector3 &v)
{
    return {v.x, v.y, v.z, 0};
}

AxisRows BodyTracker::CarryRows(const AxisRows &rows) const
{
    AxisRows carried;
    for (u32 i = 0; i < 3; ++i)
    {
        carried.mAxes[i] = ToRow(ToWorld(mRotation, ToLocal(mPreviousRotation, rows.mAxes[i])));
    }
    return carried;
}

static f32 GetLargest(const Vector3 &v)
{
    return std::max({v.x, v.y, v.z});
}

f32 PhysicsBody::GetThickness() const
{
    const Vector3 &half = mShape.mHalfExtents;
    return mShapeKind == BodyShapeKind::Sphere    ? GetLargest(half)
           : mShapeKind == BodyShapeKind::Capsule ? GetCapsuleSize(half).mRadius
                                                  : std::min({half.x, half.y, half.z});
}

static void PlaceShapeOrigin(PhysicsBody &body, const Vector3 &origin)
{
    body.mPosition = body.mPreviousPosition = origin + ToWorld(body.mRotation, body.mShape.mCentre);
    ComputeBodyBounds(body);
    MarkBodyGridDirty(body);
}

void SetBodyShape(PhysicsBody &body, const EntityCollisionShape *shape)
{
    WakeBodiesAround(body);
    const Vector3 origin = body.GetShapeOrigin();
    body.mHasShape = shape != nullptr;
    body.mShape = shape ? CollisionShape(*shape) : CollisionShape();
    body.mSurfaceFlags = shape ? shape->mSurfaceFlags : 0;
    ComputeInverseInertia(body);
    PlaceShapeOrigin(body, origin);
}

/// Call it before the owner moves the body to another place.
static void LeavePlace(PhysicsBody &body)
{
    WakePhysicsBody(body); // it may stand in the air there, and wakes what it touches
    WakeBodiesAround(body);
}

/// Returns false if the position isn't finite. Such a body would touch nothing, and never come back.
static bool IsPlace(const Vector3 &v)
{
    return __builtin_isfinite(v.x) && __builtin_isfinite(v.y) && __builtin_isfinite(v.z);
}

void SetPhysicsBodyPosition(PhysicsBody &body, const Vector3 &origin)
{
    if (origin == body.GetShapeOrigin() || !IsPlace(origin))
    {
        return;
    }
    LeavePlace(body);
    if (body.IsMovable())
    {
        ForgetBodyContacts(body);
    }
    PlaceShapeOrigin(body, origin);
}

void SetBodyRotation(PhysicsBody &body, const AxisRows &rotation, TurnAbout pivot)
{
    const auto isKept = [&](u32 axis) { return Vector3(rotation.mAxes[axis]) == Vector3(body.mRotation.mAxes[axis]); };
    const bool isRotation = IsPlace(rotation.mAxes[0]) && IsPlace(rotation.mAxes[1]) && IsPlace(rotation.mAxes[2]);
    if ((isKept(0) && isKept(1) && isKept(2)) || !isRotation)
    {
        return;
    }
    LeavePlace(body);
    if (pivot == TurnAbout::ShapeOrigin)
    {
        const Vector3 shift = ToWorld(rotation, body.mShape.mCentre) - ToWorld(body.mRotation, body.mShape.mCentre);
        body.mPosition += shift;
        body.mPreviousPosition += shift;
    }
    body.mRotation = body.mPreviousRotation = rotation;
    UpdateWorldInertia(body);
    ComputeBodyBounds(body);
    MarkBodyGridDirty(body);
}

void SetBodyDisabled(PhysicsBody &body, bool isDisabled)
{
    body.mFlags = isDisabled ? body.mFlags | BodyDisabled : body.mFlags & ~BodyDisabled;
    if (isDisabled)
    {
        WakeBodiesAround(body);
        ForgetBodyContacts(body);
        body.mPreviousPosition = body.mPosition;
        body.mPreviousRotation = body.mRotation;
    }
    MarkBodyGridDirty(body);
}

void ComputeInverseInertia(PhysicsBody &body)
{
    constexpr f32 kLeastHalfExtent = 0.05f; // smaller things would spin too readily
    const f32 inverseMass = body.mHasShape ? body.GetInverseMass() : 0;
    Vector3 squares;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 half = std::max(body.mShape.mHalfExtents[axis], kLeastHalfExtent);
        squares[axis] = half * half;
    }
    for (u32 axis = 0; axis < 3; ++axis)
    {
        body.mLocalInverseInertia[axis] = body.mShapeKind == BodyShapeKind::Sphere
                                              ? 2.5f * inverseMass / GetLargest(squares)
                                              : 3 * inverseMass / (squares[(axis + 1) % 3] + squares[(axis + 2) % 3]);
    }
    UpdateWorldInertia(body);
}

void UpdateWorldInertia(PhysicsBody &body)
{
    const bool turns = body.mKind == BodyKind::Free || (body.IsMovable() && body.Has(BodyTurnsWithGround));
    const Vector3 &local = body.mLocalInverseInertia;
    Vector4(&rows)[3] = body.mInverseInertia.mAxes;
    rows[0] = rows[1] = rows[2] = {};
    // The solver must not count on a turn that the locks take back.
    if (!turns || body.mTurns == BodyTurns::None)
    {
        return;
    }
    if (body.mTurns == BodyTurns::Upright)
    {
        rows[1].y = local.y;
        return;
    }
    for (u32 i = 0; i < 3; ++i)
    {
        const Vector4 &axis = body.mRotation.mAxes[i];
        const Vector4 scaled = axis * local[i];
        rows[0] = rows[0] + scaled * axis.x;
        rows[1] = rows[1] + scaled * axis.y;
        rows[2] = rows[2] + scaled * axis.z;
    }
}

void ComputeBodyBounds(PhysicsBody &body)
{
    body.mBounds = {};
    if (!body.mHasShape)
    {
        return;
    }
    const Bounds around = body.mShapeKind == BodyShapeKind::Sphere || body.mShapeKind == BodyShapeKind::Capsule
                              ? GetOrientedBoxBounds(MakeUniformOrientedBox(GetLargest(body.mShape.mHalfExtents)))
                              : GetOrientedBoxBounds({body.mShape.mHalfExtents, {}, body.mRotation});
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const auto [least, most] = std::minmax(body.mPosition[axis], body.mPreviousPosition[axis]);
        body.mBounds[axis] = {least + around[axis].mMin, most + around[axis].mMax};
    }
}

const TriangleCache &RefreshBodyTriangles(PhysicsBody &body)
{
    constexpr f32 kMargin = 0.1f;
    RefreshTriangleCache(body.mTriangleCache, body.mBounds, kMargin);
    return body.mTriangleCache;
}

void OrthonormaliseRows(AxisRows &rows)
{
    const Vector3 x = Normalised(rows.mAxes[0]);
    const Vector3 y = Normalised(Vector3(rows.mAxes[1]) - Dot3(rows.mAxes[1], x) * x);
    rows = {{ToRow(x), ToRow(y), ToRow(Cross3(x, y))}};
}

void TurnRows(AxisRows &rows, const Vector3 &turn)
{
    // Exact for small angles, and a rotation for any.
    const Quaternion q = NormalisedQuaternion({turn.x / 2, turn.y / 2, turn.z / 2, 1});
    rows.mAxes[0] = ToRow(RotateVector3ByQuaternion(q, rows.mAxes[0]));
    rows.mAxes[1] = ToRow(RotateVector3ByQuaternion(q, rows.mAxes[1]));
    OrthonormaliseRows(rows);
}

static AxisRows LimitTilt(const AxisRows &rows)
{
    constexpr f32 kMost = 0.1950903f; // the sine of half of 22.5 degrees
    const Quaternion q = QuaternionFromMatrix3(StoreMatrix3Transposed(rows));
    const f32 sign = q.w < 0 ? -1.0f : 1.0f;
    const Vector3 v{ClampValue(sign * q.x, -kMost, kMost),
                    ClampValue(sign * q.y, -kMost, kMost),
                    ClampValue(sign * q.z, -kMost, kMost)};
    return QuaternionToRows({v.x, v.y, v.z, __builtin_sqrtf(1 - Dot3(v, v))});
}

void ApplyOrientationLocks(PhysicsBody &body)
{
    if (body.mTurns == BodyTurns::None)
    {
        body.mRotation = {};
    }
    else if (body.mTurns == BodyTurns::Upright)
    {
        Vector3 forward{body.mRotation.mAxes[2].x, 0, body.mRotation.mAxes[2].z};
        NormaliseVector3OrUp(forward);
        body.mRotation = {{ToRow(Cross3(kWorldDown, forward)), ToRow(kWorldDown), ToRow(forward)}};
    }
    else if (body.mTurns == BodyTurns::Slight)
    {
        body.mRotation = LimitTilt(body.mRotation);
    }
}

void DisplaceBody(PhysicsBody &body, const Vector3 &translation, const Vector3 &turn)
{
    body.mPosition += translation;
    TurnRows(body.mRotation, turn);
    ApplyOrientationLocks(body);
    UpdateWorldInertia(body);
}

void NudgeBody(PhysicsBody &body, const Vector3 &displacement, Span<const Vector3> points)
{
    if (body.mKind == BodyKind::FrameMoved)
    {
        body.mPosition += displacement;
        return;
    }
    constexpr f32 kShiftShare = 0.5f, kTurnShare = 0.1f;
    Vector3 arm;
    for (const Vector3 &point : points)
    {
        arm += (point - body.mPosition) / f32(points.mCount);
    }
    const f32 mass = body.GetInverseMass() > 0 ? 1 / body.mInverseMass : 0;
    const Vector3 turn = ToWorld(body.mInverseInertia, mass * Cross3(arm, kTurnShare * displacement));
    DisplaceBody(body, kShiftShare * displacement, turn);
}

void ApplyImpulseAtArm(PhysicsBody &body, const Vector3 &arm, const Vector3 &impulse)
{
    body.mLinearVelocity += body.GetInverseMass() * impulse;
    body.mAngularVelocity += ToWorld(body.mInverseInertia, Cross3(arm, impulse));
}

void ApplyVelocityChangeAtPoint(PhysicsBody &body, const Vector3 &arm, const Vector3 &change)
{
    body.mLinearVelocity += change;
    if (body.GetInverseMass() > 0)
    {
        body.mAngularVelocity += ToWorld(body.mInverseInertia, Cross3(arm, change)) / body.mInverseMass;
    }
}

void StopBody(PhysicsBody &body)
{
    body.mLinearVelocity = body.mAngularVelocity = body.mFrameVelocity = {};
    body.mPreviousPosition = body.mPosition;
    body.mPreviousRotation = body.mRotation;
}

void WakePhysicsBody(PhysicsBody &body)
{
    if (body.mKind != BodyKind::Fixed)
    {
        body.mFlags |= body.Has(BodyAsleep) ? BodyWoken : 0u;
        // No longer still either: so it wakes the sleepers that it touches, and a push goes through a whole heap.
        body.mFlags &= ~(BodyAsleep | BodyStill);
        body.mStillTime = 0;
    }
}

void PutBodyToSleep(PhysicsBody &body)
{
    StopBody(body);
    EmptyTriangleCache(body.mTriangleCache);
    body.mContactMemory.Forget();
    body.mStillTime = std::max(body.mStillTime, kTimeToSleep);
    body.mFlags |= BodyAsleep;
}

void UpdateBodySleep(PhysicsBody &body)
{
    if (body.Has(BodyAsleep) || body.mRagdoll) // bones rest together
    {
        return;
    }
    constexpr f32 kStill = 0.005f; // metres and radians per step
    const f32 dilation = gPhysicsWorld.mDilation;
    const Vector3 motion = body.mPosition - body.mPreviousPosition;
    if (Length3(motion) >= kStill * dilation || Length3(body.mAngularVelocity) >= kStill)
    {
        WakePhysicsBody(body);
        return;
    }
    body.mFlags |= BodyStill;
    body.mStillTime += kPhysicsStep * dilation;
    if (!IsUnsettledBody(body) && gPhysicsWorld.mAllowsSleep)
    {
        PutBodyToSleep(body);
    }
}

bool IsUnsettledBody(const PhysicsBody &body)
{
    return body.mKind != BodyKind::Fixed &&
           (body.mCarrier != kNoBody || body.Has(BodyKeptAwake) || body.mStillTime < kTimeToSleep);
}

const BodyTracker *FindCarrierTracker(const PhysicsBody &body)
{
    const PhysicsBody *carrier = FindPhysicsBodyById(body.mCarrier);
    return carrier && carrier->mIsCarrier ? &carrier->mTracker : nullptr;
}

/// Returns where to draw the body, by its own motion alone.
static DrawnCentre GetDrawnMotion(const PhysicsBody &body)
{
    if (!body.IsMovable())
    {
        return {body.mPosition, body.mRotation};
    }
    // The picture is one step late, so it lies between two known positions.
    f32 back = 1 - ClampToUnit(gPhysicsWorld.mAccumulator / kPhysicsStep);
    AxisRows rotation = body.mRotation;
    if (body.mKind == BodyKind::FrameMoved)
    {
        back /= f32(GetSubStepCount()); // its last move spans them all
    }
    else
    {
        const auto toQuaternion = [](const AxisRows &rows)
        { return QuaternionFromMatrix3(StoreMatrix3Transposed(rows)); };
        rotation =
            QuaternionToRows(SlerpQuaternion(toQuaternion(rotation), toQuaternion(body.mPreviousRotation), back));
    }
    return {body.mPosition + back * (body.mPreviousPosition - body.mPosition), rotation};
}

DrawnCentre GetDrawnCentre(const PhysicsBody &body)
{
    DrawnCentre place = GetDrawnMotion(body);
    if (const BodyTracker *tracker = FindCarrierTracker(body))
    {
        // It has been moved along with what its carrier did up to this frame, all at once. The rest of the way to where
        // the carrier is drawn is still to come.
        const DrawnCentre carrier = GetDrawnMotion(*FindPhysicsBodyById(body.mCarrier));
        const BodyTracker ride{tracker->mRotation, carrier.mRotation, tracker->mPosition, carrier.mPosition};
        place.mPosition = ride.CarryPoint(place.mPosition);
        place.mRotation = body.mTurns == BodyTurns::None ? place.mRotation : ride.CarryRows(place.mRotation);
    }
    return place;
}

static void ClearFrameLists(PhysicsBody &body)
{
    body.mFlags &= ~BodyHasImpact;
    body.mPartners.TruncateArray(0);
    body.mSurfacesHit.TruncateArray(0);
}

void ShiftFrameContactFlags(PhysicsBody &body)
{
    ClearFrameLists(body);
    if (body.mKind == BodyKind::Free && body.Has(BodyAsleep))
    {
        return; // it still lies where it has landed
    }
    const u32 before = body.Has(BodyLanded) ? BodyLandedBefore : 0u;
    body.mFlags &= ~(BodyLandedBefore | BodyLanded | BodyTouched | BodyTouchedBody | BodyStoppedOnGround);
    body.mFlags |= before;
}

void ForgetBodyContacts(PhysicsBody &body)
{
    ClearFrameLists(body);
    EmptyTriangleCache(body.mTriangleCache);
    body.mContactMemory.Forget();
    body.mSeparation = {};
}

void MarkContactFlags(PhysicsBody &body, const Vector3 &normal)
{
    const bool isGround = Dot3(normal, body.GetGravityDirection()) < kGroundCosine;
    body.mFlags |= isGround ? BodyTouched | BodyLanded | BodyStoppedOnGround : BodyTouched;
}

void RecordContactPartner(PhysicsBody &body, const PhysicsBody &other)
{
    body.mFlags |= BodyTouched | BodyTouchedBody;
    body.mMayHoldSleepers |= other.mKind == BodyKind::Free;
    const auto isOther = [&other](const ContactPartner &partner) { return partner.mBody == other.mId; };
    if (body.Has(BodyKeepsPartners) && body.mKind != BodyKind::Fixed &&
        std::none_of(body.mPartners.begin(), body.mPartners.end(), isOther))
    {
        body.mPartners.GrowAndAppend({other.mId, other.mOwner});
    }
}

void RecordStaticImpact(PhysicsBody &body, const StaticImpact &impact)
{
    if (body.Has(BodyReportsImpacts) && (!body.Has(BodyHasImpact) || impact.GetSpeed() > body.mImpact.GetSpeed()))
    {
        body.mFlags |= BodyHasImpact;
        body.mImpact = impact;
    }
    DynamicArray<NameHash> &surfaces = body.mSurfacesHit;
    if (body.Has(BodyKeepsSurfaces) && std::find(surfaces.begin(), surfaces.end(), impact.mSurface) == surfaces.end())
    {
        surfaces.GrowAndAppend(impact.mSurface);
    }
}
}
