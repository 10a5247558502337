#include "net/lobby/member_list.h"

#include "core/text/wide_text.h"
#include "net/lobby/quality_rating.h"
#include "saves/profile/profile_files.h"
#include "tests/support/made_up_lobby.h"

#include <gtest/gtest.h>

namespace Kovra
{
static LobbyMemberRecord MakeMember(u32 number, u8 team = 0)
{
    LobbyMemberRecord record;
    record.mUser = 100 + number;
    record.mLinkId = number;
    record.mTeam = team;
    return record;
}

TEST(LobbyMembers, ComeAndGo)
{
    LobbyBlock block;
    block.mCapacity = 3;
    block.mTeamCount = 2;
    LobbyMemberList list(block, 101, true, nullptr);
    LobbyMember *first = list.AddLobbyMember(MakeMember(1, 0));
    LobbyMember *second = list.AddLobbyMember(MakeMember(2, 1));
    LobbyMember *third = list.AddLobbyMember(MakeMember(3, 0));
    ASSERT_TRUE(first && second && third);
    EXPECT_EQ(list.AddLobbyMember(MakeMember(3)), third) << "he is there already";
    EXPECT_FALSE(list.AddLobbyMember(MakeMember(4))) << "it is full";
    EXPECT_EQ(list.FindLocalMember(), first);
    EXPECT_EQ(list.GetTeam(0).mCount, 2u);

    list.RemoveLobbyMember(*first);
    EXPECT_EQ(list.GetLobbyMember(0), second) << "members don't move in memory";
    ASSERT_EQ(list.GetTeam(0).mCount, 1u);
    EXPECT_EQ(list.GetTeam(0)[0], third);
    EXPECT_EQ(list.GetFreePlaces(), 1u);
    LobbyMemberRecord rude = MakeMember(4, 200);
    CopyWideStringBounded(rude.mName, u"\xE883R\nude", u32(std::size(rude.mName)));
    EXPECT_TRUE(list.AddLobbyMember(rude));
    EXPECT_EQ(std::u16string(list.FindLobbyMemberByLinkId(4)->mName), u"R ude") << "names change no colours";
    EXPECT_EQ(list.FindLobbyMemberByLinkId(4)->mTeam, kNoLobbyTeam) << "there is no such team";
}

TEST(LobbyMembers, TeamsStayEven)
{
    LobbyBlock block;
    block.mTeamCount = 1;
    LobbyMemberList list(block, 0, true, nullptr);
    for (u32 i = 1; i <= 7; ++i)
    {
        list.AddLobbyMember(MakeMember(i));
    }
    list.SetLobbyTeamCount(2);
    EXPECT_EQ(list.GetTeam(0).mCount, 4u);
    EXPECT_EQ(list.GetTeam(1).mCount, 3u);
    EXPECT_EQ(list.ChooseTeamForJoin(), 1);
    list.AssignLoneTeam();
    EXPECT_EQ(list.GetTeam(1).mCount, 1u);
    list.SetLobbyTeamCount(1);
    EXPECT_EQ(list.GetTeam(0).mCount, 7u);
}

TEST(LobbyMembers, BestLineHostsNext)
{
    LobbyMemberList list({}, 0, false, nullptr);
    u64 users[kLobbyCapacity];
    for (const u32 linkId : {7u, 5u, 6u})
    {
        list.AddLobbyMember(MakeMember(linkId))->mHostPreference = linkId == 6 ? 1 : 2;
    }
    list.ListHostCandidates(users);
    const u32 order[] = {5, 7, 6};
    for (u32 i = 0; i < 3; ++i)
    {
        EXPECT_EQ(users[i], list.FindLobbyMemberByLinkId(order[i])->mUser);
    }
    EXPECT_EQ(users[3], 0u);
}

TEST(LobbyMembers, WhoLeavesHisGamesDoesntHostNext)
{
    gGameCounts[1] = {.mBegun = 9, .mFinished = 9};
    const i8 stays = GetQualityLevel();
    gGameCounts[1] = {.mBegun = 9, .mFinished = 0};
    EXPECT_LT(GetQualityLevel(), stays);
    gGameCounts[1] = {};
}
}
