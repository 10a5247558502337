#include "game/cameras/view_driver.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/places/camera_volume.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/moves/player/player_console.h"
#include "game/moves/player/player_object.h"
#include "render/core/view_drivers.h"

namespace Kovra
{
bool (*gHasCutsceneView)() = nullptr;

static ThirdPersonCamera *ChooseCamera(PlayerObject &player)
{
    const ActorClient *character = FindActorClient(player.GetControlledEntity());
    return !player.mCamera.IsWatching() && character && character->GetCharacterCamera()
               ? character->GetCharacterCamera()
               : &player.mCamera;
}

/// In some parts of a level the camera stands where the level puts it, and turns to follow the character.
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

/// Keeps the picture while "Player.FixCam" is on or a cutscene plays. The cameras themselves go on.
static void ShowView(const CameraView &view)
{
    if (!gIsCameraFixed && !SeesCutscene())
    {
        ApplyCamera(view);
    }
}

bool SetRemoteCamera(EntityId id, bool takesLook)
{
    const PlayerObject *player = GetLocalPlayer();
    const ActorClient *own = player ? FindActorClient(player->GetControlledEntity()) : nullptr;
    const EntityId target = id == kNoEntity && own ? own->GetId() : id;
    ThirdPersonCamera *camera = own && FindActorClient(target) ? own->GetCharacterCamera() : nullptr;
    if (!camera)
    {
        return false;
    }
    const bool isOther = target != own->GetId();
    camera->mTarget = target;
    camera->mIsRemote = isOther && takesLook;
    camera->mIsSpectating = isOther && !takesLook;
    return isOther;
}

static bool FollowOther(i32 id, bool noArgument)
{
    const bool isOn = SetRemoteCamera(noArgument ? kNoEntity : EntityId(id), false);
    return ConsolePrint(u"Remote camera is %s", isOn ? u"on" : u"off");
}

void RegisterRemoteCamera()
{
    RegisterUnsignedCommand(u"Player.RemoteCam", FollowOther, "Follows another character; without an id, your own");
}

void UpdatePlayerView()
{
    PlayerObject *player = GetLocalPlayer();
    if (!player || gIsFlyCameraOn)
    {
        return;
    }
    if (SeesCutscene())
    {
        player->mBulletCam.StopBulletCam(true); // or the scene would run in slow motion
    }
    player->mBulletCam.UpdateThirdPersonCamera();
    if (player->mBulletCam.IsActive())
    {
        const BulletCam &camera = player->mBulletCam;
        ShowView({camera.mPosition, camera.mOrientation, camera.mFieldOfView});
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
    ShowView(view);
    camera.FinishUpdate();
}
}
