#pragma once

// The state of the level at the last checkpoint, in memory. flow/checkpoint.h saves and restores it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class FixedBufferStream;
class GrowableBufferStream;

bool HasCheckpoint();

/// The next level continues from the last checkpoint if that belongs to it.
void ContinueFromCheckpoint();
bool IsContinuingFromCheckpoint();
void StopContinuing();

/// For the code that stores the checkpoint on disk. Holds at most kLargestCheckpoint bytes.
FixedBufferStream &GetCheckpointBuffer();
inline constexpr u32 kLargestCheckpoint = 0x300000;

/// Buffer for the next checkpoint, kept apart from the last one because saving may fail. KeepNextCheckpoint makes it
/// the last.
GrowableBufferStream &GetNextCheckpointBuffer();
void KeepNextCheckpoint();
}
