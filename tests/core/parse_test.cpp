/*
 * Runs tables of texts through the integer and float parsers. Each row names the text, whether the
 * whole of it counts as a number, and the expected value. Surrounding blanks and some suffixes
 * pass, while other trailing characters make the parse fail.
 */
#include "core/text/parse.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(Parse, Integers)
{
    // "017" is refused as a decimal but is 1 * 16 + 7 = 23 when the caller asks for hexadecimal.
    // 4294967295 fills all 32 bits and so reads as -1.
    const struct
    {
        const char *mText;
        bool mIsNumber;
        i32 mValue;
        bool mHexadecimal = false;
    } cases[] = {{"  -17", true, -17},
                 {"+5 px", true, 5},
                 {"12 ", true, 12},
                 {"0", true, 0},
                 {"0x1F", true, 31},
                 {"-0Xff", true, -255},
                 {"017", true, 23, true},
                 {"fF", true, 255, true},
                 {"4294967295", true, -1},
                 {"017", false},
                 {"12a", false},
                 {"fF", false},
                 {"0x", false},
                 {"-", false},
                 {"- 1", false},
                 {"", false},
                 {"  ", false},
                 {nullptr, false}};
    for (const auto &test : cases)
    {
        i32 value = 1234;
        EXPECT_EQ(ParseInt(test.mText, value, test.mHexadecimal), test.mIsNumber) << test.mText;
        // A failed parse must leave the caller's value alone, so 1234 has to survive.
        EXPECT_EQ(value, test.mIsNumber ? test.mValue : 1234) << test.mText;
    }
    i32 value = 0;
    EXPECT_TRUE(ParseInt(u"\t42\n", value));
    EXPECT_EQ(value, 42);
    EXPECT_FALSE(ParseInt(u"4\u0132", value)); // its low byte is a digit
}

TEST(Parse, Floats)
{
    // 16777217 is 2^24 + 1, which an f32 can't hold, so it becomes 16777216.
    const struct
    {
        const char *mText;
        bool mIsNumber;
        f32 mValue;
    } cases[] = {{"1.5", true, 1.5f},
                 {"-.25f", true, -0.25f},
                 {"3.", true, 3},
                 {".", true, 0},
                 {"2.5 f", true, 2.5f},
                 {" 0.1", true, 0.1f},
                 {"16777217.", true, 16777216},
                 {"1e5", false},
                 {"1.5x", false},
                 {"1.5ff", false},
                 {"+", false},
                 {"f", false},
                 {"", false}};
    for (const auto &test : cases)
    {
        f32 value = 1234;
        EXPECT_EQ(ParseFloat(test.mText, value), test.mIsNumber) << test.mText;
        EXPECT_EQ(value, test.mIsNumber ? test.mValue : 1234) << test.mText;
    }
}
}
