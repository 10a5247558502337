#include "net/game/network_game.h"

#include "core/console/print.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/network/message_queues.h"
#include "entity/messages/network/missing_clients.h"
#include "entity/messages/system_messages.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/guest_requests.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/objects/containers/container_entity.h"
#include "net/game/joining_players.h"
#include "net/game/lobby_game.h"
#include "net/links/socket_links.h"
#include "net/packets/driver.h"
#include "net/packets/game_messages.h"
#include "net/replication/replication.h"
#include "play/disconnect_reason.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/selected_level.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <new>

namespace Kovra
{
namespace
{
char sHostAddress[64];
u16 sPort;

/// Describes this game to players who search for games.
struct GameDescription
{
    u32 mSize = sizeof(GameDescription);
    char mLevel[96] = {}; // path of its file
    char mTitle[32] = {}; // unused without a lobby
    u32 mMode = 0;
};
static_assert(sizeof(GameDescription) == 136);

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
    DisconnectReason mPutOutFor = DisconnectReason::None; // why the host has removed this machine
    PlayerPing mPings[16];                                // of all players; the first mPingCount are valid
    u32 mPingCount = 0;

private:
    // ConnectedGame
    u32 GetMachineLimit() const override { return mMachineLimit; }
    u32 GetMachineCount() const override { return GetMachineSlots().mCount; }
    u32 GetPlayerLimit() const override { return GetPlayerCapacity(); }
    Span<const EntityId> GetPlayers() const override { return Kovra::GetPlayers(); }
    i32 FindMachine(EntityId player) const override { return FindMachineOfPlayer(player); }
    /// Anybody may join if there is no lobby.
    DisconnectReason CheckJoiner(const NetAddress &address, const ConnectionRequest &) const override
    {
        return IsLobbyGame() ? CheckLobbyJoiner(address.mUser) : DisconnectReason::None;
    }
    i32 AddJoiner(const ConnectionRequest &request) override { return AddMachine(request.mPlayerCount); }
    void OnJoined(i32 slot) override;
    void OnMachineLost(i32 slot) override;
    void OnSilenceOver(i32 slot) override;
    void ReceiveGameMessage(i32 machine, const GameMessageHeader &header, Span<const u8> data,
                            bool isReliable) override;
    bool HasRoomFor(i32 machine) const override { return mReceived.HasRoomFor(machine, true); }
    bool IsLevelRunning() const override;
    void ApplyPingList(Span<const PlayerPing> pings) override
    {
        mPingCount = std::min(pings.mCount, u32(std::size(mPings)));
        std::copy_n(pings.mData, mPingCount, mPings);
        for (const PlayerPing &ping : pings)
        {
            NoteLobbyPing(ping.mPlayer, ping.mRoundTrip);
        }
    }
    Span<const u8> DescribeHost(const FindHostsMessage &question, HostInformationMessage &answer) override;

    // MessageCarrier
    void CarryMessage(i32 machine, const EntityMessage &message) override
    {
        mDriver.SendGameMessageToSlot(machine, message);
    }

    // ReplicationGame
    void ListPlayers(DynamicArray<ReplicationPlayer> &outPlayers) const override;
    bool FindPosition(EntityId entity, Vector3 &outPosition) const override;
    /// Queues the message, to share a packet with others.
    void SendToPlayer(EntityId player, const EntityMessage &message) override
    {
        mQueues.QueueForMachine(FindMachineOfPlayer(player), message);
    }

    u32 mMachineLimit = 1;
    GameDescription mDescription;
};

NetworkGame *sGame;
}

