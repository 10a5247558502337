#include "core/console/lines.h"
#include "core/console/panel.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/console/remote_requests.h"
#include "core/console/run.h"
#include "core/memory/aligned.h"
#include "core/text/wide_text.h"

#include <gtest/gtest.h>

#include <ctime>
#include <string>
#include <thread>

namespace Kovra
{
namespace
{
std::string GetLines()
{
    std::string all;
    ConsoleLine line;
    for (u32 index = 0; GetConsoleLine(index, line); ++index)
    {
        char text[kConsoleLineSize];
        NarrowText(text, line.mText, sizeof(text));
        all += std::string(text) + "\n";
    }
    return all;
}

/// Returns what the console prints for a line.
std::string Show(const char16_t *line, ConsoleLineSource source = ConsoleLineSource::Program)
{
    ClearConsoleLines();
    ExecuteConsoleLine(line, source);
    return GetLines();
}

std::string sCalled;

class Console : public testing::Test
{
protected:
    void SetUp() override
    {
        InitConsole();
        sCalled.clear();
    }
    void TearDown() override { ShutdownConsole(); }
};
}

TEST_F(Console, CommandsReadTheirArgument)
{
    RegisterCommand(u"T.Plain",
                    []
                    {
                        sCalled = "called";
                        return true;
                    });
    RegisterBoolCommand(u"T.Bool",
                        [](bool value, bool none)
                        {
                            sCalled = none ? "none" : value ? "true" : "false";
                            return true;
                        });
    RegisterIntCommand(u"T.Int",
                       [](i32 value, bool none)
                       {
                           sCalled = none ? "none" : std::to_string(value);
                           return true;
                       });
    RegisterUnsignedCommand(u"T.Unsigned",
                            [](i32 value, bool)
                            {
                                sCalled = std::to_string(value);
                                return true;
                            });
    RegisterFloatCommand(u"T.Float",
                         [](f32 value, bool)
                         {
                             sCalled = std::to_string(value);
                             return true;
                         });
    RegisterTextCommand(u"T.Text",
                        [](const char *text, bool)
                        {
                            sCalled = text;
                            return true;
                        });

    struct Case
    {
        const char16_t *mLine;
        const char *mCalled;
        const char *mOutput;
    };
    static const Case kCases[] = {
        {u"T.Plain whatever", "called", ""},
        {u" \tt.PLAIN", "called", ""},
        {u"T.Bool TRUE", "true", ""},
        {u"T.Bool 0", "false", ""},
        {u"T.Bool", "none", ""},
        {u"T.Bool yes", "", "T.Bool: ERROR: Invalid parameter (requires a boolean).\n"},
        {u"T.Int -0x10", "-16", ""},
        {u"T.Int  +7  ", "7", ""},
        {u"T.Int", "none", ""},
        {u"T.Int 08", "", "T.Int: ERROR: Invalid parameter (requires an integer).\n"},
        {u"T.Unsigned 5", "5", ""},
        {u"T.Unsigned -5", "", "T.Unsigned: ERROR: Parameter cannot be negative.\n"},
        {u"T.Float 1.5f", "1.500000", ""},
        {u"T.Float 1e3", "", "T.Float: ERROR: Invalid parameter (requires a floating-point number).\n"},
        {u"T.Text  two words ", "two words", ""},
        {u"T.Nothing 1", "", "Invalid command or variable 'T.Nothing'.\n"},
        {u"\\\\T.Plain", "", ""},
        {u"\\\\", "", "Invalid command or variable '\\\\'.\n"},
        {u" \t ", "", ""},
        {u"\r", "", "Syntax error: command \"\r\" found.\n"},
    };
    for (const Case &test : kCases)
    {
        sCalled.clear();
        EXPECT_EQ(Show(test.mLine), test.mOutput);
        EXPECT_EQ(sCalled, test.mCalled);
    }
}

TEST_F(Console, LineOf127CharactersRunsAndALongerOneDoesNot)
{
    RegisterRawTextCommand(u"T",
                           [](const char16_t *text, bool)
                           {
                               sCalled = std::to_string(GetWideTextLength(text));
                               return true;
                           });
    std::u16string line = u"T " + std::u16string(125, 'x');
    EXPECT_TRUE(RunConsoleLine(line.c_str()));
    EXPECT_EQ(sCalled, "125");
    line += 'x';
    EXPECT_FALSE(RunConsoleLine(line.c_str()));
}

TEST_F(Console, VariablesAreShownAndSetWithinTheirRange)
{
    bool flag = false;
    i32 count = 7;
    f32 scale = 0.5f;
    char16_t name[16] = u"old";
    RegisterBoolVariable(u"T.Flag", &flag);
    RegisterIntVariable(u"T.Count", &count, 0, 100);
    RegisterFloatVariable(u"T.Scale", &scale, -1, 1);
    RegisterStringVariable(u"T.Name", name, 16);

    struct Case
    {
        const char16_t *mLine;
        const char *mOutput;
    };
    static const Case kCases[] = {
        {u"T.Flag", "T.Flag: false\n"},
        {u"T.Flag 1", ""},
        {u"T.Flag", "T.Flag: true\n"},
        {u"T.Flag no", "Could not set boolean variable 'T.Flag' because value specified was invalid.\n"},
        {u"T.Count 101",
         "Could not set integer variable 'T.Count' because value specified was outside permitted range.\n"
         "Allowed range of T.Count: [0,100]\n"},
        {u"T.Count", "T.Count: 7\n"},
        {u"T.Count 100", ""},
        {u"T.Count", "T.Count: 100\n"},
        {u"T.Scale -1.5",
         "Could not set floating point variable 'T.Scale' because value specified was outside permitted range.\n"
         "Allowed range of T.Scale: [-1.0,1.0]\n"},
        {u"T.Scale -.25", ""},
        {u"T.Scale", "T.Scale: -0.250000\n"},
        {u"T.Name \"two words\"", ""},
        {u"T.Name", "T.Name: two words\n"},
        {u"T.Name \"a\" \"b\"", ""},
        {u"T.Name", "T.Name: \"a\" \"b\"\n"},
        {u"T.Name 12345678901234567890",
         "Truncated setting of string variable 'T.Name' because value specified was too long.\n"
         "Allowed length of T.Name: 15 characters\n"},
        {u"T.Name", "T.Name: 123456789012345\n"},
    };
    for (const Case &test : kCases)
    {
        EXPECT_EQ(Show(test.mLine), test.mOutput);
    }
}

TEST_F(Console, ChangedFlagFollowsRealChanges)
{
    i32 count = 7;
    char16_t name[16] = u"abcdef";
    bool isChanged = false;
    RegisterIntVariable(u"T.Count", &count, 0, 100)->mChanged = &isChanged;
    RegisterStringVariable(u"T.Name", name, 16)->mChanged = &isChanged;
    for (const char16_t *line : {u"T.Count 7", u"T.Count 200", u"T.Name abcdef"})
    {
        RunConsoleLine(line);
        EXPECT_FALSE(isChanged);
    }
    for (const char16_t *line : {u"T.Count 8", u"T.Name abc", u"T.Name abd"})
    {
        isChanged = false;
        RunConsoleLine(line);
        EXPECT_TRUE(isChanged);
    }
}

TEST_F(Console, ReadOnlyAndSecretVariables)
{
    i32 progress = 3;
    char16_t password[16] = u"";
    RegisterIntVariable(u"T.Progress", &progress, 0, 9)->mReadOnly = true;
    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterStringVariable(u"T.Password", password, 16)->mSecret = true;

    EXPECT_EQ(Show(u"T.Progress 4"), "Variable 'T.Progress' is read-only.\n");
    EXPECT_EQ(Show(u"T.Progress"), "T.Progress: 3\n");
    EXPECT_EQ(Show(u"Help T.Progress"), "no help available for var T.Progress\nvar is read-only\n");

    EXPECT_EQ(Show(u"T.Password sesame", ConsoleLineSource::InputLine), "> T.Password ***\n");
    EXPECT_EQ(std::u16string(password), u"sesame");
    EXPECT_EQ(Show(u"T.Password"), "T.Password: ***\n");

    // However it is typed
    RegisterRawTextCommand(u"T.Join", [](const char16_t *, bool) { return true; })->mSecret = true;
    RegisterRawTextCommand(u"T.Rcon", [](const char16_t *, bool) { return true; });
    EXPECT_EQ(Show(u" t.join  a b", ConsoleLineSource::InputLine), "> t.join ***\n");
    EXPECT_EQ(Show(u"T.Rcon T.Password sesame", ConsoleLineSource::InputLine), "> T.Rcon T.Password ***\n");
    EXPECT_EQ(Show(u"T.Rcon \"T.Join lamp\"", ConsoleLineSource::InputLine), "> T.Rcon \"T.Join ***\n");
    EXPECT_EQ(Show(u"T.Rcon T.Progress 4", ConsoleLineSource::InputLine), "> T.Rcon T.Progress 4\n");
}

TEST_F(Console, PermissionsDecideWhatTypedLinesReach)
{
    static bool (*const kFunction)() = []
    {
        sCalled = "called";
        return true;
    };
    RegisterCommand(u"T.Default", kFunction); // 6
    {
        const ConsolePermissionScope outer(kConsoleInputLine);
        {
            const ConsolePermissionScope inner(kConsoleEveryone);
            RegisterCommand(u"T.Everyone", kFunction);
        }
        RegisterCommand(u"T.Typed", kFunction);
    }
    RegisterCommand(u"T.DefaultAgain", kFunction);

    struct Case
    {
        const char16_t *mLine;
        bool mProgram;
        bool mInputLine;
        bool mRestricted;
    };
    static const Case kCases[] = {
        {u"T.Default", true, false, true},
        {u"T.Everyone", true, true, true},
        {u"T.Typed", true, true, false},
        {u"T.DefaultAgain", true, false, true},
        {u"FontScale 1", true, false, true},
    };
    for (const Case &test : kCases)
    {
        EXPECT_EQ(ExecuteConsoleLine(test.mLine, ConsoleLineSource::Program), test.mProgram);
        EXPECT_EQ(ExecuteConsoleLine(test.mLine, ConsoleLineSource::InputLine), test.mInputLine);
        EXPECT_EQ(ExecuteConsoleLine(test.mLine, ConsoleLineSource::Restricted), test.mRestricted);
    }
    EXPECT_EQ(Show(u"listcmds t."), "Available console commands:\n    T.Everyone\n    T.Typed\n");
}

TEST_F(Console, HelpAndListings)
{
    i32 count = 0;
    const ConsolePermissionScope scope(kConsoleEveryone);
    SetConsoleVariableHelp(RegisterIntVariable(u"T.Count", &count, 0, 9), "Counts.");
    RegisterCommand(
        u"T.Run", [] { return true; }, "Runs.");

    EXPECT_EQ(Show(u"ListCmds"),
              "Available console commands:\n    ?\n    Clear\n    Help\n    ListCmds\n    ListVars\n    T.Run\n");
    EXPECT_EQ(Show(u"ListCmds X"), "Available console commands:\n    [none found matching specified prefix]\n");
    EXPECT_EQ(Show(u"ListVars"), "Available variables:\n    T.Count\n");
    EXPECT_EQ(Show(u"ListVars X"), "Available variables:\n    [none found matching specified prefix]\n");
    EXPECT_EQ(Show(u"? t.run"), "Runs.\n");
    EXPECT_EQ(Show(u"Help T.Count"), "Counts.\nAllowed range of T.Count: [0,9]\n");
    EXPECT_EQ(Show(u"Help Nothing"), "Command 'Nothing' not found.\n");
    EXPECT_EQ(Show(u"Help").find("How to use the console:\n\n    Type 'listcmds' for"), 0u);
    EXPECT_EQ(Show(u"FontScale 11"), "value must be between 0.10 and 10.00.\n");
    Show(u"FontScale 2");
    EXPECT_EQ(GetConsolePanel().mFontScale, 2);
}

TEST_F(Console, NamesAreTakenOnce)
{
    i32 count = 0;
    bool flag = false;
    Var *variable = RegisterIntVariable(u"Render.Enable.SSAO", &count, 0, 1);
    EXPECT_EQ(RegisterBoolVariable(u"render.enable.ssao", &flag)->mName, nullptr);
    EXPECT_EQ(RegisterCommand(u"Render.Enable.SSAO", nullptr)->mName, nullptr);
    EXPECT_EQ(RegisterBoolVariable(u"CLEAR", &flag)->mName, nullptr);
    EXPECT_EQ(RegisterBoolVariable(u"", &flag)->mName, nullptr);
    EXPECT_EQ(FindConsoleVariable(u"RENDER.Enable.ssao"), variable);

    const u32 generation = GetConsoleRegistryGeneration();
    EXPECT_TRUE(UnregisterConsoleVariable(u"render.enable.SSAO"));
    EXPECT_FALSE(UnregisterConsoleVariable(u"render.enable.SSAO"));
    EXPECT_NE(GetConsoleRegistryGeneration(), generation);
    EXPECT_NE(RegisterBoolVariable(u"render.enable.ssao", &flag)->mName, nullptr);
}

TEST_F(Console, FailedAllocationRefusesTheName)
{
    bool flag = false;
    for (u32 successes = 0; successes < 2; ++successes)
    {
        FailAllocationAfter(successes);
        EXPECT_EQ(RegisterBoolVariable(u"T.Flag", &flag)->mName, nullptr);
        EXPECT_EQ(FindConsoleVariable(u"T.Flag"), nullptr);
    }
    EXPECT_NE(RegisterBoolVariable(u"T.Flag", &flag)->mName, nullptr);
}

TEST(ConsoleRegistry, NameOutsideTheConsolesLifeIsReported)
{
    bool flag = false;
    testing::internal::CaptureStderr();
    EXPECT_EQ(RegisterBoolVariable(u"T.Early", &flag)->mName, nullptr);
    const std::string message = testing::internal::GetCapturedStderr();
#ifndef NDEBUG
    EXPECT_NE(message.find("T.Early"), std::string::npos);
#endif
    InitConsole();
    EXPECT_EQ(FindConsoleVariable(u"T.Early"), nullptr);
    ShutdownConsole();
}

TEST_F(Console, KeepsTheLast128LinesAndTheNewestInView)
{
    for (i32 number = 1; number <= 130; ++number)
    {
        ConsolePrint(u"%d  ", number);
    }
    EXPECT_EQ(GetConsoleLineCount(), 128u);
    ConsoleLine lines[kConsoleLineSize];
    EXPECT_TRUE(GetConsoleLine(0, lines[0]));
    EXPECT_EQ(std::u16string(lines[0].mText), u"3");

    EXPECT_EQ(GetConsoleLinesInView(lines, 2), 2u);
    EXPECT_EQ(std::u16string(lines[0].mText), u"130");
    EXPECT_EQ(std::u16string(lines[1].mText), u"129");
    EXPECT_EQ(ScrollConsoleView(true), 0u);
    EXPECT_EQ(ScrollConsoleView(false), 10u);
    GetConsoleLinesInView(lines, 1);
    EXPECT_EQ(std::u16string(lines[0].mText), u"120");
}

TEST_F(Console, LongTextGoesOnWhereThePanelBreaksIt)
{
    SetConsoleLineMeasure([](const char16_t *) { return 4u; });
    ConsolePrintLine(u"abcdefghij");
    SetConsoleLineMeasure([](const char16_t *) { return 0u; });
    ConsolePrintLine(u"xy");
    SetConsoleLineMeasure(nullptr);
    EXPECT_EQ(GetLines(), "abcd\nefgh\nij\nx\ny\n");
}

TEST_F(Console, StandardOutputOnRequest)
{
    testing::internal::CaptureStdout();
    ConsolePrint(u"before");
    SetConsoleStandardOutput(true);
    ConsolePrint(u"a\u00e9\u20ac\U0001f600  ");
    SetConsoleStandardOutput(false);
    const std::string line = testing::internal::GetCapturedStdout();
    std::tm time;
    EXPECT_STREQ(strptime(line.c_str(), "%F %T ", &time), "a\xc3\xa9\xe2\x82\xac\xf0\x9f\x98\x80\n");
}

TEST_F(Console, RedirectTakesTheOutputOfOneRun)
{
    static std::u16string sTaken;
    sTaken.clear();
    const ConsoleSink sink = [](const char16_t *line)
    {
        sTaken += line;
        return ConsolePrint(u"[R] %s", line);
    };
    char16_t text[300];
    for (char16_t &c : text)
    {
        c = 'x';
    }
    text[299] = 0;
    RegisterStringVariable(u"T", text, 300);
    EXPECT_TRUE(RunConsoleLine(u"T", nullptr, sink));
    EXPECT_EQ(sTaken, u"T: " + std::u16string(text));

    sTaken.clear();
    ClearConsoleLines();
    EXPECT_FALSE(RunConsoleLine(u"Unknown", nullptr, sink));
    EXPECT_EQ(GetLines(), "");
    EXPECT_TRUE(RunConsoleLine(u"FontScale 0", nullptr, sink));
    EXPECT_EQ(GetLines(), "[R] value must be between 0.10 and 10.00.\n");
    EXPECT_EQ(GetConsoleRedirect(), nullptr);
}

TEST_F(Console, GUIRunsCommandsDirectlyOrAsLines)
{
    RegisterTextCommand(u"T.Text",
                        [](const char *text, bool)
                        {
                            sCalled = text;
                            return true;
                        });
    GUICommandBinding binding;
    binding.mName.AssignText("T.Text");
    binding.mKey = GetConsoleNameKey(u"T.Text");
    binding.mDefaultArgument.AssignText(" default ");
    EXPECT_TRUE(RunGUICommand(binding, nullptr));
    EXPECT_EQ(sCalled, " default ");
    const std::string longText(200, 'x');
    EXPECT_TRUE(RunGUICommand(binding, longText.c_str()));
    EXPECT_EQ(sCalled, longText);

    RunConsoleLine(u"GUIMenu.UseExecuteGUIMenu 0");
    EXPECT_TRUE(RunGUICommand(binding, nullptr));
    EXPECT_EQ(sCalled, "default");
    EXPECT_FALSE(RunGUICommand(binding, longText.c_str()));

    UnregisterConsoleCommand(u"T.Text");
    EXPECT_FALSE(RunGUICommand(binding, nullptr));
}

TEST_F(Console, ForgetsWhatTheRemoteConsoleWaitsFor)
{
    RemoteConsole &remote = GetRemoteConsole();
    CopyWideStringBounded(remote.mAwaitedCommand, u"ListVars", RemoteConsole::kLongestCommand + 1);
    remote.mRequests.ListPushBack({.mChallenge = 1, .mRequester = 1001});
    remote.mRequests.ListPushBack({.mChallenge = 2, .mRequester = 1002});
    for (u32 i = 0; i < 2; ++i)
    {
        ClearRemoteConsoleRequests();
        EXPECT_EQ(remote.mAwaitedCommand[0], 0);
        EXPECT_TRUE(remote.mRequests.IsEmpty());
    }
}

TEST_F(Console, OtherThreadsRegisterFindAndPrint)
{
    static bool sFlags[200];
    const auto work = [](i32 first)
    {
        for (i32 number = first; number < 200; number += 2)
        {
            char16_t name[32];
            FormatWideString(name, 32, u"T.Flag%d", number);
            RegisterBoolVariable(name, &sFlags[number]);
            ConsolePrint(u"%s", name);
        }
    };
    std::thread other(work, 1);
    work(0);
    Show(u"ListVars T.");
    other.join();
    for (i32 number = 0; number < 200; ++number)
    {
        char16_t name[32];
        FormatWideString(name, 32, u"T.Flag%d", number);
        EXPECT_NE(FindConsoleVariable(name), nullptr);
    }
}
}
