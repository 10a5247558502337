#pragma once

// The campaign's missions in the menus, where one of them can be played by itself. Each shows what the player has found
// and won in it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr i32 kNoMission = -1;

/// Selects a mission by its index in the campaign, and its level; kNoMission: the campaign itself.
void SelectMission(i32 mission);
i32 GetSelectedMission();
/// Returns the path of what is selected: a mission, the first one for the whole campaign, or a level of a content pack.
/// Returns false if there is none.
[[nodiscard]] bool GetSelectedLevelPath(char *path, u32 size);
/// Returns true if a cheat opens all missions, whatever the player has reached.
bool AreMissionsUnlocked();

/// Selects a challenge: not the whole mission, the player only has to hold out where it is decided. Levels read the
/// variable, and lead him there. SelectMission ends it.
void SelectChallenge(i32 mission);
bool IsChallengeSelected();
inline constexpr char kChallengeVariable[] = "Frontend.SinglePlayer.Challenge.IsChosen";

/// Call with the results. Keeps the best one.
void KeepMissionScore();

void RegisterMissionCommands();
}
