#include "saves/profile/player_profile.h"

#include "core/streams/primitives.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
PlayerProfile gPlayerProfile;

/// Raise it by one whenever something is added, and read that only from files of the new version on: players keep their
/// old files.
static constexpr u32 kVersion = 48;
static constexpr u32 kOldestVersion = 12;
static constexpr u32 kFilterVersion = 4; // the same, for the filter of servers

namespace
{
struct StoredOption
{
    u32 mFirstVersion; // that has it
    bool GamePreferences::*mOption;
};
}

/// In the order in which the file has them. A new one goes last, with the new kVersion.
static constexpr StoredOption kOptions[] = {
    {13, &GamePreferences::mHasSubtitles},
    {29, &GamePreferences::mHasDialogueSubtitles},
    {22, &GamePreferences::mHasTutorials},
    {31, &GamePreferences::mVibrates},
    {31, &GamePreferences::mHasAdversarialBulletCams},
    {34, &GamePreferences::mHasCoopBulletCams},
    {43, &GamePreferences::mShowsObjectiveMarkers},
    {42, &GamePreferences::mKeepsScopeZoom},
};

static constexpr u32 CampaignProgress::*kProgress[] = {&CampaignProgress::mLastAlone,
                                                       &CampaignProgress::mFarthestAlone,
                                                       &CampaignProgress::mLastTogether,
                                                       &CampaignProgress::mFarthestTogether,
                                                       &CampaignProgress::mContinuedAlone,
                                                       &CampaignProgress::mContinuedTogether};
static constexpr u32 kProgressVersions[] = {15, 15, 15, 31, 32, 16};

LobbyFilterSettings::LobbyFilterSettings()
{
    std::fill(std::begin(mSwitches), std::end(mSwitches), true);
}

// Writing

template <u32 N>
static void WriteFlags(Stream &stream, const bool (&flags)[N], u32 count = N)
{
    for (u32 i = 0; i < count; ++i)
    {
        WriteStreamBool(stream, flags[i]);
    }
}

template <u32 N>
static void WriteWords(Stream &stream, const u32 (&words)[N])
{
    for (const u32 word : words)
    {
        WriteStreamU32(stream, word);
    }
}

static void WriteDifficulty(Stream &stream, const DifficultyChoice &choice)
{
    WriteWords(stream, {choice.mPreset, choice.mAi, choice.mWeapons, choice.mTactics});
}

static void WriteLoadout(Stream &stream, const PlayerProfile &profile)
{
    WriteStreamBool(stream, profile.mHasLoadout);
    if (profile.mHasLoadout)
    {
        const auto &things = profile.mLoadout.mThings;
        const auto *end =
            std::find_if(std::begin(things), std::end(things), [](const LoadoutItem &item) { return item.mItem == 0; });
        WriteWords(stream, profile.mLoadout.mWeapons);
        WriteStreamU32(stream, static_cast<u32>(end - things));
        for (const auto *item = things; item != end; ++item)
        {
            WriteStreamU32(stream, item->mItem);
            WriteStreamU8(stream, item->mCount);
        }
    }
}

void WriteProfileBody(const PlayerProfile &profile, Stream &stream)
{
    const u64 owner = GetUserId();
    WriteStreamU32(stream, kVersion);
    WriteStreamBytes(stream, sizeof owner, &owner);
    WriteStreamU32(stream, profile.mFlagCount);
    WriteFlags(stream, profile.mFlags, profile.mFlagCount);
    WriteStreamBool(stream, profile.mLastFlag);
    WriteStreamBool(stream, profile.mListFlag);
    for (const StoredOption &option : kOptions)
    {
        WriteStreamBool(stream, profile.mOptions.*option.mOption);
    }
    WriteFlags(stream, profile.mFoundBottles);
    WriteFlags(stream, profile.mFoundGold);
    for (const auto value : kProgress)
    {
        WriteStreamU32(stream, profile.mProgress.*value);
    }
    WriteStreamU32(stream, profile.mProgress.mContinuedMission);
    WriteWords(stream, profile.mProgress.mUnused);
    WriteDifficulty(stream, profile.mMissionDifficulty);
    WriteDifficulty(stream, profile.mDifficultyTogether);
    WriteStreamI32(stream, profile.mSpawnerPlayers);
    WriteFlags(stream, profile.mChaptersTogether);
    WriteFlags(stream, profile.mChaptersTogetherElite);
    WriteFlags(stream, profile.mExtraFlags);
    WriteWords(stream, profile.mNewWeapons);
    WriteWords(stream, profile.mFoundWeapons);
    WriteWords(stream, profile.mBestScores);
    WriteDifficulty(stream, profile.mDifficulty);
    WriteStreamU32(stream, profile.mBulletCamFrequency);
    WriteLoadout(stream, profile);
    for (const SavedDifficulty &game : {profile.mCheckpointDifficulty, profile.mNextDifficulty})
    {
        WriteDifficulty(stream, game.mChoice);
        WriteStreamI32(stream, game.mSpawnerPlayers);
    }

    WriteStreamU32(stream, kFilterVersion);
    WriteStreamU32(stream, LobbyFilterSettings::kSwitchCount);
    WriteFlags(stream, profile.mServerFilter.mSwitches);
    WriteStreamU32(stream, LobbyFilterSettings::kRuleCount);
    WriteWords(stream, profile.mServerFilter.mRules);
}

