#include "net/packets/game_messages.h"

#include "core/console/print.h"
#include "entity/messages/entity_message.h"

#include <cstring>

namespace Kovra
{
Span<const u8> WriteGameMessage(const EntityMessage &message, u8 (&buffer)[kLargestGameMessage])
{
    if (message.mPayloadSize > kLargestGameMessage - sizeof(GameMessageHeader))
    {
        ConsolePrint(u"Message 0x%X for %u is too large to be sent: %u bytes",
                     u32(message.mId),
                     message.mAddress,
                     message.mPayloadSize);
        return {};
    }
    const GameMessageHeader header = {u16(message.mId),
                                      message.mSenderClass,
                                      message.mAddress,
                                      message.mSecondId,
                                      message.mTimeStamp,
                                      message.mPayloadSize | u32(message.mReliable) << 31};
    memcpy(buffer, &header, sizeof header);
    if (message.mPayloadSize)
    {
        memcpy(buffer + sizeof header, message.mPayload, message.mPayloadSize);
    }
    return {buffer, u32(sizeof header) + message.mPayloadSize};
}

bool ReadGameMessage(Span<const u8> payload, GameMessageHeader &outHeader, Span<const u8> &outData)
{
    if (payload.mCount < sizeof outHeader)
    {
        return false;
    }
    memcpy(&outHeader, payload.mData, sizeof outHeader);
    outData = {payload.mData + sizeof outHeader, payload.mCount - u32(sizeof outHeader)};
    return outHeader.GetSize() == outData.mCount;
}
}
