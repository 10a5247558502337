#pragma once

// What event links in level data may carry: a message that has no kind can't be sent by one. A kind knows how large the
// payload is, what it is to begin with, and how it is stored. Any thread.

#include "entity/messages/message_ids.h"

namespace Kovra
{
class Stream;
struct PayloadKind;

struct MessageKind
{
    constexpr MessageKind(MessageId id, const char *name, const PayloadKind &payload)
        : mId(id), mName(name), mPayload(&payload)
    {
    }

    /// Of a new payload, in bytes.
    u16 GetPayloadSize() const;
    /// A few kinds have payloads of any size.
    bool TakesPayloadSize(u32 size) const;

    MessageId mId;
    const char *mName; // as level designers see it; null: not offered to them
    const PayloadKind *mPayload;
};

/// Null when there is none.
const MessageKind *FindMessagePayloadKind(MessageId id);
/// In ascending order of ids.
Span<const MessageKind> GetMessageKinds();

/// The message of an event link.
struct LinkPayload
{
    MessageId mId{};
    u16 mSize = 0;
    void *mData = nullptr; // the owner's, who gives it to FreeHeap; null without payload
};

/// The message with the payload that a new link gets. False: there is no such kind, or no memory.
[[nodiscard]] bool MakeDefaultPayload(MessageId id, LinkPayload &outPayload);

/// How a link in level data describes its payload.
struct StoredPayloadInfo
{
    MessageId mId{};
    u16 mLength = 0;      // in memory, once
    u32 mStoredSize = 0;  // bytes in the stream
    u32 mLinkVersion = 0; // of the record around it
};

/// Consumes the stored bytes, whatever they hold. What the kind doesn't know in them keeps its default. Old messages
/// may come out as others; one that has no kind loses its payload, and becomes MessageId::None when it had one.
[[nodiscard]] LinkPayload ReadMessagePayload(Stream &stream, const StoredPayloadInfo &info);

/// For links of version 8 and later. Nothing for a message without payload.
void WriteMessagePayload(Stream &stream, const LinkPayload &payload);
}
