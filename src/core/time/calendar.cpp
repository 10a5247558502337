/*
 * Converts between seconds since 1970 and calendar fields, and writes dates as text. Local time is
 * handled as if it were UTC: the time zone's offset is added to the system's seconds, and the sum
 * is split into fields. The adjusted clock adds one more offset, which SetClockOffset derives from
 * a target and GetLocalDateTime applies. Weekdays are computed from the date, so mWeekday is
 * filled in but not read.
 */
#include "core/time/calendar.h"

#include "core/text/format.h"
#include "platform/system/clock.h"

#include <algorithm>
#include <chrono>

namespace Kovra
{
static constexpr i64 kSecondsPerDay = 24 * 60 * 60;

static constexpr const char *kDayNames[] = {
    "Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
static constexpr const char *kShortDayNames[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
static constexpr const char *kMonthNames[] = {"January",
                                              "February",
                                              "March",
                                              "April",
                                              "May",
                                              "June",
                                              "July",
                                              "August",
                                              "September",
                                              "October",
                                              "November",
                                              "December"};

static i64 sClockOffset; // seconds

static std::chrono::sys_days GetDays(const DateTime &date)
{
    using namespace std::chrono;
    // The fields count from 0, chrono from 1. A day past the end of its month runs on into the
    // next: mMonth 3 with mDay 30, the 31st of April, counts as the 1st of May.
    return year(date.mYear) / month(date.mMonth + 1u) / day(date.mDay + 1u);
}

static i64 GetSeconds(const DateTime &date)
{
    return GetDayNumber(date) * kSecondsPerDay + (date.mHour * 60 + date.mMinute) * 60 + date.mSecond;
}

i32 GetDayNumber(const DateTime &date)
{
    return GetDays(date).time_since_epoch().count();
}

u32 GetDayOfWeek(const DateTime &date)
{
    return std::chrono::weekday(GetDays(date)).c_encoding();
}

DateTime MakeDateTime(i64 seconds)
{
    using namespace std::chrono;
    // Rounds towards the past, so that the rest of the day is 0 to 86399 even before 1970: -1
    // gives day -1 and second 86399, which is 23:59:59 on 31 December 1969.
    const sys_days days = floor<std::chrono::days>(sys_seconds(std::chrono::seconds(seconds)));
    const year_month_day date(days);
    const u32 second = static_cast<u32>(seconds - days.time_since_epoch().count() * kSecondsPerDay);
    return {
        .mYear = static_cast<u16>(static_cast<int>(date.year())),
        .mMonth = static_cast<u8>(static_cast<u32>(date.month()) - 1),
        .mDay = static_cast<u8>(static_cast<u32>(date.day()) - 1),
        .mWeekday = static_cast<u8>(weekday(days).c_encoding()),
        .mHour = static_cast<u8>(second / 3600),
        .mMinute = static_cast<u8>(second / 60 % 60),
        .mSecond = static_cast<u8>(second % 60),
    };
}

static i64 GetLocalSeconds(i64 date)
{
    return date + GetTimeZoneOffset(date);
}

DateTime GetLocalDateTime(bool adjusted)
{
    const i64 seconds = GetLocalSeconds(ReadSystemDate());
    // An offset into the past can't take the adjusted clock back before 1970.
    return MakeDateTime(adjusted ? std::max(seconds + sClockOffset, i64{0}) : seconds);
}

void SetClockOffset(const DateTime &target)
{
    // If local time is 1000 and the target 4600, the offset is 3600; ten seconds later the
    // adjusted clock is at 4610.
    sClockOffset = GetSeconds(target) - GetLocalSeconds(ReadSystemDate());
}

u32 FormatTime(char16_t *text, u32 size, const DateTime &date, bool withSeconds)
{
    // Hours 0 and 12 both give 12, as (0 + 11) % 12 + 1 = 12; hour 13 gives 1.
    const u32 hour = (date.mHour + 11u) % 12 + 1;
    const char *half = date.mHour < 12 ? "am" : "pm";
    return withSeconds ? FormatWideString(text, size, u"%d:%.2d:%.2d%s", hour, date.mMinute, date.mSecond, half)
                       : FormatWideString(text, size, u"%d:%.2d%s", hour, date.mMinute, half);
}

u32 FormatDate(char16_t *text, u32 size, const DateTime &date, DateStyle style)
{
    const u32 weekday = GetDayOfWeek(date);
    const u32 day = date.mDay + 1u;
    const u32 month = date.mMonth + 1u;
    switch (style)
    {
    case DateStyle::Numbers:
        return FormatWideString(text, size, u"%.2d/%.2d/%.4d", day, month, date.mYear);
    case DateStyle::WithWeekday:
        return FormatWideString(text, size, u"%s %.2d/%.2d/%.4d", kShortDayNames[weekday], day, month, date.mYear);
    case DateStyle::InWords:
        // The remainder keeps a month above 11 inside the table.
        return FormatWideString(
            text, size, u"%s %.2d %s, %.4d", kDayNames[weekday], day, kMonthNames[date.mMonth % 12], date.mYear);
    }
    // Reached only with a value outside the enumeration; the text stays untouched.
    return 0;
}
}
