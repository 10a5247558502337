#pragma once

// A line that behaves badly on request: it loses, delays, reorders, repeats and changes datagrams. The same seed does
// the same each time. Tests put it between two ends, or into all sockets of the program (sockets.h).
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/maths/random.h"
#include "core/types.h"

namespace Kovra
{
struct WireFaults
{
    // Of all datagrams, 0 to 1
    f32 mLost = 0;
    f32 mRepeated = 0;
    f32 mChanged = 0; // one byte, never the first two: no checksum of ours covers them
    // Milliseconds, one way. Datagrams overtake each other when the two differ.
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

    /// `receiver` means something to the caller only. Milliseconds.
    void Send(Span<const u8> datagram, u64 receiver, u32 now);

    /// The next datagram that has arrived by now. Its bytes hold until the next call.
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
    DynamicArray<Datagram> mUnderWay; // by their arrival
    u8 *mTaken = nullptr;
};
}
