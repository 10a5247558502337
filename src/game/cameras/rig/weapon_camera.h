#pragma once

#include "core/maths/vector.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class ActorClient;

/// Values of the weapon in the hands that a camera needs. Angles in degrees.
struct WeaponCamera
{
    bool mIsHeld = false;
    f32 mNarrowFov = 0, mWideFov = 0; // of the scope
    f32 mAimFov = 0;
    NameHash mName = 0; // of its blueprint
};

/// Factor for the scope's field of view. Holding the breath lowers it for a while.
extern f32 gScopeZoomFactor;

WeaponCamera GetWeaponCamera(ActorClient &character);
/// Returns the point that a shot would hit, or one a kilometre ahead.
Vector3 FindAimedPoint(ActorClient &character);
}
