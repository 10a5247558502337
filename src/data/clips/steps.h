#pragma once

// Feet that take single steps: for starts, stops and turns. Places are in the world, where the clip begins.

#include "data/clips/stance.h"

#include <vector>

namespace Kovra
{
struct FootStep
{
    f32 mUp, mDown;             // when it leaves the ground and comes down; fractions of the clip
    f32 mRight, mForward, mYaw; // its new place
};

struct FootTrack
{
    FootStance mStart;
    std::vector<FootStep> mSteps;

    FootStance Find(f32 time) const;
};

/// The same as somebody sees it whose root has moved and turned.
FootStance SeeFoot(const FootStance &foot, const Vector3 &rootPlace, f32 rootYaw);
}
