#include "net/game/network_statistics.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/player_info.h"
#include "net/game/network_game.h"
#include "net/packets/driver.h"

namespace Kovra
{
static bool ShowSummary()
{
    const NetworkDriver *driver = GetNetworkDriver();
    const NetworkRates rates = driver ? driver->GetRates() : NetworkRates();
    const bool hasSlots = driver && !driver->GetSlots().IsEmpty();
    ConsolePrint(u"-----------------------------------------------");
    ConsolePrint(u"- NETSTATS                                    -");
    ConsolePrint(u"-----------------------------------------------");
    ConsolePrint(u"- Players       : %u", GetPlayerInfoClients().GetCount()); // the only list that guests have, too
    ConsolePrint(u"- Latency       : %d ms.", i32(GetNetworkLatency() * 1000));
    ConsolePrint(u"- Loss          : %.1f %%.", hasSlots ? NetworkDriver::GetLoss(driver->GetSlots()[0]) : 0);
    ConsolePrint(u"- Sending       : %d (max %d) bytes/sec.", rates.mSent, rates.mPeakSent);
    ConsolePrint(u"- Receiving     : %d (max %d) bytes/sec.", rates.mReceived, rates.mPeakReceived);
    ConsolePrint(u"-");
    return true;
}

void RegisterNetworkStatistics()
{
    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterCommand(u"Network.Stats.ShowSummmaryInConsole",
                    ShowSummary,
                    "Writes a summary of current network statistics to the console");
}
}
