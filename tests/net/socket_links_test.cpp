#include "net/links/socket_links.h"

#include "core/cipher/byte_hash.h"
#include "core/time/frame_timer.h"
#include "net/links/server_handshake.h"
#include "platform/network/packet_channel.h"
#include "platform/network/sockets.h"
#include "platform/system/signatures.h"
#include "saves/users/local_user.h"
#include "tests/support/test_clock.h"

#include <arpa/inet.h>
#include <cstring>
#include <gtest/gtest.h>
#include <memory>
#include <netinet/in.h>
#include <string>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

namespace Kovra
{
static Span<const u8> BytesOf(const std::string &text)
{
    return {reinterpret_cast<const u8 *>(text.data()), u32(text.size())};
}

static std::string TextOf(Span<const u8> data)
{
    return {reinterpret_cast<const char *>(data.mData), data.mCount};
}

static std::string Pack(u16 type, const std::string &data, u16 length, u32 hashError = 0)
{
    const u32 hash = HashBytes31(data.data(), u32(data.size())) + hashError;
    std::string message(8, 0);
    memcpy(&message[0], &type, sizeof type);
    memcpy(&message[2], &length, sizeof length);
    memcpy(&message[4], &hash, sizeof hash);
    return message + data;
}

static std::string Pack(u16 type, const std::string &data)
{
    return Pack(type, data, u16(data.size()));
}

static std::string PackHello(const std::string &data, u32 version = kPacketProtocolVersion)
{
    return Pack(0xF000, std::string(reinterpret_cast<const char *>(&version), sizeof version) + data);
}

namespace
{
struct Server final : DatagramLinkOwner
{
    LinkCode CheckJoin(u32, Span<const u8> data) override
    {
        return TextOf(data) == "let me in" ? LinkCode::Accepted : LinkCode(11);
    }
    void OnPeerConnected(u32 peer) override { mConnected.push_back(peer); }
    void OnPeerClosed(u32, LinkCode code) override { mClosed.push_back(code); }
    void OnPeerMessage(u32 peer, u16 type, Span<const u8> data) override
    {
        mHeard += std::to_string(type) + TextOf(data) + " ";
        mLink->SendTo(peer, u16(type + 1), BytesOf("back"));
    }

    std::unique_ptr<DatagramLink> mLink{MakeSocketHostLink(*this, {.mAddress = kThisMachine})};
    std::vector<u32> mConnected;
    std::vector<LinkCode> mClosed;
    std::string mHeard;
};

struct Member final : StreamLinkOwner
{
    void OnLinkClosed(LinkCode code) override { mClosed.push_back(code); }
    void OnLinkMessage(u16 type, Span<const u8> data) override
    {
        ++mCount;
        mHeard += std::to_string(type) + TextOf(data) + " ";
    }

    explicit Member(const SigningKey *key = nullptr) : mLink(MakeSocketClientLink(*this, key)) {}

    std::unique_ptr<StreamLink> mLink;
    std::vector<LinkCode> mClosed;
    u32 mCount = 0;
    std::string mHeard;
};

struct SocketLinks : testing::Test
{
    SocketLinks()
    {
        StartTimers();
        EXPECT_TRUE(mServer.mLink->Open(0));
    }

    template <class Condition>
    bool RunUntil(Condition condition, u32 frames = 2000)
    {
        for (u32 i = 0; i < frames && !condition(); ++i)
        {
            TestClock::Advance(1.0 / 60);
            UpdateFrameTimer();
            mServer.mLink->Update();
            for (const auto &member : mMembers)
            {
                member->mLink->Poll();
            }
            usleep(50);
        }
        return condition();
    }

    Member &Join(const std::string &data = "let me in", const SigningKey *key = nullptr)
    {
        mMembers.push_back(std::make_unique<Member>(key));
        Member &member = *mMembers.back();
        EXPECT_TRUE(member.mLink->Connect({.mIPv4 = kThisMachine}, mServer.mLink->GetPort(), BytesOf(data)));
        RunUntil([&] { return member.mLink->GetState() != LinkState::Connecting; });
        return member;
    }

