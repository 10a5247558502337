#pragma once

#include "core/types.h"

namespace Kovra
{
/// What a checkpoint says of itself.
struct CheckpointHead
{
    NameHash mLevel = 0; // as GetCurrentLevelName has it
    u32 mDataId = 0;     // of the data with which it was made: ReadDataId
    u32 mMission = 0;    // that was chosen by itself, from 1 on; 0: the campaign was played
};

/// Of the last one. False when there is none, or it is damaged. Main thread.
[[nodiscard]] bool ReadCheckpointHead(CheckpointHead &outHead);
}
