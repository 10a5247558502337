#pragma once

// The form in which entity messages travel between machines: a header of bits, then the payload's bytes.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

inline constexpr u32 kLongestPackedPayload = 2047;

/// Gives back the bytes written; 0, and nothing is written, when there is too little room.
u32 PackMessage(Span<u8> destination, const EntityMessage &message);

/// Takes the first message of the data. Null, with outSize 0, when they are damaged; null with a size when there is no
/// room for a message now. The caller releases it.
[[nodiscard]] EntityMessage *UnpackMessage(Span<const u8> data, u32 &outSize);
}
