#pragma once

// How hard the game is: one of three presets, or a mix of the player's own. The profile remembers what the player chose
// last for the campaign, for single missions and for games with friends. A saved game keeps its own difficulty, which
// the options of the main menu and of the pause change.
//
// Main thread.

namespace Kovra
{
struct SavedDifficulty;

/// Start-up: the pages on which the player chooses, and the menus that lead there.
void RegisterDifficultyCommands();

/// Applies what the player has chosen for the kind of game that is selected.
void ApplyDifficultySettings();
/// Undoes the player's last choice: the game for which it was made doesn't begin.
void TakeBackDifficulty();
/// Applies the choice of a profile that has just been read.
void TakeDifficultyFromProfile();

/// Asks how hard a new game should be.
bool LeadToNewGame();
/// The game that the player can continue, in gPlayerProfile; null if there is none.
/// isMission: it was begun as a single mission.
void SelectSavedGame(SavedDifficulty *game, bool isMission);
/// The running game can be continued from now on: `game` keeps its difficulty, also when the player changes it later.
void KeepDifficulty(SavedDifficulty &game);
}