// Reading

namespace
{
/// Reads only what the version has.
class BodyReader
{
public:
    BodyReader(Stream &stream, u32 version) : mStream(stream), mVersion(version) {}

    bool Has(u32 from, u32 until = kVersion) const { return mVersion >= from && mVersion <= until; }

    void Read(u32 from, u32 &outWord)
    {
        if (Has(from))
        {
            outWord = ReadStreamU32(mStream);
        }
    }

    void Read(u32 from, bool &outFlag)
    {
        if (Has(from))
        {
            outFlag = ReadStreamBool(mStream);
        }
    }

    template <class T, u32 N>
    void Read(u32 from, T (&outValues)[N])
    {
        for (T &value : outValues)
        {
            Read(from, value);
        }
    }

    void Read(u32 from, DifficultyChoice &outChoice)
    {
        for (u32 *word : {&outChoice.mPreset, &outChoice.mAi, &outChoice.mWeapons, &outChoice.mTactics})
        {
            Read(from, *word);
        }
    }

    /// The first of the flags only, as long as there were fewer.
    void ReadFirst(u32 from, u32 until, bool *flags, u32 count)
    {
        for (u32 i = 0; i < count && Has(from, until); ++i)
        {
            flags[i] = ReadStreamBool(mStream);
        }
    }

    void Skip(u32 from, u32 until, u32 size)
    {
        if (Has(from, until))
        {
            SkipStreamBytes(mStream, size);
        }
    }

private:
    Stream &mStream;
    u32 mVersion;
};
}

static void ReadFlagList(Stream &stream, PlayerProfile &profile)
{
    const u32 count = ReadStreamCount(stream, 1);
    profile.mFlagCount = std::min<u32>(count, std::size(profile.mFlags));
    for (u32 i = 0; i < count; ++i)
    {
        const bool flag = ReadStreamBool(stream);
        if (i < profile.mFlagCount)
        {
            profile.mFlags[i] = flag;
        }
    }
}

static void ReadLoadoutThings(Stream &stream, Loadout &loadout)
{
    constexpr u32 kStoredSize = 5;
    const u32 count = ReadStreamCount(stream, kStoredSize);
    std::fill(std::begin(loadout.mThings), std::end(loadout.mThings), LoadoutItem());
    for (u32 i = 0; i < count; ++i)
    {
        const LoadoutItem item = {ReadStreamU32(stream), ReadStreamU8(stream)};
        if (i < std::size(loadout.mThings))
        {
            loadout.mThings[i] = item;
        }
    }
}

static void ReadLoadout(BodyReader &body, Stream &stream, PlayerProfile &profile)
{
    constexpr u32 kFirstKept = 37; // what older versions have isn't used
    body.Read(36, profile.mHasLoadout);
    if (body.Has(35) && profile.mHasLoadout)
    {
        body.Read(35, profile.mLoadout.mWeapons);
        ReadLoadoutThings(stream, profile.mLoadout);
    }
    if (!body.Has(kFirstKept))
    {
        profile.mHasLoadout = false;
        profile.mLoadout = {};
    }
}

