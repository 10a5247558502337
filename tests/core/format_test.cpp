/*
 * Checks the formatter and the text helpers for narrow and 16-bit characters. The type of an
 * argument decides how it is read, and a conversion that does not fit its argument is copied as it
 * stands. Output is cut to the size of the buffer, which includes the terminator, while returned
 * lengths leave it out.
 */
#include "core/text/format.h"
#include "core/text/narrow_text.h"
#include "core/text/wide_text.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
template <typename... Arguments>
static std::string Format(const char *format, Arguments... arguments)
{
    char text[128];
    const u32 length = FormatString(text, sizeof(text), format, arguments...);
    EXPECT_EQ(length, std::string(text).size());
    return text;
}

TEST(Format, Conversions)
{
    EXPECT_EQ(Format("%d %s", 42, "x"), "42 x");
    EXPECT_EQ(Format("%u %x %08X %i", u32(4000000000), -1, 0xBEEF, -7), "4000000000 ffffffff 0000BEEF -7");
    EXPECT_EQ(Format("%lld %d %I", i64(-5000000000), i64(5000000000)), "-5000000000 5000000000 %I");
    // 1.005f is stored slightly below 1.005 and so rounds to 1.00.
    EXPECT_EQ(Format("%.2f|%8.3f|%-8.1f|%+g", 1.005f, 2.0, 3.0, 0.5), "1.00|   2.000|3.0     |+0.5");
    EXPECT_EQ(Format("%*d|%-*d|%.*f", 5, 42, 5, 42, 1, 2.25), "   42|42   |2.2");
    EXPECT_EQ(Format("100%% %c%c", 'a', u'b'), "100% ab");
    // With a string, the zeros of %05s go behind the text.
    EXPECT_EQ(Format("%5s|%-5s|%05s|%.2s", "ab", "ab", "ab", "abc"), "   ab|ab   |ab000|ab");
    EXPECT_EQ(Format("%s %.2s", static_cast<const char *>(nullptr), static_cast<const char16_t *>(nullptr)),
              "[NULL] [NULL]");
    EXPECT_EQ(Format("%S%s", u"\u0416\u00e9", u"x"), "?\xe9x");
}

TEST(Format, TextIsCutAndAlwaysEnds)
{
    char text[9] = "########";
    EXPECT_EQ(FormatString(text, 8, "%s", "abcdefghij"), 7u);
    EXPECT_STREQ(text, "abcdefg");
    // The call was told of 8 characters out of 9, so one written too far would show here.
    EXPECT_EQ(text[8], '\0');
    EXPECT_EQ(FormatString(text, 1, "%d", 5), 0u);
    EXPECT_STREQ(text, "");
    EXPECT_EQ(FormatString(text, 0, "%d", 5), 0u);
    // This width does not fit in 32 bits; the result must still be cut to 7 characters.
    EXPECT_EQ(FormatString(text, 8, "%99999999999d", 5), 7u);
    // One number gives at most 63 characters, although the buffer has room for more.
    EXPECT_EQ(Format("%.400f", 1.0).size(), 63u);
}

TEST(Format, FormatsFromDataCanNotGoWrong)
{
    const char *formats[] = {"%n", "%s", "%f", "%", "%5", "%-08.3", "%*d", "%q", "%ls%"};
    for (const char *format : formats)
    {
        EXPECT_EQ(Format(format), format);
    }
    // %s refuses the number 1 but uses it up, so %d gets the 2.
    EXPECT_EQ(Format("%s %d %f", 1, 2, 3), "%s 2 %f");
    EXPECT_EQ(Format("%d %*d", "text", 2.0, 3), "%d %*d");
}

TEST(Format, WideText)
{
    char16_t text[32];
    EXPECT_EQ(FormatWideString(text, 32, u"\u0416 %s %S %d %.1f", u"\u0417", "\xe9", 7, 1.5), 11u);
    EXPECT_EQ(std::u16string(text), u"\u0416 \u0417 \u00e9 7 1.5");
    EXPECT_EQ(FormatWideString(text, 4, u"%d", 123456), 3u);
    EXPECT_EQ(std::u16string(text), u"123");
}

TEST(WideText, CopiesAndComparisons)
{
    char narrow[4];
    EXPECT_EQ(NarrowText(narrow, u"a\u0416cdef", 4), 3u);
    EXPECT_STREQ(narrow, "a?c");
    char16_t wide[4];
    EXPECT_EQ(WidenText(wide, "\xe9", 4), 1u);
    // Widened without a sign: 0xE9, not 0xFFE9.
    EXPECT_EQ(wide[0], 0xE9);
    EXPECT_EQ(CopyWideStringBounded(wide, u"abcdef", 4), 3u);

    EXPECT_EQ(CompareWideNoCase(u"Core.QUIT", u"core.quit"), 0);
    EXPECT_LT(CompareWideNoCase(u"Core", u"core.quit"), 0);
    EXPECT_GT(CompareWideNoCase(u"\u00c9", u"z"), 0);

    u32 index = 99;
    // The match begun at 0 breaks at its third character, and the search has to go on to 4.
    EXPECT_TRUE(FindWideSubstring(u"aab aac", u"aac", index));
    EXPECT_EQ(index, 4u);
    EXPECT_FALSE(FindWideSubstring(u"aab", u"abc", index));
}

TEST(NarrowText, CopiesAndFileNames)
{
    char text[16];
    EXPECT_EQ(CopyStringBounded(text, "abcdef", 4), 3u);
    EXPECT_STREQ(text, "abc");
    EXPECT_EQ(CopyStringBounded(text, "Envs\\Test/a.pc", 16), 14u);
    // Cuts in place after the last slash of either kind, and returns true when there was something
    // to cut.
    EXPECT_TRUE(StripPathToFileName(text));
    EXPECT_STREQ(text, "a.pc");
    EXPECT_FALSE(StripPathToFileName(text));
    EXPECT_FALSE(StripPathToFileName(nullptr));
}
}