    /// A stranger writes these bytes to the stream. Returns whether the server disconnects him.
    bool IsPutOutFor(const std::string &bytes, u32 frames = 200)
    {
        const i32 socket = CallStream({kThisMachine, mServer.mLink->GetPort()});
        EXPECT_TRUE(RunUntil([&] { return GetCallResult(socket) == SocketResult::Done; }));
        for (const char byte : bytes) // one by one
        {
            u32 sent;
            SendToStream(socket, {reinterpret_cast<const u8 *>(&byte), 1}, sent);
        }
        u8 buffer[64];
        u32 size = 1;
        const bool isOver = RunUntil(
            [&]
            {
                const SocketResult result = ReceiveFromStream(socket, {buffer, sizeof buffer}, size);
                return size == 0 && result != SocketResult::WouldWait;
            },
            frames);
        CloseSocket(socket);
        RunUntil([] { return false; }, 2);
        return isOver;
    }

    TestClock mClock;
    Server mServer;
    std::vector<std::unique_ptr<Member>> mMembers;
};
}

TEST_F(SocketLinks, JoinedHeardAndPutOut)
{
    Member &refused = Join("guess");
    ASSERT_EQ(refused.mClosed, std::vector{LinkCode(11)});
    EXPECT_TRUE(mServer.mConnected.empty());

    Member &member = Join(), &other = Join();
    ASSERT_EQ(mServer.mConnected.size(), 2u);
    EXPECT_EQ(mServer.mLink->GetPeerAddress(mServer.mConnected[0]).mIPv4, kThisMachine);
    EXPECT_EQ(mServer.mLink->GetPeerAddress(mServer.mConnected[0]).mUser, 0u);
    EXPECT_TRUE(member.mLink->Send(20, BytesOf("one")));
    EXPECT_TRUE(member.mLink->Send(22, {}));
    RunUntil([&] { return member.mCount == 2; });
    EXPECT_EQ(mServer.mHeard, "20one 22 ");
    EXPECT_EQ(member.mHeard, "21back 23back ");

    mServer.mLink->SendToAllExcept(mServer.mConnected[0], 30, BytesOf("all"));
    mServer.mLink->ClosePeer(mServer.mConnected[0], LinkCode(10));
    RunUntil([&] { return !mServer.mClosed.empty() && other.mCount == 1; });
    EXPECT_EQ(member.mClosed, std::vector{LinkCode(10)});
    EXPECT_EQ(mServer.mClosed, std::vector{LinkCode(10)});
    EXPECT_EQ(member.mLink->GetState(), LinkState::Idle);
    EXPECT_EQ(other.mHeard, "30all ");

    // The server ends, and can begin again on its port at once.
    const u16 port = mServer.mLink->GetPort();
    mServer.mLink->CloseAll();
    RunUntil([&] { return !other.mClosed.empty(); });
    EXPECT_EQ(other.mClosed, std::vector{LinkCode::HostClosed});
    EXPECT_TRUE(mServer.mLink->Open(port));
    EXPECT_TRUE(Join().mClosed.empty());
    mServer.mLink->CloseAll();
    EXPECT_EQ(Join().mClosed, std::vector{LinkCode::TimedOut}); // nobody listens
}

TEST_F(SocketLinks, WhoDoesNotReadIsLeftBehindAndNothingIsCut)
{
    Member &member = Join(), &lazy = Join();
    const std::unique_ptr<Member> sleeper = std::move(mMembers[1]); // isn't polled any more
    mMembers.pop_back();
    const std::string text(kLargestSocketMessage, 'x');
    u32 sent = 0;
    while (sent < 50000 && mServer.mLink->SendTo(mServer.mConnected[1], 20, BytesOf(text)))
    {
        ++sent;
    }
    ASSERT_LT(sent, 50000u);
    RunUntil([&] { return !mServer.mClosed.empty(); });
    EXPECT_EQ(mServer.mClosed, std::vector{LinkCode::SendFailed});
    EXPECT_EQ(lazy.mCount, 0u);

    // Sent faster than he reads, but not for long: everything arrives complete.
    for (u32 i = 0; i < sent / 2; ++i)
    {
        ASSERT_TRUE(mServer.mLink->SendTo(mServer.mConnected[0], 20, BytesOf(text))) << i << " of " << sent;
    }
    RunUntil([&] { return member.mCount == sent / 2; });
    EXPECT_EQ(member.mCount, sent / 2);
    EXPECT_TRUE(member.mClosed.empty());

    mServer.mLink->SendTo(mServer.mConnected[0], 20, BytesOf(text + "x"));
    RunUntil([&] { return !member.mClosed.empty(); });
    EXPECT_FALSE(member.mClosed.empty());
}

TEST_F(SocketLinks, OtherVersionsAreRefused)
{
    for (const u32 version : {kPacketProtocolVersion - 1, kPacketProtocolVersion + 0, kPacketProtocolVersion + 1})
    {
        IsPutOutFor(PackHello("let me in", version));
        EXPECT_EQ(mServer.mConnected.size(), version >= kPacketProtocolVersion) << version;
    }
}

TEST_F(SocketLinks, StrangersArePutOutAndThenRefused)
{
    const std::string hello = PackHello("let me in");
    EXPECT_FALSE(IsPutOutFor(hello + Pack(20, "fine") + Pack(0xF003, "") + Pack(0xFFFF, "?")));
    EXPECT_EQ(mServer.mHeard, "20fine ");
    EXPECT_TRUE(IsPutOutFor("", 2000)); // says nothing

    const std::string foreign[] = {
        hello + Pack(20, "", 1025), // too long
        hello + Pack(20, "damaged", 7, 1),
        Pack(20, "without a hello"),
    };
    for (const std::string &bytes : foreign)
    {
        EXPECT_FALSE(Join().mLink->GetState() == LinkState::Idle);
        EXPECT_TRUE(IsPutOutFor(bytes));
    }
    EXPECT_EQ(Join().mLink->GetState(), LinkState::Idle); // he shares their address
    EXPECT_EQ(mMembers[0]->mLink->GetState(), LinkState::Connected);
    TestClock::Advance(601);
    UpdateFrameTimer();
    EXPECT_EQ(Join().mLink->GetState(), LinkState::Connected);
}

TEST_F(SocketLinks, OtherKindsOfServersKickNobody)
{
    const i32 listener = OpenStreamListener({kThisMachine, 0});
    SocketAddress address;
    ASSERT_TRUE(GetSocketAddress(listener, address));
    Member member;
    ASSERT_TRUE(member.mLink->Connect({.mIPv4 = kThisMachine}, address.mPort, BytesOf("let me in")));
    ASSERT_EQ(member.mLink->GetState(), LinkState::Connecting);
    i32 socket = kNoSocket;
    while (socket == kNoSocket)
    {
        socket = AcceptStream(listener, address);
    }
    u32 sent;
    SendToStream(socket, BytesOf("HTTP/1.1 400 Bad Request\r\n\r\n"), sent);
    RunUntil(
        [&]
        {
            member.mLink->Poll();
            return !member.mClosed.empty();
        });
    EXPECT_EQ(member.mClosed, std::vector{LinkCode::Failed});
    CloseSocket(socket);
    CloseSocket(listener);
}

TEST_F(SocketLinks, PlacesRunOutAndComeBack)
{
    for (u32 i = 0; i < kMostSocketPeers; ++i)
    {
        EXPECT_EQ(Join().mLink->GetState(), LinkState::Connected);
    }
    EXPECT_EQ(Join().mLink->GetState(), LinkState::Idle);
    EXPECT_EQ(mServer.mLink->GetPeerCount(), kMostSocketPeers);
    mMembers[5]->mLink->Close(true, LinkCode::Accepted);
    RunUntil([&] { return mServer.mLink->GetPeerCount() != kMostSocketPeers; });
    EXPECT_EQ(Join().mLink->GetState(), LinkState::Connected);
    RunUntil([] { return false; }, 1500); // 25 seconds without a word from anybody but the links
    EXPECT_EQ(mServer.mLink->GetPeerCount(), kMostSocketPeers);
}

/// Calls from an address of its own, as one machine can have several.
static i32 CallFrom(u32 address, const SocketAddress &server)
{
    const i32 socket = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0);
    sockaddr_in place = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(address)}, .sin_zero = {}};
    EXPECT_EQ(bind(socket, reinterpret_cast<const sockaddr *>(&place), sizeof place), 0);
    place.sin_addr.s_addr = htonl(server.mAddress);
    place.sin_port = htons(server.mPort);
    (void)connect(socket, reinterpret_cast<const sockaddr *>(&place), sizeof place);
    return socket;
}

