// The files of players who played an earlier version. tests/saves/players/ has a folder for each version, with the
// files from a player's machine. They must stay readable for ever, so never change a file there.
//
// When a release stores something new, let PlayForAWhile set it from that version on, and keep its files as well:
//
//     VERSION=1.1 build/dev/tests/saves_test --gtest_also_run_disabled_tests --gtest_filter=StoredFiles.DISABLED_Write

#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/streams/memory_stream.h"
#include "entity/core/base_entity.h"
#include "flow/checkpoint.h"
#include "flow/checkpoint_head.h"
#include "game/characters/game_statistics.h"
#include "net/server/ban_list.h"
#include "net/service/known_people.h"
#include "platform/system/signatures.h"
#include "play/last_checkpoint.h"
#include "play/save_requests.h"
#include "play/selected_level.h"
#include "saves/boards/leaderboards.h"
#include "saves/profile/checkpoint_files.h"
#include "saves/profile/cloud_file.h"
#include "saves/profile/local_options.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"
#include "tests/saves/user_fixture.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u16 kPort = 27015;
constexpr u64 kFriend = 76561198000000001, kBanned = 76561198000000002, kMet = 76561198000000003;
const BoardEntry kScore = {{4711, 12, 3}};

struct StoredFiles : UserTest
{
    StoredFiles()
    {
        InitConsole();
        StartSavingThread();
        StartCheckpoints();
        StartCheckpointFiles();
    }
    ~StoredFiles() override
    {
        ClearBanList();
        StopSavingThread();
        ShutdownConsole();
    }

    static std::filesystem::path GetVersions()
    {
        return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "stored_players";
    }
};

template <class T, u32 N>
void Fill(T (&values)[N], T first, u32 count = N)
{
    for (u32 i = 0; i < count; ++i)
    {
        values[i] = T(first + T(i));
    }
}

template <u32 N>
void Fill(bool (&flags)[N], u32 seed, u32 count = N)
{
    for (u32 i = 0; i < count; ++i)
    {
        flags[i] = (i * i + seed) % 3 == 0;
    }
}

/// Changes everything that a version stores. Put additions of later versions behind `if (version >= 1.1)`, because
/// older files have the default there. That also applies to keys, filters and achievements beyond the numbers here.
void PlayForAWhile(f64 version)
{
    PlayerProfile &profile = gPlayerProfile;
    Fill(profile.mFoundBottles, 1);
    Fill(profile.mFoundGold, 2);
    profile.mProgress = {101, 102, 103, 104, 105, 106, 2, {107, 108}};
    Fill(profile.mChaptersTogether, 0);
    Fill(profile.mChaptersTogetherElite, 2);
    Fill(profile.mBestScores, 5000u);
    profile.mOptions = {false, false, true, false, true, false, false, true};
    profile.mBulletCamFrequency = 1;
    profile.mDifficulty = {201, 202, 203, 204};
    profile.mDifficultyTogether = {205, 206, 207, 208};
    profile.mMissionDifficulty = {209, 210, 211, 212};
    profile.mSpawnerPlayers = 3;
    Fill(profile.mNewWeapons, 300u);
    Fill(profile.mFoundWeapons, 400u);
    Fill(profile.mServerFilter.mSwitches, 0, 16);
    profile.mServerFilter.mRules[4] = 2;
    profile.mServerFilter.mRules[22] = 1;
    profile.mHasLoadout = true;
    profile.mLoadout = {{501, 502, 503}, {{504, 4}, {505, 5}}};
    Fill(profile.mFlags, 1);
    if (version >= 1.01)
    {
        profile.mCheckpointDifficulty = {{213, 214, 215, 216}, 2};
        profile.mNextDifficulty = {{217, 218, 219, 220}, 4};
    }

    LocalOptions &options = gLocalOptions;
    Fill(options.mKeys, 30u, 44);
    options.mVolumes[0] = options.mVolumes[2] = 0.25f;
    options.mVolumes[1] = options.mVolumes[3] = 0.75f;
    options.mPadLayout = 2;
    Fill(options.mPadButtons, u8(3));
    options.mInvertsY = options.mSmoothsMouse = options.mCentresView = true;
    options.mAcceleratesMouse = options.mReloads = false;
    options.mSensitivity[0] = 0.1f, options.mSensitivity[1] = 0.2f;
    options.mAimSensitivity[0] = 0.3f, options.mAimSensitivity[1] = 0.4f;

    Fill(gCareer[0].mCounters, 1000u);
    Fill(gCareer[1].mCounters, 2000u);
    Fill(gCareer[0].mFloats, 0.5f);
    Fill(gWonAchievements, 1, 35);
    std::fill_n(gLastingStatistics, kNamedStatisticCount, 77);
    gGameCounts[0] = {1, 2, 3};
    gGameCounts[1] = {4, 5, 6};
}

