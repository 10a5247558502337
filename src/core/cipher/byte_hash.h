#pragma once

#include "core/types.h"

namespace Kovra
{
/// A hash over bytes, which count as 0 to 255. Never 0 for no data.
u32 HashBytes31(const void *data, u32 length);

/// What guards a packet or a saved record. More than 2048 bytes count as damaged and give 0, unless allowLong is set.
u16 PacketChecksum16(const void *data, u32 length, bool allowLong);
}
