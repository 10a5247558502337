#pragma once

// A simulated bad connection: it loses, delays, reorders, repeats and changes datagrams. The same seed gives the same
// faults. Tests put it between two ends, or into all sockets of the program (sockets.h).
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/maths/random.h"
#include "core/types.h"

namespace Kovra
{
struct WireFaults
{
    // Fractions of all datagrams, 0 to 1
    f32 mLost = 0;
    f32 mRepeated = 0;
    f32 mChanged = 0; // one byte, except the first two: none of our checksums covers them
    // Milliseconds, one way. If the two differ, datagrams can overtake each other.
    f32 mShortestDelay = 0;
    f32 mLongestDelay = 0;
};

class BadWire
{
public:
    explicit BadWire(u32 seed, const WireFaults &faults = {});
    ~BadWire();
    BadWire(const BadWire &) = delete;
    BadWire &operator=(const BadWire &) = delete;

    void SetFaults(const WireFaults &faults) { mFaults = faults; }

    /// `receiver` has a meaning only for the caller. now: milliseconds.
    void Send(Span<const u8> datagram, u64 receiver, u32 now);

    /// Returns the next datagram that has arrived by now. Its bytes are valid until the next call.
    bool Take(u32 now, Span<const u8> &outDatagram, u64 &outReceiver);

    bool IsEmpty() const { return mUnderWay.IsEmpty(); }

private:
    struct Datagram
    {
        u8 *mData;
        u32 mSize;
        u32 mArrival;
        u64 mReceiver;
    };

    void Enter(Span<const u8> datagram, u64 receiver, u32 now);

    WireFaults mFaults;
    RandomState mRandom;
    DynamicArray<Datagram> mUnderWay; // sorted by arrival
    u8 *mTaken = nullptr;
};
}
