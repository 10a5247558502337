#include "play/game_settings.h"

#include "core/time/frame_timer.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
GameSettings gGameSettings;

static f32 sLevelTimer;

bool IsMultiplayerGame()
{
    return !gGameSettings.mIsCampaign;
}

bool IsCoopMultiplayerGame()
{
    return IsMultiplayerGame() && !gGameSettings.mIsAdversarial;
}

bool IsAdversarialGame()
{
    return IsMultiplayerGame() && gGameSettings.mIsAdversarial;
}

void ApplyGameModeFlags()
{
    const GameMode mode = gGameSettings.mMode;
    gGameSettings.mIsAdversarial = IsAdversarialMode(mode);
    gGameSettings.mIsCompetitiveCoop = !IsAdversarialMode(mode) && mode != GameMode::CoopSniperTeams;
}

void SetDifficultyPreset(GameRuleOptions &options, NameHash preset)
{
    if (const Blueprint *values = FindBlueprint(DifficultyAttribute::kCategory, preset))
    {
        options.mAiDifficulty = GetBlueprintInt(values, DifficultyAttribute::kAi, preset);
        options.mWeaponDifficulty = GetBlueprintInt(values, DifficultyAttribute::kWeapons, preset);
        options.mTacticalDifficulty = GetBlueprintInt(values, DifficultyAttribute::kTactics, preset);
    }
    options.mDifficulty = preset;
}

void SetAIDifficulty(GameRuleOptions &options, NameHash value)
{
    options.mAiDifficulty = value;
    options.mDifficulty = 0;
}

void SetWeaponDifficulty(GameRuleOptions &options, NameHash value)
{
    options.mWeaponDifficulty = value;
    options.mDifficulty = 0;
}

void SetTacticalDifficulty(GameRuleOptions &options, NameHash value)
{
    options.mTacticalDifficulty = value;
    options.mDifficulty = 0;
}

void SetLevelTimer(f32 time)
{
    sLevelTimer = time;
}

f32 GetLevelTimer()
{
    return sLevelTimer;
}

f32 GetMatchTimeLeft()
{
    const f32 left = sLevelTimer - gFrameTimer.mGameClock;
    return IsAdversarialGame() && left > 0 ? left : 0;
}

bool IsMatchTimeRemaining()
{
    return GetMatchTimeLeft() > 0;
}

f32 GetMatchTimeElapsed()
{
    return sLevelTimer == 0 ? 0 : gFrameTimer.mGameClock - sLevelTimer;
}

void ResetGameSettings()
{
    gGameSettings = {};
    sLevelTimer = 0;
}
}
