#pragma once

#include "core/types.h"

namespace Kovra
{
struct Blueprint;

/// When an enemy goes down instead of dying. Set by the rules of the difficulty.
struct DownRules
{
    /// Keeps values that the blueprint doesn't have. Null keeps all.
    void Read(const Blueprint *rules);

    bool mIsExtended = false; // enemies can get up again
    // Chances in per cent, and seconds that must have passed since the last enemy went down.
    f32 mChance = 0, mDelay = 0;
    f32 mSecondChance = 0, mSecondDelay = 0;
    f32 mTimer = 0, mSecondTimer = 0;
};
extern DownRules gDownRules;
}
