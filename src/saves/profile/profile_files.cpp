#include "saves/profile/profile_files.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "platform/files/files.h"
#include "play/save_requests.h"
#include "saves/profile/cloud_file.h"
#include "saves/profile/local_options.h"
#include "saves/profile/player_profile.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
StatisticsTable gCareer[2];
bool gWonAchievements[kAchievementCount];
i32 gLastingStatistics[kLastingStatisticCount];
GameCompletionRecord gGameCounts[2];

static constexpr char kLocalFile[] = "PlayerProfile.prf";
static constexpr char kSettingsFile[] = "generalgamesettings.cld";
static constexpr char kStatisticsFile[] = "localstats.cld";
static constexpr char kAchievementsFile[] = "achievements.cld";
static constexpr char kGameCountsFile[] = "gamecomp.cld";
static constexpr char kVersionFile[] = "playerprofile.cld";
static constexpr u32 kOldestVersion = 100000;
static constexpr u32 kVersion = 100006;
static constexpr u32 kLocalSize = 4096;

namespace
{
/// Menus read these numbers.
enum class SaveResult : i32
{
    None,
    Saving,
    Saved,
    Failed,
    Cancelled,
    NotNeeded,
};

struct ProfileState
{
    u32 mChanged = 0; // of ProfileFile
    u32 mPending = 0; // files on their way
    bool mHasFailed = false;
    i32 mResult = 0;           // SaveResult, console variable
    bool mNeedsPrompt = false; // console variable
};
ProfileState sState;
}

void ChangeProfile(ProfileFile file)
{
    sState.mChanged |= static_cast<u32>(file);
}

bool IsProfileChanged()
{
    return sState.mChanged != 0;
}

// Storing

template <u32 kFile>
static void FinishFile(bool isSaved)
{
    if (!isSaved)
    {
        sState.mChanged |= kFile;
        sState.mHasFailed = true;
    }
    if (--sState.mPending == 0)
    {
        sState.mResult = static_cast<i32>(sState.mHasFailed ? SaveResult::Failed : SaveResult::Saved);
        if (sState.mHasFailed)
        {
            ConsolePrint(u"The player's files can't be written; the next change tries again");
        }
    }
}

template <ProfileFile kFile>
static void StoreFile(const char *name, const MemoryStream &stream, Wrapping wrapping = Wrapping::Cloud)
{
    ++sState.mPending;
    if (!SaveCloudFile(name, stream.GetData(), FinishFile<static_cast<u32>(kFile)>, wrapping))
    {
        FinishFile<static_cast<u32>(kFile)>(false);
    }
}

static void StoreLocalOptions()
{
    MemoryStream stream;
    WriteLocalOptions(gLocalOptions, stream);
    static constexpr u8 kRest[kLocalSize] = {};
    WriteStreamBytes(stream, kLocalSize - stream.GetPosition(), kRest);
    StoreFile<ProfileFile::LocalOptions>(kLocalFile, stream, Wrapping::None);
}

static void StoreSettings()
{
    MemoryStream version;
    WriteStreamU32(version, kVersion);
    WriteStreamBool(version, true); // the profile can be used
    WriteOwner(version);
    StoreFile<ProfileFile::Settings>(kVersionFile, version);
    MemoryStream settings;
    WriteProfileBody(gPlayerProfile, settings);
    StoreFile<ProfileFile::Settings>(kSettingsFile, settings);
}

static void StoreStatistics()
{
    MemoryStream stream;
    WriteOwner(stream);
    for (const StatisticsTable &table : gCareer)
    {
        WriteStatsBlock(stream, table);
    }
    StoreFile<ProfileFile::Statistics>(kStatisticsFile, stream);
}

static void StoreAchievements()
{
    MemoryStream stream;
    WriteOwner(stream);
    WriteStreamU32(stream, kAchievementCount);
    for (const bool isWon : gWonAchievements)
    {
        WriteStreamBool(stream, isWon);
    }
    WriteStreamU32(stream, kNamedStatisticCount);
    WriteStreamBytes(stream, kNamedStatisticCount * sizeof(i32), gLastingStatistics);
    StoreFile<ProfileFile::Achievements>(kAchievementsFile, stream);
}

static void StoreGameCompletionRecord()
{
    MemoryStream stream;
    WriteStreamU32(stream, 1); // there are some
    WriteStreamBytes(stream, sizeof gGameCounts, gGameCounts);
    WriteOwner(stream);
    StoreFile<ProfileFile::GameCounts>(kGameCountsFile, stream);
}

void SaveProfile()
{
    RetryLocalUser();
    const u32 changed = sState.mChanged;
    sState.mChanged = 0;
    if (sState.mPending == 0)
    {
        sState.mHasFailed = false;
        sState.mResult = static_cast<i32>(changed != 0 ? SaveResult::Saving : SaveResult::NotNeeded);
    }
    if (changed & static_cast<u32>(ProfileFile::LocalOptions))
    {
        StoreLocalOptions();
    }
    if (changed & static_cast<u32>(ProfileFile::Settings))
    {
        StoreSettings();
    }
    if (changed & static_cast<u32>(ProfileFile::Statistics))
    {
        StoreStatistics();
    }
    if (changed & static_cast<u32>(ProfileFile::Achievements))
    {
        StoreAchievements();
    }
    if (changed & static_cast<u32>(ProfileFile::GameCounts))
    {
        StoreGameCompletionRecord();
    }
}

// Reading

