#include "net/game/network_game.h"

#include "core/console/print.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/network/message_queues.h"
#include "entity/messages/network/missing_clients.h"
#include "entity/messages/system_messages.h"
#include "game/characters/guest_requests.h"
#include "game/characters/player_spawn.h"
#include "net/game/joining_players.h"
#include "net/packets/driver.h"
#include "net/packets/game_messages.h"
#include "net/replication/replication.h"
#include "play/disconnect_reason.h"
#include "play/level_state.h"

#include <cstring>
#include <new>

namespace Kovra
{
namespace
{
char sHostAddress[64];
u16 sPort;

class NetworkGame final : ConnectedGame, MessageCarrier, ReplicationGame
{
public:
    explicit NetworkGame(u32 machines) : mQueues(*this, machines) {}

    bool Start(const GameSetup &setup);

    void SendToMachine(const EntityMessage &message, i32 slot) { mQueues.QueueForMachine(slot, message); }
    void SendToAllClients(const EntityMessage &message);

    NetworkDriver mDriver{*this};
    MessageQueues mQueues;
    ReceivedMessages mReceived;
    ReplicationSender mSender{*this};
    ReplicationReceiver mReceiver;

private:
    // ConnectedGame
    u32 GetMachineLimit() const override { return mMachineLimit; }
    u32 GetMachineCount() const override { return GetMachineSlots().mCount; }
    u32 GetPlayerLimit() const override { return GetPlayerCapacity(); }
    Span<const EntityId> GetPlayers() const override { return Kovra::GetPlayers(); }
    i32 FindMachine(EntityId player) const override { return FindMachineOfPlayer(player); }
    /// Without a lobby anybody may join.
    DisconnectReason CheckJoiner(const NetAddress &, const ConnectionRequest &) const override
    {
        return DisconnectReason::None;
    }
    i32 AddJoiner(const ConnectionRequest &request) override { return AddMachine(request.mPlayerCount); }
    void OnJoined(i32 slot) override;
    void OnMachineLost(i32 slot) override;
    void ReceiveGameMessage(i32 machine, const GameMessageHeader &header, Span<const u8> data,
                            bool isReliable) override;
    bool IsLevelRunning() const override;
    // Lobbies will show the pings, and let the game be found.
    void ApplyPingList(Span<const PlayerPing>) override {}
    Span<const u8> DescribeHost(const FindHostsMessage &, HostInformationMessage &) override { return {}; }

    // MessageCarrier
    void CarryMessage(i32 machine, const EntityMessage &message) override
    {
        mDriver.SendGameMessageToSlot(machine, message);
    }

    // ReplicationGame
    void ListPlayers(DynamicArray<ReplicationPlayer> &outPlayers) const override;
    bool FindPosition(EntityId entity, Vector3 &outPosition) const override;
    void SendToPlayer(EntityId player, const EntityMessage &message) override
    {
        mDriver.SendGameMessageToSlot(FindMachineOfPlayer(player), message);
    }

