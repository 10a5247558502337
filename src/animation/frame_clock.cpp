#include "animation/frame_clock.h"

#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"

namespace Kovra
{
f32 FrameClock()
{
    return IsNetworkGame() ? gFrameTimer.mGameClock : gFrameTimer.mScaledTime;
}
}
