#pragma once

// Single steps for starts, stops and turns. Places are in world space, relative to the clip's start.

#include "data/clips/stance.h"

#include <vector>

namespace Kovra
{
struct FootStep
{
    f32 mUp, mDown;             // when it lifts off and touches down; fractions of the clip
    f32 mRight, mForward, mYaw; // its new place
};

struct FootTrack
{
    FootStance mStart;
    std::vector<FootStep> mSteps;

    FootStance Find(f32 time) const;
};

/// Converts a foot's place to the space of a root that has moved and turned.
FootStance SeeFoot(const FootStance &foot, const Vector3 &rootPlace, f32 rootYaw);
}
