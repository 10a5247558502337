#pragma once

#include "core/types.h"

namespace Kovra
{
/// Returns a hash of the bytes, taken as 0 to 255. The hash of no data isn't 0.
u32 HashBytes31(const void *data, u32 length);

/// Returns the checksum of a packet or a saved record. Data of more than 2048 bytes gives 0, which counts as damaged,
/// unless allowLong is set.
u16 PacketChecksum16(const void *data, u32 length, bool allowLong);
}
