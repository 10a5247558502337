// Messages from strangers, and programs that stop responding.

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "tests/net/node_fixture.h"
#include "tests/support/thread_time.h"

#include <cstring>

namespace Kovra
{
namespace
{
/// A program that can speak like a node.
struct Stranger
{
    explicit Stranger(u32 address = kThisMachine)
    {
        SocketResult result;
        mSocket = OpenDatagramSocket({.mLocal = {address, 0}, .mMayBroadcast = true}, result);
        GetSocketAddress(mSocket, mAddress);
    }
    ~Stranger() { CloseSocket(mSocket); }

    void Send(const SocketAddress &receiver, const std::vector<u8> &datagram)
    {
        SendDatagram(mSocket, receiver, datagram);
    }
    std::vector<u8> Receive()
    {
        std::vector<u8> datagram(8192);
        u32 size = 0;
        SocketAddress sender;
        ReceiveDatagram(mSocket, {datagram.data(), 8192}, size, sender);
        datagram.resize(size);
        return datagram;
    }

    i32 mSocket;
    SocketAddress mAddress;
};

/// Hears what all are asked.
struct Ear
{
    Ear()
    {
        SocketResult result;
        const u16 port = u16(27100 + u32(getpid()) % 5000);
        mSocket = OpenDatagramSocket({.mLocal = {kThisMachineBroadcast, port}, .mSharesPort = true}, result);
        GetSocketAddress(mSocket, mAddress);
    }
    ~Ear() { CloseSocket(mSocket); }

