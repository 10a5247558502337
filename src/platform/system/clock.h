#pragma once

// The operating system's clocks. Only core/time/ should use them, except for waits that take none of the game's time.

#include "core/types.h"

namespace Kovra
{
/// In steps of 100 ns, from an arbitrary start. Never goes back.
u64 ReadSystemTicks();

/// 0 only yields to other threads.
void SleepSystemThread(u32 microseconds);

/// Seconds since the start of 1970, UTC.
i64 ReadSystemDate();

/// Returns the offset of local time from UTC at that date, in seconds, including daylight saving time.
i32 GetTimeZoneOffset(i64 date);
}
