#pragma once

// The connection between the programs of a test: the game's own, over sockets of this machine, with the delay and loss
// that the test asks for.

#include "core/types.h"

namespace Kovra
{
struct WireOptions
{
    f32 mDelay = 0; // seconds of game time from one machine to another
    f32 mLoss = 0;  // fraction of all packets, 0 to 1
};

/// Call it once the program runs, before its game starts. Returns the port on which this machine listens.
[[nodiscard]] u16 OpenWire(const WireOptions &options, u32 seed);
/// Changes the options. Packets on their way are lost.
void SetWire(const WireOptions &options, u32 seed);
/// For guests: sets the host's port.
void SetWireHost(u16 port);

/// Returns the number of bytes sent to the other players, without packet headers.
u64 GetSentBytes();
}
