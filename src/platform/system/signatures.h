#pragma once

// A key of two halves: who holds it can sign data, and everybody who knows its public half can tell that he did.
//
// Any thread.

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

/// Always the same key from the same seed, which must be secret and can't be guessed.
SigningKey MakeSigningKey(const u8 (&seed)[SigningKey::kSeedSize]);

Signature SignData(const SigningKey &key, Span<const u8> data);
bool IsSignedBy(const PublicKey &key, Span<const u8> data, const Signature &signature);

/// A number that stands for the key among people who don't cheat: others with the same one can be made.
u32 HashPublicKey(const PublicKey &key);
}
