#include "game/moves/framework/move_requests.h"

#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
static bool Post(EntityId character, MessageId id, const void *request, u32 size)
{
    EntityMessage *message = CreateEntityMessage(id, size);
    if (!message)
    {
        return false;
    }
    __builtin_memcpy(message->mPayload, request, size);
    message->mAddress = message->mSecondId = character;
    message->mReliable = true;
    // A guest's machine doesn't wait for the host to send it back.
    ClientObject *here = id == MessageId::RequestMove && !RunsEntities() ? FindClientObject(character) : nullptr;
    if (here)
    {
        here->HandleMessage(*message);
        static_cast<MoveRequestPayload *>(message->mPayload)->mFlags |= MoveAnnounced;
    }
    PostEntityMessage(message);
    return true;
}

bool PostMoveRequest(EntityId character, const MoveRequestPayload &request, u32 size)
{
    return Post(character, MessageId::RequestMove, &request, size);
}

bool RequestMove(EntityId character, NameHash move)
{
    MoveRequestPayload request;
    request.mMove = move;
    return PostMoveRequest(character, request, sizeof(request));
}

bool RequestMoveEnd(EntityId character)
{
    const MoveRequestPayload request;
    return Post(character, MessageId::EndMove, &request, sizeof(request));
}
}
