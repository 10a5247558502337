#include "core/console/input_line.h"

#include "core/console/panel.h"
#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/input/text_entry.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
namespace
{
class ConsoleInput : public testing::Test
{
protected:
    void SetUp() override { InitConsole(); }
    void TearDown() override { ShutdownConsole(); }
};

/// The line after these keys.
std::u16string Type(const std::u16string &keys)
{
    for (const char16_t key : keys)
    {
        FeedConsoleKey(key);
    }
    return GetConsoleInputLine().mText;
}

const std::u16string kUp(1, kPrivateUp);
const std::u16string kDown(1, kPrivateDown);
}

TEST_F(ConsoleInput, ArrowsWalkThroughTheLastEightLines)
{
    EXPECT_EQ(Type(kUp), u"");
    EXPECT_EQ(Type(u"a\rb\rc\r"), u"");
    for (const char16_t *line : {u"c", u"b", u"a", u"", u"c"})
    {
        EXPECT_EQ(Type(kUp), line);
    }
    EXPECT_EQ(Type(kDown), u"");
    EXPECT_EQ(Type(kDown), u"a");
    EXPECT_EQ(Type(kDown + u"x"), u"bx");
    EXPECT_EQ(Type(u"\x1b"), u"");

    // Lines that don't run are not remembered, nor is one with a secret.
    char16_t password[8] = u"";
    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterStringVariable(u"T.Password", password, 8)->mSecret = true;
    EXPECT_EQ(Type(u"T.Password sesame\r"), u"");
    EXPECT_EQ(Type(u"\\\\comment\r"), u"\\\\comment");
    EXPECT_EQ(Type(u"\x1b" + kUp), u"c");

    Type(u"\x1b"
         u"1\r2\r3\r4\r5\r6\r7\r8\r9\r");
    EXPECT_EQ(Type(kDown), u"2");
}

TEST_F(ConsoleInput, TabGoesThroughTheNamesThatBeginSo)
{
    static bool sFlag = false;
    {
        const ConsolePermissionScope scope(kConsoleInputLine);
        RegisterBoolVariable(u"Show", &sFlag);
        RegisterCommand(u"ShowAll", nullptr);
        RegisterBoolVariable(u"Shadow", &sFlag);
        RegisterCommand(u"Core.StartGame", nullptr);
        RegisterCommand(u"Core.Quit", nullptr);
    }
    RegisterCommand(u"ShHidden", nullptr);

    struct Case
    {
        const char16_t *mKeys;
        const char16_t *mLine;
    };
    static const Case kCases[] = {
        {u"sh\t", u"Shadow "},
        {u"\t", u"Show "},
        {u"\t", u"ShowAll "},
        {u"\t", u"Shadow "},
        {u"\x1b\t", u""},
        {u"Co\t", u"Core"},
        {u"\t", u"Core"},
        {u".\t", u"Core.Quit "},
        {u"\t", u"Core.StartGame "},
        {u"x\t", u"Core.StartGame x"},
        {u"\x1bSHOW\t", u"Show"},
        {u"\t", u"ShowAll "},
    };
    for (const Case &test : kCases)
    {
        EXPECT_EQ(Type(test.mKeys), test.mLine);
        EXPECT_EQ(GetConsoleInputLine().mCaret, std::u16string(test.mLine).size());
    }
}
}