TEST_F(SocketLinks, SilentCallersKeepNobodyOut)
{
    const SocketAddress server = {kThisMachine, mServer.mLink->GetPort()};
    std::vector<i32> silent;
    for (u32 i = 0; i < 2 * kMostSocketPeers; ++i)
    {
        silent.push_back(CallStream(server));
        RunUntil([] { return false; }, 2);
    }
    for (u32 i = 0; i < 8; ++i)
    {
        mMembers.push_back(std::make_unique<Member>());
        StreamLink &link = *mMembers.back()->mLink;
        EXPECT_TRUE(link.Connect({.mIPv4 = kThisMachine}, server.mPort, BytesOf("let me in")));
        for (u32 frame = 0; frame < 5; ++frame)
        {
            for (u32 caller = 0; caller < 16; ++caller)
            {
                silent.push_back(CallFrom(kThisMachine + 1 + caller % 4, server));
            }
            RunUntil([] { return false; }, 1);
        }
        EXPECT_EQ(link.GetState(), LinkState::Connected) << i;
    }
    for (u32 i = 8; i < kMostSocketPeers; ++i)
    {
        EXPECT_EQ(Join().mLink->GetState(), LinkState::Connected) << i;
        silent.push_back(CallStream(server));
    }
    EXPECT_EQ(mServer.mLink->GetPeerCount(), kMostSocketPeers);
    for (const i32 socket : silent)
    {
        CloseSocket(socket);
    }
}

