#pragma once

// Both sides of links over the online layer.

#include "net/links/link.h"
#include "net/peers/peers.h"

namespace Kovra
{
/// Return null if out of memory. The caller deletes the link.
DatagramLink *MakePeerHostLink(Peers &peers, DatagramLinkOwner &owner);
StreamLink *MakePeerClientLink(Peers &peers, StreamLinkOwner &owner);
}
