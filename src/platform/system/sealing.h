#pragma once

// Encryption between two parties: both create a new key, exchange its public half, and derive a pair of secrets. Nobody
// else can read, change or forge data sealed with them.
//
// Thread-safe.

#include "core/types.h"

namespace Kovra
{
/// For a single conversation. The sender of the public half should sign it.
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

/// `context`: data that must be the same for both, such as their identities. Returns false if the public half is
/// invalid.
[[nodiscard]] bool AgreeOnKeys(const ExchangeKey &own, const u8 (&theirs)[ExchangeKey::kSize], Span<const u8> context,
                               bool isCaller, SealKeys &outKeys);

inline constexpr u32 kSealSize = 16; // added to the data

/// Never use a number twice with the same keys. `open` is authenticated but not encrypted. outSealed has room for the
/// data and the seal.
void SealData(const SealKeys &keys, u64 number, Span<const u8> open, Span<const u8> data, u8 *outSealed);
/// Returns false unless the other party has sealed exactly this. outData has room for the data without the seal.
[[nodiscard]] bool OpenSealed(const SealKeys &keys, u64 number, Span<const u8> open, Span<const u8> sealed,
                              u8 *outData);

/// Datagrams between the two parties, which may get lost and overtake each other:
///
///     u32 token     chosen by the receiver, identifies the conversation
///     u64 number    never the same twice
///     sealed data
class DatagramSeal
{
public:
    static constexpr u32 kAddedSize = 12 + kSealSize;

    /// Creates a second conversation between two parties who have agreed on `keys` for a first one. Both have to do it.
    static DatagramSeal MakeBeside(const SealKeys &keys, u32 &outOwnToken);

    SealKeys mKeys; // set them before sealing anything, and never again
    u32 mTheirToken = 0;

    /// outDatagram has room for kAddedSize bytes more than the data. Returns the datagram's size.
    u32 Seal(Span<const u8> data, u8 *outDatagram);
    /// Returns false if the other party hasn't sealed the datagram, or if it was received before. outData has room for
    /// kAddedSize bytes less than the datagram.
    [[nodiscard]] bool Open(Span<const u8> datagram, u8 *outData);

private:
    u64 mSent = 0;
    u64 mHighest = 0; // highest number received
    u64 mSeen = 0;    // bit mask of the last 64 numbers received, the highest in the lowest bit
};
}