bool NetworkGame::Start(const GameSetup &setup)
{
    // A dedicated host doesn't take a player's place.
    mMachineLimit = setup.mIsHost ? setup.mMachineSlots + (setup.mLocalPlayerCount == 0) : 1;
    Transport *transport =
        IsLobbyGame() ? MakeLobbyTransport() : new (std::nothrow) SocketTransport(GetListeningAddress(false));
    if (!mDriver.StartConnections(transport, sPort))
    {
        return false;
    }
    if (setup.mIsHost)
    {
        return mDriver.StartHosting(!IsLobbyGame()); // lobbies are found in other ways
    }
    NetAddress address;
    u16 port = 0;
    if (IsLobbyGame())
    {
        address = GetLobbyHost(port);
    }
    else
    {
        TextToAddress(sHostAddress, AddressMode::IPv4, address, port);
    }
    mDriver.ConnectToHost(address, port);
    return true;
}

Span<const u8> NetworkGame::DescribeHost(const FindHostsMessage &question, HostInformationMessage &answer)
{
    if (question.mIsLobby)
    {
        return {};
    }
    constexpr char16_t kHostName[] = u"host";
    memcpy(answer.mHostName, kHostName, sizeof(kHostName));
    answer.mPlayerCount = u8(Kovra::GetPlayers().mCount);
    answer.mPlayerCapacity = u8(GetPlayerCapacity());
    strncpy(mDescription.mLevel, GetCurrentLevelPath(), sizeof(mDescription.mLevel) - 1);
    mDescription.mMode = u32(gGameSettings.mMode);
    return {reinterpret_cast<const u8 *>(&mDescription), sizeof(mDescription)};
}

// Machines that join and leave

