// Data that anybody can send to the ports of a game, of a server and of the online layer, and answers that a caller can
// get from a server.

#include "core/cipher/byte_hash.h"
#include "core/time/frame_timer.h"
#include "net/links/server_handshake.h"
#include "net/links/socket_links.h"
#include "net/node/online_node.h"
#include "platform/network/packet_channel.h"
#include "tests/hostile/made_up_machine.h"
#include "tests/net/node_fixture.h"
#include "tests/support/test_clock.h"

#include <cstring>
#include <memory>

namespace Kovra
{
namespace
{
template <class Message>
void Append(Bytes &bytes, const Message &message)
{
    const u8 *data = reinterpret_cast<const u8 *>(&message);
    bytes.insert(bytes.end(), data, data + sizeof(message));
}

template <class... Messages>
Bytes Join(const Messages &...messages)
{
    Bytes bytes;
    (Append(bytes, messages), ...);
    return bytes;
}

Span<const u8> SpanOf(const Bytes &bytes)
{
    return bytes;
}

/// An unknown machine with a socket.
class Stranger
{
public:
    explicit Stranger(const SocketAddress &local = {kThisMachine, 0}, bool sharesPort = false)
    {
        SocketResult result;
        mSocket = OpenDatagramSocket({.mLocal = local, .mSharesPort = sharesPort}, result);
    }
    ~Stranger() { CloseSocket(mSocket); }
    Stranger(const Stranger &) = delete;
    Stranger &operator=(const Stranger &) = delete;

    void Send(u16 port, const Bytes &datagram) const { SendDatagram(mSocket, {kThisMachine, port}, SpanOf(datagram)); }
    SocketAddress GetAddress() const
    {
        SocketAddress address;
        EXPECT_TRUE(GetSocketAddress(mSocket, address));
        return address;
    }
    /// Returns a datagram that was sent to him, or nothing.
    Bytes Receive() const
    {
        Bytes datagram(8192);
        u32 size = 0;
        SocketAddress sender;
        const bool isThere = ReceiveDatagram(mSocket, {datagram.data(), 8192}, size, sender) == SocketResult::Done;
        datagram.resize(isThere ? size : 0);
        return datagram;
    }

private:
    i32 mSocket;
};

/// Makes a packet of a game with a correct checksum.
Bytes MakePacket(u16 number, const Bytes &payload)
{
    const u16 checksum = PacketChecksum16(payload.data(), static_cast<u32>(payload.size()), false);
    Bytes packet = Join(number, checksum);
    packet.insert(packet.end(), payload.begin(), payload.end());
    return packet;
}

/// Makes any message that connections send about themselves, or a message of the game.
Bytes MakeControlMessage(RandomState &random, u32 token)
{
    constexpr u16 kVersion = kPacketProtocolVersion;
    const auto head = [](ControlMessage id) { return ControlHeader{id, kVersion}; };
    ConnectionRequest request = {};
    request.mHeader = head(ControlMessage::ConnectionRequest);
    request.mVersion = kVersion;
    request.mPlayerCount = 1;
    request.mChallengeResponse = HashBytes31(&token, sizeof(token));
    const PlayerPing ping = {1000, 20};
    const GameMessageHeader game = {u16(MessageId::PlayerReady), 0, 0, 1000, 1, 0};
    const Bytes messages[] = {Join(HelloMessage{head(ControlMessage::Hello), 0, 0}),
                              Join(request),
                              Join(request),
                              Join(ChallengeMessage{head(ControlMessage::Challenge), token}),
                              Join(RefusalMessage{head(ControlMessage::Refused), 3}),
                              Join(CloseMessage{head(ControlMessage::Close), CloseCode::Left}),
                              Join(head(ControlMessage::Accepted)),
                              Join(head(ControlMessage::KeepAlive)),
                              Join(PingMessage{head(ControlMessage::Ping), 5}),
                              Join(PingMessage{head(ControlMessage::PingReply), 5}),
                              Join(head(ControlMessage::PingList), ping, ping),
                              Join(head(ControlMessage::Acknowledge), u16{2}, u16{3}),
                              Join(FindHostsMessage{head(ControlMessage::FindHosts), 0, {}, 0, kGameIdentifier}),
                              Join(game)};
    return messages[Choose(random, std::size(messages))];
}

class StrangersTrial : public testing::Test
{
protected:
    StrangersTrial() { StartTimers(); }

