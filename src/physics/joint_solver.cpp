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
    const f32 eighths = x >= 0 ? 1 - (x - y) / (x + y) : 3 - (x + y) / (y - x);
    return eighths * (kPi / 4) * size / (size + 1);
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

/// What an impulse at the anchor does to the anchor's velocity.
static Vector3 GetResponse(const JointRow::Side &side, const Vector3 &impulse)
{
    return side.mInverseMass * impulse + Cross3(ToWorld(side.mInverseInertia, Cross3(side.mArm, impulse)), side.mArm);
}

/// All three directions at once: one by one they upset each other, and a long arm needs many iterations. False when
/// neither body yields.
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

static void AddLimit(JointRow &row, const Vector3 &axis, f32 target)
{
    const f32 yield = Dot3(axis, ToWorld(row.mA.mInverseInertia, axis) + ToWorld(row.mB.mInverseInertia, axis));
    constexpr f32 kLeastYield = 1e-12f;
    if (yield > kLeastYield)
    {
        row.mLimits[row.mLimitCount++] = {axis, target, 1 / yield};
    }
}

/// excess: by how much of the limit the swing is beyond it.
static void AddSwingLimit(JointRow &row, const Vector3 &axis, f32 excess, f32 biasFactor)
{
    if (excess > 0)
    {
        AddLimit(row, Normalised(axis), biasFactor * std::min(excess, 1.0f) * kPhysicsStep);
    }
}

static void AddSwingLimits(JointRow &row, const Joint &joint, const PlacedSide &a, const Vector3 &reference,
                           f32 biasFactor)
{
    // How the reference's main axis lies in the body's frame.
    const Vector3 lean{Dot3(reference, a.mAxes[0]), Dot3(reference, a.mAxes[1]), Dot3(reference, a.mAxes[2])};
    const f32 first = FastAngle(lean.z, lean.y) / joint.mFirstSwingLimit;
    const f32 second = FastAngle(lean.z, lean.x) / joint.mSecondSwingLimit;
    const auto getAxisBack = [&](const Vector3 &side) { return Cross3(a.mAxes[2], side); };

    constexpr u32 kCone = JointSwingsInCone | JointLimitsFirstSwing | JointLimitsSecondSwing;
    const auto [smaller, larger] = std::minmax(joint.mFirstSwingLimit, joint.mSecondSwingLimit);
    if ((joint.mOptions & kCone) == kCone && larger < 2 * smaller)
    {
        return AddSwingLimit(row, getAxisBack(reference), std::sqrt(first * first + second * second) - 1, biasFactor);
    }
    if (joint.mOptions & JointLimitsFirstSwing)
    {
        AddSwingLimit(row, getAxisBack(lean.y * a.mAxes[1]), first - 1, biasFactor);
    }
    if (joint.mOptions & JointLimitsSecondSwing)
    {
        AddSwingLimit(row, getAxisBack(lean.x * a.mAxes[0]), second - 1, biasFactor);
    }
}

static void AddTwistLimit(JointRow &row, const Joint &joint, const PlacedSide &a, const PlacedSide &b, f32 biasFactor)
{
    constexpr f32 kLargestBias = 1.001f;
    const Vector3 untwisted = RotateVector3ByQuaternion(QuaternionFromVectors(b.mAxes[2], a.mAxes[2]), b.mAxes[0]);
    const f32 side = Dot3(a.mAxes[1], untwisted);
    const f32 excess = FastAngle(Dot3(a.mAxes[0], untwisted), side) - joint.mTwistLimit;
    if (excess >= 0)
    {
        AddLimit(row, Normalised(side * a.mAxes[2]), biasFactor * std::min(excess, kLargestBias));
    }
}

void JointSolver::AddJointRow(const IslandJoint &link, u32 a, u32 b)
{
    const Joint &joint = *link.mJoint;
    const PlacedSide sideA = PlaceSide(joint.mSides[0], link.mA), sideB = PlaceSide(joint.mSides[1], link.mB);
    JointRow row{MakeRowSide(a, link.mA, sideA.mAnchor), MakeRowSide(b, link.mB, sideB.mAnchor)};
    if (!PrepareJointMass(row))
    {
        return;
    }
    // Joints between bodies form chains, in which each upsets the next: they go more gently.
    row.mRelaxation = link.mB ? 0.9f : 1;
    const f32 limitBiasFactor = link.mB ? 0.3f / 0.9f : 1;

    // Metres per step. Anchors that are far apart are drawn together, not shot.
    constexpr f32 kFastestPull = 0.1f;
    Vector3 towardsB = sideB.mAnchor - sideA.mAnchor;
    const f32 gap = NormaliseVector3(towardsB) - joint.mSlack;
    row.mTarget = std::clamp(gap, 0.0f, kFastestPull) * towardsB;

    if (joint.mOptions & (JointLimitsFirstSwing | JointLimitsSecondSwing))
    {
        AddSwingLimits(row, joint, sideA, sideB.mAxes[2], limitBiasFactor);
    }
    if (joint.mOptions & JointLimitsTwist)
    {
        AddTwistLimit(row, joint, sideA, sideB, limitBiasFactor);
    }
    mRows.GrowAndAppend(row);
}

static void SolveJointRow(JointRow &row, SolverMotion &a, SolverMotion &b)
{
    const auto getVelocity = [](const SolverMotion &motion, const JointRow::Side &side)
    { return motion.mLinear + Cross3(motion.mAngular, side.mArm); };
    const auto push = [](SolverMotion &motion, const JointRow::Side &side, const Vector3 &impulse)
    {
        motion.mLinear += side.mInverseMass * impulse;
        motion.mAngular += ToWorld(side.mInverseInertia, Cross3(side.mArm, impulse));
    };
    const Vector3 lack = row.mTarget - (getVelocity(a, row.mA) - getVelocity(b, row.mB));
    const Vector3 impulse = row.mRelaxation * ToWorld(row.mMass, lack);
    push(a, row.mA, impulse);
    push(b, row.mB, -impulse);

    for (JointRow::Limit &limit : Span<JointRow::Limit>(row.mLimits, row.mLimitCount))
    {
        const f32 lackingSpin = limit.mTarget - Dot3(limit.mAxis, a.mAngular - b.mAngular);
        const f32 change = std::max(row.mRelaxation * lackingSpin * limit.mMass, -limit.mImpulse);
        limit.mImpulse += change;
        a.mAngular += ToWorld(row.mA.mInverseInertia, change * limit.mAxis);
        b.mAngular -= ToWorld(row.mB.mInverseInertia, change * limit.mAxis);
    }
}

void JointSolver::SolveVelocities(SolverBody *bodies)
{
    for (JointRow &row : mRows)
    {
        SolveJointRow(row, bodies[row.mA.mSolverBody].mVelocity, bodies[row.mB.mSolverBody].mVelocity);
    }
}
}
