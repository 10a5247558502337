#include "game/characters/player_results.h"

#include "core/containers/hash_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/characters/character_types.h"
#include "game/moves/player/player_object.h"

namespace Kovra
{
static HashTable<PlayerResultsPayload> sResults{16};

void TellPlayerResults(const PlayerResultsPayload &results)
{
    if (EntityMessage *message = CreateEntityMessage(MessageId::PlayerResults, results, kPlayerInfoClass))
    {
        message->mAddress = message->mSecondId = GetLocalPlayerEntityId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

const PlayerResultsPayload *FindPlayerResults(EntityId player)
{
    return sResults.FindHashEntry(player);
}

void TakePlayerResults(EntityId player, const PlayerResultsPayload &results)
{
    if (PlayerResultsPayload *known = sResults.FindHashEntry(player))
    {
        *known = results;
    }
    else
    {
        sResults.InsertHashEntry(player, results);
    }
}

void ClearPlayerResults()
{
    sResults.ClearHashTable();
}
}
