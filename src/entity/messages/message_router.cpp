/*
 * Routes entity messages by address, into handlers on this machine, through hooks to other
 * machines, or both. Posts end in RouteEntityMessage or, when meant for one player's machine, in
 * RouteToPlayerMachine; RouteByAddress then picks the destinations. The host decides for entities,
 * the game system and players, so other machines pass such messages on to it. Handlers run inside
 * the call and may post again, which is why shared counters limit depth and total. Routing may
 * rewrite the message's address. The posting functions release the message they are given, while
 * RouteEntityMessage leaves it to its caller.
 */
#include "entity/messages/message_router.h"

#include "core/console/print.h"
#include "core/threads/main_thread.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/remote_messages.h"
#include "entity/messages/system_messages.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kDeepestDelivery = 21;
constexpr u32 kMostDeliveries = 100'000;  // that one post may lead to: links can run in circles
constexpr u32 kWarningInterval = 300'000; // milliseconds

EntityId sForwardingPlayer = kNoEntity;
// Number of deliveries in progress, one inside the other. At 0 the next one is outermost.
u32 sDepth;
u32 sDeliveries; // since the outermost one began
bool sHasWarnedOfLoop;
u32 sNextPlayerWarning;
}

MessageHooks gMessageHooks;
// Decides on the host which messages from other machines are routed. While it is null, the host
// drops them all.
bool (*gMayBeSent)(const EntityMessage &message);
void (*gNoteToldToAll)(const EntityMessage &message);

/// Calls a handler. Calls nest, because handlers post messages.
template <class Function>
static bool Deliver(const EntityMessage &message, Function &&handle)
{
    // Everything that an outermost delivery sets off in nested handlers shares one count, so a
    // circle of links can't restart it.
    if (sDepth == 0)
    {
        sDeliveries = 0;
    }
    // Returns before either counter changes, which keeps the depth balanced. With 21 deliveries
    // open, the next is dropped, but its siblings may still run once one has returned.
    if (sDepth == kDeepestDelivery || sDeliveries == kMostDeliveries)
    {
        // Only the total limit is reported, and only the first time. Too deep a nesting is dropped
        // without a word.
        if (sDeliveries == kMostDeliveries && !sHasWarnedOfLoop)
        {
            sHasWarnedOfLoop = true;
            ConsolePrint(u"Entity messages loop: message %d of entity %d is dropped",
                         static_cast<u32>(message.mId),
                         message.mSecondId);
        }
        return false;
    }
    ++sDepth;
    ++sDeliveries;
    handle();
    --sDepth;
    return true;
}

// Don't use the object after this returns: its handler may have led to its destruction. False
// means that a limit was hit and the handler didn't run.
static bool DeliverToObject(EntityObject &object, const EntityMessage &message)
{
    object.Wake();
    return Deliver(message, [&] { object.HandleMessage(message); });
}

static bool DeliverToEntity(const EntityMessage &message)
{
    if (!RunsEntities())
    {
        return false;
    }
    // The hook comes before the lookup, so it also sees messages to entities that don't exist. If
    // it returns true, the entity never gets the message.
    if (gMessageHooks.mWorldMessage && gMessageHooks.mWorldMessage(message))
    {
        return true;
    }
    BaseEntity *entity = FindEntity(message.mAddress);
    return entity && DeliverToObject(*entity, message);
}

// Tries the object first, then the handling by class, and last the hook for missing clients.
// Returns false if the message was dropped.
static bool DeliverToClientObjectById(const EntityMessage &message)
{
    if (IsNetworkGame() && gMessageHooks.mIsTooLate && gMessageHooks.mIsTooLate(message))
    {
        return false;
    }
    if (ClientObject *object = FindClientObject(message.mSecondId))
    {
        return DeliverToObject(*object, message);
    }
    // An object that is leaving must not be brought back by a late message, except by one that
    // explicitly creates it.
    if (message.mSecondId == kNoEntity || IsWorldBeingTornDown() || // what had no id would never be found again
        (IsClientObjectLeaving(message.mSecondId) && message.mId != MessageId::CreateClient))
    {
        return false;
    }
    // These handlers run inside Deliver too, so that what they post counts towards the same
    // limits.
    return Deliver(message,
                   [&]
                   {
                       if (!HandleClassMessage(message) && gMessageHooks.mMissingClient)
                       {
                           gMessageHooks.mMissingClient(message);
                       }
                   });
}

