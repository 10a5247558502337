#pragma once

// Entities affect one another, their client halves and other machines by messages alone:
//
//     if (EntityMessage *message = CreateEntityMessage(MessageId::SetTarget, TargetPayload{target}))
//     {
//         SendEntityMessage(*this, message, spawner);
//     }
//
// message_ids.h names the messages and their payloads, message_router.h posts them. Main thread.

#include "core/types.h"
#include "entity/messages/message_ids.h"

#include <type_traits>

namespace Kovra
{
/// Where a message goes. Any other address is an entity's id.
enum MessageAddress : u32
{
    ToGameSystem = 0,             // the rules of the game, on the host
    ToEngineSystem = 1,           // services of this machine
    ToClientObjects = 2,          // the client object of the second id, here and on every client
    ToPlayer = 3,                 // the player object of the second id, wherever it is
    ToPlayerHere = 4,             // the same, on this machine
    ToAllPlayers = 5,             // all player objects
    ToOtherPlayers = 6,           // all but that of the second id
    ToGameAndAllMachines = 7,     // game system here, and the services of all machines
    ToAllMachines = 8,            // services of all machines
    ToOtherMachines = 9,          // services of all but this one
    ToMachinesWithoutPlayer = 10, // services of all that don't hold the player of the second id
    ToMachineOfPlayer = 11,       // services of the one that does
    ToInteractingEntity = 500,    // whom the interaction trigger of the second id serves
};

struct EntityMessage
{
    u32 mAddress = kNoEntity;
    EntityId mSecondId = kNoEntity; // the sender, unless the address says something else
    MessageId mId{};
    u16 mSenderClass = 0;
    u32 mPayloadSize = 0;
    void *mPayload = nullptr; // null without payload
    f32 mTimeStamp = 0;       // game clock
    bool mReliable = false;   // crosses the network for certain, and in order

    // Who sent it, whatever the message says: see MayActForPlayer. A copy has the sender of its source.
    i32 mSenderMachine = 0; // machine_table.h; 0: this one, or the host of the game that this one has joined
    EntityId mSenderPlayer = kNoEntity; // the first player of another machine

    /// Null when the payload is shorter than T: it may come from another machine.
    template <class T>
    const T *GetPayload() const
    {
        return mPayloadSize >= sizeof(T) ? static_cast<const T *>(mPayload) : nullptr;
    }
};

/// Null before a game is set up and when 1000 messages are in use: the caller then posts nothing. The payload is
/// zeroed. Whoever posts the message hands it over; ReleaseEntityMessage takes back what isn't posted.
[[nodiscard]] EntityMessage *CreateEntityMessage(MessageId id, u32 payloadSize = 0, u16 senderClass = 0);

/// The same with a copy of the payload.
template <class T>
requires(std::is_class_v<T> &&std::is_trivially_copyable_v<T>)
    [[nodiscard]] EntityMessage *CreateEntityMessage(MessageId id, const T &payload, u16 senderClass = 0)
{
    EntityMessage *message = CreateEntityMessage(id, sizeof(T), senderClass);
    if (message)
    {
        __builtin_memcpy(message->mPayload, &payload, sizeof(T));
    }
    return message;
}

/// Safe also after the game has ended. Null is fine.
void ReleaseEntityMessage(EntityMessage *message);

/// With a payload of its own, so that it may be kept. Null as above.
[[nodiscard]] EntityMessage *CloneEntityMessage(const EntityMessage &source);

// Machines may send whatever they like, so a handler that does something in somebody's name asks first. A machine that
// has joined a game trusts whatever reaches it: that comes from itself or from the host.

/// For what only the host decides.
bool IsSentByHost(const EntityMessage &message);
/// True for the machine on which this player plays, and for the host. kNoEntity, the player of what nobody steers: only
/// for the host.
bool MayActForPlayer(const EntityMessage &message, EntityId player);

u32 GetMessagesInUse();

// For the start and the end of a game.
void OpenMessagePool();
void CloseMessagePool();
}
