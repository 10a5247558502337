#include "game/cameras/rig/weapon_camera.h"

#include "game/characters/actor_client.h"

namespace Kovra
{
WeaponCameraHooks gWeaponCameraHooks;
f32 gScopeZoomFactor = 1;

WeaponCamera GetWeaponCamera(ActorClient &character)
{
    const Item *weapon = character.GetCurrentWeapon();
    return weapon && gWeaponCameraHooks.mDescribe ? gWeaponCameraHooks.mDescribe(*weapon) : WeaponCamera();
}

Vector3 FindAimedPoint(ActorClient &character)
{
    constexpr f32 kFar = 1000;
    const Item *weapon = character.GetCurrentWeapon();
    return weapon && gWeaponCameraHooks.mFindAimedPoint ? gWeaponCameraHooks.mFindAimedPoint(*weapon)
                                                        : character.GetPosition() + character.GetAimDirection() * kFar;
}
}
