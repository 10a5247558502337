#pragma once

// Starts the campaign from the main menu: from its beginning, or from the last checkpoint.
//
// Main thread.

namespace Kovra
{
/// Key of the text that refuses a checkpoint that was made with other data.
inline constexpr char kForeignCheckpoint[] = "Notice.ForeignCheckpoint";
inline constexpr char kOldCheckpointQuestion[] = "Question.OldCheckpoint";

/// Starts a game for one player. path: as SelectLevel takes it.
void PlayAlone(const char *path);

/// Call when the front end is entered. If no checkpoint is in memory, looks for one among the player's files. Tries
/// again to store one that couldn't be written.
void FetchCheckpoint();

/// Call with the results of a level. Deletes the checkpoint of a level that is won.
void ForgetWonLevel();

void RegisterCampaignCommands();
}
