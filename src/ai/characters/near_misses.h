#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Leads missed shots into things and walls beside the target, so that he sees and hears them.
struct NearMisses
{
    /// Chooses by chance. Returns false if the shot hits nothing there, or nothing that the shooter sees.
    bool ChoosePoint(EntityId shooter, const Vector3 &origin, Vector3 &target);

    f32 mRadius = 1.4f;     // metres around the target
    f32 mThingChance = 8;   // per cent
    f32 mThingPause = 10;   // game seconds between two of them, as things break
    f32 mWallChance = 50;   // per cent
    f32 mLastThing = -1e6f; // when it was hit
};
}
