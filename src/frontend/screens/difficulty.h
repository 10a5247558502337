#pragma once

// How hard the game is: one of three presets, or a mix of one's own. The player has one choice for the campaign, one
// for missions by themselves and one for games with friends.
//
// Main thread.

namespace Kovra
{
/// Start-up: the pages on which he chooses, and the menus that lead there.
void RegisterDifficultyCommands();

/// What he has chosen for the kind of game that is selected counts from now on.
void ApplyDifficultySettings();
/// As it was before his last choice: the game for which he made it doesn't begin.
void TakeBackDifficulty();
/// The same, when the profile has just been read.
void TakeDifficultyFromProfile();
}
