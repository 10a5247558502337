#pragma once

// MD5 digests (RFC 1321). Used to check whether two machines have the same data, and to detect damaged content lists.
// Any thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr u32 kDigestSize = 16;

struct Md5Context
{
    u32 mState[4];
    u64 mSize; // bytes so far
    u8 mBlock[64];
};

void Md5Init(Md5Context &context);
void Md5Update(Md5Context &context, const void *data, u32 size);

/// Writes the digest and clears the context.
void Md5Final(Md5Context &context, u8 *digest);
}
