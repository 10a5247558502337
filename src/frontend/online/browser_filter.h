#pragma once

// The filter of the server browser: "Frontend.Lobby.Filter.", stored in the player's profile.
//
// Main thread.

namespace Kovra
{
struct PlayerSlot;

/// Returns true if the browser shows this game: in the co-op menus all co-op games, in the others what the player wants
/// to see.
bool PassesBrowserFilter(const PlayerSlot &game);

/// Dedicated servers and players' games can't both be hidden: switches on again which was switched off last.
void KeepOneKindOfServer();

void RegisterBrowserFilter();
}
