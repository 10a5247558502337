#pragma once

#include "entity/core/machine_table.h"

namespace Kovra
{
/// Starts a game on this machine alone, without rules.
inline void StartLocalGame()
{
    const auto ignore = [](const EntityMessage &) { return false; };
    GameSetup setup;
    setup.mHostHandler = ignore;
    setup.mClientHandler = ignore;
    StartNetworkGame(setup);
}
}
