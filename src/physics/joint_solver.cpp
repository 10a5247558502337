#include "physics/joint_solver.h"

#include "physics/islands.h"
#include "physics/joints.h"
#include "physics/physics_world.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// A side of a joint in the world.
struct PlacedSide
{
    Vector3 mAxes[3];
    Vector3 mAnchor;
};
}

f32 FastAngle(f32 x, f32 y)
{
    y = std::fabs(y);
    const f32 size = 100 * (x * x + y * y);
    if (size == 0)
    {
        return 0;
    }
    const f32 ratio = x >= 0 ? (x - y) / (x + y) : (x + y) / (y - x);
    const f32 angle = (x >= 0 ? kPi / 4 : 3 * kPi / 4) + (0.1963f * ratio * ratio - 0.9817f) * ratio;
    return angle * size / (size + 1);
}

static PlacedSide PlaceSide(const JointSide &side, const PhysicsBody *body)
{
    const AxisRows rotation = body ? body->mRotation : AxisRows();
    const Vector4(&axes)[3] = side.mFrame.mAxes;
    return {{ToWorld(rotation, axes[0]), ToWorld(rotation, axes[1]), ToWorld(rotation, axes[2])},
            ToWorld(rotation, side.mAnchor) + (body ? body->mPosition : Vector3())};
}

/// Only free bodies yield: a frame-moved one goes where its owner wants, whatever velocity the solver gives it.
static JointRow::Side MakeRowSide(u32 solverBody, const PhysicsBody *body, const Vector3 &anchor)
{
    JointRow::Side side{solverBody};
    side.mArm = body ? anchor - body->mPosition : Vector3();
    if (body && body->mKind == BodyKind::Free)
    {
        side.mInverseMass = body->mInverseMass;
        side.mInverseInertia = body->mInverseInertia;
    }
    return side;
}

/// Returns the change of velocity at the anchor that an impulse there causes.
static Vector3 GetResponse(const JointRow::Side &side, const Vector3 &impulse)
{
    return side.mInverseMass * impulse + Cross3(ToWorld(side.mInverseInertia, Cross3(side.mArm, impulse)), side.mArm);
}

/// Prepares all three directions together: solved one by one they disturb each other, and a long arm needs many
/// iterations. Returns false if neither body can move.
static bool PrepareJointMass(JointRow &row)
{
    // Scaled to about 1, or the determinant of very heavy bodies would be too small a number.
    const f32 scale = 1 / (row.mA.mInverseMass + row.mB.mInverseMass);
    const auto respond = [&](const Vector3 &axis)
    { return scale * (GetResponse(row.mA, axis) + GetResponse(row.mB, axis)); };
    const Vector3 x = respond({1, 0, 0}), y = respond({0, 1, 0}), z = respond({0, 0, 1});
    const f32 factor = scale / Dot3(x, Cross3(y, z));
    row.mMass =
        TransposeMatrix3ToRows(MatrixFromAxes(factor * Cross3(y, z), factor * Cross3(z, x), factor * Cross3(x, y)));
    return factor > 0 && std::isfinite(factor);
}

/// The part of an error that the position pass corrects in each step.
static constexpr f32 kMendedPart = 0.6f;
/// Limits are ignored if both bodies together yield less than this to a turn, as with an axis too short to be
/// normalised.
static constexpr f32 kLeastYield = 1e-12f;

/// excess: angle by which the bodies exceed the limit; if negative, how far they may still turn. back: axis about which
/// the angle decreases, and how fast.
static void AddLimit(JointRow &row, u32 kind, const Vector3 &back, f32 excess)
{
    Vector3 axis = back;
    excess /= std::max(NormaliseVector3(axis), 0.01f);
    constexpr f32 kAhead = 0.1f, kMostMended = 0.2f; // radians in a step
    const f32 yield = Dot3(axis, ToWorld(row.mA.mInverseInertia, axis) + ToWorld(row.mB.mInverseInertia, axis));
    if (yield > kLeastYield && excess > -kAhead)
    {
        row.mLimits[row.mLimitCount++] = {axis,
                                          std::min(excess, 0.0f),
                                          std::clamp(kMendedPart * excess, 0.0f, kMostMended),
                                          1 / yield,
                                          kind,
                                          std::max(Dot3(row.mJoint->mLimitImpulses[kind], axis), 0.0f)};
    }
}

/// Returns the radius of an ellipse in a direction. direction: a unit vector.
static f32 GetEllipseRadius(const Vector2 &direction, const Vector2 &halfAxes)
{
    const f32 x = direction.x / halfAxes.x, y = direction.y / halfAxes.y;
    return 1 / std::sqrt(x * x + y * y);
}

