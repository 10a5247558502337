#include "world/flow/network_steps.h"

#include "core/time/frame_timer.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"

namespace Kovra
{
static constexpr f32 kTickTime = 0.09f; // seconds of game time

static f32 sTimeSinceTick;

void BeginNetworkPlay()
{
    sTimeSinceTick = kTickTime;
    // A client of a network game waits here until the host has given it its ids.
    if (IsHost() && GetMachine(0).mPlayerCount != 0)
    {
        ReplicateLiveEntities(GetMachine(0).mPlayers[0]);
    }
}

void NetworkMessageStep()
{
    sTimeSinceTick += gFrameTimer.mScaledFrameTime;
    // In a network game: connections, players who join (ReplicateLiveEntities, bit by bit), a client's clock
    // (SyncGameClock), and the messages that have come (PostReceivedMessage).
}

void NetworkSendStep()
{
    const bool isTick = sTimeSinceTick >= kTickTime;
    if (isTick)
    {
        sTimeSinceTick = 0;
    }
    // A network game opens its replication pass here...
    if (IsHost())
    {
        UpdateEntitySync(isTick);
    }
    // ... and at a tick closes it and sends the queues.
}
}
