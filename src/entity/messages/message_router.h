#pragma once

// Routes all messages. They are delivered inside the call, on the main thread, so anything may have changed when it
// returns: change your own state first, post last, and test IsEntityLive afterwards.
//
// Deliveries nest at most 21 deep. Messages to anything that doesn't exist are dropped silently.

#include "entity/messages/entity_message.h"

namespace Kovra
{
class EntityObject;
struct GameSetup;

/// Stamps the message with the time, delivers it and releases it. Accepts null.
void PostEntityMessage(EntityMessage *message);
/// Posts a message from another machine, which keeps its time stamp. `machine` is the sender: on the host its slot in
/// machine_table.h, on other machines 0 for the host.
void PostReceivedMessage(EntityMessage *message, i32 machine);
/// Delivers the message without taking ownership, so the caller may post it again. Only its address may have changed.
void RouteEntityMessage(EntityMessage &message, bool stamp = true);

/// Posts a message from an entity. kNoEntity sends it to the entity itself.
void SendEntityMessage(const EntityObject &sender, EntityMessage *message, u32 address = kNoEntity);
/// Posts a reliable message from an entity to its client halves on all machines. Returns false if no free message is
/// left.
bool SendToClientObjects(const EntityObject &sender, EntityMessage *message);
bool SendToClientObjects(const EntityObject &sender, MessageId id);
/// Delivers a message to the client object of its second id on one player's machine. For kNoEntity, posts it normally.
void SendMessageToPlayerMachine(EntityMessage *message, EntityId player);

enum class Reliability : u8
{
    AsBefore,
    No,
    Yes,
};
/// Posts a copy to another address. kNoEntity keeps the second id. `stamp` gives it the current time.
void RepostEntityMessage(const EntityMessage &source, u32 address, EntityId secondId = kNoEntity,
                         Reliability reliability = Reliability::AsBefore, bool stamp = true);

/// While it exists, every message is sent to this player's machine only.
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

/// Services for message routing. Each owner sets its function at start-up; null if there is none, or if the game isn't
/// networked. Functions that return a bool return true if they handled the message.
struct MessageHooks
{
    /// Called for every message to an entity before the entity receives it.
    bool (*mWorldMessage)(const EntityMessage &message);

    /// Called for messages to a missing client object, unless they create it.
    bool (*mMissingClient)(const EntityMessage &message);

    // Network game: start and stop its connections and queues. They start after everything else in the game is set up,
    // and stop first.
    void (*mStartNetwork)(const GameSetup &setup);
    void (*mStopNetwork)();

    // Network game: queue a copy for other machines.
    void (*mSendToHost)(const EntityMessage &message);
    void (*mSendToMachine)(const EntityMessage &message, i32 slot); // see machine_table.h
    void (*mSendToAllClients)(const EntityMessage &message);
    /// Network game: returns true if the message is for a client object that was destroyed after the message was sent.
    bool (*mIsTooLate)(const EntityMessage &message);
};
extern MessageHooks gMessageHooks;
}
