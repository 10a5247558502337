#pragma once

namespace Kovra
{
/// Registers "Network.Stats.ShowSummmaryInConsole".
void RegisterNetworkStatistics();
}
