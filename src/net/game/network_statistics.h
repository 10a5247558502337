#pragma once

namespace Kovra
{
/// "Network.Stats.ShowSummmaryInConsole"
void RegisterNetworkStatistics();
}