/// New switches and rules are added at the end, so older files may have fewer. Ignores files with more.
static void ReadLobbyFilterSettings(Stream &stream, LobbyFilterSettings &filter)
{
    constexpr u32 kFirstWithCounts = 4;
    constexpr u32 kSwitches[] = {10, 10, 10, 15};
    constexpr u32 kRules[] = {15, 17, 18, 22};
    const u32 version = ReadStreamU32(stream);
    if (version > kFilterVersion)
    {
        return;
    }
    LobbyFilterSettings stored;
    const u32 switches = version >= kFirstWithCounts ? ReadStreamCount(stream, 1) : kSwitches[version];
    const bool hasSwitches = version >= kFirstWithCounts && switches <= LobbyFilterSettings::kSwitchCount;
    for (u32 i = 0; i < switches; ++i)
    {
        const bool isOn = ReadStreamBool(stream);
        if (hasSwitches)
        {
            stored.mSwitches[i] = isOn;
        }
    }
    const u32 rules = version >= kFirstWithCounts ? ReadStreamCount(stream, 4) : kRules[version];
    const bool hasRules = version >= kFirstWithCounts && rules <= LobbyFilterSettings::kRuleCount;
    for (u32 i = 0; i < rules; ++i)
    {
        const u32 rule = ReadStreamU32(stream);
        if (hasRules)
        {
            stored.mRules[i] = std::min(rule, 2u);
        }
    }
    filter = hasSwitches && hasRules ? stored : LobbyFilterSettings();
}

static void ReadBody(BodyReader &body, Stream &stream, PlayerProfile &profile)
{
    if (body.Has(20))
    {
        ReadFlagList(stream, profile);
    }
    body.Read(40, profile.mLastFlag);
    body.Read(19, profile.mListFlag);
    for (const StoredOption &option : kOptions)
    {
        body.Read(option.mFirstVersion, profile.mOptions.*option.mOption);
    }
    body.ReadFirst(14, 46, profile.mFoundBottles, 20);
    body.ReadFirst(28, 46, profile.mFoundGold, 25);
    body.Read(47, profile.mFoundBottles);
    body.Read(47, profile.mFoundGold);
    for (u32 i = 0; i < std::size(kProgress); ++i)
    {
        body.Read(kProgressVersions[i], profile.mProgress.*kProgress[i]);
    }
    body.Read(18, profile.mProgress.mContinuedMission);
    body.Read(18, profile.mProgress.mUnused);
    body.Read(17, profile.mMissionDifficulty);
    body.Read(17, profile.mDifficultyTogether);
    u32 spawnerPlayers = static_cast<u32>(profile.mSpawnerPlayers);
    body.Read(46, spawnerPlayers);
    profile.mSpawnerPlayers = static_cast<i32>(std::clamp(spawnerPlayers, 1u, 4u));
    body.Skip(21, 24, 8);
    body.Skip(23, 43, 11);
    body.Read(44, profile.mChaptersTogether);
    body.Read(44, profile.mChaptersTogetherElite);
    body.Read(24, profile.mExtraFlags);
    body.Read(26, profile.mNewWeapons);
    body.Read(30, profile.mFoundWeapons);
    body.Skip(27, 43, 44);
    body.Read(44, profile.mBestScores);
    body.Read(33, profile.mDifficulty);
    body.Read(39, profile.mBulletCamFrequency);
    profile.mBulletCamFrequency += !body.Has(45); // "never" came later
    ReadLoadout(body, stream, profile);
    for (SavedDifficulty *game : {&profile.mCheckpointDifficulty, &profile.mNextDifficulty})
    {
        u32 players = 0;
        body.Read(48, game->mChoice);
        body.Read(48, players);
        game->mSpawnerPlayers = static_cast<i32>(std::min(players, 4u));
    }
    if (body.Has(38))
    {
        ReadLobbyFilterSettings(stream, profile.mServerFilter);
    }
    else
    {
        profile.mServerFilter = {};
    }
}

ProfileRead ReadProfileBody(PlayerProfile &profile, Stream &stream)
{
    constexpr NameHash kOldPreset = 3491;
    const u32 version = ReadStreamU32(stream);
    if (version < kOldestVersion || version > kVersion)
    {
        return ProfileRead::Damaged;
    }
    if (version >= 41)
    {
        u64 owner = 0;
        ReadStreamBytes(stream, sizeof owner, &owner);
        if (owner != GetUserId())
        {
            return stream.HasFailed() ? ProfileRead::Damaged : ProfileRead::OtherOwner;
        }
    }
    PlayerProfile read = profile;
    BodyReader body(stream, version);
    ReadBody(body, stream, read);
    if (stream.HasFailed())
    {
        return ProfileRead::Damaged;
    }
    if (read.mDifficultyTogether.mPreset == kOldPreset)
    {
        read.mDifficultyTogether = {};
    }
    read.mBulletCamFrequency = std::min(read.mBulletCamFrequency, 4u);
    profile = read;
    return ProfileRead::Read;
}
}
