#pragma once

// The operating system's clocks. core/time/ is made of them; everyone else uses that, but for
// waits that take none of the game's time.

#include "core/types.h"

namespace Kovra
{
/// Steps of 100 ns, from an unknown start. Never goes back.
u64 ReadSystemTicks();

/// 0 only lets other threads run.
void SleepSystemThread(u32 microseconds);

/// Seconds since the start of 1970, Greenwich time.
i64 ReadSystemDate();

/// Seconds by which local time is ahead of Greenwich at that date, summer time included.
i32 GetTimeZoneOffset(i64 date);
}
