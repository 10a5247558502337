#pragma once

#include "core/types.h"

namespace Kovra
{
struct Blueprint;

/// When an enemy falls instead of dying. The rules of the difficulty set it.
struct DownRules
{
    /// Values that the blueprint doesn't have stay. Null: all do.
    void Read(const Blueprint *rules);

    bool mIsExtended = false; // enemies can get up again
    // Chances in percent, and how long the last one who fell must be over, in seconds.
    f32 mChance = 0, mDelay = 0;
    f32 mSecondChance = 0, mSecondDelay = 0;
    f32 mTimer = 0, mSecondTimer = 0;
};
extern DownRules gDownRules;
}