static void ReadLocalFile()
{
    char path[kLongestPath];
    u32 size = 0;
    if (!BuildUserPath(kLocalFile, path, sizeof path) || !PathExists(path))
    {
        return;
    }
    char *bytes = ReadWholeFile(path, kLocalSize, size);
    MemoryStream stream(bytes, size);
    if (ReadLocalOptions(gLocalOptions, stream) != OptionsRead::Read)
    {
        SetCloudFileAside(kLocalFile);
    }
    FreeHeap(bytes);
}

/// Sets the file aside if another version of the game has to read it.
static void CheckVersionFile()
{
    DynamicArray<u8> payload;
    if (!ReadCloudFile(kVersionFile, payload))
    {
        return;
    }
    MemoryStream stream(payload.begin(), payload.GetCount());
    const u32 version = ReadStreamU32(stream);
    if (version < kOldestVersion || version > kVersion)
    {
        SetCloudFileAside(kVersionFile);
    }
}

static void ReadSettingsFile()
{
    DynamicArray<u8> payload;
    if (ReadCloudFile(kSettingsFile, payload))
    {
        MemoryStream stream(payload.begin(), payload.GetCount());
        if (ReadProfileBody(gPlayerProfile, stream) != ProfileRead::Read)
        {
            SetCloudFileAside(kSettingsFile);
        }
    }
}

/// Old files lack the owner, and the oldest also the second table. They are only rewritten when the statistics change,
/// so the profile may have a newer version by then.
static void ReadStatisticsFile()
{
    DynamicArray<u8> tables;
    if (!ReadCloudFile(kStatisticsFile, tables))
    {
        return;
    }
    MemoryStream stream(tables.begin(), tables.GetCount());
    u64 owner = 0;
    ReadStreamBytes(stream, sizeof owner, &owner);
    if (owner >> 52 == 0) // no user's id, but the version and size of the first table
    {
        owner = GetUserId();
        stream.SetPosition(0);
    }
    constexpr u32 kMostZeros = 8; // behind the last table
    if (owner != GetUserId() || !ReadStatsBlock(stream, gCareer[0]) ||
        (stream.GetBytesLeft() > kMostZeros && !ReadStatsBlock(stream, gCareer[1])))
    {
        gCareer[0] = gCareer[1] = {};
        SetCloudFileAside(kStatisticsFile);
    }
}

static void ReadAchievementsFile()
{
    DynamicArray<u8> won;
    if (!ReadOwnFile(kAchievementsFile, won))
    {
        return;
    }
    MemoryStream stream(won.begin(), won.GetCount());
    const u32 count = ReadStreamCount(stream, 1);
    for (u32 i = 0; i < count && i < kAchievementCount; ++i)
    {
        gWonAchievements[i] = ReadStreamBool(stream);
    }
    const u32 statistics = ReadStreamCount(stream, sizeof(i32)); // older files have none
    for (u32 i = 0; i < statistics && i < kNamedStatisticCount; ++i)
    {
        gLastingStatistics[i] = std::max(ReadStreamI32(stream), 0);
    }
    if (count == 0)
    {
        SetCloudFileAside(kAchievementsFile);
    }
}

static void ReadGameCountsFile()
{
    DynamicArray<u8> payload;
    if (!ReadCloudFile(kGameCountsFile, payload))
    {
        return;
    }
    MemoryStream stream(payload.begin(), payload.GetCount());
    const bool hasCounts = ReadStreamU32(stream) == 1;
    GameCompletionRecord counts[2];
    u64 owner = 0;
    ReadStreamBytes(stream, sizeof counts, counts);
    ReadStreamBytes(stream, sizeof owner, &owner);
    if (!hasCounts || owner != GetUserId())
    {
        SetCloudFileAside(kGameCountsFile);
        return;
    }
    std::copy(std::begin(counts), std::end(counts), gGameCounts);
}

f32 GameCompletionRecord::GetCompletionRatio() const
{
    return mFinished > mBegun ? 0.5f : (static_cast<f32>(mFinished) + 0.5f) / (static_cast<f32>(mBegun) + 1);
}

void LoadProfile()
{
    SaveProfile();
    WaitForSavedFiles();
    gLocalOptions = {};
    gPlayerProfile = {};
    gCareer[0] = gCareer[1] = {};
    std::fill(std::begin(gWonAchievements), std::end(gWonAchievements), false);
    std::fill(std::begin(gLastingStatistics), std::end(gLastingStatistics), 0);
    gGameCounts[0] = gGameCounts[1] = {};
    ReadLocalFile();
    CheckVersionFile();
    ReadSettingsFile();
    ReadStatisticsFile();
    ReadAchievementsFile();
    ReadGameCountsFile();
}

void StartProfileStore()
{
    sState = {};
    SetSaveRequestHandler(SaveRequest::StoreProfile, SaveProfile);
    SetSaveRequestHandler(SaveRequest::LoadProfile, LoadProfile);
    SetConsoleVariableHelp(RegisterIntVariable(u"Dravik2.FE.ProfileLoadAndSaveResult", &sState.mResult, 0, 5),
                           "0:inactive\n1:in progress\n2:complete\n3:failed\n4:canceled\n5:not needed")
        ->mReadOnly = true;
    RegisterBoolVariable(u"Dravik2.FE.ProfileAutosaveNeedPrompt", &sState.mNeedsPrompt);
    RegisterLastingStatistics();
    LoadProfile();
    sState.mResult = static_cast<i32>(SaveResult::None);
}
}
