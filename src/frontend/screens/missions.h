#pragma once

// The campaign's missions in the menus: one of them may be played by itself. What the player has found and won in each
// stands beside it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr i32 kNoMission = -1;

/// By its place in the campaign; kNoMission: the campaign itself. Its level becomes the current one.
void SelectMission(i32 mission);
i32 GetSelectedMission();

/// Not the whole mission: the player only wants to hold out where it is decided. Levels ask the variable, and lead him
/// there. SelectMission ends it.
void SelectChallenge(i32 mission);
bool IsChallengeSelected();
inline constexpr char kChallengeVariable[] = "Frontend.SinglePlayer.Challenge.IsChosen";

/// With the results: the best one stays.
void KeepMissionScore();

void RegisterMissionCommands();
}
