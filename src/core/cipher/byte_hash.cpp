#include "core/cipher/byte_hash.h"

namespace Kovra
{
u32 HashBytes31(const void *data, u32 length)
{
    u32 hash = 0x9E3779B9;
    const u8 *bytes = static_cast<const u8 *>(data);
    if (!bytes)
    {
        return hash;
    }
    // Eight at once: else each byte waits for the product of the one before.
    constexpr u32 k2 = 31 * 31, k3 = k2 * 31, k4 = k2 * k2, k5 = k4 * 31, k6 = k4 * k2, k7 = k4 * k3;
    constexpr u32 k8 = u32(u64(k4) * k4);
    u32 index = 0;
    for (; length - index >= 8; index += 8)
    {
        const u8 *next = bytes + index;
        hash = hash * k8 + (next[0] * k7 + next[1] * k6 + next[2] * k5 + next[3] * k4) +
               (next[4] * k3 + next[5] * k2 + next[6] * 31 + next[7]);
    }
    for (; index < length; ++index)
    {
        hash = hash * 31 + bytes[index];
    }
    return hash;
}

u16 PacketChecksum16(const void *data, u32 length, bool allowLong)
{
    if (!allowLong && length > 2048)
    {
        return 0;
    }
    const u32 hash = HashBytes31(data, length);
    return static_cast<u16>(hash ^ (hash >> 16));
}
}