TEST_F(SocketLinks, ServersKnowWhoTheirPlayersAre)
{
    static SigningKey sKeys[4];
    for (u8 i = 0; i < 4; ++i)
    {
        const u8 seed[SigningKey::kSeedSize] = {i, 55};
        sKeys[i] = MakeSigningKey(seed);
    }
    const auto isWelcome = [](u64, const PublicKey &key) { return !(key == sKeys[2].mPublic); };
    mServer.mLink.reset(
        MakeSocketHostLink(mServer, {.mKey = &sKeys[3], .mAddress = kThisMachine, .mIsSameAsBefore = isWelcome}));
    ASSERT_TRUE(mServer.mLink->Open(0));

    Member &member = Join("let me in", &sKeys[0]);
    ASSERT_TRUE(RunUntil([&] { return mServer.mConnected.size() == 1; }));
    EXPECT_EQ(mServer.mLink->GetPeerAddress(mServer.mConnected[0]).mUser, MakeUserId(sKeys[0].mPublic));

    Member &banned = Join("let me in", &sKeys[2]);
    Member &guesses = Join("guess", &sKeys[1]);
    Member &nobody = Join("let me in");
    RunUntil([&] { return !banned.mClosed.empty() && !guesses.mClosed.empty() && !nobody.mClosed.empty(); });
    EXPECT_EQ(banned.mClosed, std::vector{LinkCode::NotTrusted});
    EXPECT_EQ(guesses.mClosed, std::vector{LinkCode(11)});
    EXPECT_EQ(nobody.mClosed, std::vector{LinkCode::Failed});
    EXPECT_EQ(mServer.mConnected.size(), 1u);
    EXPECT_EQ(mServer.mLink->GetPeerCount(), 1u);

    // Another player is at the address.
    Member deceived(&sKeys[1]);
    const NetAddress wanted = {.mIPv4 = kThisMachine, .mUser = MakeUserId(sKeys[2].mPublic)};
    EXPECT_TRUE(deceived.mLink->Connect(wanted, mServer.mLink->GetPort(), BytesOf("let me in")));
    RunUntil(
        [&]
        {
            deceived.mLink->Poll();
            return !deceived.mClosed.empty();
        });
    EXPECT_EQ(deceived.mClosed, std::vector{LinkCode::NotTrusted});

    // Callers who send messages before they have identified themselves, or never do
    const std::string hello = PackHello(std::string(32, 'x'));
    EXPECT_TRUE(IsPutOutFor(hello + Pack(20, "hello"), 2000));
    EXPECT_TRUE(IsPutOutFor(hello + Pack(kServerAnswer, std::string(kServerAnswerSize, 'x')), 2000));
    EXPECT_TRUE(IsPutOutFor(hello, 3000));
    EXPECT_EQ(mServer.mHeard, "");

    EXPECT_TRUE(member.mLink->Send(20, BytesOf(std::string(kLargestSocketMessage, 'x')))); // sealed, and still whole
    RunUntil([&] { return member.mCount == 1; });
    EXPECT_EQ(mServer.mHeard, "20" + std::string(kLargestSocketMessage, 'x') + " ");
    EXPECT_EQ(member.mHeard, "21back ");

    // He connects from another computer.
    Join("let me in", &sKeys[0]);
    RunUntil([&] { return !member.mClosed.empty(); });
    EXPECT_EQ(member.mClosed, std::vector{LinkCode::Replaced});
    EXPECT_EQ(mServer.mConnected.size(), 2u);
    EXPECT_EQ(mServer.mLink->GetPeerCount(), 1u);

    // Somebody connects again and again, and his former links never say goodbye.
    std::vector<std::unique_ptr<Member>> former;
    for (u32 i = 0; i < kMostSocketPeers + 3; ++i)
    {
        Join("let me in", &sKeys[1]);
        EXPECT_TRUE(RunUntil([&] { return mServer.mConnected.size() == 3 + i; }, 60)) << "he takes all places";
        former.push_back(std::move(mMembers.back()));
        mMembers.pop_back();
    }
    EXPECT_EQ(mServer.mLink->GetPeerCount(), 2u);
}

