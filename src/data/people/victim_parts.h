#pragma once

#include "data/people/body_plan.h"

namespace Kovra
{
/// Body parts shown by the bullet camera. Each is a box attached to a bone; a locator of that name marks its corner.
struct VictimPartBox
{
    const char *mName;
    Bone mBone;
    Vector3 mMiddle, mHalfSize; // metres
    f32 mAngle;                 // camera angle about the victim in degrees, from his direction of view
};

inline constexpr VictimPartBox kVictimParts[] = {
    {"SkullPart", kHead, Measure(0, 0.09f, 0.01f), {0.08f, 0.11f, 0.1f}, 50},
    {"RibCagePart", kChest, Measure(0, -0.02f, 0), {0.15f, 0.13f, 0.12f}, 60},
    {"BellyPart", kBelly, Measure(0, 0.02f, 0), {0.13f, 0.08f, 0.11f}, 70},
    {"PelvisPart", kHips, Measure(0, -0.02f, 0), {0.14f, 0.09f, 0.1f}, 75}};
}
