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
    ToPlayerHere = 4,             // the player object of the second id, on this machine only
    ToAllPlayers = 5,             // all player objects
    ToOtherPlayers = 6,           // all but that of the second id
    ToGameAndAllMachines = 7,     // game system here, and the services of all machines
    ToAllMachines = 8,            // services of all machines
    ToOtherMachines = 9,          // services of all but this one
    ToMachinesWithoutPlayer = 10, // services of all that don't hold the player of the second id
    ToMachineOfPlayer = 11,       // services of the one that does
    ToInteractingEntity = 500,    // the entity that uses the interaction trigger of the second id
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
    bool mReliable = false;   // always arrives at other machines, and in order

    // The actual sender, whatever the message says: see MayActForPlayer. A copy keeps the sender of its source.
    i32 mSenderMachine = 0;             // slot in machine_table.h; 0: this machine, or the host if it has joined a game
    EntityId mSenderPlayer = kNoEntity; // the first player of another machine

    /// Returns null if the payload is shorter than T, as it may come from another machine.
    template <class T>
    const T *GetPayload() const
    {
        return mPayloadSize >= sizeof(T) ? static_cast<const T *>(mPayload) : nullptr;
    }
};

/// Returns null before a game is set up, and if 1000 messages are in use: the caller then posts nothing. The payload is
/// zeroed. Posting a message passes on ownership; release a message that isn't posted with ReleaseEntityMessage.
[[nodiscard]] EntityMessage *CreateEntityMessage(MessageId id, u32 payloadSize = 0, u16 senderClass = 0);

/// Creates a message with a copy of the payload.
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

/// May also be called after the game has ended, and with null.
void ReleaseEntityMessage(EntityMessage *message);

/// Copies the message and its payload, so that the copy may be kept. Returns null like CreateEntityMessage.
[[nodiscard]] EntityMessage *CloneEntityMessage(const EntityMessage &source);

// Machines may send anything, so a handler that acts for a player checks the sender first. A machine that has joined a
// game trusts all messages it receives: they come from itself or from the host.

/// For messages that only the host may send.
bool IsSentByHost(const EntityMessage &message);
/// Returns true if the message comes from the machine on which this player plays, or from the host. For kNoEntity, the
/// player id of entities without a player, only the host may act.
bool MayActForPlayer(const EntityMessage &message, EntityId player);

u32 GetMessagesInUse();

// Called at the start and the end of a game.
void OpenMessagePool();
void CloseMessagePool();
}