// The address becomes the player's own id before the handler sees the message. A player without an
// object here is skipped.
static void DeliverToPlayerObject(EntityMessage &message)
{
    message.mAddress = message.mSecondId;
    if (PlayerObjectBase *player = GetPlayerObjects().FindClassInstance(message.mSecondId))
    {
        DeliverToObject(*player, message);
    }
}

static void DeliverToPlayerObjects(const EntityMessage &message, EntityId exceptFor)
{
    for (PlayerObjectBase *player : GetPlayerObjects())
    {
        // A refusal means that a limit is reached. It would refuse the remaining players as well,
        // so the loop ends.
        if (player->GetId() != exceptFor && !DeliverToObject(*player, message))
        {
            return;
        }
    }
}

static void SendToHost(const EntityMessage &message)
{
    if (IsNetworkGame() && gMessageHooks.mSendToHost)
    {
        gMessageHooks.mSendToHost(message);
    }
}

static void SendToMachine(const EntityMessage &message, i32 slot)
{
    if (IsNetworkGame() && gMessageHooks.mSendToMachine)
    {
        gMessageHooks.mSendToMachine(message, slot);
    }
}

// Does nothing except on the host. Other machines run the same cases of RouteByAddress for
// messages they receive, and this keeps them from sending those on again.
static void SendToAllClients(const EntityMessage &message)
{
    if (IsNetworkGame() && IsHost() && gMessageHooks.mSendToAllClients)
    {
        gMessageHooks.mSendToAllClients(message);
    }
}

static void NoteToldToAll(const EntityMessage &message)
{
    if (IsNetworkGame() && IsHost() && gNoteToldToAll)
    {
        gNoteToldToAll(message);
    }
}

/// Sends to the services of the other machines, and with `here` of this one too. Leaves out the machine of one player.
static void RouteToMachines(EntityMessage &message, bool here, EntityId exceptForPlayer)
{
    // The receiving machine routes by this address again, so it has to name the service there and
    // not the group of machines, or the message would spread anew.
    message.mAddress = ToEngineSystem;
    NoteToldToAll(message);
    for (const i32 slot : GetMachineSlots())
    {
        if (slot != 0 && !HoldsPlayer(GetMachine(slot), exceptForPlayer))
        {
            SendToMachine(message, slot);
        }
    }
    // The local service comes last, so messages that it posts in turn are sent after this one.
    if (here && KeepsClientObjects() && !HoldsPlayer(GetMachine(0), exceptForPlayer))
    {
        HandleEngineSystemMessage(message);
    }
}

static void WarnOfMissingPlayer(EntityId player)
{
    const u32 now = gFrameTimer.mMilliseconds;
    // The signed difference survives the wrap of the millisecond counter. With now at
    // 4,294,900,000 the next warning is due at 232,704; at 4,294,950,000 the difference is
    // -250,000, so it stays silent, where a plain comparison would warn. 0 means no warning yet
    // and needs its own test, since a large counter would otherwise look early.
    if (sNextPlayerWarning != 0 && static_cast<i32>(now - sNextPlayerWarning) < 0)
    {
        return;
    }
    sNextPlayerWarning = now + kWarningInterval;
    ConsolePrint(
        u"client machine with Guid %d does not exist. Known machines (%d) have players:-", player, GetPlayerCapacity());
    for (const i32 slot : GetMachineSlots())
    {
        if (GetMachine(slot).mPlayerCount != 0)
        {
            ConsolePrint(u"%d: %d", slot, GetMachine(slot).mPlayers[0]);
        }
    }
    ConsolePrint(u"This message will not be displayed again for at least 5 minutes");
}

