#pragma once

// Dates for the player: the current time, how long ago something was, and how to display it.

#include "core/types.h"

namespace Kovra
{
/// Months, days and weekdays count from 0: January, the 1st, Sunday.
struct DateTime
{
    u16 mYear;
    u8 mMonth;
    u8 mDay;
    u8 mWeekday; // only for display; nothing here relies on it
    u8 mHour;
    u8 mMinute;
    u8 mSecond;
};

/// Returns the player's local time. adjusted: with the clock offset.
DateTime GetLocalDateTime(bool adjusted);

/// Sets the offset so that the adjusted clock now shows `target`. Main thread.
void SetClockOffset(const DateTime &target);

/// seconds: since the start of 1970.
DateTime MakeDateTime(i64 seconds);

/// Returns the days since the start of 1970.
i32 GetDayNumber(const DateTime &date);

/// 0 is Sunday.
u32 GetDayOfWeek(const DateTime &date);

enum class DateStyle : u32
{
    Numbers,     // 01/01/2004
    WithWeekday, // Thu 01/01/2004
    InWords,     // Thursday 01 January, 2004
};

/// Writes "11:59pm" or "11:59:07pm". Like all functions here it cuts the text to fit and returns the number of
/// characters.
u32 FormatTime(char16_t *text, u32 size, const DateTime &date, bool withSeconds);
u32 FormatDate(char16_t *text, u32 size, const DateTime &date, DateStyle style);
}
