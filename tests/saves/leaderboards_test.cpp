#include "saves/boards/leaderboards.h"

#include "core/console/run.h"
#include "core/containers/dynamic_array.h"
#include "saves/profile/cloud_file.h"
#include "tests/saves/user_fixture.h"

#include <fstream>
#include <vector>

namespace Kovra
{
namespace
{
struct LeaderboardsTest : UserTest
{
    LeaderboardsTest()
    {
        InitConsole();
        StartSavingThread();
    }
    ~LeaderboardsTest() override
    {
        StopSavingThread();
        ShutdownConsole();
    }

    void Play(const std::string &name, i32 score)
    {
        WaitForSavedFiles();
        EXPECT_EQ(Start("-user=" + name), UserStart::Ready);
        LoadBoards();
        EnterScore(kFirstSoloBoard, {{score, 1}});
        WaitForSavedFiles();
    }

    static std::vector<std::u16string> List(bool onlyFriends)
    {
        std::vector<std::u16string> names;
        for (u32 place = 0; place < CountBoardRows(kFirstSoloBoard, onlyFriends); ++place)
        {
            const BoardRow row = GetBoardRow(kFirstSoloBoard, onlyFriends, place);
            names.push_back(static_cast<char16_t>(u'0' + row.mRank) + std::u16string(row.mName));
        }
        return names;
    }

    static std::filesystem::path GetFile()
    {
        char path[kLongestPath];
        EXPECT_TRUE(BuildSharedPath((std::to_string(GetUserId()) + ".board").c_str(), path, sizeof path));
        return path;
    }
};
}

TEST_F(LeaderboardsTest, RankAllWhoShareTheMachine)
{
    using Names = std::vector<std::u16string>;
    Play("Anna", 300);
    const u64 anna = GetUserId();
    Play("Ben", 500);
    Play("Cid", 100);
    LoadBoards();
    EXPECT_EQ(List(false), (Names{u"1Ben", u"2Anna", u"3Cid"}));
    EXPECT_EQ(FindOwnPlace(kFirstSoloBoard, false), 2);
    EXPECT_EQ(List(true), (Names{u"3Cid"}));
    SetFriend(anna, true);
    EXPECT_EQ(List(true), (Names{u"2Anna", u"3Cid"}));
    EXPECT_EQ(FindOwnPlace(kFirstSoloBoard + 1, false), -1);

    Play("Cid", 400);
    EXPECT_EQ(List(true), (Names{u"2Cid", u"3Anna"})) << "friends stay";
    Play("Anna", 600);
    EXPECT_EQ(List(true), (Names{u"1Anna"})) << "he is Cid's friend, not the other way round";

    WaitForSavedFiles();
    EXPECT_EQ(Start("-user=Cid"), UserStart::Ready);
    EXPECT_TRUE(IsFriend(anna)) << "also before any board was looked at";

    EXPECT_TRUE(ChooseUserName(u"Dora"));
    UpdateNameOnBoards();
    LoadBoards();
    EXPECT_EQ(List(false), (Names{u"1Anna", u"2Ben", u"3Dora"}));
}

TEST_F(LeaderboardsTest, NobodyChangesAnothersScore)
{
    Play("Anna", 300);
    const std::filesystem::path file = GetFile();
    std::filesystem::copy(file, file.parent_path() / "again.board");
    LoadBoards();
    EXPECT_EQ(List(false).size(), 1u) << "a copy doesn't count twice";
    std::filesystem::remove(file.parent_path() / "again.board");

    const auto size = static_cast<u32>(std::filesystem::file_size(file));
    for (u32 place = 0; place < size; place += 7)
    {
        const auto flip = [&]
        {
            std::FILE *stream = std::fopen(file.c_str(), "r+b");
            std::fseek(stream, place, SEEK_SET);
            const int byte = std::fgetc(stream);
            std::fseek(stream, place, SEEK_SET);
            std::fputc(byte ^ 1, stream);
            std::fclose(stream);
        };
        flip();
        LoadBoards();
        EXPECT_TRUE(List(false).empty()) << place;
        flip();
    }
    std::filesystem::resize_file(file, 20);
    LoadBoards();
    EXPECT_TRUE(List(false).empty());
    EXPECT_FALSE(std::filesystem::exists(file.string() + ".damaged"));
    Play("Anna", 100);
    EXPECT_EQ(std::filesystem::file_size(file.string() + ".damaged"), 20u) << "the next score doesn't overwrite it";
    EXPECT_EQ(List(false).size(), 1u);
}

TEST_F(LeaderboardsTest, TakeTheNewestOfEachPlayerFromOtherMachines)
{
    using Names = std::vector<std::u16string>;
    const auto takeHome = [](u64 user, const DynamicArray<u8> &file, u32 size)
    {
        const bool isTaken = TakeBoardFile(user, {file.begin(), size});
        LoadBoards();
        return isTaken;
    };
    DynamicArray<u8> first, second;
    Play("Anna", 300);
    const u64 anna = GetUserId();
    ASSERT_TRUE(ReadBoardFile(anna, first));
    Play("Anna", 700);
    ASSERT_TRUE(ReadBoardFile(anna, second));
    std::filesystem::remove(GetFile());
    Play("Ben", 500);
    EXPECT_EQ(List(false), Names{u"1Ben"});

    EXPECT_FALSE(takeHome(GetUserId(), first, first.GetCount())) << "for somebody else";
    EXPECT_FALSE(takeHome(anna, first, 0));
    EXPECT_FALSE(takeHome(anna, first, first.GetCount() - 1));
    first[60] ^= 1;
    EXPECT_FALSE(takeHome(anna, first, first.GetCount()));
    first[60] ^= 1;
    EXPECT_EQ(List(false), Names{u"1Ben"});

    EXPECT_TRUE(takeHome(anna, first, first.GetCount()));
    EXPECT_EQ(List(false), (Names{u"1Ben", u"2Anna"}));
    EXPECT_TRUE(takeHome(anna, second, second.GetCount()));
    EXPECT_EQ(List(false), (Names{u"1Anna", u"2Ben"}));
    EXPECT_TRUE(takeHome(anna, first, first.GetCount()));
    EXPECT_EQ(List(false), (Names{u"1Anna", u"2Ben"})) << "an older one changes nothing";

    // Many players no longer play.
    DynamicArray<u8> third;
    Play("Clara", 900);
    const u64 clara = GetUserId();
    ASSERT_TRUE(ReadBoardFile(clara, third));
    std::filesystem::remove(GetFile());
    Play("Ben", 500);
    const std::filesystem::path folder = GetFile().parent_path();
    for (u32 i = 0; i < 500; ++i)
    {
        std::ofstream(folder / (std::to_string(i) + ".board"))
            .write(reinterpret_cast<const char *>(first.begin()), 200);
    }
    EXPECT_TRUE(takeHome(clara, third, third.GetCount()));
    EXPECT_EQ(List(false), (Names{u"1Clara", u"2Anna", u"3Ben"}));
}
}
