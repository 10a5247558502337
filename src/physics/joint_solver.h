#pragma once

// The joints of an island as rows of its solver: an impulse that keeps the two anchors together, and one for each limit
// that is passed, which only turns the bodies back. A joint with the world is one whose second body doesn't move.

#include "core/containers/dynamic_array.h"
#include "physics/solver_body.h"

namespace Kovra
{
struct IslandJoint;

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
        f32 mTarget; // the least spin of A about the axis, as seen from B
        f32 mMass;
        f32 mImpulse = 0; // so far
    };

    Side mA, mB;
    AxisRows mMass;  // ToWorld gives the impulse for a change of the anchors' velocity
    Vector3 mTarget; // the velocity of A's anchor as seen from B's that is wanted
    f32 mRelaxation; // the part of what is lacking that an iteration gives
    u32 mLimitCount = 0;
    Limit mLimits[3];
};

class JointSolver
{
public:
    /// Keeps the memory.
    void Clear() { mRows.TruncateArray(0); }

    /// a, b: the places of its bodies among the solver bodies.
    void AddJointRow(const IslandJoint &joint, u32 a, u32 b);

    /// One iteration.
    void SolveVelocities(SolverBody *bodies);

private:
    DynamicArray<JointRow> mRows;
};
}
