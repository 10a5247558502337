// How the rest of the game uses the bullet camera.

#include "core/console/registry.h"
#include "core/streams/bit_stream.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/guest_cams.h"
#include "game/cameras/bulletcam/shot_messages.h"
#include "game/characters/characters.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/player_object.h"
#include "play/game_rules.h"
#include "play/game_settings.h"

#include <algorithm>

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
    return (camera && camera->IsHolding(character)) || IsWatchingGuestCam(character);
}

/// Shows a friend's shot, if this machine can. In matches everybody sees only his own.
static bool ReplayBulletCam(const EntityMessage &message)
{
    PlayerObject *player = GetLocalPlayer();
    BulletCamRecord record;
    BitReader reader(message.mPayload, std::min(message.mPayloadSize, kLargestBulletCamRecord));
    if (IsAdversarialGame() || !ReadBulletCamRecord(reader, record))
    {
        return true;
    }
    if (record.mSegmentCount == 0)
    {
        NoteGuestCam(record.mShooter, 0);
    }
    if (!player || !FindLocalPlayerActor() || !gGameSettings.mOptions.mBulletCam)
    {
        return true;
    }
    if (record.mSegmentCount == 0)
    {
        if (player->mBulletCam.GetShooter() == record.mShooter)
        {
            player->mBulletCam.StopBulletCam(true);
        }
    }
    else if (!IsHost() || !player->mBulletCam.IsActive()) // the host doesn't interrupt a running one
    {
        player->mBulletCam.StopBulletCam(true);
        player->mBulletCam.StartBulletCam({.mPath = {record.mSegments, record.mSegmentCount},
                                           .mShooter = record.mShooter,
                                           .mShot = kNoShot,
                                           .mBlueprint = record.mBlueprint,
                                           .mScore = record.mScore,
                                           .mRecord = &record});
    }
    return true;
}

void StartBulletCams()
{
    SetGameNotice(MessageId::BulletCamRecord, ReplayBulletCam);
    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterFloatVariable(u"Player.Controls.BulletCams", &gControlOptions.mBulletCams, 0, 1);
}

void UpdateShotMessages()
{
    TickGuestCams();
    const BulletCam *camera = GetBulletCam();
    TickShotMessages(camera ? camera->GetShot() : kNoShot);
}

void ResetBulletCam()
{
    ForgetGuestCams();
    if (BulletCam *camera = GetBulletCam())
    {
        camera->StopBulletCam(false);
    }
    ClearShotMessages();
}
}
