#include "game/moves/player/player_console.h"

#include "core/console/registry.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/moves/locomotion/context_selection.h"
#include "game/moves/player/airlock_constraint.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/player_object.h"
#include "game/moves/player/player_step.h"

namespace Kovra
{
bool gIsCameraFixed;
static bool sShowsCamera;
bool gUsesTeamChat;

static bool Die()
{
    const PlayerObject *player = GetLocalPlayer();
    if (player)
    {
        KillCharacter(player->GetControlledEntity());
    }
    return true;
}

/// Kills all other players. On the host only: nobody else may do that.
static bool DieAll()
{
    EntityId others[3];
    GetOtherPlayerIds(others);
    for (const EntityId other : others)
    {
        const PlayerInfo *info = RunsEntities() ? GetPlayerInfos().FindClassInstance(other) : nullptr;
        KillCharacter(info ? info->GetCharacter() : kNoEntity);
    }
    return Die();
}

static bool AskForRespawn()
{
    PlayerObject *player = GetLocalPlayer();
    if (player)
    {
        player->RequestRespawn(true);
    }
    return true;
}

/// The binoculars' page binds to these.
static void RegisterTaggingHudVariables()
{
    constexpr const char16_t *kRows[TaggingDisplay::kRowCount] = {u"DV2.HUD.Tagging.DisplyingRow1",
                                                                  u"DV2.HUD.Tagging.DisplyingRow2",
                                                                  u"DV2.HUD.Tagging.DisplyingRow3",
                                                                  u"DV2.HUD.Tagging.DisplyingRow4",
                                                                  u"DV2.HUD.Tagging.DisplyingRow5",
                                                                  u"DV2.HUD.Tagging.DisplyingRow6"};
    TaggingDisplay &display = gTaggingDisplay = {};
    RegisterBoolVariable(u"DV2.HUD.Tagging.IsTagging", &display.mIsTagging);
    RegisterBoolVariable(u"DV2.HUD.Tagging.LookingAtTag", &display.mIsLookingAtTag);
    RegisterFloatVariable(u"DV2.HUD.Tagging.TagTimer", &display.mTagTimer, 0, 1);
    RegisterFloatVariable(u"DV2.HUD.Tagging.CurrentTagDistance", &display.mDistance, 0, 1);
    for (u32 row = 0; row < TaggingDisplay::kRowCount; ++row)
    {
        RegisterBoolVariable(kRows[row], &display.mShowsRow[row]);
    }
}

void RegisterPlayerNames()
{
    gIsCameraFixed = sShowsCamera = gUsesTeamChat = false;
    gUseRunAtWallTests = gIsContextMovePrompted = true;
    gFirstPersonTurnSpeedX = gFirstPersonTurnSpeedY = gZoomScale = 0;
    gControlOptions = {};

    RegisterCommand(u"Player.Die", Die);
    RegisterCommand(u"Player.DieAll", DieAll);
    RegisterCommand(u"Player.RequestRespawn", AskForRespawn);
    RegisterBoolVariable(u"Dravik2.Player.DisplayRespawnMessage", &gRespawnDisplay.mShowsMessage);
    RegisterBoolVariable(u"Dravik2.Player.DisplayRespawnTimer", &gRespawnDisplay.mShowsTimer);
    RegisterIntVariable(u"Dravik2.Player.RespawnTimer", &gRespawnDisplay.mSeconds, 0, 9999);
    RegisterBoolVariable(u"Player.FixCam", &gIsCameraFixed);
    RegisterBoolVariable(u"Player.ShowCam", &sShowsCamera);
    RegisterBoolVariable(u"Player.ContextMovePrompted", &gIsContextMovePrompted);
    RegisterBoolVariable(u"Player.UseRunAtWallTests", &gUseRunAtWallTests);
    RegisterFloatVariable(u"Player.FirstPersonTurnSpeedX", &gFirstPersonTurnSpeedX, 0, 1);
    RegisterFloatVariable(u"Player.FirstPersonTurnSpeedY", &gFirstPersonTurnSpeedY, 0, 1);
    RegisterFloatVariable(u"Player.ZoomScale", &gZoomScale, 0, 1);
    RegisterBoolVariable(u"Player.UsingTeamChat", &gUsesTeamChat);
    RegisterFloatVariable(u"DV2.HUD.TimeInLockedAirlock", &gTimeInLockedAirlock, 0, 1e30f);

    RegisterTaggingHudVariables();

    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterBoolVariable(u"Player.Controls.InvertY", &gControlOptions.mInvertY);
    RegisterFloatVariable(u"Player.Controls.SensitivityX", &gControlOptions.mSensitivityX, 0, 1);
    RegisterFloatVariable(u"Player.Controls.SensitivityY", &gControlOptions.mSensitivityY, 0, 1);
    RegisterFloatVariable(u"Player.Controls.AimSensitivityX", &gControlOptions.mAimSensitivityX, 0, 1);
    RegisterFloatVariable(u"Player.Controls.AimSensitivityY", &gControlOptions.mAimSensitivityY, 0, 1);
}
}
