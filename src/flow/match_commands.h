#pragma once

namespace Kovra
{
/// Registers commands that start a match from the menus' console, without a lobby.
void RegisterMatchCommands();

/// Returns true in a lobby and on a server, which will have one, and prints that the members couldn't follow into a
/// game that begins on the console.
bool IsHeldByLobby();

/// Locks the limits of the match, so that a host who plays can't end it by a lower limit while he leads. Dedicated
/// servers may still change them.
void LockMatchNumbers();
void UnlockMatchNumbers();

/// Sets the mode and the level of the next match. text: "CTF", or "CTF Folder/Level"; without a level it is the fort.
/// Returns false if there is no such mode or level.
bool ChooseMatch(const char *text);
}
