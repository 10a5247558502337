#pragma once

// Checks for the record of every class: it can be read back unchanged, and damaged data is harmless.

#include "core/streams/memory_stream.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"

#include <gtest/gtest.h>
#include <vector>

namespace Kovra
{
inline std::vector<u8> WriteRecord(const BaseEntity &entity)
{
    MemoryStream stream;
    entity.Write(stream);
    return {stream.GetData().begin(), stream.GetData().end()};
}

/// Reads the record whole, and cut at every length.
template <class T>
void CheckRecord(const T &entity)
{
    const std::vector<u8> bytes = WriteRecord(entity);
    for (u32 length = 0; length <= bytes.size(); ++length)
    {
        const std::vector<u8> part(bytes.begin(), bytes.begin() + length); // ends where its memory ends
        T copy(kNoEntity);
        MemoryStream stream(part.data(), length);
        copy.Read(stream);
        if (length == bytes.size())
        {
            EXPECT_FALSE(stream.HasFailed());
            EXPECT_EQ(stream.GetBytesLeft(), 0u);
            EXPECT_EQ(WriteRecord(copy), bytes);
        }
        else
        {
            EXPECT_TRUE(stream.HasFailed()) << length;
        }
    }
}

/// Reads the client half's creation data, also cut at every length, and sends empty messages of all kinds to both
/// halves.
inline void CheckMessages(BaseEntity &entity, std::initializer_list<MessageId> messages)
{
    entity.ReplicateState(kNoEntity, true);
    ClientObject *client = FindClientObject(entity.GetId());
    ASSERT_TRUE(client);
    for (const MessageId id : messages)
    {
        for (u32 size = 0; size <= 40; ++size)
        {
            EntityMessage *message = CreateEntityMessage(id, size);
            client->HandleMessage(*message);
            entity.HandleMessage(*message);
            ReleaseEntityMessage(message);
        }
    }
    for (u32 size = 0; size <= 200; ++size)
    {
        EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, size);
        client->HandleMessage(*message);
        ReleaseEntityMessage(message);
    }
}
}
