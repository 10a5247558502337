#pragma once

namespace Kovra
{
/// Names that start a match from the menus' console, for whoever tries one without a lobby.
void RegisterMatchCommands();

/// Each frame in the menus. "-server=CTF" makes the program a server: it hosts one match after the other, and nobody
/// plays on it.
void HostServerMatch();
}
