#pragma once

// Stores the last checkpoint of the campaign among the player's files, so that it survives a restart of the program.
// Saving runs in the background (cloud_file.h).
//
// Main thread.

namespace Kovra
{
/// Start-up: handles the save requests for checkpoints from then on (play/save_requests.h).
void StartCheckpointFiles();

/// True if the last checkpoint couldn't be written and will be lost when the program ends.
bool IsCheckpointUnsaved();
/// Shut-down: tries again if the last checkpoint couldn't be written, because the player may have freed disk space
/// since. Call it after the level, which drops checkpoints that aren't to be stored.
void RetryCheckpoint();
}