/// Returns the contents of the profile's files except the friends.
std::vector<u8> DescribeProfile()
{
    MemoryStream stream;
    WriteProfileBody(gPlayerProfile, stream);
    WriteLocalOptions(gLocalOptions, stream);
    WriteStatsBlock(stream, gCareer[0]);
    WriteStatsBlock(stream, gCareer[1]);
    stream.Write(sizeof gWonAchievements, gWonAchievements);
    stream.Write(sizeof gLastingStatistics, gLastingStatistics);
    stream.Write(sizeof gGameCounts, gGameCounts);
    const Span<const u8> data = stream.GetData();
    return {data.begin(), data.end()};
}

PublicKey MakeKey(u8 first)
{
    u8 seed[SigningKey::kSeedSize];
    Fill(seed, first);
    return MakeSigningKey(seed).mPublic;
}
}

TEST_F(StoredFiles, OfEachVersionStayReadable)
{
    u32 versions = 0;
    for (const auto &version : std::filesystem::directory_iterator(GetVersions()))
    {
        SCOPED_TRACE(version.path().filename());
        ++versions;
        StopLocalUser();
        std::filesystem::remove_all(mFolder.GetPath() + "/Corvane Velmoran 2");
        std::filesystem::copy(version, mFolder.GetPath(), std::filesystem::copy_options::recursive);
        ASSERT_EQ(Start(""), UserStart::Ready);

        LoadProfile();
        const std::vector<u8> profile = DescribeProfile();
        const u32 career = gCareer[0].mCounters[3];
        gPlayerProfile = {};
        gLocalOptions = {};
        std::ranges::fill(gWonAchievements, false);
        PlayForAWhile(std::stod(version.path().filename()));
        const std::vector<u8> expected = DescribeProfile();
        EXPECT_EQ(std::ranges::mismatch(profile, expected).in1 - profile.begin(), i64(expected.size()));
        EXPECT_EQ(career, 1003u);
        char16_t name[33];
        GetUserName(name);
        EXPECT_EQ(std::u16string(name), u"J\u00FCrgen");

        LoadBoards();
        EXPECT_TRUE(IsFriend(kFriend));
        const BoardEntry *score = GetOwnEntry(kFirstSoloBoard + 1);
        ASSERT_TRUE(score);
        EXPECT_TRUE(std::ranges::equal(score->mValues, kScore.mValues));

        LoadBanList(kPort);
        EXPECT_TRUE(IsBanned(kBanned));
        LoadKnownPeople();
        EXPECT_FALSE(IsSameAsBefore(kMet, MakeKey(2))) << "somebody else with his number";

        EXPECT_TRUE(PostSaveRequest(SaveRequest::LoadCheckpoint));
        UpdateProfileSaves();
        CheckpointHead head;
        ASSERT_TRUE(ReadCheckpointHead(head));
        EXPECT_EQ(head.mLevel, HashName("Fort_LVL01"));
        EXPECT_EQ(head.mMission, 0u);
        EXPECT_FALSE(WasFileSetAside());
        UpdateProfileSaves(); // reads the rest of the checkpoint
    }
    EXPECT_GT(versions, 0u);
}

TEST_F(StoredFiles, DISABLED_Write)
{
    const char *version = std::getenv("VERSION");
    ASSERT_TRUE(version);
    LoadProfile();
    PlayForAWhile(std::stod(version));
    for (u32 file = 1; file <= u32(ProfileFile::GameCounts); file *= 2)
    {
        ChangeProfile(ProfileFile(file));
    }
    SaveProfile();
    ChooseUserName(u"J\u00FCrgen");
    LoadBoards();
    SetFriend(kFriend, true);
    EnterScore(kFirstSoloBoard + 1, kScore);
    LoadBanList(kPort);
    AddBan(kBanned, u"Somebody");
    LoadKnownPeople();
    RememberPerson(kMet, MakeKey(1));
    SelectLevel("Envs/Fort/Fort_LVL01.pc");
    EXPECT_TRUE(SaveCheckpoint());
    EXPECT_TRUE(PostSaveRequest(SaveRequest::StoreCheckpoint));
    UpdateProfileSaves();
    WaitForSavedFiles();
    ReportSavedFiles();
    StopLocalUser();
    std::filesystem::remove(mFolder.GetPath() + "/Corvane Velmoran 2/Users/1.lock");
    std::filesystem::copy(mFolder.GetPath(), GetVersions() / version, std::filesystem::copy_options::recursive);
}
}
