#pragma once

// The line between the programs of a play: that of the game, over sockets of this machine, and as bad as the play wants
// it to be.

#include "core/types.h"

namespace Kovra
{
struct WireOptions
{
    f32 mDelay = 0; // seconds of game time from one machine to another
    f32 mLoss = 0;  // of all packets, 0 to 1
};

/// Once the program runs, before its game begins. Returns the port on which this machine listens.
[[nodiscard]] u16 OpenWire(const WireOptions &options, u32 seed);
/// From now on; what is under way is lost.
void SetWire(const WireOptions &options, u32 seed);
/// A guest: where his host is.
void SetWireHost(u16 port);

/// Bytes that this machine has sent to those who play, without the heads of packets.
u64 GetSentBytes();
}
