#pragma once

// Digital signatures: the owner of a key signs data, and everybody who knows its public half can verify that.
//
// Thread-safe.

#include "core/types.h"

namespace Kovra
{
struct PublicKey
{
    bool operator==(const PublicKey &other) const = default;

    u8 mBytes[32] = {};
};

struct Signature
{
    u8 mBytes[64] = {};
};

struct SigningKey
{
    static constexpr u32 kSeedSize = 32;

    PublicKey mPublic;
    u8 mSecret[64] = {};
};

/// Returns the same key for the same seed, which must be secret and random.
SigningKey MakeSigningKey(const u8 (&seed)[SigningKey::kSeedSize]);

Signature SignData(const SigningKey &key, Span<const u8> data);
bool IsSignedBy(const PublicKey &key, Span<const u8> data, const Signature &signature);

/// A short id of the key. Not safe against cheating: other keys with the same id can be made.
u32 HashPublicKey(const PublicKey &key);
}
