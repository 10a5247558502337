#include "net/lobby/game_settings.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(LobbySettings, GuestsOfADominationMatchGetItsRules)
{
    ResetGameSettings();
    gGameSettings.mMode = GameMode::Domination;
    gGameSettings.mOptions.mScoreLimit = 9999;
    gGameSettings.mDomination = {.mMaximumScore = 8000,
                                 .mActiveTime = 600,
                                 .mRespawnDelay = 30,
                                 .mHasTotalDomination = 0,
                                 .mResetTime = 59,
                                 .mCaptureTime = 60};
    const HostSettings hosts = gGameSettings;
    const LobbySettingsBlock told = BuildLobbySettingsBlock(true);
    ResetGameSettings();
    (void)ApplyLobbySettingsBlock(told);
    EXPECT_EQ(gGameSettings.mDomination, hosts.mDomination);
    EXPECT_EQ(gGameSettings.mOptions, hosts.mOptions);
    ResetGameSettings();
}
}
