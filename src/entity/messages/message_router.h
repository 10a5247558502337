#pragma once

// The one way that every message takes. Delivery happens inside the call, on the main thread, so anything may have
// changed when it returns: change your own state first, post last, and test IsEntityLive afterwards.
//
// Deliveries nest at most 21 deep. Messages for what doesn't exist are dropped without a word.

#include "entity/messages/entity_message.h"

namespace Kovra
{
class EntityObject;
struct GameSetup;

/// Stamps the message with the time, delivers and releases it. Null is fine.
void PostEntityMessage(EntityMessage *message);
/// The same for a message that has come from another machine, which keeps its time. `machine` has sent it: a slot of
/// machine_table.h on the host; 0, for the host, on a machine that has joined.
void PostReceivedMessage(EntityMessage *message, i32 machine);
/// The message stays the caller's, who may post it again. Only its address may have changed.
void RouteEntityMessage(EntityMessage &message, bool stamp = true);

/// Posts a message from an entity. kNoEntity: to itself.
void SendEntityMessage(const EntityObject &sender, EntityMessage *message, u32 address = kNoEntity);
/// Posts a reliable message from an entity to its client halves on all machines. False when there is none left.
bool SendToClientObjects(const EntityObject &sender, EntityMessage *message);
bool SendToClientObjects(const EntityObject &sender, MessageId id);
/// Delivers a message to the client object of its second id on one player's machine. kNoEntity: posts it normally.
void SendMessageToPlayerMachine(EntityMessage *message, EntityId player);

enum class Reliability : u8
{
    AsBefore,
    No,
    Yes,
};
/// Posts a copy to another address. The second id stays for kNoEntity. `stamp`: it takes the time of now.
void RepostEntityMessage(const EntityMessage &source, u32 address, EntityId secondId = kNoEntity,
                         Reliability reliability = Reliability::AsBefore, bool stamp = true);

/// While it lives, every post goes to the machine of this player alone.
class ForwardMessagesToPlayer
{
public:
    explicit ForwardMessagesToPlayer(EntityId player);
    ~ForwardMessagesToPlayer();
    ForwardMessagesToPlayer(const ForwardMessagesToPlayer &) = delete;
    ForwardMessagesToPlayer &operator=(const ForwardMessagesToPlayer &) = delete;

private:
    const EntityId mBefore;
};

/// What others do for messages. Each owner enters its function at start-up; null: nobody does it, or the game isn't
/// networked. A result of true means: handled.
struct MessageHooks
{
    /// Sees every message to an entity before the entity does.
    bool (*mWorldMessage)(const EntityMessage &message);

    /// For a client object that isn't there, when the message doesn't make one.
    bool (*mMissingClient)(const EntityMessage &message);

    // Network game: its connections and queues. They start when everything else of the game is set up, and end first.
    void (*mStartNetwork)(const GameSetup &setup);
    void (*mStopNetwork)();

    // Network game: queue a copy for other machines.
    void (*mSendToHost)(const EntityMessage &message);
    void (*mSendToMachine)(const EntityMessage &message, i32 slot); // see machine_table.h
    void (*mSendToAllClients)(const EntityMessage &message);
    /// Network game: true for a message to a client object that was destroyed after the message was sent.
    bool (*mIsTooLate)(const EntityMessage &message);
};
extern MessageHooks gMessageHooks;
}
