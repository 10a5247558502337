#pragma once

// The bodies that the rows of an island's solver work on. The results are copied back at the end.

#include "core/maths/matrix.h"

namespace Kovra
{
/// Laid out so that each half can be loaded into a register.
struct alignas(16) SolverMotion
{
    Vector3 mLinear;
    f32 mUnused = 0;
    Vector3 mAngular;
    f32 mAlsoUnused = 0;
};

/// A default one stands for the static world.
struct SolverBody
{
    SolverMotion mVelocity;   // per step
    SolverMotion mCorrection; // a shift and a turn out of overlaps, which give it no speed
    AxisRows mInverseInertia{{{}, {}, {}}};
    Vector3 mPosition;
    f32 mInverseMass = 0; // 0: nothing moves it, and its inertia is zero too
    Vector3 mGravity;     // what will be added to its velocity before it moves again
};
}
