#pragma once

// Which games the list of servers shows: "Frontend.Lobby.Filter.", which the player's profile keeps.
//
// Main thread.

namespace Kovra
{
struct PlayerSlot;

/// In the menus of friends all their games, in the others what the player wants to see.
bool PassesBrowserFilter(const PlayerSlot &game);

/// One of servers and players' games is always shown: the one that was switched off last comes back.
void KeepOneKindOfServer();

void RegisterBrowserFilter();
}