    i32 mSocket;
    SocketAddress mAddress;
};
}

/// Returns a call of that user, as anybody who overhears it can keep it.
static std::vector<u8> RecordCall(u32 number, const TestNode &called)
{
    Stranger stranger;
    TestNode caller(number);
    caller.mNode.Lines().Learn({called.mNode.GetKey(), stranger.mAddress});
    EXPECT_TRUE(caller.mNode.Lines().Call(called.GetUser()));
    return stranger.Receive();
}

TEST_F(NodesTest, OldCallsKeepNoFriendsApart)
{
    LoseDatagrams(0);
    for (const u32 round : {0u, 1u, 2u, 3u})
    {
        mNodes.clear();
        TestNode &one = Add(), &two = Add();
        const bool isFirst = (one.GetUser() < two.GetUser()) == (round % 2 == 0); // the lower id counts if both call
        TestNode &caller = isFirst ? one : two, &victim = isFirst ? two : one;
        TestNode &host = round < 2 ? caller : victim, &guest = round < 2 ? victim : caller;
        const u32 number = mLastNumber - isFirst;
        const std::vector<u8> calls[] = {RecordCall(number, victim), RecordCall(number, victim)};
        ASSERT_GT(calls[1].size(), 200u);
        Stranger stranger(kThisMachine + 8);
        const auto repeat = [&]
        {
            for (const std::vector<u8> &call : calls)
            {
                stranger.Send(victim.mNode.Lines().GetOwnAddress(), call);
            }
        };
        host.Lobbies().Create(true, 4);
        StepUntil([&] { return host.mLobby != 0; });
        guest.Lobbies().Search({});
        StepUntil([&] { return repeat(), guest.mFoundCount >= 0; });
        guest.Lobbies().Join(host.mLobby);
        EXPECT_LT(StepUntil([&] { return repeat(), !guest.mEntries.empty(); }, 20), 3) << round;
        EXPECT_EQ(host.CountMembers(), 2u) << round;
    }
}

/// The address that a call seems to come from may be somebody else's.
TEST_F(NodesTest, ACallBringsOneAnswer)
{
    LoseDatagrams(0);
    TestNode &node = Add();
    const std::vector<u8> call = RecordCall(500, node);
    Stranger stranger;
    stranger.Send(node.mNode.Lines().GetOwnAddress(), call);
    StepUntil([] { return false; });
    EXPECT_LT(stranger.Receive().size(), call.size() * 3 / 2);
    EXPECT_TRUE(stranger.Receive().empty());
}

/// Somebody answers each search at once for more people than a list holds, and asks the host without end.
TEST_F(NodesTest, MadeUpPeopleAndQuestionsHideNoGame)
{
    LoseDatagrams(0);
    Gather(1);
    TestNode &guest = Add();
    const Ear ear;
    Stranger stranger(kThisMachine + 8);
    std::vector<u8> asked(24);
    bool hasAnswered = false;
    const auto bother = [&]
    {
        u32 size;
        SocketAddress asker;
        while (ReceiveDatagram(ear.mSocket, {asked.data(), 24}, size, asker) == SocketResult::Done)
        {
            for (u32 i = 0; i < 256 && !hasAnswered && !(asker == stranger.mAddress); ++i)
            {
                MemoryStream answer;
                const u32 key[sizeof(PublicKey) / 4] = {i};
                const u8 name[OnlinePerson::kNameSize] = {'x'}, noLobby[9] = {};
                WriteStreamU32(answer, u32(LineWord::Presence));
                WriteStreamBytes(answer, 8, &asked[8]);
                WriteStreamBytes(answer, sizeof key, key);
                WriteStreamBytes(answer, sizeof name, name);
                WriteStreamBytes(answer, sizeof noLobby, noLobby);
                stranger.Send(asker, {answer.GetData().begin(), answer.GetData().end()});
            }
            hasAnswered = hasAnswered || !(asker == stranger.mAddress);
        }
        for (u32 i = 0; i < 100; ++i)
        {
            asked[9] ^= 1; // not the guest's own question
            stranger.Send(ear.mAddress, asked);
        }
    };
    for (u32 search = 0; search < 3; ++search)
    {
        guest.mFoundCount = -1;
        hasAnswered = false;
        guest.Lobbies().Search({});
        StepUntil([&] { return bother(), guest.mFoundCount >= 0; });
        EXPECT_EQ(guest.mFoundCount, 1) << search;
    }
}

TEST_F(NodesTest, NothingOfWhatAStrangerSaysCounts)
{
    LoseDatagrams(0);
    Gather(3);
    StepUntil([&] { return Agree(3); });
    const SocketAddress victim = mNodes[0]->mNode.Lines().GetOwnAddress();

    // The stranger obtains a real call by posing as somebody else, and replays it to the others: complete, truncated
    // and changed.
    Stranger stranger;
    const SigningKey friendKey = MakeTestKey(500);
    const u64 friendUser = mNodes[1]->mNode.Lines().Learn({friendKey.mPublic, stranger.mAddress});
    mNodes[1]->mNode.SendPacket(friendUser, {friendKey.mSecret, 4}, PacketKind::Reliable);
    Step();
    const std::vector<u8> call = stranger.Receive();
    ASSERT_GT(call.size(), 200u);
    for (u32 i = 0; i < call.size(); ++i)
    {
        std::vector<u8> changed = call;
        changed[i] ^= 0x55;
        stranger.Send(victim, changed);
        changed = call;
        changed.resize(i);
        stranger.Send(victim, changed);
        Step();
    }
    // Datagrams for a connection that he can't know, and the message that there is no such connection
    for (u32 i = 0; i < 3000; ++i)
    {
        std::vector<u8> noise(1 + i % 1500, u8(i));
        const u32 words[] = {u32(LineWord::Refusal), u32(LineWord::Answer), u32(LineWord::Presence), i};
        memcpy(noise.data(), &words[i % 4], std::min<size_t>(4, noise.size()));
        stranger.Send(victim, noise);
        if (i % 100 == 0)
        {
            Step();
        }
    }
    StepUntil([] { return false; }, 1);
    EXPECT_TRUE(Agree(3, mNodes[0].get()));
    for (const auto &node : mNodes)
    {
        EXPECT_TRUE(node->mLosses.empty() && node->mStrangers.empty());
        EXPECT_EQ(node->mNode.GetPeople().mCount, node == mNodes[0] ? 0u : node->mNode.GetPeople().mCount);
    }
}

/// If only the number counted, anybody who finds a second key for it could pose as that player.
TEST_F(NodesTest, WhoHasAnotherKeyThanBeforeIsNotHeard)
{
    const SigningKey key = MakeTestKey(300);
    TestNode &host = Add();
    OnlineNode careful;
    careful.Start(
        {.mKey = &key, .mRoom = u32(getpid()), .mThisMachineOnly = true, .mIsSameAsBefore = [](u64, const PublicKey &) {
             return false;
         }});
    ASSERT_TRUE(careful.Connect());
    host.mNode.AskAround();
    StepUntil(
        [&]
        {
            careful.RunEvents();
            return host.mNode.GetPeople().mCount == 1;
        });
    host.mNode.SendPacket(careful.GetUser(), {key.mSecret, 4}, PacketKind::Reliable);
    careful.SendPacket(host.GetUser(), {key.mSecret, 4}, PacketKind::Reliable);
    StepUntil(
        [&]
        {
            careful.RunEvents();
            return false;
        },
        1);
    EXPECT_FALSE(host.mNode.Lines().HasLine(careful.GetUser()));
    EXPECT_FALSE(careful.Lines().HasLine(host.GetUser()));
}

TEST_F(NodesTest, MessagesOfALobbyFromTheWrongOneChangeNothing)
{
    LoseDatagrams(0);
    Gather(3);
    StepUntil([&] { return Agree(3); });
    TestNode &owner = *mNodes[0];
    TestNode &member = *mNodes[1];
    owner.Lobbies().SetText(owner.mLobby, "Key", "value");
    StepUntil([] { return false; }, 0.2f);

    LobbyContent content;
    content.mLobby = owner.mLobby;
    content.mVersion = 5000;
    content.mSeats.GrowAndAppend({1, 1, {MakeTestKey(77).mPublic, {kThisMachine, 9}}});
    content.SetText("Key", "forged");
    MemoryStream stream;
    const u8 state = 2;
    stream.Write(1, &state);
    WriteLobbyContent(stream, content);
    const Span<const u8> message = stream.GetData();
    std::vector<u8> bytes(message.begin(), message.end());
    const u64 senders[] = {mNodes[2]->GetUser(), MakeTestKey(77).mPublic.mBytes[0] | 1ull << 56 | 1ull << 52};
    for (const u64 sender : senders)
    {
        for (u32 length = 0; length <= bytes.size(); ++length)
        {
            member.Lobbies().OnMessage(sender, {bytes.data(), length});
        }
        for (u32 i = 0; i < bytes.size(); ++i)
        {
            for (const u8 change : {0x01, 0x80, 0xFF})
            {
                bytes[i] ^= change;
                member.Lobbies().OnMessage(sender, bytes);
                bytes[i] ^= change;
            }
        }
    }
    // Even the owner can send damaged messages.
    for (u32 length = 0; length < bytes.size(); ++length)
    {
        member.Lobbies().OnMessage(owner.GetUser(), {bytes.data(), length});
    }
    StepUntil([] { return false; }, 0.2f);
    EXPECT_STREQ(member.Lobbies().GetText(owner.mLobby, "Key"), "value");
    EXPECT_TRUE(Agree(3, &owner));
}

TEST_F(NodesTest, WhoStoodStillForTooLongIsOutAndIsTold)
{
    Gather(4);
    StepUntil([&] { return Agree(4); });
    const u64 lobby = mNodes[0]->mLobby;
    // A silence of 13 seconds is forgiven, also to the owner.
    std::unique_ptr<TestNode> still = std::move(mNodes[0]);
    StepUntil([] { return false; }, 13);
    mNodes[0] = std::move(still);
    EXPECT_LT(StepUntil([&] { return Agree(4, mNodes[0].get()); }), 0.1f);
    StepUntil([] { return false; }, 1);
    EXPECT_TRUE(Agree(4, mNodes[0].get()));

    still = std::move(mNodes[0]);
    EXPECT_LT(StepUntil([&] { return Agree(3); }, 20), 16);
    mNodes[0] = std::move(still);
    mNodes[0]->mChanges.clear();
    StepUntil([] { return false; }, 1);
    EXPECT_FALSE(mNodes[0]->Lobbies().IsMember(lobby, mNodes[0]->GetUser()));
    ASSERT_FALSE(mNodes[0]->mChanges.empty());
    EXPECT_EQ(mNodes[0]->mChanges[0].mUser, mNodes[0]->GetUser());
    EXPECT_FALSE(mNodes[0]->mChanges[0].mHasEntered);
    mNodes[0]->mLobby = 0;
    EXPECT_TRUE(Agree(3));
}

/// Complete packets of strangers wait until the player accepts them. That must not take room from friends.
TEST_F(NodesTest, WhatStrangersSendDoesntFillTheStoreOfFriends)
{
    constexpr u32 kStrangers = 110, kPackets = 120;
    LoseDatagrams(0);
    TestNode &victim = Add();
    const OnlineContact contact = {victim.mNode.GetKey(), victim.mNode.Lines().GetOwnAddress()};
    const u8 packet[1000] = {};
    for (u32 i = 0; i < kStrangers; ++i)
    {
        TestNode &stranger = Add();
        stranger.mNode.Lines().Learn(contact);
        for (u32 sent = 0; sent < 65; ++sent)
        {
            stranger.mNode.SendPacket(victim.GetUser(), {packet, i % 2 * 1000}, PacketKind::Reliable);
        }
        StepUntil([] { return false; }, 0.1f);
        mNodes.resize(i % 4 == 0 ? 1 : mNodes.size());
    }
    TestNode &guest = Add();
    guest.mNode.Lines().Learn(contact);
    victim.mNode.AcceptSession(guest.GetUser());
    for (u32 i = 0; i < kPackets; ++i)
    {
        guest.mNode.SendPacket(victim.GetUser(), packet, PacketKind::Reliable);
    }
    u32 read = 0;
    StepUntil(
        [&]
        {
            Span<const u8> data;
            for (u64 sender; victim.mNode.ReadPacket(data, sender); ++read)
            {
                EXPECT_EQ(sender, guest.GetUser());
            }
            return read == kPackets;
        });
    EXPECT_EQ(read, kPackets);
    EXPECT_TRUE(guest.mLosses.empty());

    mNodes.resize(1);
    StepUntil([] { return false; }, 1);
    victim.mStrangers.clear();
    StepUntil([] { return false; }, 0.1f);
    EXPECT_TRUE(victim.mStrangers.empty()) << "nothing is left of those who have gone";
}

/// A stranger hears the questions of a search, and answers in place of the owner.
TEST_F(NodesTest, WhoeverAnswersForAnOwnerDoesntKeepOthersFromHim)
{
    LoseDatagrams(0);
    Gather(1);
    TestNode &owner = *mNodes[0], &guest = Add();
    const Ear ear;
    Stranger stranger;
    guest.Lobbies().Search({});
    StepUntil(
        [&]
        {
            u8 question[24];
            u32 size;
            SocketAddress asker;
            while (ReceiveDatagram(ear.mSocket, question, size, asker) == SocketResult::Done)
            {
                LobbyContent content;
                content.mLobby = owner.mLobby;
                content.mVersion = 5000;
                content.mSeats.GrowAndAppend({0, 1, {owner.mNode.GetKey(), {}}});
                MemoryStream stream;
                const u8 name[OnlinePerson::kNameSize] = {'x'};
                WriteStreamU32(stream, u32(LineWord::Presence));
                WriteStreamBytes(stream, 8, question + 8);
                WriteStreamBytes(stream, sizeof(PublicKey), &owner.mNode.GetKey());
                WriteStreamBytes(stream, sizeof name, name);
                WriteStreamBytes(stream, 8, &owner.mLobby);
                WriteStreamBool(stream, true);
                WriteLobbyContent(stream, content);
                const Span<const u8> answer = stream.GetData();
                stranger.Send(asker, {answer.begin(), answer.end()});
            }
            return guest.mFoundCount >= 0;
        });
    ASSERT_EQ(guest.mFoundCount, 1);
    guest.Lobbies().Join(owner.mLobby);
    EXPECT_LT(StepUntil([&] { return !guest.mEntries.empty(); }), 0.5f);
    EXPECT_EQ(owner.CountMembers(), 2u);
}

/// Anybody can create keys, and have a connection for each.
TEST_F(NodesTest, CallersWithoutAWishDontKeepOthersOut)
{
    constexpr u32 kCallers = 40;
    Gather(1);
    TestNode &owner = *mNodes[0];
    for (u32 i = 0; i < kCallers; ++i)
    {
        SealedLines &lines = Add().mNode.Lines();
        EXPECT_EQ(lines.Learn({owner.mNode.GetKey(), owner.mNode.Lines().GetOwnAddress()}), owner.GetUser());
        EXPECT_TRUE(lines.Call(owner.GetUser()));
    }
    StepUntil([] { return false; }, 2);
    TestNode &guest = Add();
    guest.Lobbies().Search({});
    StepUntil([&] { return guest.mFoundCount == 1; });
    guest.Lobbies().Join(owner.mLobby);
    EXPECT_LT(StepUntil([&] { return !guest.mEntries.empty(); }), 0.5f);
    EXPECT_EQ(owner.CountMembers(), 2u);
}

/// Somebody with several addresses sends calls that seem to be made with ever new keys.
TEST_F(NodesTest, CallsFromSeveralAddressesKeepNobodyOut)
{
    LoseDatagrams(0);
    Gather(1);
    TestNode &owner = *mNodes[0], &guest = Add();
    Stranger strangers[] = {Stranger(kThisMachine + 8), Stranger(kThisMachine + 9)};
    std::vector<u8> call = RecordCall(700, owner);
    const auto step = [&]
    {
        TestClock::Advance(1.0 / 60);
        owner.mNode.RunEvents();
        for (u32 i = 0; i < 20; ++i)
        {
            ++call[16]; // of the fresh key
            strangers[i % 2].Send(owner.mNode.Lines().GetOwnAddress(), call);
        }
        guest.mNode.RunEvents();
    };
    guest.Lobbies().Search({});
    for (u32 frame = 0; frame < 60; ++frame)
    {
        step();
    }
    guest.Lobbies().Join(owner.mLobby);
    for (u32 frame = 0; frame < 30; ++frame)
    {
        step();
    }
    EXPECT_EQ(owner.CountMembers(), 2u);
}

static void AskToJoin(TestNode &guest, TestNode &owner, u32 number)
{
    u8 join[13] = {u8(SharedLobbyMessage::Join)}; // lobby, number
    memcpy(join + 1, &owner.mLobby, sizeof owner.mLobby);
    memcpy(join + 9, &number, sizeof number);
    guest.mNode.Lines().Learn({owner.mNode.GetKey(), owner.mNode.Lines().GetOwnAddress()});
    EXPECT_TRUE(guest.mNode.Lines().Send(owner.GetUser(), LineMessage::Lobby, {join, sizeof join}, true));
}

/// Each answer contains the whole lobby, and the owner's program hears of a new player.
TEST_F(NodesTest, WhoAsksToJoinWithoutEndIsAnsweredTwiceASecond)
{
    LoseDatagrams(0);
    TestNode &owner = Add(), &guest = Add();
    owner.Lobbies().AdmitByHand();
    owner.Lobbies().Create(true, kMostLobbyMembers);
    StepUntil([&] { return owner.mLobby != 0; });
    for (u32 number = 1; number <= 1000; ++number)
    {
        AskToJoin(guest, owner, number);
        if (number % 20 == 0)
        {
            Step();
        }
    }
    StepUntil([] { return false; }, 2);
    EXPECT_LT(owner.mChanges.size(), 40u) << "he comes and goes each time";

    guest.Lobbies().Join(owner.mLobby);
    ASSERT_LT(StepUntil([&] { return !guest.mEntries.empty(); }), 1);
    EXPECT_EQ(guest.mEntries[0].mResponse, LobbyEntry::Entered);
}

/// Claims that the victim is in a lobby that it has never heard of.
static void TellOfLobby(TestNode &stranger, TestNode &victim, u32 number)
{
    LobbyContent content;
    content.mLobby = number;
    for (const TestNode *node : {&stranger, &victim})
    {
        content.mSeats.GrowAndAppend({0, number, {node->mNode.GetKey(), {kThisMachine, 9}}});
    }
    MemoryStream stream;
    WriteStreamU8(stream, u8(SharedLobbyMessage::State));
    WriteLobbyContent(stream, content);
    EXPECT_TRUE(stranger.mNode.Lines().Send(victim.GetUser(), LineMessage::Lobby, stream.GetData(), true));
}

/// Prints what a node costs by itself, and with 10,000 datagrams a second from a stranger.
TEST_F(NodesTest, DISABLED_Cost)
{
    LoseDatagrams(0);
    SetSocketFaults(nullptr, 0);
    Gather(12);
    StepUntil([&] { return Agree(12); });
    StepUntil([] { return false; }, 3);
    Stranger stranger;
    TestNode &caller = Add();
    const SocketAddress victim = mNodes[0]->mNode.Lines().GetOwnAddress();
    u32 number = 0;
    std::vector<u8> call = RecordCall(2, *mNodes[0]); // of a member
    Stranger elsewhere(kThisMachine + 8);
    for (const u32 flood : {0, 1, 2, 3, 4, 5})
    {
        f64 sum = 0;
        f64 longest = 0;
        for (u32 frame = 0; frame < 600; ++frame)
        {
            for (u32 i = 0; flood >= 3 && i < 167; ++i)
            {
                flood == 3 ? AskToJoin(caller, *mNodes[0], ++number) : TellOfLobby(caller, *mNodes[0], ++number);
            }
            for (u32 i = 0; (flood == 1 || flood == 2) && i < 167; ++i)
            {
                std::vector<u8> datagram(240, u8(i));
                const u32 word = flood == 1 ? 12345 + i : u32(LineWord::Presence);
                memcpy(datagram.data(), &word, 4);
                stranger.Send(victim, datagram);
            }
            for (u32 i = 0; flood == 5 && i < 167; ++i)
            {
                memcpy(&call[16], &++number, sizeof number); // another fresh key each time
                elsewhere.Send(victim, call);
            }
            TestClock::Advance(1.0 / 60);
            const f64 begin = GetThreadTime();
            mNodes[0]->mNode.RunEvents();
            const f64 time = 1000 * (GetThreadTime() - begin); // microseconds
            sum += time;
            longest = time > longest ? time : longest;
            for (u32 i = 1; i < mNodes.size(); ++i)
            {
                mNodes[i]->mNode.RunEvents();
            }
        }
        printf("%s: %.1f us a frame, longest %.1f\n",
               flood == 0   ? "12 members"
               : flood == 1 ? "unknown lines"
               : flood == 2 ? "presences"
               : flood == 3 ? "wishes to join"
               : flood == 4 ? "states of lobbies"
                            : "calls in a member's name",
               sum / 600,
               longest);
    }
}
}
