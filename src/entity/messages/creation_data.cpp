#include "entity/messages/creation_data.h"

#include "core/streams/memory_stream.h"
#include "entity/core/base_entity.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
void SendCreationData(const BaseEntity &entity, const MemoryStream &data, EntityId player, bool reliable)
{
    const Span<const u8> bytes = data.GetData();
    EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, bytes.mCount, entity.GetClassId());
    if (!message)
    {
        return;
    }
    if (bytes.mCount)
    {
        __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
    }
    message->mAddress = ToClientObjects;
    message->mSecondId = entity.GetId();
    message->mReliable = reliable;
    SendMessageToPlayerMachine(message, player);
}
}
