#include "net/lobby/game_settings.h"

#include "platform/network/packet_channel.h"
#include "play/selected_level.h"
#include "resources/levels/level_catalogue.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct SwitchRow
{
    LobbySettingsBlock::Switch mBit;
    bool GameRuleOptions::*mOption;
};
}

static constexpr SwitchRow kSwitches[] = {
    {LobbySettingsBlock::DeathCam, &GameRuleOptions::mDeathCam},
    {LobbySettingsBlock::BulletCam, &GameRuleOptions::mBulletCam},
    {LobbySettingsBlock::ShowsPlayersKiller, &GameRuleOptions::mShowsPlayersKiller},
    {LobbySettingsBlock::SniperRifles, &GameRuleOptions::mSniperRifles},
    {LobbySettingsBlock::SubMachineGuns, &GameRuleOptions::mSubMachineGuns},
    {LobbySettingsBlock::Pistols, &GameRuleOptions::mPistols},
    {LobbySettingsBlock::Items, &GameRuleOptions::mItems},
    {LobbySettingsBlock::TripMines, &GameRuleOptions::mTripMines},
    {LobbySettingsBlock::LandMines, &GameRuleOptions::mLandMines},
    {LobbySettingsBlock::Explosives, &GameRuleOptions::mExplosives},
    {LobbySettingsBlock::AimAssist, &GameRuleOptions::mAimAssist},
    {LobbySettingsBlock::BulletDrop, &GameRuleOptions::mBulletDrop},
    {LobbySettingsBlock::BulletTrails, &GameRuleOptions::mBulletTrails},
    {LobbySettingsBlock::ForcesRespawn, &GameRuleOptions::mForcesRespawn},
    {LobbySettingsBlock::FriendlyFire, &GameRuleOptions::mFriendlyFire},
    {LobbySettingsBlock::InfinitePistolAmmo, &GameRuleOptions::mInfinitePistolAmmo},
    {LobbySettingsBlock::OneShotKills, &GameRuleOptions::mOneShotKills},
    {LobbySettingsBlock::HeadShotsOnly, &GameRuleOptions::mHeadShotsOnly},
    {LobbySettingsBlock::SingleBulletReload, &GameRuleOptions::mSingleBulletReload},
    {LobbySettingsBlock::ScopeGlint, &GameRuleOptions::mScopeGlint},
    {LobbySettingsBlock::Tagging, &GameRuleOptions::mTagging},
    {LobbySettingsBlock::ZoomsOutToReload, &GameRuleOptions::mZoomsOutToReload},
    {LobbySettingsBlock::SuddenDeath, &GameRuleOptions::mSuddenDeath},
    {LobbySettingsBlock::UsesSimulatedPlayers, &GameRuleOptions::mUsesSimulatedPlayers},
    {LobbySettingsBlock::BalancesTeams, &GameRuleOptions::mBalancesTeams},
    {LobbySettingsBlock::HasFixedFlags, &GameRuleOptions::mHasFixedFlags},
    {LobbySettingsBlock::IsUndeadGame, &GameRuleOptions::mIsUndeadGame},
};

u32 GetTeamCountForGameType(GameMode mode)
{
    return IsTeamGameType(mode) ? 2 : mode < GameMode::Solo ? 1 : 0;
}

u32 GetMinPlayersForGameType(GameMode mode)
{
    return GetGameModeTraits(mode).mFewestPlayers;
}

