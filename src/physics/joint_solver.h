#pragma once

// The joints of an island as rows of its solver: an impulse that keeps the two anchors together, and one for each limit
// that is near, which only turns the bodies back. Gaps that already exist are closed by shifting and turning the
// bodies, so that they gain no speed. A joint with the world is one whose second body doesn't move.

#include "core/containers/dynamic_array.h"
#include "physics/solver_body.h"

namespace Kovra
{
struct IslandJoint;
struct Joint;

/// Roughly the angle of (x, |y|) from the x axis, 0 to pi. It fades to 0 for very short vectors, which have none.
f32 FastAngle(f32 x, f32 y);

struct JointRow
{
    struct Side
    {
        u32 mSolverBody;
        f32 mInverseMass = 0;
        AxisRows mInverseInertia{{{}, {}, {}}};
        Vector3 mArm; // from the centre to the anchor
    };

    struct Limit
    {
        Vector3 mAxis;
        f32 mTarget; // the least spin of A about the axis, relative to B
        f32 mExcess; // the turn that the position pass is to make
        f32 mMass;
        u32 mKind;        // its place in Joint::mLimitImpulses
        f32 mImpulse = 0; // so far
        f32 mPositionImpulse = 0;
    };

    Side mA, mB;
    Joint *mJoint;
    AxisRows mMass;   // ToWorld gives the impulse for a change of the anchors' velocity
    Vector3 mTarget;  // the wanted velocity of A's anchor relative to B's
    Vector3 mGap;     // the shift of A's anchor that the position pass is to make
    Vector3 mImpulse; // so far
    f32 mRelaxation;  // the fraction of the error that an iteration corrects
    u32 mLimitCount = 0;
    Limit mLimits[3];
};

class JointSolver
{
public:
    /// Removes all rows and keeps the memory.
    void Clear();

    /// a, b: indices of its bodies among the solver bodies, which must be ready.
    void AddJointRow(const IslandJoint &joint, u32 a, u32 b, Span<const SolverBody> bodies);

    /// Applies the start impulses of the rows.
    void PrepareJointRows(SolverBody *bodies);

    /// One iteration.
    void SolveVelocities(SolverBody *bodies);
    void SolvePositions(SolverBody *bodies);

    /// Stores the impulses in the joints. Call it after the last iteration.
    void FinishJoints();

private:
    DynamicArray<JointRow> mRows;
    DynamicArray<u32> mOpenRows; // rows that need the position pass
};
}
