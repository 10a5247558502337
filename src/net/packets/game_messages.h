#pragma once

// The format of entity messages sent to other machines.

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
    u32 mSizeAndFlags; // size of the data after the header; highest bit: reliable

    u32 GetSize() const { return mSizeAndFlags & 0x7FFFFFFF; }
};
#pragma pack(pop)
static_assert(sizeof(GameMessageHeader) == 20);

inline constexpr u32 kLargestGameMessage = 2036; // including the header: one packet of the online layer

/// Returns the packet's payload, stored in the buffer. Empty if the message is too long.
Span<const u8> WriteGameMessage(const EntityMessage &message, u8 (&buffer)[kLargestGameMessage]);

/// Returns false if the payload isn't exactly one message.
bool ReadGameMessage(Span<const u8> payload, GameMessageHeader &outHeader, Span<const u8> &outData);
}
