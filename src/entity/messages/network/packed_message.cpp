#include "entity/messages/network/packed_message.h"

#include "core/streams/packed_values.h"
#include "entity/messages/entity_message.h"

#include <cmath>
#include <cstring>

namespace Kovra
{
static constexpr u32 kLongestHeader = 15;
static constexpr u32 kPayloadSizeBits = 11;

static void WriteHeader(BitWriter &writer, const EntityMessage &message)
{
    WriteMessageIdCode(writer, u16(message.mId));
    writer.WriteBool(message.mSenderClass != 0);
    if (message.mSenderClass != 0)
    {
        WriteClassIdCode(writer, message.mSenderClass);
    }
    WriteEntityIdBits(writer, message.mAddress);
    WriteEntityIdBits(writer, message.mSecondId);
    writer.WriteBool(true); // a time stamp follows
    u32 stamp;
    memcpy(&stamp, &message.mTimeStamp, sizeof stamp);
    writer.PackBits(stamp, 32);
    writer.WriteBool(message.mPayloadSize != 0);
    if (message.mPayloadSize != 0)
    {
        writer.WriteBool(false); // the size itself follows
        writer.PackBits(message.mPayloadSize, kPayloadSizeBits);
    }
}

u32 PackMessage(Span<u8> destination, const EntityMessage &message)
{
    u8 header[kLongestHeader];
    BitWriter writer(header);
    WriteHeader(writer, message);
    const u32 headerSize = writer.GetBytesUsed();
    if (message.mPayloadSize > kLongestPackedPayload || headerSize + message.mPayloadSize > destination.mCount)
    {
        return 0;
    }
    memcpy(destination.mData, header, headerSize);
    if (message.mPayloadSize != 0)
    {
        memcpy(destination.mData + headerSize, message.mPayload, message.mPayloadSize);
    }
    return headerSize + message.mPayloadSize;
}

EntityMessage *UnpackMessage(Span<const u8> data, u32 &outSize)
{
    BitReader reader(data);
    const auto id = MessageId(ReadMessageIdCode(reader));
    const u16 senderClass = reader.ReadBool() ? ReadClassIdCode(reader) : u16(0);
    const u32 address = ReadEntityIdBits(reader);
    const EntityId secondId = ReadEntityIdBits(reader);
    reader.ReadBool();
    const u32 stamp = reader.ReadBits(32);
    const bool hasPayload = reader.ReadBool();
    const bool hasOtherForm = hasPayload && reader.ReadBool(); // nobody writes it
    const u32 payloadSize = hasPayload ? reader.ReadBits(kPayloadSizeBits) : 0;
    const u32 headerSize = data.mCount - reader.GetBitsLeft() / 8;
    outSize = 0;
    if (reader.HasFailed() || hasOtherForm || payloadSize > data.mCount - headerSize)
    {
        return nullptr;
    }
    outSize = headerSize + payloadSize;
    EntityMessage *message = CreateEntityMessage(id, payloadSize, senderClass);
    if (!message)
    {
        return nullptr;
    }
    message->mAddress = address;
    message->mSecondId = secondId;
    memcpy(&message->mTimeStamp, &stamp, sizeof stamp);
    message->mTimeStamp = std::isfinite(message->mTimeStamp) ? message->mTimeStamp : 0;
    if (payloadSize != 0)
    {
        memcpy(message->mPayload, data.mData + headerSize, payloadSize);
    }
    return message;
}
}
