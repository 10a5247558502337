#pragma once

namespace Kovra
{
/// "Network.Lobby." and "Lobby.": what pages and typed lines may ask of the lobby.
void RegisterLobbyConsoleFunctions();
}
