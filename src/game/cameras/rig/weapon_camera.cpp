#include "game/cameras/rig/weapon_camera.h"

#include "game/characters/actor_client.h"
#include "game/weapons/firearm.h"

namespace Kovra
{
f32 gScopeZoomFactor = 1;

WeaponCamera GetWeaponCamera(ActorClient &character)
{
    WeaponCamera camera;
    if (const auto *weapon = static_cast<const Weapon *>(character.GetCurrentWeapon()))
    {
        camera.mIsHeld = true;
        camera.mNarrowFov = weapon->mScopeFov[0];
        camera.mWideFov = weapon->mScopeFov[1];
        camera.mAimFov = weapon->mAimFov;
        camera.mName = weapon->GetId();
    }
    return camera;
}

Vector3 FindAimedPoint(ActorClient &character)
{
    constexpr f32 kFar = 1000;
    const auto *weapon = static_cast<const Firearm *>(character.GetCurrentWeapon());
    return weapon ? weapon->FindAimedPoint() : character.GetPosition() + character.GetAimDirection() * kFar;
}
}
