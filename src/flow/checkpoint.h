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

#include "core/types.h"

namespace Kovra
{
class FixedBufferStream;

void RequestCheckpointSave();
bool HasCheckpoint();

/// Asks the game's rules for a restart: from the last checkpoint if that is wanted and there is one, otherwise from the
/// beginning. False when there can't be one now.
bool RestartFromCheckpoint(bool restore);

/// Otherwise the level has to be loaded again.
bool HasStateToRestore(bool fromCheckpoint);

/// The level that is entered next goes on from the last checkpoint, if that is one of this level.
void ContinueFromCheckpoint();
bool IsContinuingFromCheckpoint();

/// The level was read from a saved state and not only from its files.
bool IsLevelRestored();
/// The same, and something has happened in it before.
bool IsLevelFromCheckpoint();

/// For whoever keeps the checkpoint beyond the program's end. It has at most kLargestCheckpoint bytes.
FixedBufferStream &GetCheckpointBuffer();
inline constexpr u32 kLargestCheckpoint = 0x300000;

/// A step of the game's start.
void StartCheckpoints();

// Steps of a level
void CheckContinuedLevel(); // before its files are loaded
void KeepLevelStart();
void UpdateCheckpoints(); // each frame that is played
void ForgetCheckpointRequest();
void StopContinuing();
void LeaveCheckpoints();
}
