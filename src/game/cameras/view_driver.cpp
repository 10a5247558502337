#include "game/cameras/view_driver.h"

#include "game/cameras/fly_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/player/player_object.h"
#include "render/core/view_drivers.h"

namespace Kovra
{
static ThirdPersonCamera *ChooseCamera(PlayerObject &player)
{
    const ActorClient *character = FindActorClient(player.GetControlledEntity());
    return !player.mCamera.IsWatching() && character && character->GetCharacterCamera()
               ? character->GetCharacterCamera()
               : &player.mCamera;
}

void UpdatePlayerView()
{
    PlayerObject *player = GetLocalPlayer();
    if (!player || gIsFlyCameraOn)
    {
        return;
    }
    player->mBulletCam.UpdateThirdPersonCamera();
    if (player->mBulletCam.IsActive())
    {
        const BulletCam &camera = player->mBulletCam;
        ApplyCamera({camera.mPosition, camera.mOrientation, camera.mFieldOfView});
        return;
    }
    ThirdPersonCamera &camera = *ChooseCamera(*player);
    camera.UpdateThirdPersonCamera();
    CameraView view = {camera.mPosition, camera.mOrientation, camera.mFieldOfView};
    camera.GetScopeNearDistance(view.mNear);
    ApplyCamera(view);
    camera.FinishUpdate();
}
}
