#include "net/lobby/board_exchange.h"

#include "core/containers/dynamic_array.h"
#include "saves/boards/leaderboards.h"
#include "saves/profile/cloud_file.h"
#include "tests/net/lobby_fixture.h"
#include "tests/saves/user_fixture.h"

namespace Kovra
{
namespace
{
struct BoardExchangeTest : UserTest
{
    BoardExchangeTest()
    {
        StartTimers();
        StartSavingThread();
    }
    ~BoardExchangeTest() override { StopSavingThread(); }

    /// Makes the scores of a player who is unknown to this machine.
    static u64 MakeScores(u32 number, DynamicArray<u8> &outFile)
    {
        EXPECT_EQ(Start("-user=player" + std::to_string(number)), UserStart::Ready);
        LoadBoards();
        EnterScore(kFirstSoloBoard, {{100, 1}});
        WaitForSavedFiles();
        char path[kLongestPath];
        EXPECT_TRUE(ReadBoardFile(GetUserId(), outFile));
        EXPECT_TRUE(BuildSharedPath((std::to_string(GetUserId()) + ".board").c_str(), path, sizeof path));
        std::filesystem::remove(path);
        return GetUserId();
    }

    TestClock mClock;
};
}

TEST_F(BoardExchangeTest, AHostCannotMakeUpMembersWithoutEnd)
{
    LobbyMachine machine(1);
    machine.mLobby.CreateLobby({});
    for (u32 frame = 0; frame < 60 && !machine.IsInLobby(); ++frame)
    {
        TestClock::Advance(1.0 / 60);
        UpdateFrameTimer();
        machine.Update();
    }
    ASSERT_TRUE(machine.IsInLobby());
    BoardExchange exchange(machine.mLobby);
    /// Returns whether a new player's scores are kept.
    const auto takes = [&](u32 number)
    {
        DynamicArray<u8> scores, kept;
        LobbyMemberRecord record;
        record.mUser = MakeScores(number, scores);
        record.mLinkId = 1000 + number;
        LobbyMemberList &members = *machine.mLobby.GetMembers();
        LobbyMember *member = members.AddLobbyMember(record);
        EXPECT_TRUE(member);
        Start("");
        exchange.HandleMessage({scores.begin(), scores.GetCount()}, nullptr);
        members.RemoveLobbyMember(*member);
        WaitForSavedFiles();
        return ReadBoardFile(record.mUser, kept);
    };
    for (u32 i = 0; i < kLobbyCapacity; ++i)
    {
        EXPECT_TRUE(takes(i)) << i;
    }
    EXPECT_FALSE(takes(kLobbyCapacity));
    TestClock::Advance(61);
    UpdateFrameTimer();
    EXPECT_TRUE(takes(kLobbyCapacity + 1));
}
}