static void RouteToMachineOfPlayer(EntityMessage &message)
{
    message.mAddress = ToEngineSystem;
    const i32 slot = FindMachineOfPlayer(message.mSecondId);
    if (slot == 0)
    {
        HandleEngineSystemMessage(message);
    }
    else if (slot != kNoMachine)
    {
        SendToMachine(message, slot);
    }
    else
    {
        WarnOfMissingPlayer(message.mSecondId);
    }
}

// Only the host looks up the player's machine. Others hand the message over with its address
// unchanged, and the host repeats this step. An unknown player means that the message is dropped.
static void RouteToPlayer(EntityMessage &message)
{
    if (!IsHost())
    {
        SendToHost(message);
        return;
    }
    const i32 slot = FindMachineOfPlayer(message.mSecondId);
    if (slot == 0)
    {
        DeliverToPlayerObject(message);
    }
    else if (slot != kNoMachine)
    {
        // With ToPlayer left in place, the receiving machine, not being the host, would send the
        // message straight back.
        message.mAddress = ToPlayerHere;
        SendToMachine(message, slot);
    }
}

static void RouteByAddress(EntityMessage &message)
{
    // A received message passes through here again on its new machine, so each case must suit both
    // sides. Any value that isn't listed is taken as an entity's id.
    switch (message.mAddress)
    {
    case ToGameSystem:
        IsHost() ? static_cast<void>(HandleGameSystemMessage(message)) : SendToHost(message);
        return;
    case ToEngineSystem:
        HandleEngineSystemMessage(message);
        return;
    case ToClientObjects:
        if (KeepsClientObjects())
        {
            DeliverToClientObjectById(message);
        }
        SendToAllClients(message);
        return;
    case ToPlayer:
        RouteToPlayer(message);
        return;
    case ToPlayerHere:
        DeliverToPlayerObject(message);
        return;
    case ToAllPlayers:
        NoteToldToAll(message);
        DeliverToPlayerObjects(message, kNoEntity);
        SendToAllClients(message);
        return;
    case ToOtherPlayers:
        // The second id travels with the message, so each machine leaves out the same player.
        DeliverToPlayerObjects(message, message.mSecondId);
        SendToAllClients(message);
        return;
    case ToGameAndAllMachines:
        // The game system handles the message first, under its own address. RouteToMachines then
        // replaces the address for the services.
        message.mAddress = ToGameSystem;
        HandleGameSystemMessage(message);
        RouteToMachines(message, true, kNoEntity);
        return;
    case ToAllMachines:
    case ToOtherMachines:
        // The comparison is evaluated before the call, and so before RouteToMachines overwrites
        // the address.
        RouteToMachines(message, message.mAddress == ToAllMachines, kNoEntity);
        return;
    case ToMachinesWithoutPlayer:
        RouteToMachines(message, true, message.mSecondId);
        return;
    case ToMachineOfPlayer:
        RouteToMachineOfPlayer(message);
        return;
    default:
        IsHost() ? static_cast<void>(DeliverToEntity(message)) : SendToHost(message);
        return;
    }
}

/// Sends to the client object of the second id on one player's machine, whatever the address says.
static void RouteToPlayerMachine(EntityMessage &message, EntityId player)
{
    // Stamps even if the caller of RouteEntityMessage asked to keep the old time.
    message.mTimeStamp = gFrameTimer.mGameClock;
    const i32 slot = FindMachineOfPlayer(player);
    if (slot == 0)
    {
        DeliverToClientObjectById(message);
    }
    else if (slot != kNoMachine)
    {
        SendToMachine(message, slot);
    }
}

void RouteEntityMessage(EntityMessage &message, bool stamp)
{
    CheckMainThread();
    // Forwarding overrides every address. It also catches what handlers post while it is active.
    if (sForwardingPlayer != kNoEntity)
    {
        RouteToPlayerMachine(message, sForwardingPlayer);
        return;
    }
    if (stamp)
    {
        message.mTimeStamp = gFrameTimer.mGameClock;
    }
    RouteByAddress(message);
}

void PostEntityMessage(EntityMessage *message)
{
    if (message)
    {
        RouteEntityMessage(*message);
        // The message goes back as soon as routing ends, so a handler that needs it later must
        // keep a copy.
        ReleaseEntityMessage(message);
    }
}

