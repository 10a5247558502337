// Where the rest of the game meets the bullet camera.

#include "core/console/registry.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/shot_messages.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/player_object.h"

namespace Kovra
{
BulletCam *GetBulletCam()
{
    PlayerObject *player = GetLocalPlayer();
    return player ? &player->mBulletCam : nullptr;
}

bool IsHeldByBulletCam(EntityId character)
{
    const BulletCam *camera = GetBulletCam();
    return camera && camera->IsHolding(character);
}

void StartBulletCams()
{
    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterFloatVariable(u"Player.Controls.BulletCams", &gControlOptions.mBulletCams, 0, 1);
}

void UpdateShotMessages()
{
    const BulletCam *camera = GetBulletCam();
    TickShotMessages(camera ? camera->GetShot() : kNoShot);
}

void ResetBulletCam()
{
    if (BulletCam *camera = GetBulletCam())
    {
        camera->StopBulletCam(false);
    }
    ClearShotMessages();
}
}
