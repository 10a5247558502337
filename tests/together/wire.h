#pragma once

// The simplest connection between the programs of a play: each has a UDP socket of its own on this machine, and each
// message travels as it lies in memory. It stands behind gMessageHooks, lets guests in, and tells them what is there.
//
// What is reliable always comes, and in order; the rest can be lost. All of it can be late.

#include "core/types.h"

namespace Kovra
{
struct WireOptions
{
    f32 mDelay = 0; // seconds of game time from one machine to another
    f32 mLoss = 0;  // of the messages that aren't reliable, 0 to 1
};

/// Once the program runs, before its game begins. Returns the port on which this machine listens.
[[nodiscard]] u16 OpenWire(const WireOptions &options);
/// A guest: where his host is.
void SetWireHost(u16 port);
/// Before each frame: takes what has come, and lets in who waits.
void UpdateWire();
/// The host hears of it; a guest then is alone.
void LeaveWire();

/// Bytes that this machine has sent to others.
u64 GetSentBytes();
}