TEST(ServerHandshake, AnswersHoldForOneQuestionAndOnePlayer)
{
    const u8 seed[SigningKey::kSeedSize] = {9, 55};
    const SigningKey key = MakeSigningKey(seed);
    const SigningKey server = MakeSigningKey({7, 55}), dishonest = MakeSigningKey({8, 55});
    const ExchangeKey players = MakeExchangeKey(), servers = MakeExchangeKey();
    const ServerQuestion question = MakeServerQuestion(server, servers, players.mPublic);
    EXPECT_TRUE(CheckServerQuestion(question, players.mPublic));
    EXPECT_FALSE(CheckServerQuestion(question, servers.mPublic)); // meant for another line
    ServerQuestion passedOn = question;
    passedOn.mKey = dishonest.mPublic;
    passedOn.mServer = MakeUserId(dishonest.mPublic);
    EXPECT_FALSE(CheckServerQuestion(passedOn, players.mPublic));
    u8 answer[kServerAnswerSize];
    AnswerServer(question, key, answer);
    u64 user = 0;
    PublicKey known;
    EXPECT_TRUE(CheckServerAnswer(question, answer, user, known));
    EXPECT_EQ(user, MakeUserId(key.mPublic));

    ServerQuestion other = question;
    ++other.mChallenge;
    EXPECT_FALSE(CheckServerAnswer(other, answer, user, known));
    // His answer to a dishonest server can't be used elsewhere.
    u8 stolen[kServerAnswerSize];
    AnswerServer(MakeServerQuestion(dishonest, servers, players.mPublic), key, stolen);
    EXPECT_FALSE(CheckServerAnswer(question, stolen, user, known));
    AnswerServer({.mChallenge = question.mChallenge, .mKey = dishonest.mPublic}, key, stolen); // of its game
    EXPECT_FALSE(CheckServerAnswer({.mChallenge = question.mChallenge, .mKey = server.mPublic}, stolen, user, known));
    EXPECT_FALSE(CheckServerAnswer(question, {answer, sizeof answer - 1}, user, known));
    for (const u32 place : {32u, 40u, 48u, 60u, 100u}) // packs, user, size, key, signature
    {
        answer[place] ^= 0x40;
        EXPECT_FALSE(CheckServerAnswer(question, answer, user, known)) << place;
        answer[place] ^= 0x40;
    }
}
}
