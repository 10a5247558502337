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

static bool PrintIsContinuing(bool showHelp)
{
    return showHelp || ConsolePrint(u"%d", IsContinuingFromCheckpoint());
}

static bool PrintIsWarmup(bool showHelp)
{
    return showHelp || ConsolePrint(u"%d", IsMatchTimeRemaining());
}

static bool LoadCheckpoint(bool showHelp)
{
    if (!showHelp)
    {
        RestartFromCheckpoint(true);
    }
    return !showHelp;
}

static bool AskToLoadCheckpoint(bool showHelp)
{
    if (!showHelp)
    {
        ShowConfirmBox(Names::kCheckpointQuestion, [] { RestartFromCheckpoint(true); });
    }
    return !showHelp;
}

static bool RequestCheckpoint(bool showHelp)
{
    if (!showHelp)
    {
        RequestCheckpointSave();
    }
    return !showHelp;
}

static bool SkipLevel(bool showHelp)
{
    // Only the host says when a game is over.
    EntityMessage *message =
        showHelp || !IsHost() ? nullptr : CreateEntityMessage(MessageId::EndGame, EndGamePayload());
    if (message)
    {
        message->mAddress = ToGameSystem;
        message->mReliable = true;
        PostEntityMessage(message);
    }
    return !showHelp;
}

void RegisterLevelCommands()
{
    RegisterCommand(u"Dravik2.Checkpoint.Load", LoadCheckpoint);
    RegisterCommand(u"Dravik2.Checkpoint.Save", RequestCheckpoint);
    RegisterCommand(u"Dravik2.Checkpoint.OnCheckpointRestartPressed", AskToLoadCheckpoint);
    RegisterSubtitleNames();
    RegisterCommand(u"Dravik2.Cheat.SkipLevel", SkipLevel);
    RegisterCommand(u"Dravik2.Game.ContinuingFromCheckpoint", PrintIsContinuing);
    RegisterCommand(u"Dravik2.MP.IsWarmup", PrintIsWarmup);
    RegisterFloatVariable(u"Dravik2.MP.WarmupTime", &sWarmupTime, 0, kLongestWarmup)->mReadOnly = true;
}
}
