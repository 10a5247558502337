#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
class ActorClient;

/// What the camera needs of the weapon in the hands. Angles in degrees.
struct WeaponCamera
{
    bool mIsHeld = false;
    f32 mNarrowFov = 0, mWideFov = 0; // of the scope
    f32 mAimFov = 0;
    // Where the camera stands while he aims; else as with any weapon.
    bool mPlacesCamera = false;
    Vector3 mAimRight, mAimLeft, mAimCrouched, mAimStanding, mAimProne;
};

/// Of the scope's field of view. Holding the breath lowers it for a while.
extern f32 gScopeZoomFactor;

WeaponCamera GetWeaponCamera(ActorClient &character);
/// Where a shot would hit, or a kilometre ahead.
Vector3 FindAimedPoint(ActorClient &character);
}
