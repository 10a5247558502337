#pragma once

namespace Kovra
{
/// Names that start a match from the menus' console, for whoever tries one without a lobby.
void RegisterMatchCommands();

/// A host who plays can't end his match by a lower limit while he leads. One without a player may change it.
void LockMatchNumbers();
void UnlockMatchNumbers();

/// The rules and the level of the next match: "CTF", or "CTF Folder/Level". Without a level it is the fort. False when
/// there is no such mode.
bool ChooseMatch(const char *text);
}
