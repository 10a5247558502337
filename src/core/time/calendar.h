#pragma once

// Dates for the player: what time it is, how long ago something was, and how to say it.

#include "core/types.h"

namespace Kovra
{
/// Months, days and weekdays count from 0: January, the 1st, Sunday.
struct DateTime
{
    u16 mYear;
    u8 mMonth;
    u8 mDay;
    u8 mWeekday; // for the reader; nothing here relies on it
    u8 mHour;
    u8 mMinute;
    u8 mSecond;
};

/// The player's wall clock. Adjusted: moved by the clock offset.
DateTime GetLocalDateTime(bool adjusted);

/// From now on the adjusted clock runs as if it were `target` now. Main thread.
void SetClockOffset(const DateTime &target);

/// Seconds since the start of 1970.
DateTime MakeDateTime(i64 seconds);

/// Days since the start of 1970.
i32 GetDayNumber(const DateTime &date);

/// 0 is Sunday.
u32 GetDayOfWeek(const DateTime &date);

enum class DateStyle : u32
{
    Numbers,     // 01/01/2004
    WithWeekday, // Thu 01/01/2004
    InWords,     // Thursday 01 January, 2004
};

/// "11:59pm" or "11:59:07pm". Like all texts here it is cut to fit; the number of characters written.
u32 FormatTime(char16_t *text, u32 size, const DateTime &date, bool withSeconds);
u32 FormatDate(char16_t *text, u32 size, const DateTime &date, DateStyle style);
}
