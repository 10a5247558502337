#pragma once

// Which games the list of servers shows: "Frontend.Lobby.Filter.", which the player's profile keeps.
//
// Main thread.

namespace Kovra
{
struct PlayerSlot;

/// Everything counts in the menus of friends, who filter nothing.
bool PassesBrowserFilter(const PlayerSlot &game);

/// One of servers and players' games is always shown: the one that was switched off last comes back.
void KeepOneKindOfServer();

void RegisterBrowserFilter();
}
