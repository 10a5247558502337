#pragma once

// The network format of entity messages: a header of bits, then the payload's bytes.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

inline constexpr u32 kLongestPackedPayload = 2047;

/// Returns the number of bytes written. If there is too little room, writes nothing and returns 0.
u32 PackMessage(Span<u8> destination, const EntityMessage &message);

/// Unpacks the first message of the data. Returns null with outSize 0 if the data is damaged, and null with a size if
/// no free message is left. The caller releases the message.
[[nodiscard]] EntityMessage *UnpackMessage(Span<const u8> data, u32 &outSize);
}
