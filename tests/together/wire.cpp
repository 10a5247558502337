#include "tests/together/wire.h"

#include "core/containers/dynamic_array.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "play/flow_hooks.h"
#include "flow/level_states.h"
#include "game/characters/guest_requests.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "play/game_rules.h"
#include "play/game_settings.h"

#include <arpa/inet.h>
#include <cstring>
#include <deque>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

namespace Kovra
{
namespace
{
enum class PacketKind : u32
{
    Hello, // of a guest who wants to be let in
    Goodbye,
    Message,
};

/// In front of a message's payload.
struct PacketHead
{
    PacketKind mKind = PacketKind::Message;
    u32 mAddress = 0;
    EntityId mSecondId = kNoEntity;
    MessageId mId{};
    u16 mSenderClass = 0;
    f32 mTimeStamp = 0;
    u32 mIsReliable = 0;
};

struct Packet
{
    u16 mPort = 0; // of the sender
    f32 mDue = 0;
    std::vector<u8> mBytes;
};

struct Guest
{
    u16 mPort = 0;
    i32 mMachine = 0;
    EntityId mPlayer = kNoEntity;
    bool mIsReady = false;    // his level is loaded
    bool mIsUpToDate = false; // he was told of all that is there
};

struct Wire
{
    WireOptions mOptions;
    int mSocket = -1;
    u16 mHostPort = 0;
    bool mIsLevelReady = false; // a guest: the host has told it
    bool mHasLeft = false;
    std::deque<Packet> mPackets; // that have come, and are still on their way as far as anybody knows
    std::vector<Guest> mGuests;
    RandomState mChance{};
    u64 mSentBytes = 0;
};

Wire sWire;
}

// Sending

static void Send(u16 port, const void *bytes, size_t size)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const ssize_t sent =
        sendto(sWire.mSocket, bytes, size, 0, reinterpret_cast<const sockaddr *>(&address), sizeof(address));
    EXPECT_TRUE(sent == ssize_t(size) || errno == ECONNREFUSED) << "a message is too long for this wire: " << size;
    sWire.mSentBytes += size;
}

static void Send(u16 port, PacketKind kind)
{
    const PacketHead head{.mKind = kind};
    Send(port, &head, sizeof(head));
}

static void Send(u16 port, const EntityMessage &message)
{
    const PacketHead head{.mAddress = message.mAddress,
                          .mSecondId = message.mSecondId,
                          .mId = message.mId,
                          .mSenderClass = message.mSenderClass,
                          .mTimeStamp = message.mTimeStamp,
                          .mIsReliable = message.mReliable};
    std::vector<u8> bytes(sizeof(head) + message.mPayloadSize);
    std::memcpy(bytes.data(), &head, sizeof(head));
    if (message.mPayloadSize != 0)
    {
        std::memcpy(bytes.data() + sizeof(head), message.mPayload, message.mPayloadSize);
    }
    Send(port, bytes.data(), bytes.size());
}

static void SendToHost(const EntityMessage &message)
{
    if (message.mId == MessageId::PlayerReady) // he waits for a new world
    {
        sWire.mIsLevelReady = false;
    }
    Send(sWire.mHostPort, message);
}

static void SendToMachine(const EntityMessage &message, i32 machine)
{
    for (const Guest &guest : sWire.mGuests)
    {
        if (guest.mMachine == machine)
        {
            Send(guest.mPort, message);
        }
    }
}

static void SendToAllClients(const EntityMessage &message)
{
    for (const Guest &guest : sWire.mGuests)
    {
        Send(guest.mPort, message);
    }
}

// The host lets guests in

static Guest *FindGuest(u16 port)
{
    for (Guest &guest : sWire.mGuests)
    {
        if (guest.mPort == port)
        {
            return &guest;
        }
    }
    return nullptr;
}

