#pragma once

// The state of the level at the last checkpoint, in memory. flow/checkpoint.h saves it and goes back to it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class FixedBufferStream;
class GrowableBufferStream;

bool HasCheckpoint();

/// The level that is entered next goes on from the last checkpoint, if that is one of this level.
void ContinueFromCheckpoint();
bool IsContinuingFromCheckpoint();
void StopContinuing();

/// For whoever keeps the checkpoint beyond the program's end. It has at most kLargestCheckpoint bytes.
FixedBufferStream &GetCheckpointBuffer();
inline constexpr u32 kLargestCheckpoint = 0x300000;

/// The next one is written beside the last: it may fail. KeepNextCheckpoint makes it the last.
GrowableBufferStream &GetNextCheckpointBuffer();
void KeepNextCheckpoint();
}
