#pragma once

namespace Kovra
{
/// Registers "Network.Lobby." and "Lobby.", the lobby's functions for menu pages and the console.
void RegisterLobbyConsoleFunctions();
}
