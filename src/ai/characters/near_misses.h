#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Shots that are to miss go into things and walls beside the target, so that he sees and hears them.
struct NearMisses
{
    /// Draws. False: there is nothing beside the target that the shooter sees, or it isn't the time.
    bool ChoosePoint(EntityId shooter, const Vector3 &origin, Vector3 &target);

    f32 mRadius = 1.4f;     // metres around the target
    f32 mThingChance = 8;   // per cent
    f32 mThingPause = 10;   // game seconds from one to the next: things break
    f32 mWallChance = 50;   // per cent
    f32 mLastThing = -1e6f; // when it was hit
};
}
