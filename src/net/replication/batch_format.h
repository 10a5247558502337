#pragma once

#include "core/types.h"

namespace Kovra
{
// Field codes of a batch; those below are indices.
inline constexpr u32 kEndOfChanges = 62;
inline constexpr u32 kAllFields = 63;
inline constexpr u32 kFieldCodeBits = 6;

inline constexpr u32 kTimeBits = 10; // milliseconds

/// It needs no class in the batch.
inline constexpr u16 kDefaultClass = 0x8002;

/// Players and machines have these; they are short.
inline constexpr EntityId kFirstShortId = 1000;
inline constexpr u32 kShortIdBits = 5;
}
