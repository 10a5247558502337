#pragma once

// Entity messages on their way to another machine.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

#pragma pack(push, 1)
struct GameMessageHeader
{
    u16 mId;
    u16 mSenderClass;
    u32 mAddress;
    EntityId mSecondId;
    f32 mTimeStamp;
    u32 mSizeAndFlags; // of the data behind the header; highest bit: the message is reliable

    u32 GetSize() const { return mSizeAndFlags & 0x7FFFFFFF; }
};
#pragma pack(pop)
static_assert(sizeof(GameMessageHeader) == 20);

inline constexpr u32 kLargestGameMessage = 2036; // with its header: one packet of the online layer

/// Gives back the packet's payload, in the buffer. Empty when the message is too long.
Span<const u8> WriteGameMessage(const EntityMessage &message, u8 (&buffer)[kLargestGameMessage]);

/// False when the payload isn't one whole message.
bool ReadGameMessage(Span<const u8> payload, GameMessageHeader &outHeader, Span<const u8> &outData);
}
