#pragma once

// Whether this machine can play with others, as the console and the pages ask for it. Nothing here takes time: a link
// is up or not, and the steps between that the numbers allow for are never seen.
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
    Basic, // the player has a name and a number; nobody sees him
    Full,  // others find him
};

/// 0 internet, 1 local network, 2 without one: all the same here. False when there is no way to others.
bool StartNetworkLink(i32 type);
/// Leaves the lobby, if there is one.
bool DisconnectNetworkLink();
bool IsNetworkLinkConnected(NetworkLinkLevel level);

/// Once a frame: the values that the console shows.
void UpdateNetworkLink();

/// "Network.NetLink"
void RegisterNetLinkCommands();
}