    static void Advance(f32 seconds = 1 / 60.0f)
    {
        TestClock::Advance(seconds);
        UpdateFrameTimer();
    }

    TestClock mClock;
    Trial mTrial;
};

/// Both ends of links to a server. They accept everybody, and answer.
struct Server final : DatagramLinkOwner
{
    LinkCode CheckJoin(u32, Span<const u8>) override { return LinkCode::Accepted; }
    void OnPeerConnected(u32) override {}
    void OnPeerClosed(u32, LinkCode) override {}
    void OnPeerMessage(u32 peer, u16 type, Span<const u8> data) override { mLink->SendTo(peer, type, data); }

    SigningKey mKey = MakeTestKey(1);
    std::unique_ptr<DatagramLink> mLink{MakeSocketHostLink(*this, {.mKey = &mKey, .mAddress = kThisMachine})};
};

struct Member final : StreamLinkOwner
{
    void OnLinkClosed(LinkCode) override {}
    void OnLinkMessage(u16, Span<const u8>) override {}

    SigningKey mKey = MakeTestKey(2);
    std::unique_ptr<StreamLink> mLink{MakeSocketClientLink(*this, &mKey)};
};

/// Makes a message of a link to a server with a correct hash.
Bytes MakeStreamMessage(RandomState &random)
{
    constexpr u16 kTypes[] = {0xF000, 0xF001, 0xF001, 0xF002, 0xF003, kServerQuestion, kServerAnswer, 0, 5, 14};
    const u16 type = kTypes[Choose(random, std::size(kTypes))];
    Bytes data = type == 0xF000            ? Join(u32{kPacketProtocolVersion}, u64{5})
                 : type == kServerQuestion ? Join(ServerQuestion())
                 : type == kServerAnswer   ? Bytes(kServerAnswerSize)
                                           : Bytes(Choose(random, 100));
    if (Choose(random, 2) == 0)
    {
        Damage(data, random);
    }
    const u32 length = static_cast<u32>(data.size());
    Bytes message = Join(type, static_cast<u16>(length), HashBytes31(data.data(), length));
    message.insert(message.end(), data.begin(), data.end());
    if (Choose(random, 8) == 0)
    {
        Damage(message, random);
    }
    return message;
}
}

/// Attacks a host, and a player who has called one.
TEST_F(StrangersTrial, DISABLED_AtTheGamesPort)
{
    Stranger stranger;
    while (mTrial.GoOn())
    {
        MadeUpMachine machine;
        const u16 port = Choose(mTrial.mRandom, 2) == 0 ? machine.Host() : machine.Join(stranger.GetAddress().mPort);
        u32 token = 0;
        u16 number = 2;
        for (u32 i = 0; i < 200 && mTrial.GoOn(); ++i)
        {
            Bytes payload = MakeControlMessage(mTrial.mRandom, token);
            if (Choose(mTrial.mRandom, 3) != 0)
            {
                Damage(payload, mTrial.mRandom);
            }
            mTrial.Say("packet of " + std::to_string(payload.size()) + " bytes");
            stranger.Send(port, MakePacket(Choose(mTrial.mRandom, 3) == 0 ? 0 : number++, payload));
            Advance();
            machine.Update();
            const Bytes answer = stranger.Receive();
            if (answer.size() == kPacketHeaderSize + sizeof(ChallengeMessage))
            {
                std::memcpy(&token, &answer[kPacketHeaderSize + 4], sizeof(token));
            }
        }
    }
}

TEST_F(StrangersTrial, DISABLED_AtAServersPort)
{
    Server server;
    ASSERT_TRUE(server.mLink->Open(0));
    const i32 listener = OpenStreamListener({kThisMachine, 0});
    SocketAddress address;
    ASSERT_TRUE(GetSocketAddress(listener, address));
    while (mTrial.GoOn())
    {
        Advance(700); // whoever was refused may call again
        const i32 caller = CallStream({kThisMachine, server.mLink->GetPort()});
        Member member;
        member.mLink->Connect({.mIPv4 = kThisMachine}, address.mPort, {});
        i32 called = kNoSocket;
        for (u32 i = 0; i < 30; ++i)
        {
            const Bytes message = MakeStreamMessage(mTrial.mRandom);
            mTrial.Say("stream message of " + std::to_string(message.size()) + " bytes");
            SocketAddress from;
            called = called == kNoSocket ? AcceptStream(listener, from) : called;
            u32 sent;
            SendToStream(caller, SpanOf(message), sent);
            if (called != kNoSocket)
            {
                SendToStream(called, SpanOf(message), sent);
            }
            Advance();
            server.mLink->Update();
            member.mLink->Poll();
        }
        CloseSocket(caller);
        CloseSocket(called);
    }
    CloseSocket(listener);
}

/// The attacker has obtained a real call by posing as somebody else, hears the questions for everybody, and gets their
/// answers.
TEST_F(StrangersTrial, DISABLED_AtTheLayersPort)
{
    constexpr u16 kFirstPort = 27100, kPorts = 5000; // where all are asked
    const u32 room = static_cast<u32>(getpid());
    const u16 sharedPort = static_cast<u16>(kFirstPort + room % kPorts);
    TestNode node(1), other(2);
    const Stranger stranger, eavesdropper({kThisMachineBroadcast, sharedPort}, true);
    const u16 port = node.mNode.Lines().GetOwnAddress().mPort;
    u64 question = 0;
    std::vector<Bytes> heard;
    const auto listen = [&](const Stranger &listener)
    {
        constexpr size_t kMost = 1000;
        for (Bytes datagram; !(datagram = listener.Receive()).empty() && heard.size() < kMost;)
        {
            if (&listener == &eavesdropper && datagram.size() >= 16)
            {
                std::memcpy(&question, &datagram[8], sizeof(question));
            }
            heard.push_back(datagram);
        }
    };
    while (mTrial.GoOn())
    {
        if (heard.empty() || Choose(mTrial.mRandom, 50) == 0)
        {
            const SigningKey key = MakeTestKey(500 + Choose(mTrial.mRandom, 50));
            const u64 user = node.mNode.Lines().Learn({key.mPublic, stranger.GetAddress()});
            node.mNode.SendPacket(user, {key.mSecret, 4}, PacketKind::Reliable);
            node.mNode.AskAround();
            stranger.Send(port, Join(LineWord::Question, room, u64{0x100}, u64{0}));
        }
        if (heard.empty() || Choose(mTrial.mRandom, 8) == 0)
        {
            Advance();
            node.mNode.RunEvents();
            other.mNode.RunEvents();
            listen(stranger);
            listen(eavesdropper);
            continue;
        }
        Bytes datagram = heard[Choose(mTrial.mRandom, static_cast<u32>(heard.size()))];
        Damage(datagram, mTrial.mRandom, Choose(mTrial.mRandom, 4) == 0 ? 0 : 4);
        if (Choose(mTrial.mRandom, 3) == 0 && datagram.size() > 12)
        {
            const LineWord answer = LineWord::Presence;
            std::memcpy(datagram.data(), &answer, sizeof(answer));
            std::memcpy(&datagram[4], &question, sizeof(question));
        }
        mTrial.Say("datagram of " + std::to_string(datagram.size()) + " bytes");
        stranger.Send(Choose(mTrial.mRandom, 4) == 0 ? sharedPort : port, datagram);
    }
}
}
