/*
 * Moves a free body through one step without letting it slip through the static world. Its speed
 * is limited, it rides with its carrier, and damping and gravity then give the velocity that moves
 * it. A sweep first shortens the motion of fast bodies, and a last test pulls back a centre that
 * has crossed a triangle. Both start from the position saved after the ride.
 */
#include "physics/integration.h"

#include "physics/collision/quad_ray.h"
#include "physics/physics_world.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
Vector3 GetStepGravity(const PhysicsBody &body)
{
    const f32 strength = body.Has(BodyHasGravity) ? kStepGravity * body.mGravityFactor : 0;
    return gPhysicsWorld.mDilation * strength * body.GetGravityDirection();
}

void RideCarrier(PhysicsBody &body)
{
    constexpr f32 kLongestHop = 0.3f; // seconds: on a bumpy road things leave the bed for a moment
    // Carriers move once a frame, so riding in later substeps too would add their motion again.
    const BodyTracker *tracker = gPhysicsWorld.mIsFirstSubStep ? FindCarrierTracker(body) : nullptr;
    if (tracker)
    {
        body.mPosition = tracker->CarryPoint(body.mPosition);
        body.mRotation = tracker->CarryRows(body.mRotation);
    }
    // The carrier outlasts steps without contact until this time passes the limit.
    body.mHopTime += kPhysicsStep;
    if (body.mRagdoll || body.mHopTime > kLongestHop) // ragdolls hop as a whole
    {
        body.mCarrier = kNoBody; // the contact with it renews the ride
    }
}

// Damping is meant for a whole step. At dilation 0.5 a retention of 0.81 becomes 0.9, so two such
// steps lose as much as one whole step.
static f32 GetRetention(f32 ofWholeStep)
{
    const f32 dilation = gPhysicsWorld.mDilation;
    return dilation == 1 ? ofWholeStep : std::pow(ofWholeStep, dilation);
}

static f32 SweepBoxAgainstCache(const OrientedBox &box, const Vector3 &motion, TriangleCache &cache)
{
    f32 fraction = 1;
    for (CachedTriangle &triangle : cache.mTriangles)
    {
        BoxTouch touch{fraction, {}};
        // Fraction 0 means that the box touches at the start, and such a triangle must not stop
        // it.
        if (SweepBoxAgainstTriangle(box, motion, triangle, TriangleSides::Front, triangle.mAxisHint, touch) &&
            touch.mFraction > 0)
        {
            fraction = touch.mFraction;
        }
    }
    return fraction;
}

/// Returns the part of its motion after which a fast body touches the static world, just deep enough for a contact.
/// Ignores what the body touches that deep already, because the solver has handled it.
static f32 GetFreeFraction(PhysicsBody &body, const Vector3 &motion)
{
    constexpr f32 kDeepest = 0.01f;
    // At most half the thickness, so that a thin body keeps a shape to sweep.
    const f32 depth = std::min(kDeepest, body.GetThickness() / 2);
    // The body stands at its destination only while triangles are gathered. The caller must have
    // saved the start in mPreviousPosition, which restores it exactly.
    body.mPosition += motion;
    ComputeBodyBounds(body);
    RefreshBodyTriangles(body);
    body.mPosition = body.mPreviousPosition;

    OrientedBox shape = body.GetBox();
    if (body.mShapeKind != BodyShapeKind::Sphere && body.mShapeKind != BodyShapeKind::Capsule)
    {
        shape.mHalfExtents -= {depth, depth, depth};
        return SweepBoxAgainstCache(shape, motion, body.mTriangleCache);
    }
    SphereSet spheres = SphereSetFromShape(body.mShapeKind, shape);
    spheres.mRadius -= depth;
    const f32 length = Length3(motion);
    TriangleTouch touch;
    u32 touches = 0;
    const f32 free =
        SweepSpheresAgainstCache(spheres, motion / length, length, body.mTriangleCache, {&touch, 1}, touches);
    return touches && free > 0 ? std::min((free + kSweepSkin) / length, 1.0f) : 1;
}

void KeepCentreOutOfWorld(PhysicsBody &body, const Vector3 &from)
{
    ComputeBodyBounds(body);
    constexpr f32 kClearance = 0.0005f;
    const Vector3 motion = body.mPosition - from;
    f32 fraction = 1;
    for (const CachedTriangle &triangle : RefreshBodyTriangles(body).mTriangles)
    {
        const Vector3(&corners)[3] = triangle.mCorners;
        const f32 before = Dot3(from - corners[0], triangle.mNormal);
        const f32 approach = -Dot3(motion, triangle.mNormal);
        bool isFront;
        // Only a centre that starts in front of the plane and ends behind it counts, so approach
        // is above zero for the division. With before 0.1 and approach 0.4, the fraction is 0.0995
        // / 0.4, about 0.249.
        if (before >= 0 && before < approach &&
            TriangleRayTest(from, motion, corners[0], corners[1], corners[2], isFront) <= 1)
        {
            fraction = std::min(fraction, std::max(before - kClearance, 0.0f) / approach);
        }
    }
    if (fraction < 1)
    {
        body.mPosition = from + fraction * motion;
        ComputeBodyBounds(body);
    }
}

/// Limits the speed, however hard something was pushed. A body that spins too fast stops spinning, because it would fly
/// off at the next touch.
static void LimitMotion(PhysicsBody &body)
{
    constexpr f32 kFastest = 5, kFastestSpin = 8; // in a step
    const f32 speed = Length3(body.mLinearVelocity);
    // Negated so that NaN gets in as well. NaN and infinity become zero, while a speed of 20 is
    // scaled by 0.25.
    if (!(speed <= kFastest))
    {
        body.mLinearVelocity = std::isfinite(speed) ? kFastest / speed * body.mLinearVelocity : Vector3();
    }
    body.mAngularVelocity = Length3(body.mAngularVelocity) <= kFastestSpin ? body.mAngularVelocity : Vector3();
}

void IntegrateBody(PhysicsBody &body)
{
    LimitMotion(body);
    RideCarrier(body);
    body.mPreviousPosition = body.mPosition;
    body.mPreviousRotation = body.mRotation;
    body.mLinearVelocity = GetRetention(1 - body.mLinearDamping) * body.mLinearVelocity + GetStepGravity(body);
    body.mAngularVelocity *= GetRetention(1 - body.mAngularDamping);

    Vector3 motion = gPhysicsWorld.mDilation * body.mLinearVelocity;
    if (Length3(motion) > body.GetThickness())
    {
        const f32 fraction = GetFreeFraction(body, motion);
        body.mFlags |= fraction < 1 ? BodyTouched : 0u;
        // Only the motion is cut. The velocity stays whole, so the solver still sees how hard the
        // body hits.
        motion *= fraction;
    }
    DisplaceBody(body, motion, gPhysicsWorld.mDilation * body.mAngularVelocity);
    KeepCentreOutOfWorld(body, body.mPreviousPosition);
}
}
