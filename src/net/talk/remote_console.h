#pragma once

// "Rcon COMMAND" runs a line of the console on the host of the game, and shows here what it prints there. Both must
// have the same "Rcon.Password". The password is never sent: the host issues a number, valid once and for 2 seconds,
// and the player's machine proves that it knows the password (platform/system/password_proof.h). The proof holds for
// that number, command and host only.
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
/// Once a frame. Runs the requested commands.
void UpdateRemoteConsole(Lobby &lobby);
/// Handles the message types above. `sender` is null on a player's machine: the message is from the host.
void HandleRemoteConsoleMessage(Lobby &lobby, LobbyMessage type, Span<const u8> data, const LobbyMember *sender);
/// Implements "Rcon".
bool SendRemoteCommand(Lobby &lobby, const char16_t *command);
}
