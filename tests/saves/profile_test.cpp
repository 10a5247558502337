#include "core/console/run.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "saves/profile/cloud_file.h"
#include "saves/profile/local_options.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"
#include "tests/saves/user_fixture.h"

#include <fstream>
#include <sys/wait.h>
#include <unistd.h>

namespace Kovra
{
namespace
{
struct ProfileTest : UserTest
{
    ProfileTest()
    {
        InitConsole();
        StartSavingThread();
        StartProfileStore();
    }
    ~ProfileTest() override
    {
        StopSavingThread();
        ShutdownConsole();
    }

    static void SaveAll()
    {
        for (const ProfileFile file : {ProfileFile::LocalOptions, ProfileFile::Settings, ProfileFile::Statistics})
        {
            ChangeProfile(file);
        }
        SaveProfile();
        WaitForSavedFiles();
        ReportSavedFiles();
        EXPECT_FALSE(IsProfileChanged());
    }

    void Restart(const char *options)
    {
        EXPECT_EQ(Start(options), UserStart::Ready);
        LoadProfile();
    }
};

void Achieve(u32 number)
{
    gPlayerProfile.mFoundBottles[PlayerProfile::kFirstBottle + number] = true;
    gPlayerProfile.mBestScores[0] = number;
    gCareer[0].mCounters[5] = number;
    gCareer[1].mFloats[1] = f32(number);
    gLocalOptions.mVolumes[2] = 0.25f;
    gLocalOptions.mKeys[7] = 'F';
    gLocalOptions.mPadButtons[3] = 5;
}

bool HasAchieved(u32 number)
{
    return gPlayerProfile.mFoundBottles[PlayerProfile::kFirstBottle + number] &&
           gPlayerProfile.mBestScores[0] == number && gCareer[0].mCounters[5] == number &&
           gCareer[1].mFloats[1] == f32(number) && gLocalOptions.mVolumes[2] == 0.25f &&
           gLocalOptions.mKeys[7] == 'F' && gLocalOptions.mPadButtons[3] == 5;
}

bool IsNew()
{
    return gPlayerProfile.mBestScores[0] == 0 && gCareer[0] == StatisticsTable() && gCareer[1] == StatisticsTable() &&
           gLocalOptions.mVolumes[2] == 1;
}
}

TEST_F(ProfileTest, EachUserHasHisOwn)
{
    const u64 first = GetUserId();
    EXPECT_TRUE(IsNew());
    Achieve(3);
    SaveAll();
    Restart("-user=Anna");
    EXPECT_NE(GetUserId(), first);
    EXPECT_TRUE(IsNew());
    Achieve(4);
    SaveAll();
    Restart("");
    EXPECT_EQ(GetUserId(), first);
    EXPECT_TRUE(HasAchieved(3));
    Restart("-user=Anna");
    EXPECT_TRUE(HasAchieved(4));
    EXPECT_FALSE(WasFileSetAside());

    // Copying a friend's files into one's own folder has no effect.
    using Overwrite = std::filesystem::copy_options;
    const std::filesystem::path folder = GetPath("");
    Restart("");
    std::filesystem::copy(folder, GetPath(""), Overwrite::recursive | Overwrite::overwrite_existing);
    LoadProfile();
    EXPECT_TRUE(IsNew());
    EXPECT_TRUE(WasFileSetAside());

    for (const char *name : {"-user=../Anna", "-user=\"A b\""})
    {
        EXPECT_EQ(Start(name), UserStart::BadName) << name;
    }
}

TEST_F(ProfileTest, NamesAreChosenAndKept)
{
    const auto getName = []
    {
        char16_t name[33];
        GetUserName(name);
        return std::u16string(name);
    };
    Restart("-user=Anna");
    EXPECT_EQ(getName(), u"Anna");
    ChooseUserName(u"  J\u00FCrgen\n \u4E16 ");
    EXPECT_EQ(getName(), u"J\u00FCrgen");
    Restart("");
    EXPECT_NE(getName(), u"J\u00FCrgen") << "somebody else's";
    Restart("-user=Anna");
    EXPECT_EQ(getName(), u"J\u00FCrgen");
    ChooseUserName(std::u16string(50, u'a').c_str());
    EXPECT_EQ(getName(), std::u16string(32, u'a'));
    ChooseUserName(u"Nguy\u1EC5n \u0110\u1EE9c");
    EXPECT_EQ(getName(), u"Nguyen Duc");
    ChooseUserName(u"Ждан Йовович");
    EXPECT_EQ(getName(), u"Zhdan Yovovich");
    ChooseUserName(u"ЩУКИН Юлия ЛЕЩ");
    EXPECT_EQ(getName(), u"SHCHUKIN Yuliya LESHCH");
    ChooseUserName(u"Ψυχή");
    EXPECT_EQ(getName(), u"Psychi");
    ChooseUserName(u" ");
    Restart("-user=Anna");
    EXPECT_EQ(getName(), u"Anna");
}

TEST_F(ProfileTest, ASecondProgramOfTheSameUserIsRefused)
{
    const pid_t other = fork();
    if (other == 0)
    {
        const auto start = [](const char *options)
        { return SplitCommandLine(options, nullptr) ? StartLocalUser() : UserStart::BadName; };
        // The child shares its parent's lock until it locks again.
        const bool isRefused = start("") == UserStart::PlaysAlready;
        _exit(isRefused && start("-user=Anna") == UserStart::Ready ? 0 : 1);
    }
    int status = 0;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST_F(ProfileTest, ADamagedKeyIsSetAside)
{
    const std::filesystem::path key = mFolder.GetPath() + "/Corvane Velmoran 2/Users/1.key";
    const u64 user = GetUserId();
    std::filesystem::resize_file(key, 16);
    Restart("");
    EXPECT_TRUE(WasFileSetAside());
    EXPECT_EQ(std::filesystem::file_size(key.string() + ".damaged"), 16u);
    const u64 newUser = GetUserId();
    EXPECT_NE(newUser, user);
    Restart("");
    EXPECT_EQ(GetUserId(), newUser);

    // The first start was interrupted, or the disk was full: there is nothing to lose.
    std::filesystem::resize_file(key, 0);
    Restart("");
    EXPECT_NE(GetUserId(), 0u);
    EXPECT_FALSE(WasFileSetAside());
}

TEST_F(ProfileTest, DamageOfOneFileLeavesTheOthers)
{
    Achieve(2);
    SaveAll();
    Damage("generalgamesettings.cld", 100);
    LoadProfile();
    EXPECT_TRUE(WasFileSetAside());
    EXPECT_EQ(gPlayerProfile.mBestScores[0], 0u);
    EXPECT_EQ(gCareer[0].mCounters[5], 2u);
    EXPECT_EQ(gLocalOptions.mKeys[7], u32('F'));
    EXPECT_TRUE(std::filesystem::exists(GetPath("generalgamesettings.cld.damaged")));

    // Without the version, the files' contents decide.
    std::filesystem::remove(GetPath("playerprofile.cld"));
    LoadProfile();
    EXPECT_EQ(gCareer[0].mCounters[5], 2u);
}

TEST_F(ProfileTest, StatisticsOfAnOldVersionStayWhenOnlyAnOptionChanges)
{
    for (const u32 tables : {1u, 2u})
    {
        SCOPED_TRACE(tables);
        MemoryStream stream;
        for (u32 i = 0; i < tables; ++i)
        {
            StatisticsTable table;
            table.mCounters[5] = 10 + i;
            WriteStatsBlock(stream, table);
        }
        ASSERT_TRUE(WriteCloudFile("localstats.cld", stream.GetData()));
        MemoryStream version;
        WriteStreamU32(version, 100002 + tables);
        ASSERT_TRUE(WriteCloudFile("playerprofile.cld", version.GetData()));
        for (u32 start = 0; start < 3; ++start)
        {
            LoadProfile();
            EXPECT_EQ(gCareer[0].mCounters[5], 10u);
            EXPECT_EQ(gCareer[1].mCounters[5], tables == 1 ? 0u : 11u);
            ChangeProfile(start == 0 ? ProfileFile::Settings : ProfileFile::Statistics);
            SaveProfile();
            WaitForSavedFiles();
        }
    }
    EXPECT_FALSE(WasFileSetAside());
}

TEST_F(ProfileTest, LastingStatisticsGoOnFromGameToGame)
{
    static std::u16string sAnswer;
    const auto ask = [](const char16_t *command)
    {
        sAnswer.clear();
        RunConsoleLine(command, nullptr, [](const char16_t *line) { return !(sAnswer = line).empty(); });
        return sAnswer;
    };
    AddLastingStatistic(kLastingKills, 12);
    AddLastingStatistic(kLastingKills, 3);
    AddLastingStatistic(kDogTags, 0xFFFFFFFF);
    AddLastingStatistic(999, 1);
    AddLastingStatistic(1103, 1);
    LoadProfile();
    EXPECT_EQ(GetLastingStatistic(1004), 15);
    EXPECT_EQ(GetLastingStatistic(1008), 0x7FFFFFFF);
    EXPECT_EQ(GetLastingStatistic(999) + GetLastingStatistic(1103), 0);
    EXPECT_STREQ(GetLastingStatisticName(1007), "DRAVIK2_STATID_TIMELEFT_BONUS");
    EXPECT_STREQ(GetLastingStatisticName(1102), "PLACEHOLDER");
    EXPECT_EQ(GetLastingStatisticName(1103), nullptr);
    EXPECT_EQ(ask(u"Dravik2.Stats.IsInitComplete"), u"1");

    // Older files contained only achievements.
    MemoryStream old;
    WriteOwner(old);
    WriteStreamU32(old, kAchievementCount);
    const std::vector<u8> won(kAchievementCount, 1);
    WriteStreamBytes(old, kAchievementCount, won.data());
    ASSERT_TRUE(WriteCloudFile("achievements.cld", old.GetData()));
    LoadProfile();
    EXPECT_TRUE(gWonAchievements[kAchievementCount - 1]);
    EXPECT_EQ(GetLastingStatistic(1004), 0);

    AddLastingStatistic(kLastingDeaths, 5);
    ask(u"Dravik2.Stats.ResetAllStats");
    LoadProfile();
    EXPECT_EQ(GetLastingStatistic(1005), 0);
    EXPECT_TRUE(gWonAchievements[0]) << "those stay";
}

TEST_F(ProfileTest, WhatCannotBeWrittenStaysChanged)
{
    const std::filesystem::path folder = GetPath("").parent_path().parent_path();
    std::filesystem::remove_all(folder);
    std::ofstream(folder) << "a file in place of the folder";
    ChangeProfile(ProfileFile::Settings);
    SaveProfile();
    WaitForSavedFiles();
    ReportSavedFiles();
    EXPECT_TRUE(IsProfileChanged());
}

TEST_F(ProfileTest, FoldersThatWereMissingAtTheStartAreUsedOnceTheyAreThere)
{
    const std::filesystem::path folder = mFolder.GetPath() + "/Corvane Velmoran 2";
    const std::filesystem::path away = folder.string() + ".away";
    Achieve(3);
    SaveAll();
    std::filesystem::rename(folder, away);
    std::ofstream(folder) << "a file in place of the folder";
    Restart("");
    EXPECT_EQ(GetUserId(), 0u);

    std::filesystem::remove(folder);
    Achieve(4);
    SaveAll();
    Restart("");
    EXPECT_TRUE(HasAchieved(4));

    std::filesystem::remove_all(folder);
    std::ofstream(folder) << "a file in place of the folder";
    Restart("");
    std::filesystem::remove(folder);
    std::filesystem::rename(away, folder);
    ChangeProfile(ProfileFile::Settings);
    SaveProfile();
    EXPECT_EQ(GetUserId(), 0u) << "what was played since would replace earlier games";
}

TEST_F(ProfileTest, KeysOfOtherUsersOfTheComputerStayWhereTheyAre)
{
    const std::filesystem::path folder = mFolder.GetPath() + "/Corvane Velmoran 2/Users";
    std::filesystem::permissions(mFolder.GetPath(), std::filesystem::perms::all);
    std::filesystem::permissions(folder, std::filesystem::perms::all);
    std::filesystem::permissions(folder / "1.key", std::filesystem::perms::none);
    const bool isRoot = geteuid() == 0; // may read everything
    ASSERT_TRUE(!isRoot || seteuid(65534) == 0);
    Start("");
    EXPECT_EQ(GetUserId(), 0u);
    ASSERT_TRUE(!isRoot || seteuid(0) == 0);
    EXPECT_TRUE(std::filesystem::exists(folder / "1.key"));
}

TEST_F(ProfileTest, GamesThatWereLeftMakeABadHost)
{
    EXPECT_EQ(GameCompletionRecord().GetCompletionRatio(), 0.5f);
    gGameCounts[1] = {.mHosted = 2, .mBegun = 3, .mFinished = 1};
    ChangeProfile(ProfileFile::GameCounts);
    LoadProfile();
    EXPECT_EQ(gGameCounts[1].GetCompletionRatio(), 0.375f);
    EXPECT_EQ((GameCompletionRecord{.mBegun = 1, .mFinished = 2}).GetCompletionRatio(), 0.5f)
        << "somebody has changed the file";
}

TEST_F(ProfileTest, OldBodiesAreUnderstood)
{
    const auto read = [](PlayerProfile &profile, std::initializer_list<u32> words, u32 spare)
    {
        MemoryStream stream;
        for (const u32 word : words)
        {
            WriteStreamU32(stream, word);
        }
        const std::vector<u8> zeros(spare);
        WriteStreamBytes(stream, spare, zeros.data());
        MemoryStream input(stream.GetData());
        return ReadProfileBody(profile, input);
    };
    PlayerProfile profile;
    MemoryStream written;
    WriteProfileBody(profile, written);
    const u32 newest = MemoryStream(written.GetData()).PeekWord();
    profile.mBestScores[1] = 7;
    profile.mServerFilter.mSwitches[2] = false;
    EXPECT_EQ(read(profile, {12}, 0), ProfileRead::Read);
    EXPECT_EQ(profile.mBestScores[1], 7u);
    EXPECT_TRUE(profile.mServerFilter.mSwitches[2]);
    EXPECT_EQ(profile.mBulletCamFrequency, 4u) << "one more than it was";

    EXPECT_EQ(read(profile, {11}, 4000), ProfileRead::Damaged);
    EXPECT_EQ(read(profile, {newest + 1}, 4000), ProfileRead::Damaged);
    EXPECT_EQ(read(profile, {40}, 4000), ProfileRead::Read) << "it has no owner yet";
    EXPECT_EQ(read(profile, {newest, 1, 1}, 4000), ProfileRead::OtherOwner);
    EXPECT_EQ(read(profile, {newest, u32(GetUserId()), u32(GetUserId() >> 32)}, 100), ProfileRead::Damaged);
    EXPECT_EQ(read(profile, {newest, u32(GetUserId()), u32(GetUserId() >> 32), 0xFFFFFFFF}, 100), ProfileRead::Damaged);
    EXPECT_EQ(profile.mBestScores[1], 7u);
}

TEST_F(ProfileTest, OldOptionsAreUnderstood)
{
    LocalOptions options;
    MemoryStream stream;
    WriteLocalOptions(options, stream);
    const u32 newest = MemoryStream(stream.GetData()).PeekWord();
    const auto read = [&](u32 version)
    {
        options.mVolumes[0] = options.mSensitivity[0] = 0.1f;
        stream.WriteAt(4, &version, 0);
        MemoryStream input(stream.GetData());
        return ReadLocalOptions(options, input);
    };
    EXPECT_EQ(read(1001), OptionsRead::Read);
    EXPECT_EQ(options.mVolumes[0], 1);
    EXPECT_EQ(options.mSensitivity[0], 0.1f);
    EXPECT_EQ(read(newest), OptionsRead::Read);
    EXPECT_EQ(options.mSensitivity[0], 0.5f);
    EXPECT_EQ(read(newest + 1), OptionsRead::Damaged);
    const u32 keys[] = {4, 2, 'A', 'B'}; // before there was a version
    MemoryStream old(keys, sizeof keys);
    EXPECT_EQ(ReadLocalOptions(options, old), OptionsRead::Read);
    EXPECT_EQ(options.mKeys[1], u32('B'));
}
}
