#include "physics/settling.h"

#include "core/maths/scalar.h"
#include "physics/body_sweep.h"
#include "physics/physics_world.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Returns the physics steps of this frame, scaled by slow motion.
static f32 GetFrameSteps()
{
    return f32(GetSubStepCount()) * gPhysicsWorld.mDilation;
}

// By probing.

static constexpr f32 kProbeLift = 0.01f;
static constexpr f32 kProbeLength = 0.025f;

/// Returns how far the probe can sink, starting a little above its place. The distance is kProbeLength if it is in the
/// air.
static Obstacle ProbeRoomBelow(PlacedShape probe, const Vector3 &down, const Surroundings &surroundings)
{
    probe.mBox.mCentre -= kProbeLift * down;
    const auto walls = probe.IsRound() ? Surroundings::Walls::Count : Surroundings::Walls::Pass;
    Obstacle hit = surroundings.SweepShapeThroughWorld(probe, down, kProbeLength, walls);
    hit.mDistance = hit.HitSomething() ? std::max(hit.mDistance - kSweepSkin, 0.0f) : kProbeLength;
    return hit;
}

/// angles, pivot: in the probe's own space.
static PlacedShape TurnRowsByAngles(PlacedShape probe, const Vector3 &angles, const Vector3 &pivot)
{
    OrientedBox &box = probe.mBox;
    box.mCentre += ToWorld(box.mAxes, pivot);
    TurnRows(box.mAxes, ToWorld(box.mAxes, angles));
    box.mCentre -= ToWorld(box.mAxes, pivot);
    return probe;
}

/// Keeps the turn, or the opposite one, if it gives more room.
static bool TryTurn(PlacedShape &probe, f32 &room, const Vector3 &angles, const Vector3 &pivot, const Vector3 &down,
                    const Surroundings &surroundings)
{
    const PlacedShape turned[] = {TurnRowsByAngles(probe, angles, pivot), TurnRowsByAngles(probe, -angles, pivot)};
    bool isKept = false;
    for (const PlacedShape &candidate : turned)
    {
        constexpr f32 kRounding = 1e-4f; // a sphere has the same room however it is turned
        if (const f32 newRoom = ProbeRoomBelow(candidate, down, surroundings).mDistance; newRoom > room + kRounding)
        {
            probe = candidate;
            room = newRoom;
            isKept = true;
        }
    }
    return isKept;
}

static void SettleByProbing(PhysicsBody &body, const Surroundings &surroundings)
{
    constexpr f32 kTurnPerStep = 0.005f, kFast = 10, kTouching = 0.015f, kShortest = 0.01f;
    const Vector3 down = body.GetGravityDirection();
    PlacedShape probe = GetPlacedShape(body);
    const f32 halfLength = std::max(probe.mBox.mHalfExtents.z - kSweepSkin, kShortest);
    probe.mBox.mHalfExtents.z = probe.IsRound() ? probe.mBox.mHalfExtents.z : halfLength;

    const Obstacle ground = ProbeRoomBelow(probe, down, surroundings);
    if (f32 room = ground.mDistance; room < kProbeLength)
    {
        if (room > 0 && room < kTouching)
        {
            MarkContactFlags(body, ground.mNormal);
        }
        const f32 angle = GetFrameSteps() * kTurnPerStep * (body.mSettlesFast ? kFast : 1);
        const bool hasPitched = TryTurn(probe, room, {angle, 0, 0}, {0, 0, halfLength / 2}, down, surroundings);
        const bool hasRolled = TryTurn(probe, room, {0, 0, angle}, {}, down, surroundings);
        body.mSettlesFast &= hasPitched || hasRolled;
        body.mPosition = probe.mBox.mCentre;
        body.mRotation = probe.mBox.mAxes;
    }
    TurnRows(body.mRotation, GetFrameSteps() * std::exchange(body.mAngularVelocity, {}));
}

// By contacts.

/// A vehicle pivots low, between its front wheels.
static Vector3 GetImpulsePivot(const PhysicsBody &body)
{
    const Vector3 &half = body.mShape.mHalfExtents;
    return body.mKind == BodyKind::FrameMoved ? body.mPosition + ToWorld(body.mRotation, {0, half.y, 0.75f * half.z})
                                              : body.mPosition;
}

static constexpr f32 kAtRest = 1e-4f; // metres and radians per step

namespace
{
struct DirectRow
{
    Vector3 mArm, mNormal;
    f32 mMass;
    f32 mParting, mTarget; // speeds along the normal: as it was found, and as it should be
};
}

static bool TakesDirectImpulses(const PhysicsBody &body)
{
    return body.mKind != BodyKind::FrameMoved || body.Has(BodyTurnsWithGround);
}

/// Returns the impulse that changes the speed of a point along a direction by 1, or 0 if none can.
static f32 GetMassAlong(const PhysicsBody &body, const Vector3 &arm, const Vector3 &direction)
{
    const Vector3 lever = Cross3(arm, direction);
    const f32 yield = body.GetInverseMass() + Dot3(lever, ToWorld(body.mInverseInertia, lever));
    return yield > 0 ? 1 / yield : 0;
}

static DirectRow MakeDirectRow(const PhysicsBody &body, const Vector3 &point, const Vector3 &normal, Bounce bounce)
{
    constexpr f32 kSlowestBounce = 0.01f; // per step
    const Vector3 arm = point - GetImpulsePivot(body);
    const f32 parting = Dot3(BodyPointVelocity(body, arm), normal);
    const f32 restitution = bounce == Bounce::Yes && parting <= -kSlowestBounce ? body.mRestitution : 0;
    return {arm, normal, GetMassAlong(body, arm, normal), parting, parting < 0 ? -parting * restitution : parting};
}

