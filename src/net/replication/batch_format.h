#pragma once

#include "core/types.h"

namespace Kovra
{
// Field codes of a batch; lower ones are field indices.
inline constexpr u32 kEndOfChanges = 62;
inline constexpr u32 kAllFields = 63;
inline constexpr u32 kFieldCodeBits = 6;

inline constexpr u32 kTimeBits = 10; // milliseconds

/// The class that is omitted in batches.
inline constexpr u16 kDefaultClass = 0x8002;

/// Ids of players and machines, which are encoded in fewer bits.
inline constexpr EntityId kFirstShortId = 1000;
inline constexpr u32 kShortIdBits = 5;
}
