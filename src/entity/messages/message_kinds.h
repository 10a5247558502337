#pragma once

// The messages that event links in level data can carry. A kind defines the payload's size, default value and stored
// format. Any thread.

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

    /// Returns the size of a new payload in bytes.
    u16 GetPayloadSize() const;
    /// Whether a payload may have this size. A few kinds allow any.
    bool TakesPayloadSize(u32 size) const;

    MessageId mId;
    const char *mName; // shown to level designers; null: not offered
    const PayloadKind *mPayload;
};

/// Returns null if there is none.
const MessageKind *FindMessagePayloadKind(MessageId id);
/// Returns all kinds, sorted by id.
Span<const MessageKind> GetMessageKinds();

/// The message of an event link.
struct LinkPayload
{
    MessageId mId{};
    u16 mSize = 0;
    void *mData = nullptr; // owned by the holder, who frees it with FreeHeap; null without payload
};

/// Creates the default payload for a new link. Returns false if there is no such kind, or if out of memory.
[[nodiscard]] bool MakeDefaultPayload(MessageId id, LinkPayload &outPayload);

/// How a link in level data describes its payload.
struct StoredPayloadInfo
{
    MessageId mId{};
    u16 mLength = 0;      // size in memory when it was written
    u32 mStoredSize = 0;  // bytes in the stream
    u32 mLinkVersion = 0; // version of the link's record
};

/// Reads a stored payload and always consumes all its bytes. Parts that the kind doesn't know keep their defaults. Old
/// messages may be converted to others. A message without a kind loses its payload, and becomes MessageId::None if it
/// had one.
[[nodiscard]] LinkPayload ReadMessagePayload(Stream &stream, const StoredPayloadInfo &info);

/// For links of version 8 and later. Writes nothing for a message without payload.
void WriteMessagePayload(Stream &stream, const LinkPayload &payload);
}
