#pragma once

// Into the campaign from the main menu: from its beginning, or from the last checkpoint.
//
// Main thread.

namespace Kovra
{
/// Key of the text that refuses a checkpoint that was made with other data.
inline constexpr char kForeignCheckpoint[] = "Notice.ForeignCheckpoint";

/// For one player. `path`: as SelectLevel takes it.
void PlayAlone(const char *path);

/// When the front end is entered: a game that has left no checkpoint in memory may have one among the player's files.
void FetchCheckpoint();

/// With the results of a level: nobody continues one that is won.
void ForgetWonLevel();

void RegisterCampaignCommands();
}
