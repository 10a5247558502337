#include "core/cipher/byte_hash.h"

namespace Kovra
{
u32 HashBytes31(const void *data, u32 length)
{
    u32 hash = 0x9E3779B9;
    const u8 *bytes = static_cast<const u8 *>(data);
    for (u32 index = 0; bytes && index < length; ++index)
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
