#pragma once

// The last checkpoint of the campaign as one of the player's files, so that it outlives the program. Saving goes on
// beside the game (cloud_file.h).
//
// Main thread.

namespace Kovra
{
/// Start-up: from then on the requests for checkpoints are met (play/save_requests.h).
void StartCheckpointFiles();

/// The last one couldn't be written, and ends with the program.
bool IsCheckpointUnsaved();
}
