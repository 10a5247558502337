#include "flow/network_steps.h"

#include "core/time/frame_timer.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "flow/flow_steps.h"
#include "flow/restarts.h"
#include "game/characters/character_ragdoll.h"
#include "net/game/joining_players.h"
#include "net/game/network_game.h"

namespace Kovra
{
static constexpr f32 kTickTime = 0.09f; // seconds

static f32 sTimeSinceTick;

// Steps of a network game

static constexpr FlowStep kBeginSteps[] = {
    {"host: the others may come in", LetPlayersIn},
};
static constexpr FlowStep kReceiveSteps[] = {
    {"connections", UpdateNetworkConnections},
    {"host: states for players who join, bit by bit", CatchUpJoiningPlayers},
    {"messages that have come, and the game clock by them", PostMessagesOfOthers},
    {"others: the host's level has begun anew", FollowHostsRestart},
    {"others: whether the host who is to restart is still there", WithdrawLostWish},
    {"host: whether all want to begin again", UpdateRestartWish},
};
static constexpr FlowStep kTickSteps[] = {
    {"host: how the dead lie", TellWhereTheDeadLie},
    {"host: what has changed", SendChangedStates},
    {"messages that wait", SendQueuedMessages},
};

static void RunNetworkSteps(Span<const FlowStep> steps)
{
    if (IsNetworkGame())
    {
        RunFlowSteps(steps);
    }
}

void BeginNetworkPlay()
{
    sTimeSinceTick = kTickTime;
    RunNetworkSteps(kBeginSteps);
    // All players of this machine share its client objects. Its own id is that of the first one, and stands for a
    // machine without players too.
    if (IsHost())
    {
        ReplicateLiveEntities(GetLocalMachineId());
    }
}

void NetworkMessageStep()
{
    // Others go on hearing from this machine while the game stands still.
    sTimeSinceTick += IsNetworkGame() ? gFrameTimer.mFrameTime : gFrameTimer.mScaledFrameTime;
    RunNetworkSteps(kReceiveSteps);
}

void NetworkSendStep()
{
    const bool isTick = sTimeSinceTick >= kTickTime;
    if (IsHost())
    {
        UpdateEntitySync(isTick);
    }
    if (isTick)
    {
        sTimeSinceTick = 0;
        RunNetworkSteps(kTickSteps);
    }
}

void FlushNetworkSendQueues()
{
    SendQueuedMessages();
}
}