static void SolveDirectRows(PhysicsBody &body, Span<const DirectRow> rows)
{
    constexpr u32 kPasses = 10;
    for (u32 pass = 0; pass < (rows.mCount == 1 ? 1 : kPasses); ++pass)
    {
        for (const DirectRow &row : rows)
        {
            const f32 lack = row.mTarget - Dot3(BodyPointVelocity(body, row.mArm), row.mNormal);
            ApplyImpulseAtArm(body, row.mArm, lack * row.mMass * row.mNormal);
        }
    }
}

static void StopIfAtRest(Vector3 &velocity)
{
    velocity = Length3(velocity) < kAtRest ? Vector3() : velocity;
}

void ResolveStaticContacts(PhysicsBody &body, Span<const ContactPoint> contacts, Bounce bounce)
{
    if (!TakesDirectImpulses(body))
    {
        return;
    }
    constexpr u32 kMostPoints = 50;
    DirectRow rows[kMostPoints];
    const u32 count = std::min(contacts.mCount, kMostPoints);
    for (u32 i = 0; i < count; ++i)
    {
        rows[i] = MakeDirectRow(body, contacts[i].mPoint, contacts[i].mNormal, bounce);
    }
    SolveDirectRows(body, {rows, count});
    StopIfAtRest(body.mAngularVelocity);
    StopIfAtRest(body.mLinearVelocity);
}

/// Applies a single impulse, in the middle of all points that approach the ground.
static void ApplySetFriction(PhysicsBody &body, Span<const DirectRow> rows, const Vector3 &normal)
{
    Vector3 armSum;
    f32 impulseSum = 0;
    u32 count = 0;
    for (const DirectRow &row : rows)
    {
        if (row.mParting < 0)
        {
            armSum += row.mArm;
            impulseSum += (row.mTarget - row.mParting) * row.mMass;
            ++count;
        }
    }
    if (count == 0)
    {
        return;
    }
    const Vector3 arm = armSum / f32(count);
    Vector3 slide = BodyPointVelocity(body, arm + GetImpulsePivot(body) - body.mPosition);
    slide -= Dot3(slide, normal) * normal;
    if (const f32 speed = Length3(slide); speed > kAtRest)
    {
        const Vector3 along = slide / speed;
        const f32 most = body.mFriction * impulseSum / f32(count);
        ApplyImpulseAtArm(body, arm, -std::min(speed * GetMassAlong(body, arm, along), most) * along);
    }
    constexpr f32 kSpinLoss = 0.1f;
    body.mAngularVelocity -= kSpinLoss * std::min(body.mFriction, 1.0f) * Dot3(body.mAngularVelocity, normal) * normal;
}

void ResolveContactSet(PhysicsBody &body, Span<const Vector3> points, const Vector3 &normal, Bounce bounce)
{
    if (!TakesDirectImpulses(body))
    {
        return;
    }
    constexpr u32 kMostPoints = 15;
    DirectRow rows[kMostPoints];
    const u32 count = std::min(points.mCount, kMostPoints);
    for (u32 i = 0; i < count; ++i)
    {
        rows[i] = MakeDirectRow(body, points[i], normal, bounce);
    }
    SolveDirectRows(body, {rows, count});
    StopIfAtRest(body.mAngularVelocity);
    ApplySetFriction(body, {rows, count}, normal);
    StopIfAtRest(body.mAngularVelocity);
    StopIfAtRest(body.mLinearVelocity);
}

static void SettleByContacts(PhysicsBody &body, const Surroundings &surroundings)
{
    constexpr f32 kPressSpeed = 0.005f, kPressDepth = 0.026f, kLift = 0.001f, kLeastSpin = 0.0005f, kRetention = 0.8f;
    const Vector3 down = body.GetGravityDirection(), position = body.mPosition;
    const f32 size = std::max(body.mShape.mHalfExtents.x, body.mShape.mHalfExtents.z);
    body.mLinearVelocity = kPressSpeed * down;
    body.mPosition += kPressDepth * size * down;
    ContactList contacts;
    surroundings.FindStaticOverlaps(contacts);
    ResolveStaticContacts(body, contacts.GetContacts(), Bounce::No);
    body.mPosition = position - kLift * gPhysicsWorld.mDilation * down;

    Vector3 &spin = body.mAngularVelocity;
    spin -= Dot3(spin, down) * down;
    TurnRows(body.mRotation,
             std::max(size * size, 2.0f) * std::max(Length3(spin) - kLeastSpin, 0.0f) * Normalised(spin));
    spin *= kRetention;
}

/// Keeps bodies without locks from tipping over.
static void TurnBackTowardsUpright(PhysicsBody &body)
{
    constexpr f32 kMostLean = 50 * kDegree, kTurnPerStep = 0.006f;
    const Vector3 down = body.mRotation.mAxes[1];
    const f32 excess = std::acos(ClampValue(Dot3(down, GetGravityAxis()), -1, 1)) - kMostLean;
    if (excess > 0)
    {
        const Vector3 axis = Normalised(Cross3(down, GetGravityAxis()));
        TurnRows(body.mRotation, std::min(excess, kTurnPerStep * GetFrameSteps()) * axis);
    }
}

void SettleBodyOrientation(PhysicsBody &body, const Surroundings &surroundings)
{
    UpdateWorldInertia(body); // its carrier may have turned it
    (gPhysicsWorld.mSettlesByProbing ? SettleByProbing : SettleByContacts)(body, surroundings);
    if (body.mTurns == BodyTurns::All)
    {
        TurnBackTowardsUpright(body);
    }
    ApplyOrientationLocks(body);
    UpdateWorldInertia(body);
}
}
