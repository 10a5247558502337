#pragma once

// Proves knowledge of a password without revealing it: eavesdroppers learn nothing, and the verifier can test only one
// guess with each proof.
//
//     verifier                                prover
//     MakePasswordLock, mPoint ->             ProvePassword
//     CheckPassword                           <- PasswordProof
//
// Any thread.

#include "core/types.h"

namespace Kovra
{
/// Can be used for many proofs.
struct PasswordLock
{
    static constexpr u32 kSize = 32;

    u8 mPoint[kSize] = {};
    u8 mSecret[kSize] = {};
};

struct PasswordProof
{
    u8 mPoint[32] = {};
    u8 mDigest[32] = {};
};

PasswordLock MakePasswordLock(Span<const u8> password);

/// `context`: data that must be the same for both, such as their identities. Returns false if the point isn't a valid
/// lock.
[[nodiscard]] bool ProvePassword(Span<const u8> password, const u8 (&lock)[PasswordLock::kSize], Span<const u8> context,
                                 PasswordProof &outProof);
[[nodiscard]] bool CheckPassword(const PasswordLock &lock, Span<const u8> context, const PasswordProof &proof);
}
