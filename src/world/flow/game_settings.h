#pragma once

// What kind of game runs, and how far its match has come. The front end writes the settings, almost everybody reads
// them.
//
// Main thread.

#include "resources/levels/game_modes.h"

namespace Kovra
{
struct GameSettings
{
    GameMode mMode = GameMode::Solo;
    bool mIsHosting = true;          // this machine owns the game; always so in single player
    bool mIsCampaign = true;         // one player's campaign, no multiplayer game
    bool mIsNetworked = false;       // other machines take part
    bool mIsAdversarial = false;     // players against each other
    bool mIsCompetitiveCoop = false; // friends who count their points
    bool mIsBenchmark = false;
    u32 mLocalPlayerCount = 1;
    u32 mMaximumPlayerCount = 1; // of a networked game
    u32 mMatchTimeLimit = 0;     // minutes, 0 for none
};
extern GameSettings gGameSettings;

bool IsMultiplayerGame();
bool IsCoopMultiplayerGame();
bool IsAdversarialGame();
void SetAdversarialMode(bool isAdversarial);
/// Who plays against whom, by the mode.
void ApplyGameModeFlags();

/// When the match begins, after its warm-up, in seconds of the game clock. 0 until that is known.
void SetLevelTimer(f32 time);
f32 GetLevelTimer();

/// Seconds until the warm-up of an adversarial game is over.
f32 GetMatchTimeLeft();
bool IsMatchTimeRemaining();
/// Seconds since the match began.
f32 GetMatchTimeElapsed();

/// Before the first frame.
void ResetGameSettings();
}