LobbySettingsBlock BuildLobbySettingsBlock(bool allowsJoining)
{
    const GameRuleOptions &options = gGameSettings.mOptions;
    LobbySettingsBlock block;
    block.mVersion = kPacketProtocolVersion;
    block.mGameMode = u32(gGameSettings.mMode);
    block.mPlayerLimit = gGameSettings.mMaximumPlayerCount;
    block.mLevel = GetCurrentLevelName();
    block.mAllowsJoining = allowsJoining;
    block.mTimeLimit = u8(std::min(gGameSettings.mMatchTimeLimit, 255u));
    block.mWarmupTime = u8(options.mWarmupTime);
    block.mWindStrength = i8(options.mWindStrength);
    block.mRespawnTime = u8(options.mRespawnTime);
    block.mSimulatedPlayers = u32(options.mSimulatedPlayers);
    block.mFlagRespawnTime = u32(gGameSettings.mFlags.mRespawnTime);
    block.mFlagCaptureTime = u32(gGameSettings.mFlags.mCaptureTime);
    block.mScoreLimit = u32(options.mScoreLimit);
    block.mDifficulty = options.mDifficulty;
    block.mAiDifficulty = options.mAiDifficulty;
    block.mWeaponDifficulty = options.mWeaponDifficulty;
    block.mTacticalDifficulty = options.mTacticalDifficulty;
    if (gGameSettings.mMode == GameMode::Domination)
    {
        const DominationRules &rules = gGameSettings.mDomination;
        block.mHasTotalDomination = rules.mHasTotalDomination != 0;
        block.mZoneRespawnDelay = u32(rules.mRespawnDelay);
        block.mZoneActiveTime = u32(rules.mActiveTime);
        block.mZoneMaximumScore = u32(rules.mMaximumScore);
        block.mAiDifficulty = u32(rules.mResetTime) << 16 | u32(rules.mCaptureTime);
    }
    for (const SwitchRow &row : kSwitches)
    {
        block.mSwitches |= options.*row.mOption ? u32(row.mBit) : 0;
    }
    block.mSwitches |= options.mSpectatorCam ? 0 : u32(LobbySettingsBlock::HasNoSpectatorCam);
    return block;
}

bool ApplyLobbySettingsBlock(const LobbySettingsBlock &block)
{
    GameRuleOptions &options = gGameSettings.mOptions;
    for (const SwitchRow &row : kSwitches)
    {
        options.*row.mOption = (block.mSwitches & row.mBit) != 0;
    }
    options.mSpectatorCam = !(block.mSwitches & LobbySettingsBlock::HasNoSpectatorCam);
    // Limited to what a host can choose
    options.mWarmupTime = std::min<i32>(block.mWarmupTime, 30);
    options.mWindStrength = std::clamp<i32>(block.mWindStrength, -1, 3);
    options.mRespawnTime = std::clamp<i32>(block.mRespawnTime, 2, 30);
    options.mSimulatedPlayers = std::clamp<i32>(block.mSimulatedPlayers, 0, 4);
    gGameSettings.mFlags.mRespawnTime = f32(std::clamp<i32>(block.mFlagRespawnTime, 1, 30));
    gGameSettings.mFlags.mCaptureTime = std::clamp<i32>(block.mFlagCaptureTime, 3, 30);
    options.mScoreLimit = i32(std::min(block.mScoreLimit, 9999u));
    options.mDifficulty = block.mDifficulty;
    options.mAiDifficulty = block.mAiDifficulty;
    options.mWeaponDifficulty = block.mWeaponDifficulty;
    options.mTacticalDifficulty = block.mTacticalDifficulty;
    if (GameMode(block.mGameMode) == GameMode::Domination)
    {
        options.mAiDifficulty = HashName("medium");
        gGameSettings.mDomination = {.mMaximumScore = std::min<i32>(block.mZoneMaximumScore, 8000),
                                     .mActiveTime = std::min<i32>(block.mZoneActiveTime, 600),
                                     .mRespawnDelay = std::min<i32>(block.mZoneRespawnDelay, 30),
                                     .mHasTotalDomination = block.mHasTotalDomination != 0,
                                     .mResetTime = i32(std::min(block.mAiDifficulty >> 16, 60u)),
                                     .mCaptureTime = i32(std::min(block.mAiDifficulty & 0xFFFF, 60u))};
    }
    gGameSettings.mMatchTimeLimit = std::min<u32>(block.mTimeLimit, 60);
    gGameSettings.mMaximumPlayerCount = std::clamp(block.mPlayerLimit, 2u, 12u);
    gGameSettings.mLevel = block.mLevel;
    gGameSettings.mMode = GameMode(std::min(block.mGameMode, u32(kLastMatchMode)));
    ApplyGameModeFlags();

    char path[96];
    const bool isSelected = block.mLevel != 0 && block.mLevel == GetCurrentLevelName();
    if (isSelected)
    {
        return true;
    }
    if (!GetLevelPath(block.mLevel, path, sizeof path))
    {
        return false;
    }
    SelectLevel(path);
    return true;
}
}