/// Limits work only about the axes on which their angles really grow. Turned back about others, a limb would be lifted
/// a little in each step and swing for ever.
static void AddSwingLimits(JointRow &row, const PlacedSide &a, const Vector3 &reference)
{
    const Joint &joint = *row.mJoint;
    const Vector3 &x = a.mAxes[0], &y = a.mAxes[1], &z = a.mAxes[2];
    // How the reference's main axis lies in the body's frame.
    const Vector3 lean{Dot3(reference, x), Dot3(reference, y), Dot3(reference, z)};

    constexpr u32 kCone = JointSwingsInCone | JointLimitsFirstSwing | JointLimitsSecondSwing;
    const Vector2 limits{joint.mSecondSwingLimit, joint.mFirstSwingLimit};
    const auto [smaller, larger] = std::minmax(limits.x, limits.y);
    if ((joint.mOptions & kCone) == kCone && larger < 2 * smaller)
    {
        const f32 sine = std::sqrt(lean.x * lean.x + lean.y * lean.y);
        constexpr f32 kLeast = 1e-3f;
        if (sine > kLeast)
        {
            const Vector2 aside{lean.x / sine, lean.y / sine};
            const f32 limit = GetEllipseRadius(aside, limits);
            // Aslant the limit changes on the way round.
            const f32 slope = limit * limit * limit * aside.x * aside.y *
                              (1 / (limits.y * limits.y) - 1 / (limits.x * limits.x)) / sine;
            const Vector3 outwards =
                lean.z * (aside.x * x + aside.y * y) - sine * z + slope * (aside.x * y - aside.y * x);
            AddLimit(row, 0, Cross3(reference, outwards), FastAngle(lean.z, sine) - limit);
        }
        return;
    }
    const f32 inPlane = std::sqrt(lean.y * lean.y + lean.z * lean.z);
    constexpr f32 kLeast = 0.01f;
    if (joint.mOptions & JointLimitsFirstSwing && inPlane > kLeast)
    {
        const Vector3 back = lean.x / (inPlane * inPlane) * (lean.y * y + lean.z * z) - x;
        AddLimit(row, 0, lean.y > 0 ? back : -back, FastAngle(lean.z, lean.y) - joint.mFirstSwingLimit);
    }
    if (joint.mOptions & JointLimitsSecondSwing)
    {
        // Out of the plane of the first swing, however far that has gone. Only a very wide limit is meant otherwise.
        const Vector3 back = Normalised(Cross3(reference, x));
        AddLimit(row,
                 1,
                 lean.x > 0 ? back : -back,
                 FastAngle(limits.x < kPi / 2 ? inPlane : lean.z, lean.x) - joint.mSecondSwingLimit);
    }
}

static void AddTwistLimit(JointRow &row, const PlacedSide &a, const PlacedSide &b)
{
    const Vector3 untwisted = RotateVector3ByQuaternion(QuaternionFromVectors(b.mAxes[2], a.mAxes[2]), b.mAxes[0]);
    const f32 side = Dot3(a.mAxes[1], untwisted);
    const Vector3 middle = (a.mAxes[2] + b.mAxes[2]) / std::max(1 + Dot3(a.mAxes[2], b.mAxes[2]), 0.1f);
    AddLimit(
        row, 2, side > 0 ? middle : -middle, FastAngle(Dot3(a.mAxes[0], untwisted), side) - row.mJoint->mTwistLimit);
}

void JointSolver::Clear()
{
    mRows.TruncateArray(0);
    mOpenRows.TruncateArray(0);
}

void JointSolver::AddJointRow(const IslandJoint &link, u32 a, u32 b, Span<const SolverBody> bodies)
{
    Joint &joint = *link.mJoint;
    const PlacedSide sideA = PlaceSide(joint.mSides[0], link.mA), sideB = PlaceSide(joint.mSides[1], link.mB);
    JointRow row{MakeRowSide(a, link.mA, sideA.mAnchor), MakeRowSide(b, link.mB, sideB.mAnchor), &joint};
    if (!PrepareJointMass(row))
    {
        return;
    }
    // Joints between bodies form chains, in which each upsets the next: they go more gently.
    row.mRelaxation = link.mB ? 0.9f : 1;
    row.mImpulse = joint.mImpulse;
    // Gravity comes between the solver and the next move.
    row.mTarget = bodies[b].mGravity - bodies[a].mGravity;

    // Metres per step. Anchors that are far apart are drawn together, not shot.
    constexpr f32 kFastestPull = 0.1f;
    Vector3 towardsB = sideB.mAnchor - sideA.mAnchor;
    const f32 gap = NormaliseVector3(towardsB) - joint.mSlack;
    row.mGap = std::clamp(kMendedPart * gap, 0.0f, kFastestPull) * towardsB;

    if (joint.mOptions & (JointLimitsFirstSwing | JointLimitsSecondSwing))
    {
        AddSwingLimits(row, sideA, sideB.mAxes[2]);
    }
    if (joint.mOptions & JointLimitsTwist)
    {
        AddTwistLimit(row, sideA, sideB);
    }
    const auto isBeyond = [](const JointRow::Limit &limit) { return limit.mExcess > 0; };
    const bool isOpen = gap > 0 || std::any_of(row.mLimits, row.mLimits + row.mLimitCount, isBeyond);
    if (mRows.GrowAndAppend(row) && isOpen)
    {
        mOpenRows.GrowAndAppend(mRows.GetCount() - 1);
    }
}