template <class T>
static void Tell(EntityId player, MessageId id, const T &payload)
{
    if (EntityMessage *message = CreateEntityMessage(id, payload))
    {
        message->mAddress = ToMachineOfPlayer;
        message->mSecondId = player;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

static void Admit(u16 port)
{
    if (!IsNetworkGame() || FindGuest(port))
    {
        return;
    }
    const i32 machine = AddMachine(1);
    const EntityId player = AllotPlayerId();
    if (machine == kNoMachine || !AddPlayerToMachine(player, machine))
    {
        ADD_FAILURE() << "there is no room for a guest";
        return;
    }
    sWire.mGuests.push_back({port, machine, player});
    Tell(player, MessageId::AssignMachineId, WordPayload{player});
}

static void Dismiss(u16 port)
{
    if (const Guest *guest = FindGuest(port))
    {
        const i32 machine = guest->mMachine;
        sWire.mGuests.erase(sWire.mGuests.begin() + (guest - sWire.mGuests.data()));
        DismissMachine(machine);
    }
}

static bool HandlePlayerReady(const EntityMessage &message)
{
    const auto *player = message.GetPayload<WordPayload>();
    for (Guest &guest : sWire.mGuests)
    {
        if (player && guest.mPlayer == player->mValue && guest.mMachine == message.mSenderMachine)
        {
            guest.mIsReady = true;
            guest.mIsUpToDate = false;
        }
    }
    return true;
}

static bool AreGuestsReady()
{
    for (const Guest &guest : sWire.mGuests)
    {
        if (!guest.mIsReady)
        {
            return false;
        }
    }
    return true;
}

/// Entities take their first states when the world starts, so nobody hears of them earlier.
static void CatchUpGuests()
{
    if (GetLevelState() != LevelState::FadeIn && GetLevelState() != LevelState::Play)
    {
        return;
    }
    for (Guest &guest : sWire.mGuests)
    {
        if (!guest.mIsReady || guest.mIsUpToDate)
        {
            continue;
        }
        guest.mIsUpToDate = true;
        CreatePlayerInfoForJoiner(guest.mPlayer);
        ReplicateLiveEntities(guest.mPlayer);
        Tell(guest.mPlayer, MessageId::LevelLoaded, WordPayload{});
        Tell(guest.mPlayer, MessageId::WarmupEnds, FloatPayload{GetLevelTimer()});
        SpawnPlayer(guest.mPlayer);
    }
}

// A guest

static bool TakeLevelReady(const EntityMessage &)
{
    sWire.mIsLevelReady = true;
    return true;
}

static bool TakeLevelTimer(const EntityMessage &message)
{
    if (const auto *time = message.GetPayload<FloatPayload>())
    {
        SetLevelTimer(time->mValue);
    }
    return true;
}

// Receiving

static void PostPacket(const Packet &packet, i32 machine)
{
    PacketHead head;
    std::memcpy(&head, packet.mBytes.data(), sizeof(head));
    const u32 size = static_cast<u32>(packet.mBytes.size() - sizeof(head));
    EntityMessage *message = CreateEntityMessage(head.mId, size, head.mSenderClass);
    if (!message)
    {
        return; // between two games
    }
    if (size != 0)
    {
        std::memcpy(message->mPayload, packet.mBytes.data() + sizeof(head), size);
    }
    message->mAddress = head.mAddress;
    message->mSecondId = head.mSecondId;
    message->mTimeStamp = head.mTimeStamp;
    message->mReliable = head.mIsReliable != 0;
    PostReceivedMessage(message, machine);
}

static void ReadSocket()
{
    u8 buffer[65536];
    sockaddr_in from{};
    socklen_t size = sizeof(from);
    for (;;)
    {
        const ssize_t count =
            recvfrom(sWire.mSocket, buffer, sizeof(buffer), MSG_DONTWAIT, reinterpret_cast<sockaddr *>(&from), &size);
        if (count < 0 && errno == ECONNREFUSED) // somebody has gone
        {
            continue;
        }
        if (count < 0)
        {
            return;
        }
        PacketHead head;
        std::memcpy(&head, buffer, sizeof(head));
        const bool isLost = head.mKind == PacketKind::Message && !head.mIsReliable &&
                            RandomFloatInRange(sWire.mChance, 0, 1) < sWire.mOptions.mLoss;
        if (!isLost)
        {
            sWire.mPackets.push_back({ntohs(from.sin_port),
                                      gFrameTimer.mUnscaledTime + sWire.mOptions.mDelay,
                                      std::vector<u8>(buffer, buffer + count)});
        }
    }
}

static void TakePacket(const Packet &packet)
{
    PacketHead head;
    std::memcpy(&head, packet.mBytes.data(), sizeof(head));
    if (head.mKind == PacketKind::Hello)
    {
        Admit(packet.mPort);
    }
    else if (head.mKind == PacketKind::Goodbye)
    {
        Dismiss(packet.mPort);
    }
    else if (packet.mPort == sWire.mHostPort)
    {
        PostPacket(packet, 0);
    }
    else if (const Guest *guest = FindGuest(packet.mPort))
    {
        PostPacket(packet, guest->mMachine);
    }
}

/// The clock of a guest follows the earliest stamp of what has come.
static void FollowHostClock(const Packet &packet, f32 &earliest)
{
    PacketHead head;
    std::memcpy(&head, packet.mBytes.data(), sizeof(head));
    const bool counts = packet.mPort == sWire.mHostPort && !head.mIsReliable;
    earliest = counts && head.mTimeStamp < earliest ? head.mTimeStamp : earliest;
}

void UpdateWire()
{
    if (sWire.mHasLeft)
    {
        return;
    }
    ReadSocket();
    constexpr f32 kNone = 1e30f;
    f32 earliest = kNone;
    while (!sWire.mPackets.empty() && sWire.mPackets.front().mDue <= gFrameTimer.mUnscaledTime)
    {
        const Packet packet = std::move(sWire.mPackets.front());
        sWire.mPackets.pop_front();
        FollowHostClock(packet, earliest);
        TakePacket(packet);
    }
    if (sWire.mHostPort != 0)
    {
        if (earliest != kNone)
        {
            SyncGameClock(earliest + sWire.mOptions.mDelay, false);
        }
        if (IsNetworkGame() && GetLocalMachineId() == kNoEntity)
        {
            Send(sWire.mHostPort, PacketKind::Hello);
        }
    }
    else if (IsNetworkGame())
    {
        CatchUpGuests();
    }
}

void LeaveWire()
{
    if (sWire.mHostPort != 0)
    {
        Send(sWire.mHostPort, PacketKind::Goodbye);
    }
    sWire.mHasLeft = true;
}

u16 OpenWire(const WireOptions &options)
{
    sWire.mOptions = options;
    sWire.mSocket = socket(AF_INET, SOCK_DGRAM, 0);
    const int size = 4 << 20;
    setsockopt(sWire.mSocket, SOL_SOCKET, SO_RCVBUF, &size, sizeof(size));
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof(address);
    if (bind(sWire.mSocket, reinterpret_cast<const sockaddr *>(&address), length) != 0 ||
        getsockname(sWire.mSocket, reinterpret_cast<sockaddr *>(&address), &length) != 0)
    {
        ADD_FAILURE() << "there is no port";
        return 0;
    }
    gMessageHooks.mSendToHost = SendToHost;
    gMessageHooks.mSendToMachine = SendToMachine;
    gMessageHooks.mSendToAllClients = SendToAllClients;
    gFlowHooks.mArePlayersReady = AreGuestsReady;
    gFlowHooks.mIsHostReady = [] { return sWire.mIsLevelReady; };
    EXPECT_TRUE(SetGameRule(MessageId::PlayerReady, HandlePlayerReady));
    EXPECT_TRUE(SetGameNotice(MessageId::LevelLoaded, TakeLevelReady));
    EXPECT_TRUE(SetGameNotice(MessageId::WarmupEnds, TakeLevelTimer));
    return ntohs(address.sin_port);
}

void SetWireHost(u16 port)
{
    sWire.mHostPort = port;
}

u64 GetSentBytes()
{
    return sWire.mSentBytes;
}
}
