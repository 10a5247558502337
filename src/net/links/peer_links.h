#pragma once

// Both sides of links over the online layer.

#include "net/links/link.h"
#include "net/peers/peers.h"

namespace Kovra
{
/// Null when there is no memory. The caller deletes it.
DatagramLink *MakePeerHostLink(Peers &peers, DatagramLinkOwner &owner);
StreamLink *MakePeerClientLink(Peers &peers, StreamLinkOwner &owner);
}
