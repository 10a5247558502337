#include "core/text/words.h"

#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/maths/vector.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
TEST(Words, AllMustOccur)
{
    EXPECT_TRUE(ContainsAllWords("Town by the river", " RIVER  to\t"));
    EXPECT_TRUE(ContainsAllWords("Town", ""));
    EXPECT_FALSE(ContainsAllWords("Town by the river", "town lake"));
}

TEST(Words, TrimmedAtBothEnds)
{
    DynamicString text;
    EXPECT_TRUE(TrimmedCopy(" \tone two \t", text));
    EXPECT_STREQ(text.GetText(), "one two");
    EXPECT_FALSE(TrimmedCopy(" \t", text));
    EXPECT_TRUE(text.IsEmpty());
}

TEST(Words, KeysOfLines)
{
    DynamicArray<DynamicString> keys;
    ASSERT_TRUE(ParseKeyValueLines("a = 1\r\n# b = 2\n\n  c d\t=3\r=", keys));
    std::string joined;
    for (const DynamicString &key : keys)
    {
        joined += std::string(key.GetText()) + ";";
    }
    EXPECT_EQ(joined, "a;c d;;");
}

TEST(Words, PrintedWithoutSignsOfKeys)
{
    static std::u16string sPrinted;
    sPrinted.clear();
    const ConsoleSink before = SetConsoleRedirect(
        [](const char16_t *line)
        {
            sPrinted += line;
            return true;
        });
    StripPrivateUseChars(u"Press \uE81A now");
    StripPrivateUseChars(nullptr);
    SetConsoleRedirect(before);
    EXPECT_EQ(sPrinted, u"Press  now");
}

TEST(Words, VectorsAreWrittenWhole)
{
    DynamicString text;
    EXPECT_TRUE(FormatVectorText({1, -0.25f, 300}, text));
    EXPECT_STREQ(text.GetText(), "( 1.000000, -0.250000, 300.000000 )");
    EXPECT_TRUE(FormatVectorText({-3e38f, -3e38f, -3e38f}, text));
    EXPECT_TRUE(std::string(text.GetText()).ends_with(".000000 )")) << text.GetText();
}
}
