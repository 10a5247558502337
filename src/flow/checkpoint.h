#pragma once

// The states to which the player goes back when he has failed: the level at the last checkpoint, and the level at its
// start. Both are kept in memory (resources/chunks/state_chunks.h).
//
// Level data asks for a checkpoint with MessageId::RequestCheckpoint. It is saved at the end of a frame, as soon as
// the game is in a state that can be taken up again.
//
// Clocks go on when an earlier state is restored, and a second or two pass before it is played. So an entity stores a
// time as how long ago it was, and counts on from its first update.
//
// Main thread.

#include "play/last_checkpoint.h"

namespace Kovra
{
/// Saves a checkpoint as soon as the game allows it.
void RequestCheckpointSave();
/// Saves a checkpoint at once, whatever the player does. Returns false, and keeps the last one, if it can't be saved.
bool SaveCheckpoint();

/// Returns true if there is a checkpoint, which guests of a co-op game share with the host.
bool CanGoBack();
/// Asks the game's rules for a restart: from the last checkpoint if that is wanted and there is one, otherwise from the
/// beginning. Returns false if there can't be one now.
bool RestartFromCheckpoint(bool restore);

/// Returns false if the level has to be loaded again.
bool HasStateToRestore(bool fromCheckpoint);
/// Replaces the world by that of the last checkpoint, or of the level's start. Returns false if that state is damaged.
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
