#include "flow/network_steps.h"

#include "core/time/frame_timer.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "flow/flow_steps.h"

namespace Kovra
{
static constexpr f32 kTickTime = 0.09f; // seconds of game time

static f32 sTimeSinceTick;

// Steps of a network game. Owner: net/.

static constexpr FlowStep kBeginSteps[] = {
    {"client: wait for the ids from the host, with a time-out", nullptr},
    {"host: ids of players who have left the lobby may be used again", nullptr},
};
static constexpr FlowStep kReceiveSteps[] = {
    {"connections: UpdateConnections", nullptr},
    {"host: states for players who join, bit by bit: CatchUpJoiningPlayers", nullptr},
    {"client: game clock by the earliest message: SyncGameClock", nullptr},
    {"messages that have come, if their sender may send them: PostReceivedMessage with its machine", nullptr},
};
static constexpr FlowStep kOpenSteps[] = {
    {"host: BeginReplicationPass", nullptr},
};
static constexpr FlowStep kTickSteps[] = {
    {"host: EndReplicationPass, SendStateBundle", nullptr},
    {"queues: FlushAllQueues", nullptr},
};
static constexpr FlowStep kLinkSteps[] = {
    {"link: PumpNetworkLink", nullptr},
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
    sTimeSinceTick += gFrameTimer.mScaledFrameTime;
    RunNetworkSteps(kReceiveSteps);
}

void NetworkSendStep()
{
    const bool isTick = sTimeSinceTick >= kTickTime;
    RunNetworkSteps(kOpenSteps);
    if (IsHost())
    {
        UpdateEntitySync(isTick);
    }
    if (isTick)
    {
        sTimeSinceTick = 0;
        RunNetworkSteps(kTickSteps);
    }
    RunNetworkSteps(kLinkSteps);
}

void ListUnbuiltNetworkSteps()
{
    ListUnbuiltFlowSteps(u"Network game", kBeginSteps);
    ListUnbuiltFlowSteps(u"Network game", kReceiveSteps);
    ListUnbuiltFlowSteps(u"Network game", kOpenSteps);
    ListUnbuiltFlowSteps(u"Network game", kTickSteps);
    ListUnbuiltFlowSteps(u"Network game", kLinkSteps);
}
}
