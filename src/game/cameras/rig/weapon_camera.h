#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
class ActorClient;
class Item;

/// What the camera needs of the weapon in the hands. Angles in degrees.
struct WeaponCamera
{
    bool mIsHeld = false;
    f32 mNarrowFov = 0, mWideFov = 0; // of the scope
    f32 mAimFov = 0;
    f32 mZoom = 0; // 0 to 1
    Vector3 mAimRight, mAimLeft, mAimCrouched, mAimStanding, mAimProne;
};

/// The magnification of a scope or of binoculars: 0 is the widest view, 1 the narrowest.
struct ZoomState
{
    f32 mZoom = 0;
    f32 mMiddle = 0.5f; // between the two ends
    i32 mLevels = 1;    // only one: always the narrowest
    f32 mDefault = 0;
};

/// Entered by the owner of weapons. Null: they have nothing to say.
struct WeaponCameraHooks
{
    WeaponCamera (*mDescribe)(const Item &weapon);
    /// Where a shot would hit, or a kilometre ahead.
    Vector3 (*mFindAimedPoint)(const Item &weapon);
    /// Null when it can't.
    ZoomState *(*mFindZoom)(Item &weapon);
    void (*mOnZoomed)(Item &weapon, bool isIn);
};
extern WeaponCameraHooks gWeaponCameraHooks;

/// Of the scope's field of view. Holding the breath lowers it for a while.
extern f32 gScopeZoomFactor;

WeaponCamera GetWeaponCamera(ActorClient &character);
Vector3 FindAimedPoint(ActorClient &character);
}