static Vector3 GetAnchorMotion(const SolverMotion &motion, const JointRow::Side &side)
{
    return motion.mLinear + Cross3(motion.mAngular, side.mArm);
}

static void Push(const JointRow &row, SolverMotion &a, SolverMotion &b, const Vector3 &impulse)
{
    a.mLinear += row.mA.mInverseMass * impulse;
    a.mAngular += ToWorld(row.mA.mInverseInertia, Cross3(row.mA.mArm, impulse));
    b.mLinear -= row.mB.mInverseMass * impulse;
    b.mAngular -= ToWorld(row.mB.mInverseInertia, Cross3(row.mB.mArm, impulse));
}

static void Turn(const JointRow &row, SolverMotion &a, SolverMotion &b, const Vector3 &impulse)
{
    a.mAngular += ToWorld(row.mA.mInverseInertia, impulse);
    b.mAngular -= ToWorld(row.mB.mInverseInertia, impulse);
}

/// target: of the rotation or the spin about the axis. impulse: the sum so far.
static void SolveLimit(const JointRow &row, const JointRow::Limit &limit, f32 target, f32 &impulse, SolverMotion &a,
                       SolverMotion &b)
{
    const f32 lack = target - Dot3(limit.mAxis, a.mAngular - b.mAngular);
    const f32 change = std::max(row.mRelaxation * lack * limit.mMass, -impulse);
    impulse += change;
    Turn(row, a, b, change * limit.mAxis);
}

/// Takes a part of the spin that the bodies have against each other, and shares it out by their inertia.
static void ApplyStiffness(const JointRow &row, SolverMotion &a, SolverMotion &b)
{
    const Vector3 spin = a.mAngular - b.mAngular, axis = Normalised(spin);
    const f32 yield = Dot3(axis, ToWorld(row.mA.mInverseInertia, axis) + ToWorld(row.mB.mInverseInertia, axis));
    if (yield > kLeastYield)
    {
        Turn(row, a, b, -row.mJoint->mStiffness / yield * spin);
    }
}

void JointSolver::PrepareJointRows(SolverBody *bodies)
{
    for (const JointRow &row : mRows)
    {
        SolverMotion &a = bodies[row.mA.mSolverBody].mVelocity, &b = bodies[row.mB.mSolverBody].mVelocity;
        if (row.mJoint->mStiffness > 0)
        {
            ApplyStiffness(row, a, b);
        }
        Push(row, a, b, row.mImpulse);
        for (u32 i = 0; i < row.mLimitCount; ++i)
        {
            Turn(row, a, b, row.mLimits[i].mImpulse * row.mLimits[i].mAxis);
        }
    }
}

void JointSolver::SolveVelocities(SolverBody *bodies)
{
    for (JointRow &row : mRows)
    {
        SolverMotion &a = bodies[row.mA.mSolverBody].mVelocity, &b = bodies[row.mB.mSolverBody].mVelocity;
        const Vector3 lack = row.mTarget - (GetAnchorMotion(a, row.mA) - GetAnchorMotion(b, row.mB));
        const Vector3 impulse = row.mRelaxation * ToWorld(row.mMass, lack);
        row.mImpulse += impulse;
        Push(row, a, b, impulse);
        for (u32 i = 0; i < row.mLimitCount; ++i)
        {
            JointRow::Limit &limit = row.mLimits[i];
            SolveLimit(row, limit, limit.mTarget, limit.mImpulse, a, b);
        }
    }
}

void JointSolver::SolvePositions(SolverBody *bodies)
{
    for (const u32 index : mOpenRows)
    {
        JointRow &row = mRows[index];
        SolverMotion &a = bodies[row.mA.mSolverBody].mCorrection, &b = bodies[row.mB.mSolverBody].mCorrection;
        const Vector3 lack = row.mGap - (GetAnchorMotion(a, row.mA) - GetAnchorMotion(b, row.mB));
        Push(row, a, b, row.mRelaxation * ToWorld(row.mMass, lack));
        for (u32 i = 0; i < row.mLimitCount; ++i)
        {
            if (JointRow::Limit &limit = row.mLimits[i]; limit.mExcess > 0)
            {
                SolveLimit(row, limit, limit.mExcess, limit.mPositionImpulse, a, b);
            }
        }
    }
}

void JointSolver::FinishJoints()
{
    for (const JointRow &row : mRows)
    {
        Joint &joint = *row.mJoint;
        joint.ForgetImpulses();
        joint.mImpulse = row.mImpulse;
        for (u32 i = 0; i < row.mLimitCount; ++i)
        {
            joint.mLimitImpulses[row.mLimits[i].mKind] = row.mLimits[i].mImpulse * row.mLimits[i].mAxis;
        }
    }
}
}
