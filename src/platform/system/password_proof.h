#pragma once

// How somebody shows that he knows a password, without telling it: neither who listens nor who asks for it can find it
// out, but by one guess each time that somebody proves it to him.
//
//     who asks                                who proves
//     MakePasswordLock, mPoint ->             ProvePassword
//     CheckPassword                           <- PasswordProof
//
// Any thread.

#include "core/types.h"

namespace Kovra
{
/// Good for many proofs.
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

/// `context` is what both must see in the same way, such as who they are. False when the point can't be a lock's.
[[nodiscard]] bool ProvePassword(Span<const u8> password, const u8 (&lock)[PasswordLock::kSize], Span<const u8> context,
                                 PasswordProof &outProof);
[[nodiscard]] bool CheckPassword(const PasswordLock &lock, Span<const u8> context, const PasswordProof &proof);
}
