#include "game/cameras/view_driver.h"

#include "game/cameras/fly_camera.h"
#include "game/cameras/places/camera_volume.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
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

/// In some parts of a level the camera stands where the level wants it, and turns with him.
static void ApplyCameraVolume(const ActorClient &character, CameraView &view)
{
    const CameraVolumeClient *volume = FindCameraVolume(character.GetPosition(), character.GetId());
    if (!volume || volume->mRegion.mSettings.mMode == CameraSettings::Mode::Behind)
    {
        return;
    }
    const CameraSettings &settings = volume->mRegion.mSettings;
    const ActorClient *other = FindActorClient(settings.mTarget);
    const Vector3 place = settings.FindPlace(character.GetPosition());
    const Vector3 look = GetCharacterUpperPoint(other ? *other : character) - place;
    if (Length3(look) > 0.01f)
    {
        view.mPosition = place;
        view.mOrientation = MatrixFromDirection(look);
        view.mFov = settings.mFieldOfView;
    }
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
    const ActorClient *character = camera.mState == CameraState::Follow ? FindActorClient(camera.mTarget) : nullptr;
    if (character && character->IsAlive())
    {
        ApplyCameraVolume(*character, view);
    }
    ApplyCamera(view);
    camera.FinishUpdate();
}
}
