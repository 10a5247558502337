#pragma once

// "Rcon COMMAND" runs a line of the console on the host of the game, and shows here what it prints there. Both must
// have the same "Rcon.Password". That never travels: the host hands out a number, which is good once and for 2 seconds,
// and the player's machine proves with a digest over number, password and command that it knows it.
//
//     player                             host
//     CommandWanted ->                   <- CommandChallenge
//     Command ->                         <- CommandOutput, for each line
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class Lobby;
enum class LobbyMessage : u16;
struct LobbyMember;

void RegisterRemoteConsole();
/// Each frame. What has been asked for runs here.
void UpdateRemoteConsole(Lobby &lobby);
/// Of the types above. `sender` is null on a player's machine: then it's from the host.
void HandleRemoteConsoleMessage(Lobby &lobby, LobbyMessage type, Span<const u8> data, const LobbyMember *sender);
/// What "Rcon" does.
bool SendRemoteCommand(Lobby &lobby, const char16_t *command);
}
