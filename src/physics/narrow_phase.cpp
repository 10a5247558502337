#include "physics/narrow_phase.h"

#include "physics/body_shape.h"
#include "physics/collision/convex.h"
#include "physics/physics_world.h"

#include <algorithm>

namespace Kovra
{
static bool IsAwake(const PhysicsBody &body)
{
    return body.mKind != BodyKind::Fixed && !body.Has(BodyAsleep);
}

bool IsPairAwake(const PhysicsBody &a, const PhysicsBody &b)
{
    return IsAwake(a) || IsAwake(b);
}

/// If both bodies have meshes, the standing one is used as a mesh and the other as a box. Returns null if neither has
/// one.
static const PhysicsBody *FindMeshBody(const BodyPair &pair)
{
    return pair.mB->GetMesh() ? pair.mB : pair.mA->GetMesh() ? pair.mA : nullptr;
}

/// Only free bodies move within the step.
static Vector3 GetStepMotion(const PhysicsBody &body)
{
    return body.mKind == BodyKind::Free ? body.mPosition - body.mPreviousPosition : Vector3();
}

/// Returns the volume that the body sweeps on its way to its present position.
static SupportProxy ProxyFromBody(const PhysicsBody &body, const Vector3 &motion)
{
    return ProxyFromShape(
        body.mShapeKind, body.mShape.mHalfExtents, body.mRotation, body.mPosition - motion, body.mPosition);
}

/// Returns the part of the relative motion after which the bodies overlap just enough for a contact. Ignores what they
/// touch from the start, because that has a contact already.
static f32 FindMeeting(const PhysicsBody &body, const PhysicsBody &other, const Vector3 &motion)
{
    const SupportProxy moving = ProxyFromBody(body, motion);
    f32 fraction = 1;
    const auto sweep = [&](const SupportProxy &still)
    {
        constexpr f32 kDepth = 0.001f;
        SweepContact touch;
        if (SweepProxies(moving, still, touch) && touch.mFraction > 0 && Dot3(touch.mNormal, motion) < -kDepth)
        {
            fraction = std::min(fraction, touch.mFraction - kDepth / Dot3(touch.mNormal, motion));
        }
    };
    const auto sweepTriangle = [&](const StaticTriangle &triangle)
    {
        if (Dot3(triangle.GetNormal(), motion) < 0)
        {
            sweep(ProxyFromTriangle(triangle));
        }
    };
    if (other.GetMesh())
    {
        VisitMeshTriangles(other, GrowBounds(body.mBounds, Length3(GetStepMotion(other))), sweepTriangle);
    }
    else
    {
        sweep(ProxyFromBody(other, {}));
    }
    return fraction;
}

void CatchFastPair(const BodyPair &pair)
{
    constexpr f32 kFast = 0.9f; // of the thinner one
    PhysicsBody &a = *pair.mA, &b = *pair.mB;
    const Vector3 motion = GetStepMotion(a) - GetStepMotion(b);
    const f32 slow = kFast * std::min(a.GetThickness(), b.GetThickness());
    if (Dot3(motion, motion) <= slow * slow)
    {
        return;
    }
    const f32 fraction = FindMeshBody(pair) == &a ? FindMeeting(b, a, -motion) : FindMeeting(a, b, motion);
    for (PhysicsBody *body : {&a, &b})
    {
        if (fraction < 1 && body->mKind == BodyKind::Free)
        {
            body->mPosition = body->mPreviousPosition + fraction * GetStepMotion(*body);
            ComputeBodyBounds(*body);
        }
    }
}

static void CollideBodyWithMeshBody(const PhysicsBody &body, const PhysicsBody &meshBody, ContactList &contacts)
{
    const PlacedShape shape = GetPlacedShape(body);
    const auto collide = [&](const StaticTriangle &triangle) { FindTriangleContacts(shape, triangle, contacts); };
    VisitMeshTriangles(meshBody, body.mBounds, collide);
}

/// Moves a frame-moved body out of a mesh by its share, because its velocity doesn't move it.
static void SeparateFrameMovedBody(PhysicsBody &body, const PhysicsBody &other, const Vector3 &normal, f32 depth)
{
    constexpr f32 kClear = 0.001f;
    if (body.mKind == BodyKind::FrameMoved && body.mInverseMass > 0 && depth > 0)
    {
        const f32 share = body.mInverseMass / (body.mInverseMass + other.GetInverseMass());
        body.mSeparation = std::min((depth + kClear) * share, body.GetThickness() / 2) * normal;
    }
}

void ApplyContactEffects(PhysicsBody &body, const PhysicsBody &other, const Vector3 &normal)
{
    const bool isRiding = body.mRagdoll && body.mCarrier == other.mId; // those go along in their sleep
    if (body.Has(BodyAsleep) && IsAwake(other) && !other.Has(BodyStill) && !isRiding)
    {
        WakePhysicsBody(body);
    }
    if (IsUnsettledBody(other))
    {
        body.mFlags |= BodyKeptAwake;
    }
    RecordContactPartner(body, other);
    if (!body.IsMovable() || Dot3(normal, body.GetGravityDirection()) >= kGroundCosine)
    {
        return;
    }
    body.mFlags |= BodyLanded | BodyStoppedOnGround;
    if (Dot3(body.mFrameVelocity, normal) < 0)
    {
        body.mFrameVelocity = {};
    }
    if (other.mIsCarrier && !body.mIsCarrier)
    {
        body.mCarrier = other.mId;
        body.mHopTime = 0;
    }
}

static bool ReportsContacts(const PhysicsBody &body)
{
    return body.Has(BodyReportsContacts) && body.mKind != BodyKind::Fixed;
}

static void NoteTouch(BodyPair &pair, const Vector3 &normal, Span<const ContactPoint> contacts)
{
    PhysicsBody &a = *pair.mA, &b = *pair.mB;
    pair.mNormal = normal;
    pair.mIsShared = !b.IsMovable();
    ApplyContactEffects(a, b, normal);
    // Characters who walk over a body on the ground neither stand on it nor are stopped by it.
    if (!pair.mIsShared && !(a.mRagdoll && b.mKind == BodyKind::FrameMoved))
    {
        ApplyContactEffects(b, a, -normal);
    }
    pair.mIsReported = ReportsContacts(a) || ReportsContacts(b);
    if (pair.mIsReported)
    {
        pair.mVelocity = a.mLinearVelocity - b.mLinearVelocity;
        for (const ContactPoint &contact : contacts)
        {
            pair.mPoint += contact.mPoint / f32(contacts.mCount);
        }
    }
}

bool FindPairContacts(BodyPair &pair, ContactList &outContacts)
{
    PhysicsBody &a = *pair.mA, &b = *pair.mB;
    const PhysicsBody *meshBody = FindMeshBody(pair);
    outContacts.mCount = 0;
    if (!meshBody)
    {
        FindShapeContacts(GetPlacedShape(a), GetPlacedShape(b), outContacts);
    }
    else if (meshBody == &b)
    {
        CollideBodyWithMeshBody(a, b, outContacts);
    }
    else
    {
        CollideBodyWithMeshBody(b, a, outContacts);
        outContacts.TurnNormals(0);
    }
    if (outContacts.mCount == 0)
    {
        return false;
    }
    const ContactPoint &deepest = outContacts.GetDeepest();
    if (meshBody)
    {
        SeparateFrameMovedBody(b, a, -deepest.mNormal, deepest.mDepth);
    }
    NoteTouch(pair, deepest.mNormal, outContacts.GetContacts());
    return true;
}

/// Returns the material of the triangle that the contact touches.
static NameHash FindSurface(const TriangleCache &cache, const ContactPoint &contact)
{
    constexpr f32 kNear = 0.01f;
    Bounds around;
    around.IncludePoint(contact.mPoint);
    around = GrowBounds(around, contact.mDepth + kNear);
    NameHash surface = 0;
    f32 best = -2;
    for (const CachedTriangle &triangle : cache.mTriangles)
    {
        if (const f32 facing = Dot3(triangle.mNormal, contact.mNormal);
            facing > best && TriangleOverlapsBox(triangle, around))
        {
            best = facing;
            surface = GetStaticWorld().mQuads[triangle.mTriangle / 2].mSurface;
        }
    }
    return surface;
}

bool FindStaticContacts(PhysicsBody &body, ContactList &outContacts)
{
    outContacts.mCount = 0;
    const TriangleCache &cache = RefreshBodyTriangles(body);
    FindWorldContacts(GetPlacedShape(body), cache, outContacts);
    for (const ContactPoint &contact : outContacts.GetContacts())
    {
        MarkContactFlags(body, contact.mNormal);
        if (body.Has(BodyReportsImpacts | BodyKeepsSurfaces))
        {
            const Vector3 velocity = body.mLinearVelocity / kPhysicsStep;
            RecordStaticImpact(body, {contact.mPoint, velocity, contact.mNormal, FindSurface(cache, contact)});
        }
    }
    return outContacts.mCount > 0;
}
}
