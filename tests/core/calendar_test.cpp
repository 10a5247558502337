/*
 * Checks the conversion between seconds, calendar dates and text, and the clock that can be set to
 * another date. MakeDate and Describe translate between dates as people write them and DateTime,
 * whose month and day count from 0. The last two tests change state of the whole process, the time
 * zone and the clock offset, and reset it before they end.
 */
#include "core/time/calendar.h"

#include "platform/system/clock.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string>

namespace Kovra
{
/// month and day count from 1.
static DateTime MakeDate(u32 year, u32 month, u32 day, u32 hour = 0, u32 minute = 0, u32 second = 0)
{
    return {static_cast<u16>(year),
            static_cast<u8>(month - 1),
            static_cast<u8>(day - 1),
            0,
            static_cast<u8>(hour),
            static_cast<u8>(minute),
            static_cast<u8>(second)};
}

static std::string Describe(const DateTime &date)
{
    // Adds back the 1 that MakeDate takes off, so expected texts show ordinary dates.
    char text[64];
    std::snprintf(text,
                  sizeof(text),
                  "%d-%02d-%02d %02d:%02d:%02d",
                  date.mYear,
                  date.mMonth + 1,
                  date.mDay + 1,
                  date.mHour,
                  date.mMinute,
                  date.mSecond);
    return text;
}

TEST(Calendar, CountsDays)
{
    EXPECT_EQ(GetDayNumber(MakeDate(1970, 1, 1)), 0);
    // The first of January 2004 was a Thursday, so 4 means that weekdays count from Sunday as 0.
    EXPECT_EQ(GetDayOfWeek(MakeDate(2004, 1, 1)), 4u);
    EXPECT_EQ(GetDayOfWeek(MakeDate(2003, 12, 31)), 3u);
}

TEST(Calendar, MakesDatesOfSeconds)
{
    EXPECT_EQ(Describe(MakeDateTime(0)), "1970-01-01 00:00:00");
    // The last second of a leap day, in a century year that has one because 2000 divides by 400.
    EXPECT_EQ(Describe(MakeDateTime(951868799)), "2000-02-29 23:59:59");
    // Seconds are unsigned; read as signed, this would be a moment before 1970.
    EXPECT_EQ(Describe(MakeDateTime(0xFFFFFFFF)), "2106-02-07 06:28:15");
}

TEST(Calendar, WritesDates)
{
    char16_t text[64];
    const DateTime midnight = MakeDate(2004, 1, 1, 0, 5);
    // Copies exactly the returned number of characters, because the next call writes into the same
    // buffer.
    const auto asText = [&text](u32 length) { return std::u16string(text, length); };
    // Hours 0 and 12 are both written as 12 and differ only in am and pm.
    EXPECT_EQ(asText(FormatTime(text, 64, midnight, false)), u"12:05am");
    EXPECT_EQ(asText(FormatTime(text, 64, MakeDate(2004, 1, 1, 12, 30), false)), u"12:30pm");
    EXPECT_EQ(asText(FormatTime(text, 64, MakeDate(2004, 1, 1, 23, 59, 7), true)), u"11:59:07pm");
    EXPECT_EQ(asText(FormatDate(text, 64, midnight, DateStyle::Numbers)), u"01/01/2004");
    EXPECT_EQ(asText(FormatDate(text, 64, midnight, DateStyle::WithWeekday)), u"Thu 01/01/2004");
    EXPECT_EQ(asText(FormatDate(text, 64, midnight, DateStyle::InWords)), u"Thursday 01 January, 2004");
}

TEST(Calendar, LocalTimeKnowsSummer)
{
    // In this notation the sign is reversed: -1 means one hour ahead of UTC.
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1); // Central European rules, without a time-zone file
    // Makes the C library take up the changed variable; it is needed again after the variable is
    // removed.
    tzset();
    EXPECT_EQ(GetTimeZoneOffset(1072999812), 3600) << "January";
    EXPECT_EQ(GetTimeZoneOffset(1088724600), 7200) << "July";
    unsetenv("TZ");
    tzset();
}

TEST(Calendar, AdjustedClockStartsAtItsTarget)
{
    const DateTime target = MakeDate(2030, 5, 17, 8, 0, 0);
    SetClockOffset(target);
    // Compares up to the tens of minutes, so the clock may run on for up to ten minutes before the
    // check fails.
    EXPECT_EQ(Describe(GetLocalDateTime(true)).substr(0, 15), "2030-05-17 08:0");
    SetClockOffset(MakeDate(1900, 1, 1));
    // A target before 1970 is limited to the start of the count.
    EXPECT_EQ(GetLocalDateTime(true).mYear, 1970);
    // Aims the adjusted clock at the unadjusted time, which removes the shift for later tests.
    SetClockOffset(GetLocalDateTime(false));
}
}
