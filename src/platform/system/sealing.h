#pragma once

// Data that only two can read and write: both make a fresh key, exchange its public half, and agree on a pair of
// secrets. What is sealed with them can't be read, changed or made by anybody else.
//
// Any thread.

#include "core/types.h"

namespace Kovra
{
/// For one conversation. Whoever sends the public half should sign it.
struct ExchangeKey
{
    static constexpr u32 kSize = 32;

    u8 mPublic[kSize] = {};
    u8 mSecret[kSize] = {};
};

struct SealKeys
{
    u8 mSend[32] = {};
    u8 mReceive[32] = {};
};

ExchangeKey MakeExchangeKey();

/// `context` is what both must see in the same way, such as who they are. False for a public half that is no key.
[[nodiscard]] bool AgreeOnKeys(const ExchangeKey &own, const u8 (&theirs)[ExchangeKey::kSize], Span<const u8> context,
                               bool isCaller, SealKeys &outKeys);

inline constexpr u32 kSealSize = 16; // added to the data

/// A number must never be used twice with the same keys. `open` can be read by everybody, but not changed. outSealed
/// has room for the seal, too.
void SealData(const SealKeys &keys, u64 number, Span<const u8> open, Span<const u8> data, u8 *outSealed);
/// False when the other one hasn't sealed exactly this. outData has room for what is sealed, without the seal.
[[nodiscard]] bool OpenSealed(const SealKeys &keys, u64 number, Span<const u8> open, Span<const u8> sealed,
                              u8 *outData);

/// Datagrams between the two, which may get lost and overtake each other:
///
///     u32 token     the receiver's, names the conversation
///     u64 number    never the same twice
///     sealed data
class DatagramSeal
{
public:
    static constexpr u32 kAddedSize = 12 + kSealSize;

    /// A second conversation of two who have agreed on `keys` for a first one. Both have to make it, of course.
    static DatagramSeal MakeBeside(const SealKeys &keys, u32 &outOwnToken);

    SealKeys mKeys; // before anything is sealed, and never again
    u32 mTheirToken = 0;

    /// outDatagram has room for kAddedSize bytes more than the data. Gives back its size.
    u32 Seal(Span<const u8> data, u8 *outDatagram);
    /// False for what the other one hasn't sealed, and for what has come before. outData has room for kAddedSize bytes
    /// less than the datagram.
    [[nodiscard]] bool Open(Span<const u8> datagram, u8 *outData);

private:
    u64 mSent = 0;
    u64 mHighest = 0; // of the numbers that came
    u64 mSeen = 0;    // which of the last 64, the highest in the lowest bit
};
}
