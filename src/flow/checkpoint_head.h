#pragma once

#include "core/types.h"

namespace Kovra
{
/// The header of a checkpoint.
struct CheckpointHead
{
    NameHash mLevel = 0; // as GetCurrentLevelName returns it
    u32 mDataId = 0;     // of the data with which it was made: ReadDataId
    u32 mMission = 0;    // single mission, from 1 on; 0: the campaign was played
};

/// Reads that of the last checkpoint. Returns false if there is none, or if it is damaged. Main thread.
[[nodiscard]] bool ReadCheckpointHead(CheckpointHead &outHead);
}
