#pragma once

// What the player goes back to when he has failed: the state of the level as it was at the last checkpoint, and as it
// was when the level began. Both are kept in memory (resources/chunks/state_chunks.h).
//
// Level data asks for a checkpoint with MessageId::RequestCheckpoint. It is saved at the end of a frame, as soon as
// the game is in a state that can be taken up again.
//
// The clocks go on when an earlier state is read, and a second or two passes before it is played. An entity that keeps
// a time stores how long ago that was, and counts on from its first update.
//
// Main thread.

#include "play/last_checkpoint.h"

namespace Kovra
{
/// Saves one as soon as the game allows it.
void RequestCheckpointSave();
/// At once, whatever the player does. False when it can't be saved: the last one stays.
bool SaveCheckpoint();

/// Whether there is a checkpoint, which friends of the host share with him.
bool CanGoBack();
/// Asks the game's rules for a restart: from the last checkpoint if that is wanted and there is one, otherwise from the
/// beginning. False when there can't be one now.
bool RestartFromCheckpoint(bool restore);

/// Otherwise the level has to be loaded again.
bool HasStateToRestore(bool fromCheckpoint);
/// Replaces the world by that of the last checkpoint, or of the level's start. False when that state is damaged.
[[nodiscard]] bool RestoreLevel(bool fromCheckpoint);

/// A step of the game's start.
void StartCheckpoints();

// Steps of a level
void CheckContinuedLevel(); // before its files are loaded
void KeepLevelStart();
void UpdateCheckpoints(); // each frame that is played
void ForgetCheckpointRequest();
void LeaveCheckpoints();
}