    u32 mMachineLimit = 1;
};

NetworkGame *sGame;
}

bool NetworkGame::Start(const GameSetup &setup)
{
    mMachineLimit = setup.mIsHost ? setup.mMachineSlots : 1;
    if (!mDriver.StartConnections(new (std::nothrow) SocketTransport, sPort))
    {
        return false;
    }
    if (setup.mIsHost)
    {
        return mDriver.StartHosting(false);
    }
    NetAddress address;
    u16 port;
    TextToAddress(sHostAddress, AddressMode::IPv4, address, port);
    mDriver.ConnectToHost(address, port);
    return true;
}

// Machines that come and go

void NetworkGame::OnJoined(i32 slot)
{
    const EntityId player = AllotPlayerId();
    AddPlayerToMachine(player, slot);
    EntityMessage *message = CreateEntityMessage(MessageId::AssignMachineId, WordPayload{player});
    if (message)
    {
        message->mAddress = ToMachineOfPlayer;
        message->mSecondId = player;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void NetworkGame::OnMachineLost(i32 slot)
{
    const MachineRecord machine = GetMachine(slot);
    mQueues.ForgetMachine(slot);
    mReceived.ForgetMachine(slot);
    for (u32 i = 0; i < machine.mPlayerCount; ++i)
    {
        ForgetJoiningPlayer(machine.mPlayers[i]);
    }
    DismissMachine(slot);
}

// Messages

void NetworkGame::SendToAllClients(const EntityMessage &message)
{
    if (mSender.ReplicateMessage(message))
    {
        return;
    }
    for (const EntityId player : Kovra::GetPlayers())
    {
        const i32 slot = FindMachineOfPlayer(player);
        if (slot > 0 && IsPlayerInWorld(player))
        {
            mQueues.QueueForMachine(slot, message);
        }
    }
}

void NetworkGame::ReceiveGameMessage(i32 machine, const GameMessageHeader &header, Span<const u8> data, bool isReliable)
{
    EntityMessage *message = CreateEntityMessage(MessageId(header.mId), data.mCount, header.mSenderClass);
    if (!message)
    {
        return;
    }
    message->mAddress = header.mAddress;
    message->mSecondId = header.mSecondId;
    message->mTimeStamp = header.mTimeStamp;
    message->mReliable = isReliable;
    if (data.mCount != 0)
    {
        memcpy(message->mPayload, data.mData, data.mCount);
    }
    mReceived.Receive(message, machine);
}

/// From the moment on when this machine has loaded the level, and is told what has happened in it.
bool NetworkGame::IsLevelRunning() const
{
    const LevelState state = GetLevelState();
    return (state >= LevelState::WaitForPlayers && state <= LevelState::Play) || state == LevelState::Results;
}

// States

void NetworkGame::ListPlayers(DynamicArray<ReplicationPlayer> &outPlayers) const
{
    for (const EntityId player : Kovra::GetPlayers())
    {
        if (FindMachineOfPlayer(player) <= 0 || !IsPlayerInWorld(player))
        {
            continue;
        }
        ReplicationPlayer entry = {player};
        const EntityId character = FindPlayerCharacter(player);
        entry.mHasPosition = character != kNoEntity && FindPosition(character, entry.mPosition);
        outPlayers.GrowAndAppend(entry);
    }
}

bool NetworkGame::FindPosition(EntityId entity, Vector3 &outPosition) const
{
    const BaseEntity *object = FindEntity(entity);
    return object && object->GetPosition(outPosition);
}

static void DeliverReplicatedState(EntityMessage &message)
{
    RouteEntityMessage(message, false);
}

static bool TakeReplicatedStates(const EntityMessage &message)
{
    if (sGame && !IsHost())
    {
        sGame->mReceiver.DecodeReplicationBatch(message, DeliverReplicatedState);
    }
    return true;
}

// Start and stop

static void StartGame(const GameSetup &setup)
{
    sGame = new (std::nothrow) NetworkGame(setup.mIsHost ? setup.mMachineSlots + 1 : 1);
    if (!sGame || !sGame->Start(setup))
    {
        ConsolePrint(u"The network game has no connection");
    }
}

static void StopGame()
{
    if (sGame)
    {
        sGame->mQueues.FlushAllQueues();
    }
    delete sGame;
    sGame = nullptr;
    ForgetJoiningPlayers();
}

void StartNetworkGames()
{
    sHostAddress[0] = 0;
    sPort = 0;
    RegisterConnectionSettings();
    StartMissingClients();
    StartJoiningPlayers();
    SetEngineMessageHandler(MessageId::ReplicatedState, TakeReplicatedStates);
    gMessageHooks.mStartNetwork = StartGame;
    gMessageHooks.mStopNetwork = StopGame;
    gMessageHooks.mSendToHost = [](const EntityMessage &message)
    {
        if (message.mId == MessageId::PlayerReady)
        {
            WaitForHost();
        }
        sGame ? sGame->SendToMachine(message, 0) : void();
    };
    gMessageHooks.mSendToMachine = [](const EntityMessage &message, i32 slot)
    { sGame ? sGame->SendToMachine(message, slot) : void(); };
    gMessageHooks.mSendToAllClients = [](const EntityMessage &message)
    { sGame ? sGame->SendToAllClients(message) : void(); };
    gEntityHooks.mForgetReplication = [](EntityId id)
    {
        if (sGame)
        {
            sGame->mSender.ForgetEntityReplicationState(id);
            sGame->mReceiver.ForgetEntityReplicationState(id);
        }
    };
}

void StopNetworkGames()
{
    SetEngineMessageHandler(MessageId::ReplicatedState, nullptr);
    StopJoiningPlayers();
}

void SetGameHost(const char *address)
{
    strncpy(sHostAddress, address, sizeof sHostAddress - 1);
}

void SetGamePort(u16 port)
{
    sPort = port;
}

NetworkDriver *GetNetworkDriver()
{
    return sGame ? &sGame->mDriver : nullptr;
}

f32 GetNetworkLatency()
{
    return sGame ? sGame->mDriver.GetLatency() : 0;
}

DisconnectReason GetNetworkEnd()
{
    const bool isOut = sGame && !IsHost() && sGame->mDriver.GetConnectState() == ConnectState::None;
    return isOut ? sGame->mDriver.GetDisconnectReason() : DisconnectReason::None;
}

// Steps

void UpdateNetworkConnections()
{
    if (sGame)
    {
        sGame->mDriver.UpdateNetwork();
    }
}

void PostMessagesOfOthers()
{
    if (sGame)
    {
        sGame->mReceived.Post(GetNetworkLatency() / 2);
    }
}

void SendChangedStates()
{
    if (sGame && IsHost())
    {
        sGame->mSender.SendChanges();
    }
}

void SendQueuedMessages()
{
    if (sGame)
    {
        sGame->mQueues.FlushAllQueues();
    }
}

void ForgetReplicatedStates()
{
    if (sGame)
    {
        sGame->mSender.Clear();
        sGame->mReceiver.Clear();
    }
}
}
