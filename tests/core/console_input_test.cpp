#include "core/console/input_line.h"

#include "core/console/panel.h"
#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/input/text_entry.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "platform/window/scripted_input.h"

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

/// Returns the line after these keys.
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

namespace
{
/// Frames of a tenth of a second with a player's keyboard.
class ConsoleKeyboard : public testing::Test
{
protected:
    void SetUp() override
    {
        SimulateWindow(true);
        CreateMainWindow(false);
        InitInputDevices();
        InitConsole();
        ResizeRenderTarget(1280, 300);
        RunFrames(1);
    }

    void TearDown() override
    {
        ResetConsole();
        ShutdownConsole();
        ShutdownInputDevices();
        DestroyMainWindows();
        SimulateWindow(false);
    }

    static void RunFrames(u32 count)
    {
        for (; count > 0; --count)
        {
            PumpWindowMessages();
            UpdateInputDevices();
            gFrameTimer.mFrameTime = 0.1f;
            ++gFrameTimer.mFrameCounter;
            ConsoleInputStep();
        }
    }

    static void Press(u32 key, u32 frames = 1)
    {
        FeedKey(key, true);
        RunFrames(frames);
        FeedKey(key, false);
        RunFrames(1);
    }

    static std::u16string GetText() { return GetConsoleInputLine().mText; }
};
}

TEST_F(ConsoleKeyboard, ShortTapOpensAndLongPressOnlyCloses)
{
    static bool sIsSilent = false;
    SetConsoleOpenHook([](bool isOpen) { sIsSilent = isOpen; });
    Press(kKeyBackQuote, 10);
    EXPECT_FALSE(IsConsoleOpen());
    Press(kKeyBackQuote);
    EXPECT_TRUE(IsConsoleOpen());
    EXPECT_TRUE(sIsSilent);
    RunFrames(10);
    EXPECT_EQ(GetConsolePanel().mHeight, 300); // the screen is no higher

    FeedKey(kKeyBackQuote, true);
    RunFrames(4);
    EXPECT_FALSE(IsConsoleOpen());
    FeedKey(kKeyBackQuote, false);
    RunFrames(10);
    EXPECT_FALSE(IsConsoleOpen());
    EXPECT_EQ(GetConsolePanel().mHeight, 0);
    EXPECT_FALSE(sIsSilent);
    SetConsoleOpenHook(nullptr);

    FeedKey(kKeyLeftControl, true);
    Press(kKeyTab);
    EXPECT_TRUE(IsConsoleOpen());
    SetConsoleOpenAllowed(false);
    EXPECT_FALSE(IsConsoleOpen());
    Press(kKeyTab);
    EXPECT_FALSE(IsConsoleOpen());
    FeedKey(kKeyLeftControl, false);
}

TEST_F(ConsoleKeyboard, TypedLineIsEditedAndRun)
{
    Press(kKeyBackQuote);
    FeedText("`FontScal 1");
    RunFrames(1);
    Press(kKeyLeft, 5); // held: once
    Press(kKeyLeft);
    FeedText("e");
    RunFrames(1);
    EXPECT_EQ(GetText(), u"FontScale 1");
    ClearConsoleLines();
    Press(kKeyReturn);
    EXPECT_EQ(GetText(), u"");
    ConsoleLine line;
    EXPECT_TRUE(GetConsoleLine(0, line));
    EXPECT_EQ(std::u16string(line.mText), u"> FontScale 1");
    EXPECT_TRUE(GetConsoleLine(1, line));
    EXPECT_EQ(std::u16string(line.mText), u"Invalid command or variable 'FontScale'.");

    FeedText("list");
    RunFrames(1);
    Press(kKeyTab);
    EXPECT_EQ(GetText(), u"ListCmds ");
    FeedKey(kKeyLeftShift, true);
    Press(kKeyTab);
    EXPECT_EQ(GetText(), u"ListVars ");
    FeedKey(kKeyLeftShift, false);
    Press(kKeyUp);
    EXPECT_EQ(GetText(), u"FontScale 1");
}

TEST_F(ConsoleKeyboard, InputMethodsSendWordsAfterTheKeyThatEndsThem)
{
    Press(kKeyBackQuote);
    ClearConsoleLines();
    FeedKey(kKeyReturn, true);
    FeedKey(kKeyReturn, false);
    FeedText("vi\xe1\xbb\x87t");
    RunFrames(1);
    EXPECT_EQ(GetText(), u"");
    ConsoleLine line;
    EXPECT_TRUE(GetConsoleLine(0, line));
    EXPECT_EQ(std::u16string(line.mText), u"> vi\u1ec7t");

    FeedText("`"); // they keep the key that closes the console
    RunFrames(1);
    EXPECT_FALSE(IsConsoleOpen());
}

TEST_F(ConsoleKeyboard, FieldOfTheGUI)
{
    char16_t text[5] = u"old";
    u32 caret = 0;
    FeedKey(kKeyReturn, true); // the key that opens the field neither confirms it nor stands in it
    FeedText("t");
    RunFrames(1);
    BeginTextEntry(text, 4, &caret, true);
    EXPECT_EQ(UpdateTextEntry(), TextEntryResult::Going);
    EXPECT_EQ(std::u16string(text), u"old");
    FeedKey(kKeyReturn, false);
    FeedText("fresh");
    RunFrames(1);
    EXPECT_EQ(UpdateTextEntry(), TextEntryResult::Going);
    EXPECT_EQ(std::u16string(text), u"fres");
    FeedKey(kKeyReturn, true);
    RunFrames(1);
    EXPECT_EQ(UpdateTextEntry(), TextEntryResult::Confirmed);
    EXPECT_FALSE(IsTextEntryActive());

    BeginTextEntry(text, 4, &caret, false);
    Press(kKeyBackQuote);
    EXPECT_EQ(UpdateTextEntry(), TextEntryResult::Cancelled);
}
}