void NetworkGame::OnJoined(i32 slot)
{
    const EntityId player = AllotPlayerId();
    AddPlayerToMachine(player, slot);
    NoteJoiningMachine(player);
    if (IsLobbyGame())
    {
        NoteLobbyPlayer(mDriver.GetSlots()[u32(slot)].mConnection->mAddress.mUser, player);
    }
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

/// Sends a guest everything that may have changed while his line was down.
void NetworkGame::OnSilenceOver(i32 slot)
{
    const EntityId player = GetMachine(slot).mPlayers[0];
    if (!RunsEntities() || !IsPlayerInWorld(player))
    {
        return; // he gets everything once he has loaded
    }
    mSender.SendAllAnew(player);
    for (BaseEntity *entity : WalkEntities())
    {
        if (IsInSyncTable(*entity))
        {
            MarkSyncEntryChanged(*entity);
        }
    }
    for (ContainerEntity *container : GetContainers())
    {
        container->TellPlacesAnew();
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

/// True from the moment when this machine has loaded the level and is told what has happened in it.
bool NetworkGame::IsLevelRunning() const
{
    const LevelState state = GetLevelState();
    return (state >= LevelState::WaitForPlayers && state <= LevelState::Play) || state == LevelState::Results;
}

// Replicated states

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

/// The host has removed this machine.
static bool TakeDisconnection(const EntityMessage &message)
{
    const auto *disconnection = message.GetPayload<PlayerReasonPayload>();
    if (sGame && disconnection && !IsHost())
    {
        sGame->mPutOutFor =
            disconnection->mReason != 0 ? DisconnectReason(disconnection->mReason) : DisconnectReason::Unknown;
    }
    return true;
}

/// Disconnects the sender, as players may only report themselves as idle.
static bool PutOutIdlePlayer(const EntityMessage &message)
{
    if (!IsSentByHost(message))
    {
        DisconnectPlayer(message.mSenderPlayer, DisconnectReason::Idle);
    }
    return true;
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
    if (setup.mIsHost)
    {
        // After days the clock would advance in visible steps, so restart it. Guests follow it. Not from 0, which some
        // code takes for "never".
        constexpr f32 kFirstSecond = 1;
        SyncGameClock(kFirstSecond, true);
    }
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
    ForgetNetworkPlayers();
}

void StartNetworkGames()
{
    sHostAddress[0] = 0;
    sPort = 0;
    RegisterConnectionSettings();
    StartMissingClients();
    StartJoiningPlayers();
    SetEngineMessageHandler(MessageId::ReplicatedState, TakeReplicatedStates);
    SetEngineMessageHandler(MessageId::PlayerDisconnected, TakeDisconnection);
    SetGameRule(MessageId::LeaveIdlePlayer, PutOutIdlePlayer);
    gFlowHooks.mDisconnectPlayer = DisconnectPlayer;
    gCharacterHooks.mDisconnectIdlePlayer = [](EntityId player) { DisconnectPlayer(player, DisconnectReason::Idle); };
    gCharacterHooks.mGetHostSilence = [] { return sGame ? sGame->mDriver.GetHostSilence() : 0; };
    gMessageHooks.mStartNetwork = StartGame;
    gMessageHooks.mStopNetwork = StopGame;
    gMessageHooks.mSendToHost = [](const EntityMessage &message)
    {
        if (message.mId == MessageId::PlayerReady)
        {
            TellHostThatReady(message);
        }
        else if (sGame)
        {
            sGame->SendToMachine(message, 0);
        }
    };
    gMessageHooks.mSendToMachine = [](const EntityMessage &message, i32 slot)
    {
        if (sGame)
        {
            sGame->SendToMachine(message, slot);
        }
    };
    gMessageHooks.mSendToAllClients = [](const EntityMessage &message)
    {
        if (sGame)
        {
            sGame->SendToAllClients(message);
        }
    };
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
    SetEngineMessageHandler(MessageId::PlayerDisconnected, nullptr);
    gFlowHooks.mDisconnectPlayer = nullptr;
    gCharacterHooks.mDisconnectIdlePlayer = nullptr;
    gCharacterHooks.mGetHostSilence = nullptr;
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

f32 GetDelayFromHost()
{
    const bool isKnown = sGame && !IsHost() && !sGame->mDriver.GetSlots().IsEmpty() &&
                         sGame->mDriver.GetSlots()[0].mRoundTrip != ConnectionSlot::kUnknownRoundTrip;
    return isKnown ? GetNetworkLatency() / 2 : 0;
}

i32 GetPlayerPing(EntityId player)
{
    for (u32 i = 0; sGame && i < sGame->mPingCount; ++i)
    {
        if (sGame->mPings[i].mPlayer == player)
        {
            return static_cast<i32>(sGame->mPings[i].mRoundTrip);
        }
    }
    return -1;
}

DisconnectReason GetNetworkEnd()
{
    if (!sGame || IsHost())
    {
        return DisconnectReason::None;
    }
    const bool isOut = sGame->mDriver.GetConnectState() == ConnectState::None;
    return isOut && sGame->mPutOutFor == DisconnectReason::None ? sGame->mDriver.GetDisconnectReason()
                                                                : sGame->mPutOutFor;
}

void DisconnectPlayer(EntityId player, DisconnectReason reason)
{
    // Seconds until the place is free, so that the player still receives the reason. Players who quit or crashed don't
    // need it, and the lobby tells those who were kicked.
    const bool needsNoReason = reason == DisconnectReason::ClientQuit || reason == DisconnectReason::ServerKick ||
                               reason == DisconnectReason::Voted;
    const f32 farewellTime = needsNoReason ? 0.5f : 5;
    const i32 slot = sGame && IsHost() ? FindMachineOfPlayer(player) : kNoMachine;
    if (slot <= 0 || !sGame->mDriver.DropSlot(slot, farewellTime))
    {
        return;
    }
    const PlayerInfoRecord *record = FindPlayerRecord(player);
    ConsolePrint(
        u"%s left the game, reason = %S", record ? record->mClientName : u"A player", DisconnectReasonName(reason));
    if (EntityMessage *message =
            CreateEntityMessage(MessageId::PlayerDisconnected, PlayerReasonPayload{player, u32(reason)}))
    {
        message->mAddress = ToMachineOfPlayer;
        message->mSecondId = player;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

// Updates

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
        sGame->mReceived.Post(GetDelayFromHost(), IsOfThisWorld);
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