/// Handlers ignore what is older than the last one, so a stamp from the future would silence all that follows.
static void CorrectTimeStamp(EntityMessage &message)
{
    const f32 now = gFrameTimer.mGameClock;
    // NaN fails every comparison and so needs the separate test. At clock 90, a stamp of 95
    // becomes 90, while 88 stays.
    if (!std::isfinite(message.mTimeStamp) || message.mTimeStamp > now)
    {
        message.mTimeStamp = now;
    }
}

void PostReceivedMessage(EntityMessage *message, i32 machine)
{
    if (!message)
    {
        return;
    }
    // Tests the number first, because only a positive one is looked up as a sender's slot. The
    // machine's first player stands for the whole machine.
    const bool hasPlayer = machine > 0 && GetMachine(machine).mPlayerCount != 0;
    message->mSenderMachine = machine;
    message->mSenderPlayer = hasPlayer ? GetMachine(machine).mPlayers[0] : kNoEntity;
    // Stamps from the host are kept as they are, even if they lie ahead of the local clock.
    if (machine != 0)
    {
        CorrectTimeStamp(*message);
    }
    // A machine that has joined listens to the host alone.
    if (machine == 0 || (IsHost() && gMayBeSent && gMayBeSent(*message)))
    {
        RouteEntityMessage(*message, false);
    }
    ReleaseEntityMessage(message);
}

void SendEntityMessage(const EntityObject &sender, EntityMessage *message, u32 address)
{
    if (!message)
    {
        return;
    }
    // The second id names the sender, which is how ToClientObjects finds the matching client
    // object.
    message->mAddress = address == kNoEntity ? sender.GetId() : address;
    message->mSecondId = sender.GetId();
    // A class that the caller has already set is kept.
    if (message->mSenderClass == 0)
    {
        message->mSenderClass = sender.GetClassId();
    }
    PostEntityMessage(message);
}

void SendReliably(const EntityObject &sender, EntityMessage *message, u32 address)
{
    if (message)
    {
        message->mReliable = true;
        SendEntityMessage(sender, message, address);
    }
}

bool SendToClientObjects(const EntityObject &sender, EntityMessage *message)
{
    // Noted beforehand, because the message is released by the time the call returns. True says
    // that there was a message, not that anyone received it.
    const bool isPosted = message != nullptr;
    SendReliably(sender, message, ToClientObjects);
    return isPosted;
}

bool SendToClientObjects(const EntityObject &sender, MessageId id)
{
    return SendToClientObjects(sender, CreateEntityMessage(id));
}

void SendMessageToPlayerMachine(EntityMessage *message, EntityId player)
{
    if (player == kNoEntity)
    {
        PostEntityMessage(message);
    }
    else if (message)
    {
        RouteToPlayerMachine(*message, player);
        ReleaseEntityMessage(message);
    }
}

void RepostEntityMessage(const EntityMessage &source, u32 address, EntityId secondId, Reliability reliability,
                         bool stamp)
{
    // Routing may rewrite the address, so it works on a copy and the source stays as it was.
    // Without a copy nothing is sent.
    EntityMessage *copy = CloneEntityMessage(source);
    if (!copy)
    {
        return;
    }
    copy->mAddress = address;
    if (secondId != kNoEntity)
    {
        copy->mSecondId = secondId;
    }
    if (reliability != Reliability::AsBefore)
    {
        copy->mReliable = reliability == Reliability::Yes;
    }
    RouteEntityMessage(*copy, stamp);
    ReleaseEntityMessage(copy);
}

// Remembers the player set before, so scopes can nest, provided they end in reverse order. An
// inner scope with kNoEntity suspends forwarding until it ends.
ForwardMessagesToPlayer::ForwardMessagesToPlayer(EntityId player) : mBefore(sForwardingPlayer)
{
    sForwardingPlayer = player;
}

ForwardMessagesToPlayer::~ForwardMessagesToPlayer()
{
    sForwardingPlayer = mBefore;
}
}
