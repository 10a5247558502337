#include "core/startup/command_line.h"

#include "platform/window/scripted_input.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
namespace
{
class CommandLine : public testing::Test
{
protected:
    void TearDown() override
    {
        FreeCommandLine();
        SetLaunchArgumentHandler(nullptr);
    }

    static void Split(const char *text)
    {
        FreeCommandLine();
        ASSERT_TRUE(SplitCommandLine(text, nullptr)) << text;
    }

    static std::string GetString(const char *name)
    {
        char value[32];
        const u32 size = GetCommandLineString(name, value, sizeof(value));
        return size == 0 ? "none" : std::string(value, size - 1);
    }
};

TEST_F(CommandLine, OptionsAreFoundByName)
{
    static constexpr struct
    {
        const char *mText;
        const char *mName;
        const char *mValue;
    } kCases[] = {
        {"-ip=10.0.0.5", "ip", "10.0.0.5"},
        {"/IP=10.0.0.5", "ip", "10.0.0.5"},
        {"ip=10.0.0.5", "ip", "10.0.0.5"},
        {"-ip=", "ip", "none"},
        {"-w=800", "-winsize", "none"},
        {"-winsize2=800", "-winsize", "none"},
        {"/winsize=800", "-winsize", "none"},
        {"=800", "", "none"},
        {"-language=\"english\"", "-language", "english"},
        {"-x=\"a b\" -y", "-x", "a b"},
        {"\"-x=a b\"", "-x", "a b"},
        {"-x=\"\"", "-x", ""},
        {"-x=1 -x=2", "-x", "1"},
        {"  -a\t-x=0123456789012345678901234567890123456789", "-x", "0123456789012345678901234567890"},
    };
    for (const auto &test : kCases)
    {
        Split(test.mText);
        EXPECT_EQ(GetString(test.mName), test.mValue) << test.mText;
    }
}

TEST_F(CommandLine, NumbersMustBeWhole)
{
    Split("-WINSIZE=1280,720,5 -hz=60.5 -bad=12x -one=1280 -half=7,x -hex=0x10;-3");
    i32 values[2] = {-1, -1};
    EXPECT_EQ(GetCommandLineInts("-winsize", ',', values), 2u);
    EXPECT_EQ(values[0], 1280);
    EXPECT_EQ(values[1], 720);
    EXPECT_EQ(GetCommandLineInts("-hex", ';', values), 2u);
    EXPECT_EQ(values[0], 16);
    EXPECT_EQ(values[1], -3);
    EXPECT_EQ(GetCommandLineInts("-one", ',', values), 1u);
    EXPECT_EQ(GetCommandLineInts("-half", ',', values), 1u);
    EXPECT_EQ(GetCommandLineInts("-bad", ',', values), 0u);
    EXPECT_EQ(GetCommandLineInts("-absent", ',', values), 0u);

    f32 rate = 7;
    EXPECT_FALSE(GetCommandLineFloat("-bad", rate));
    EXPECT_FALSE(GetCommandLineFloat("-absent", rate));
    EXPECT_EQ(rate, 7);
    EXPECT_TRUE(GetCommandLineFloat("-hz", rate));
    EXPECT_EQ(rate, 60.5f);
}

TEST_F(CommandLine, StoreArgumentsGoToTheSession)
{
    static std::string sHanded;
    SetLaunchArgumentHandler([](const char *argument, const char *value)
                             { sHanded += std::string(argument) + ' ' + value + ';'; });

    Split("-a +connect_lobby 12345 -novid +password \"my word\" +host");
    EXPECT_EQ(sHanded, "+connect_lobby 12345;+password my word;");
    EXPECT_TRUE(HasCommandLineSwitch("-a"));
    EXPECT_TRUE(HasCommandLineSwitch("-novid"));
    EXPECT_TRUE(HasCommandLineSwitch("+host")); // it has no value, so it stays
    EXPECT_FALSE(HasCommandLineSwitch("12345"));

    sHanded.clear();
    Split("+password -novid +connect 1.2.3.4");
    EXPECT_EQ(sHanded, "");
    EXPECT_TRUE(HasCommandLineSwitch("-novid"));
}

TEST_F(CommandLine, OpenQuoteEndsTheProgram)
{
    SimulateWindow(true); // so that nobody has to press OK
    EXPECT_FALSE(SplitCommandLine("-a \"b c", nullptr));
    FreeCommandLine();
    testing::internal::CaptureStderr();
    EXPECT_FALSE(SplitCommandLine("\"", ReportCommandLineError));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("missmatched \"'s"), std::string::npos);
    FreeCommandLine();

    // The caller may decide to go on without options.
    EXPECT_TRUE(SplitCommandLine("-a \"b c", [] { return true; }));
    EXPECT_FALSE(HasCommandLineSwitch("-a"));
    SimulateWindow(false);
}

TEST_F(CommandLine, DisplayOptions)
{
    static constexpr struct
    {
        const char *mText;
        i32 mWidth; // 0: the option doesn't count
        f32 mRate;
    } kCases[] = {
        {"-winsize=1280,720 -hz=60", 1280, 60},
        {"-winsize=1280 -hz=20", 0, 0},
        {"-winsize=-5,10 -hz=1000", 0, 0},
        {"-winsize=800,600 -hz=20.5", 800, 20.5f},
        {"", 0, 0},
    };
    for (const auto &test : kCases)
    {
        Split(test.mText);
        ReadStartupOptions();
        EXPECT_EQ(GetStartupOptions().mHasResolution, test.mWidth != 0) << test.mText;
        EXPECT_EQ(GetStartupOptions().mWidth, test.mWidth) << test.mText;
        EXPECT_EQ(GetStartupOptions().mRefreshRate, test.mRate) << test.mText;
    }
}
}
}
