#include "tests/net/node_fixture.h"

namespace Kovra
{
static Span<const u8> BytesOf(const u32 &number)
{
    return {reinterpret_cast<const u8 *>(&number), sizeof number};
}

TEST_F(NodesTest, SeeEachOther)
{
    LoseDatagrams(0);
    TestNode &first = Add();
    TestNode &second = Add();
    const SigningKey key = MakeTestKey(400);
    OnlineNode elsewhere; // another test at the same time, whose questions come to the same port
    elsewhere.Start({.mKey = &key, .mRoom = u32(getpid()) + 5000, .mThisMachineOnly = true});
    EXPECT_TRUE(elsewhere.Connect());
    first.mNode.AskAround();
    elsewhere.AskAround();
    EXPECT_LT(StepUntil([&] { return first.mNode.GetPeople().mCount == 1; }), 0.1f);
    StepUntil(
        [&]
        {
            elsewhere.RunEvents();
            return false;
        },
        0.5f);
    EXPECT_EQ(first.mNode.GetPeople().mCount, 1u);
    EXPECT_EQ(elsewhere.GetPeople().mCount, 0u);
    const OnlinePerson &person = first.mNode.GetPeople()[0];
    EXPECT_EQ(person.mUser, second.GetUser());
    EXPECT_STREQ(person.mName, "Player 2");
    EXPECT_EQ(second.mNode.GetPeople().mCount, 0u) << "who answers doesn't ask";
}

TEST_F(NodesTest, ReliablePacketsArriveOnceAndInOrder)
{
    for (u32 seed = 1; seed <= 5; ++seed)
    {
        LoseDatagrams(0.1f, seed);
        mNodes.clear();
        TestNode &a = Add();
        TestNode &b = Add();
        a.mNode.AskAround();
        b.mNode.AskAround();
        StepUntil([&] { return a.mNode.GetPeople().mCount == 1 && b.mNode.GetPeople().mCount == 1; });
        for (u32 i = 0; i < 500; ++i) // both call at the same moment
        {
            EXPECT_TRUE(a.mNode.SendPacket(b.GetUser(), BytesOf(i), PacketKind::Reliable));
            EXPECT_TRUE(b.mNode.SendPacket(a.GetUser(), BytesOf(i), PacketKind::Reliable));
        }
        for (TestNode *node : {&a, &b})
        {
            u32 expected = 0;
            const WaitingTime time = StepUntil(
                [&]
                {
                    Span<const u8> data;
                    for (u64 sender; node->mNode.ReadPacket(data, sender); ++expected)
                    {
                        u32 number = 0;
                        memcpy(&number, data.mData, sizeof(number));
                        EXPECT_EQ(number, expected) << "seed " << seed;
                        EXPECT_NE(sender, node->GetUser());
                    }
                    return expected == 500;
                });
            EXPECT_LT(time, 2) << "seed " << seed;
            EXPECT_TRUE(node->mLosses.empty());
        }
    }
}

TEST_F(NodesTest, PacketsOfStrangersWaitUntilTheyAreAccepted)
{
    TestNode &a = Add();
    TestNode &b = Add();
    a.mNode.AskAround();
    StepUntil([&] { return a.mNode.GetPeople().mCount == 1; });
    a.mNode.SendPacket(b.GetUser(), BytesOf(5), PacketKind::Reliable);
    StepUntil([&] { return !b.mStrangers.empty(); });
    Span<const u8> data;
    u64 sender = 0;
    EXPECT_FALSE(b.mNode.ReadPacket(data, sender));
    ASSERT_FALSE(b.mStrangers.empty());
    b.mNode.AcceptSession(b.mStrangers[0]);
    ASSERT_TRUE(b.mNode.ReadPacket(data, sender));
    EXPECT_EQ(sender, a.GetUser());

    // Packets to oneself
    EXPECT_TRUE(a.mNode.SendPacket(a.GetUser(), BytesOf(6), PacketKind::Plain));
    ASSERT_TRUE(a.mNode.ReadPacket(data, sender));
    EXPECT_EQ(sender, a.GetUser());
}

TEST_F(NodesTest, TwelveMeetInALobbyAndTheThirteenthReadsThatItIsFull)
{
    Gather(12);
    EXPECT_LT(StepUntil([&] { return Agree(12, mNodes[0].get()); }), 1);
    const auto isEachOnTheLine = [&]
    {
        u32 lines = 0;
        for (const auto &node : mNodes)
        {
            for (const auto &other : mNodes)
            {
                lines += node->mNode.Lines().HasLine(other->GetUser());
            }
        }
        return lines == 12 * 11;
    };
    EXPECT_LT(StepUntil(isEachOnTheLine), 1);
    TestNode &late = Add();
    late.Lobbies().Search({});
    StepUntil([&] { return late.mFoundCount >= 0; });
    EXPECT_EQ(late.mFoundCount, 0);
    late.mNode.AskAround();
    StepUntil([&] { return late.mNode.GetPeople().mCount == 12; });
    late.Lobbies().Join(mNodes[0]->mLobby);
    StepUntil([&] { return !late.mEntries.empty(); });
    ASSERT_EQ(late.mEntries.size(), 1u);
    EXPECT_EQ(late.mEntries[0].mResponse, LobbyEntry::Full);
}

TEST_F(NodesTest, StayTogetherOverABadNetwork)
{
    for (u32 seed = 1; seed <= 4; ++seed)
    {
        SCOPED_TRACE(seed);
        mNodes.clear();
        const WireFaults faults = {.mLost = 0.1f, .mRepeated = 0.05f, .mShortestDelay = 5, .mLongestDelay = 120};
        SetSocketFaults(&faults, seed);
        TestNode &owner = Add();
        owner.Lobbies().Create(true, 12);
        StepUntil([&] { return owner.mLobby != 0; });
        for (u32 i = 1; i < 8; ++i)
        {
            TestNode &node = Add();
            node.mLobby = owner.mLobby;
            node.Lobbies().Join(owner.mLobby); // all at the same moment
        }
        EXPECT_LT(StepUntil([&] { return Agree(8, &owner); }), 3);
        for (const auto &node : mNodes)
        {
            node->mChanges.clear();
        }
        StepUntil([&] { return !Agree(8, &owner); }, 30);
        for (const auto &node : mNodes)
        {
            EXPECT_TRUE(node->mChanges.empty());
        }
    }
}

TEST_F(NodesTest, LobbiesAreFoundOverSlowLines)
{
    const WireFaults faults = {.mShortestDelay = 200, .mLongestDelay = 300};
    SetSocketFaults(&faults, 1);
    for (u32 i = 0; i < 3; ++i)
    {
        Add().Lobbies().Create(true, 2);
    }
    TestNode &guest = Add();
    guest.Lobbies().Search({});
    StepUntil([&] { return guest.mFoundCount >= 0; });
    EXPECT_EQ(guest.mFoundCount, 3);
}

TEST_F(NodesTest, OneOwnerAfterTheOtherDies)
{
    for (u32 seed = 1; seed <= 10; ++seed)
    {
        SCOPED_TRACE(seed);
        mNodes.clear();
        LoseDatagrams(0.1f, seed);
        Gather(6);
        EXPECT_LT(StepUntil([&] { return Agree(6); }), 1);
        const u64 lobby = mNodes[0]->mLobby;
        for (u32 left = 5; left > 0; --left)
        {
            u64 owner = 0;
            for (const auto &node : mNodes)
            {
                owner = node ? node->Lobbies().GetOwner(lobby) : owner;
            }
            for (auto &node : mNodes)
            {
                if (node && node->GetUser() == owner)
                {
                    Kill(node);
                }
            }
            EXPECT_LT(StepUntil([&] { return Agree(left); }), 1.5f) << left << " are left";
        }
    }
}

TEST_F(NodesTest, TheNextOneOwnsTheLobbyWhenItsOwnerHasGone)
{
    Gather(4);
    StepUntil([&] { return Agree(4, mNodes[0].get()); });
    const u64 second = mNodes[1]->Lobbies().GetMember(mNodes[1]->mLobby, 1);
    TestNode *next = nullptr;
    for (const auto &node : mNodes)
    {
        next = node->GetUser() == second ? node.get() : next;
    }
    // The owner leaves
    mNodes[0]->Lobbies().Leave(mNodes[0]->mLobby);
    mNodes[0]->mLobby = 0;
    EXPECT_LT(StepUntil([&] { return Agree(3, next); }), 0.3f);
    EXPECT_TRUE(next->Lobbies().SetText(next->mLobby, "Key", "new"));
    EXPECT_LT(StepUntil(
                  [&]
                  {
                      return std::string(mNodes[1]->Lobbies().GetText(next->mLobby, "Key")) == "new" &&
                             std::string(mNodes[3]->Lobbies().GetText(next->mLobby, "Key")) == "new";
                  }),
              0.3f);
    // The owner's program ends without a message
    const u64 lobby = next->mLobby;
    for (auto &node : mNodes)
    {
        if (node.get() == next)
        {
            Kill(node);
        }
    }
    EXPECT_LT(StepUntil([&] { return Agree(2); }), 1);
    // A member who left returns
    mNodes[0]->mFoundCount = -1;
    mNodes[0]->Lobbies().Search({});
    StepUntil([&] { return mNodes[0]->mFoundCount >= 0; });
    EXPECT_EQ(mNodes[0]->Lobbies().GetFound(0)->mLobby, lobby);
    mNodes[0]->mLobby = lobby;
    mNodes[0]->Lobbies().Join(lobby);
    EXPECT_LT(StepUntil([&] { return Agree(3); }), 0.5f);
}
}
