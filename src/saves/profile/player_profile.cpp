#include "saves/profile/player_profile.h"

#include "core/streams/record_fields.h"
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

static void TransferFields(RecordFields &fields, const DifficultyChoice &choice)
{
    fields(choice.mPreset, choice.mAi, choice.mWeapons, choice.mTactics);
}

static void TransferFlagList(RecordFields &fields, const PlayerProfile &profile)
{
    const u32 count = fields.Count(profile.mFlagCount);
    fields.Set(profile.mFlagCount, std::min<u32>(count, std::size(profile.mFlags)));
    for (u32 i = 0; i < count; ++i)
    {
        i < profile.mFlagCount ? fields(profile.mFlags[i]) : fields.Unused(1);
    }
}

static void TransferLoadout(RecordFields &fields, u32 version, const PlayerProfile &profile)
{
    constexpr u32 kFirstKept = 37, kStoredSize = 5; // what older versions have isn't used
    const auto &things = profile.mLoadout.mThings;
    fields.If(version >= 36, profile.mHasLoadout);
    if (version >= 35 && profile.mHasLoadout)
    {
        fields(profile.mLoadout.mWeapons);
        const auto *end =
            std::find_if(std::begin(things), std::end(things), [](const LoadoutItem &item) { return item.mItem == 0; });
        const u32 count = fields.Count(static_cast<u32>(end - things), kStoredSize);
        for (u32 i = 0; i < std::max<u32>(count, std::size(things)); ++i)
        {
            i >= std::size(things) ? fields.Unused(kStoredSize)
            : i < count            ? fields(things[i].mItem, things[i].mCount)
                                   : fields.Set(things[i], {});
        }
    }
    if (version < kFirstKept)
    {
        fields.Set(profile.mHasLoadout, false);
        fields.Set(profile.mLoadout, {});
    }
}

/// New switches and rules are added at the end, so older files may have fewer. Ignores files with more.
static void TransferFields(RecordFields &fields, const LobbyFilterSettings &filter)
{
    constexpr u32 kFirstWithCounts = 4;
    constexpr u32 kSwitches[] = {10, 10, 10, 15};
    constexpr u32 kRules[] = {15, 17, 18, 22};
    const u32 version = fields.Value(kFilterVersion);
    if (version > kFilterVersion)
    {
        return;
    }
    fields.Set(filter, {});
    const u32 switches =
        version >= kFirstWithCounts ? fields.Count(LobbyFilterSettings::kSwitchCount) : kSwitches[version];
    const bool hasSwitches = version >= kFirstWithCounts && switches <= LobbyFilterSettings::kSwitchCount;
    for (u32 i = 0; i < switches; ++i)
    {
        hasSwitches ? fields(filter.mSwitches[i]) : fields.Unused(1);
    }
    const u32 rules = version >= kFirstWithCounts ? fields.Count(LobbyFilterSettings::kRuleCount, 4) : kRules[version];
    const bool hasRules = version >= kFirstWithCounts && rules <= LobbyFilterSettings::kRuleCount;
    for (u32 i = 0; i < rules; ++i)
    {
        hasRules ? fields(filter.mRules[i]) : fields.Unused(4);
        if (hasRules)
        {
            fields.Set(filter.mRules[i], std::min(filter.mRules[i], 2u));
        }
    }
    if (!hasSwitches || !hasRules)
    {
        fields.Set(filter, {});
    }
}

static void TransferBody(RecordFields &fields, u32 version, const PlayerProfile &profile)
{
    const auto since = [&](u32 first, const auto &...added) { fields.If(version >= first, added...); };
    const auto unused = [&](u32 from, u32 until, u32 size)
    { fields.Unused(version >= from && version <= until ? size : 0); };
    if (version >= 20)
    {
        TransferFlagList(fields, profile);
    }
    since(40, profile.mLastFlag);
    since(19, profile.mListFlag);
    for (const StoredOption &option : kOptions)
    {
        since(option.mFirstVersion, profile.mOptions.*option.mOption);
    }
    const u32 bottles = version >= 47 ? std::size(profile.mFoundBottles) : version >= 14 ? 20 : 0;
    for (u32 i = 0; i < bottles; ++i)
    {
        fields(profile.mFoundBottles[i]);
    }
    const u32 gold = version >= 47 ? std::size(profile.mFoundGold) : version >= 28 ? 25 : 0;
    for (u32 i = 0; i < gold; ++i)
    {
        fields(profile.mFoundGold[i]);
    }
    for (u32 i = 0; i < std::size(kProgress); ++i)
    {
        since(kProgressVersions[i], profile.mProgress.*kProgress[i]);
    }
    since(18, profile.mProgress.mContinuedMission, profile.mProgress.mUnused);
    since(17, profile.mMissionDifficulty, profile.mDifficultyTogether);
    since(46, profile.mSpawnerPlayers);
    fields.Set(profile.mSpawnerPlayers,
               static_cast<i32>(std::clamp(static_cast<u32>(profile.mSpawnerPlayers), 1u, 4u)));
    unused(21, 24, 8);
    unused(23, 43, 11);
    since(44, profile.mChaptersTogether, profile.mChaptersTogetherElite);
    since(24, profile.mExtraFlags);
    since(26, profile.mNewWeapons);
    since(30, profile.mFoundWeapons);
    unused(27, 43, 44);
    since(44, profile.mBestScores);
    since(33, profile.mDifficulty);
    since(39, profile.mBulletCamFrequency);
    fields.Set(profile.mBulletCamFrequency, profile.mBulletCamFrequency + (version < 45)); // "never" came later
    TransferLoadout(fields, version, profile);
    for (const SavedDifficulty *game : {&profile.mCheckpointDifficulty, &profile.mNextDifficulty})
    {
        since(48, game->mChoice);
        const u32 players = version >= 48 ? fields.Value(static_cast<u32>(game->mSpawnerPlayers)) : 0;
        fields.Set(game->mSpawnerPlayers, static_cast<i32>(std::min(players, 4u)));
    }
    version >= 38 ? fields(profile.mServerFilter) : fields.Set(profile.mServerFilter, {});
}

void WriteProfileBody(const PlayerProfile &profile, Stream &stream)
{
    const u64 owner = GetUserId();
    WriteStreamU32(stream, kVersion);
    WriteStreamBytes(stream, sizeof owner, &owner);
    RecordFields fields(stream, false);
    TransferBody(fields, kVersion, profile);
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
    RecordFields fields(stream, true);
    TransferBody(fields, version, read);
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
