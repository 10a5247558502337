#pragma once

// Both sides of links over TCP, for servers that are reached by their address. Who calls isn't known by more than that:
// GetPeerAddress has no user.

#include "net/links/link.h"

namespace Kovra
{
inline constexpr u32 kMostSocketPeers = 32;
inline constexpr u32 kLargestSocketMessage = 1024; // a longer one ends the link

/// Listens at this address of the machine; 0: at all. Null when there is no memory. The caller deletes it.
DatagramLink *MakeSocketHostLink(DatagramLinkOwner &owner, u32 localAddress = 0);
StreamLink *MakeSocketClientLink(StreamLinkOwner &owner);
}
