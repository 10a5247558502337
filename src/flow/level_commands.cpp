#include "flow/level_commands.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "frontend/screens/confirm_box.h"
#include "play/game_settings.h"
#include "play/subtitle.h"
#include "resources/data_names.h"

namespace Kovra
{
static constexpr f32 kLongestWarmup = 60; // seconds

static f32 sWarmupTime; // seconds

void UpdateWarmup()
{
    sWarmupTime = GetMatchTimeLeft();
}

static bool LoadCheckpoint()
{
    RestartFromCheckpoint(true);
    return true;
}

static bool AskToLoadCheckpoint()
{
    ShowConfirmBox(Names::kCheckpointQuestion, [] { RestartFromCheckpoint(true); });
    return true;
}

static bool RequestCheckpoint()
{
    RequestCheckpointSave();
    return true;
}

static bool SkipLevel()
{
    // Only the host says when a game is over.
    EntityMessage *message = IsHost() ? CreateEntityMessage(MessageId::EndGame, EndGamePayload()) : nullptr;
    if (message)
    {
        message->mAddress = ToGameSystem;
        message->mReliable = true;
        PostEntityMessage(message);
    }
    return true;
}

void RegisterLevelCommands()
{
    RegisterCommand(u"Dravik2.Checkpoint.Load", LoadCheckpoint);
    RegisterCommand(u"Dravik2.Checkpoint.Save", RequestCheckpoint);
    RegisterCommand(u"Dravik2.Checkpoint.OnCheckpointRestartPressed", AskToLoadCheckpoint);
    RegisterSubtitleNames();
    RegisterCommand(u"Dravik2.Cheat.SkipLevel", SkipLevel);
    RegisterCommand(u"Dravik2.Game.ContinuingFromCheckpoint",
                    [] { return ConsolePrint(u"%d", IsContinuingFromCheckpoint()); });
    RegisterCommand(u"Dravik2.MP.IsWarmup", [] { return ConsolePrint(u"%d", IsMatchTimeRemaining()); });
    RegisterFloatVariable(u"Dravik2.MP.WarmupTime", &sWarmupTime, 0, kLongestWarmup)->mReadOnly = true;
}
}
