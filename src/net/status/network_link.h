#pragma once

// Whether this machine can play with others, for the console and the menus. Connecting takes no time: the link is
// either up or down, and the intermediate values that the enum leaves room for never occur.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
enum class NetworkLinkStatus : i32
{
    Disconnected = 0,
    Connected = 2,
};

enum class NetworkLinkLevel : i32
{
    Basic, // the player has a name and an id, but is invisible to others
    Full,  // others can find the player
};

/// type: 0 internet, 1 local network, 2 none; all work alike. Returns false if there is no network.
bool StartNetworkLink(i32 type);
/// Also leaves the lobby, if there is one.
bool DisconnectNetworkLink();
bool IsNetworkLinkConnected(NetworkLinkLevel level);

/// Once a frame: updates the values that the console shows.
void UpdateNetworkLink();

/// Registers "Network.NetLink".
void RegisterNetLinkCommands();
}
