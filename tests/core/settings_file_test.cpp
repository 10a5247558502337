/*
 * Tests the display settings from file to screen, and the ini reader beneath them. The fixture
 * points the user folders at a temporary folder and installs hooks that write what they are asked
 * to do into one shared string. Tests then write a settings file, read it into options, and
 * compare the options, the file text or the recorded calls. Folders, hooks and the benchmark
 * switch are global, so each test sets them up and puts them back.
 */
#include "core/startup/settings_file.h"

#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/memory/aligned.h"
#include "core/startup/command_line.h"
#include "core/startup/ini_file.h"
#include "core/startup/user_files.h"
#include "platform/files/files.h"
#include "platform/files/user_folders.h"
#include "tests/support/test_folder.h"

#include <cstring>
#include <string>

namespace Kovra
{
namespace
{
constexpr char kPath[] = "Corvane Velmoran 2/Settings.ini";

// The hooks capture nothing and report through this string. It grows over a whole test, so a test
// that wants only its later calls clears it first.
std::string sCalls;

class SettingsFile : public testing::Test
{
protected:
    void SetUp() override
    {
        SetUserFolder(UserFolder::Data, mFolder.GetPath().c_str());
        // Documents lies inside the data folder, which lets a test find files there through a path
        // relative to the data folder.
        SetUserFolder(UserFolder::Documents, (mFolder.GetPath() + "/Documents").c_str());
        sCalls.clear();
        mHooks.mHasStereo = true;
        mHooks.mHasComputeShaders = true;
        // 1280 by 720 is what a test sees when no file or command line gives a resolution.
        mHooks.mResetDefaults = [](DisplayOptions &options)
        {
            options.mWidth = 1280;
            options.mHeight = 720;
        };
        mHooks.mApply = [](const DisplayOptions &) { sCalls += "apply "; };
        mHooks.mSetResolution = [](i32 width, i32 height)
        {
            sCalls += std::to_string(width) + "x" + std::to_string(height);
            return true;
        };
        SetDisplaySettingsHooks(mHooks);
    }
    void TearDown() override
    {
        // Undoes the global state, so that later tests don't run with this fixture's hooks or a
        // folder that is about to go.
        SetDisplaySettingsHooks({});
        UseBenchmarkFolder(false);
        SetUserFolder(UserFolder::Data, nullptr);
        SetUserFolder(UserFolder::Documents, nullptr);
    }

    static void Write(const std::string &text)
    {
        ASSERT_TRUE(WriteWholeFile(kPath, text.data(), static_cast<u32>(text.size())));
    }
    // Puts the lines under the section header that the reader looks for, and reads them into fresh
    // options, so nothing carries over from an earlier case.
    static DisplayOptions ReadLines(const std::string &lines)
    {
        Write("[Display Settings]\n" + lines);
        DisplayOptions options;
        EXPECT_TRUE(ReadDisplaySettingsFile(options));
        return options;
    }

    // As a member it exists before SetUp takes its path and outlasts TearDown.
    const TestFolder mFolder;
    DisplaySettingsHooks mHooks;
};
}

// A missing file gives "(none)", so a comparison fails with a readable text instead of a crash.
// The buffer belongs to the caller and is freed once the string has its copy.
static std::string ReadText(const char *path)
{
    u32 size = 0;
    char *data = ReadWholeFile(path, 65536, size);
    std::string text = data ? data : "(none)";
    FreeHeap(data);
    return text;
}

TEST_F(SettingsFile, WhatIsWrittenReadsBack)
{
    DisplayOptions options;
    options.mWidth = 1600;
    options.mHeight = 900;
    options.mMotionBlur = false;
    options.mVerticalSync = true;
    options.mTextureDetail = 3;
    options.mAnisotropicFiltering = 16;
    options.mBrightness = 0.25f;
    options.mStereo = true;
    options.mStereoStrength = 1.2f;
    options.mComputeShaders = true;
    options.mAdvancedShadows = 4;
    options.mSupersampling = 2;
    ASSERT_TRUE(WriteDisplaySettingsFile(options));
    const std::string text = ReadText(kPath);
    // Position 0 means that the text starts with this block. The blank lines and the CRLF endings
    // are part of the expected form.
    EXPECT_EQ(text.find("#################################\r\n[Display Settings]\r\nResolution_Width = 1600\r\n\r\n"
                        "Resolution_Height = 900\r\n\r\n###### 1 = On, 0 = Off ###### \r\nMotionBlur = 0\r\n\r\n"),
              0u)
        << text;
    const std::string end = "\r\n\r\n###### 0 = Off, 1 = 2.25x, 2 = 4.0x ###### \r\nSupersampling = 2\r\n\r\n";
    EXPECT_EQ(text.substr(text.size() - end.size()), end);
    EXPECT_NE(text.find("\r\n###### 0.0 = None, 1.0 = Full ###### \r\nBrightness = 0.250000\r\n"), std::string::npos);

    DisplayOptions read;
    EXPECT_TRUE(ReadDisplaySettingsFile(read));
    // Writing calls no hook; reading applies the options first and then sets the resolution.
    EXPECT_EQ(sCalls, "apply 1600x900");
    ASSERT_TRUE(WriteDisplaySettingsFile(read));
    // Writing what was read must give the same bytes, which covers each option in the file without
    // comparing them one by one.
    EXPECT_EQ(ReadText(kPath), text);
}

TEST_F(SettingsFile, ValuesThatCannotBeLeaveTheDefault)
{
    const DisplayOptions usual;
    const std::string before = "VSync = 1\nMotionBlur = 0\n";
    // Out of range are -1 and 4 for the detail and 1.01 for the brightness. 4294967298 is 2^32 + 2
    // and must be refused, not wrapped to a valid 2. Of two lines with the same name the first
    // counts, so the detail stays 3. A lone carriage return also ends a line. Any number but 0
    // switches an option on. The word "ultra" is looked up in [Enumerations], whatever its case
    // and up to the comma, and gives 3.
    struct
    {
        const char *mLines;
        u32 mTextureDetail;
        f32 mBrightness;
        bool mVerticalSync;
    } const kCases[] = {
        {"", 1, 0.5f, false},
        {"TextureDetail = -1\nBrightness = 1.01\nVSync = off", 1, 0.5f, false},
        {"TextureDetail = 4\nBrightness = nan\nVSync =", 1, 0.5f, false},
        {"TextureDetail = 4294967298\nBrightness = dark\nVSync = 0", 1, 0.5f, false},
        {"texturedetail=0x2\n\tBrightness   =   1.0   # full\nVSync = yes", 2, 1.0f, true},
        {"TextureDetail = 3 # comment\nTextureDetail = 0\nVSync = TRUE\rBrightness = 0", 3, 0, true},
        {"#TextureDetail = 3\nTextureDetails = 2\nVSync = 7", 1, 0.5f, true},
        {"TextureDetail = ultra, the best\n[Other]\nVSync = 1\n[Enumerations]\nHigh = 2\nUltra = 3", 3, 0.5f, false},
    };
    for (const auto &entry : kCases)
    {
        const DisplayOptions options = ReadLines(entry.mLines);
        EXPECT_EQ(options.mTextureDetail, entry.mTextureDetail) << entry.mLines;
        EXPECT_EQ(options.mBrightness, entry.mBrightness) << entry.mLines;
        EXPECT_EQ(options.mVerticalSync, entry.mVerticalSync) << entry.mLines;
    }
    mHooks.mHasStereo = false;
    SetDisplaySettingsHooks(mHooks);
    EXPECT_FALSE(ReadLines("Stereo3D = 1").mStereo) << "the machine can't show it";
}

TEST_F(SettingsFile, OnlyItsSectionCounts)
{
    DisplayOptions options;
    EXPECT_TRUE(ReadDisplaySettingsFile(options));
    EXPECT_EQ(sCalls, "1280x720") << "without a file the defaults are not applied";
    Write("Resolution_Width = 100\nResolution_Height = 100\n[Sound]\nResolution_Width = 100\n");
    EXPECT_TRUE(ReadDisplaySettingsFile(options));
    // Lines ahead of the first header and lines in another section are both passed over, so the
    // default width remains.
    EXPECT_EQ(options.mWidth, 1280);

    sCalls.clear();
    // The size on the command line must win over the 100 by 100 in the file.
    ASSERT_TRUE(SplitCommandLine("Gravecall -winsize=800,600", nullptr));
    ReadStartupOptions();
    options = ReadLines("Resolution_Width = 100\nResolution_Height = 100\n");
    InitConsole();
    ApplyStartupResolution();
    // Has to be looked up while the console is running, between its start and its shutdown.
    EXPECT_NE(FindConsoleVariable(u"Render.VAR.DX11Mode"), nullptr);
    ShutdownConsole();
    FreeCommandLine();
    // With the command line gone, reading the startup options again drops the window size, which
    // would otherwise override the steps below.
    ReadStartupOptions();
    // Reading the file gives "apply 800x600"; the startup steps after it set the same size once
    // more.
    EXPECT_EQ(sCalls, "apply 800x600800x600");

    sCalls.clear();
    UseBenchmarkFolder(true);
    EXPECT_TRUE(ReadDisplaySettingsFile(options));
    EXPECT_EQ(sCalls, "apply 1280x720") << "the benchmark has a file of its own";
    EXPECT_TRUE(WriteDisplaySettingsFile(options));
    EXPECT_TRUE(PathExists("Documents/CorvaneV2_Benchmark/Settings.ini"));
}

TEST_F(SettingsFile, SavesCanBeDeleted)
{
    char path[kLongestPath];
    // The full path is built beforehand, so that the check after the deletion looks at the file
    // itself.
    ASSERT_TRUE(WriteSaveFile(1, "x", "Saves/One.cld") && BuildSettingsPath("Saves/One.cld", path, sizeof(path)));
    EXPECT_FALSE(DeleteSaveFile("Saves")) << "a folder stays";
    EXPECT_FALSE(DeleteSaveFile(nullptr));
    // Backslashes and another case still lead to the same file.
    EXPECT_TRUE(DeleteSaveFile("saves\\one.cld"));
    EXPECT_FALSE(PathExists(path));
    EXPECT_TRUE(DeleteSaveFile("Saves/One.cld")) << "gone already";
}

TEST_F(SettingsFile, SectionsNestAndGiveTheirLines)
{
    // There are two sections named Inner, one nested in Group and one at the top level. Which of
    // them is found shows the level that a search runs on.
    const std::string text = "top = 1\n"
                             "[Group] ignored\n"
                             "own = 2\n"
                             "{\n"
                             "  [Inner]\n"
                             "  name = \"a # in quotes\" # comment\n"
                             "\n"
                             "  # only a comment\n"
                             "  last\r\n"
                             "  {\n"
                             "  [Innermost]\n"
                             "  depth = 3\n"
                             "  }\n"
                             "  [Second]\n"
                             "  second = 4\n"
                             "}\n"
                             "[Inner]\n"
                             "outer = 5\n"
                             "[not closed\n"
                             "end = 6";
    ASSERT_TRUE(WriteWholeFile("File.ini", text.data(), static_cast<u32>(text.size())));
    IniFile file;
    ASSERT_TRUE(file.Open("File.ini"));
    i32 value = 0;
    EXPECT_TRUE(file.ReadInt("top", value));
    // The lines ahead of the first header form a section of their own, and a lookup doesn't run on
    // into Group.
    EXPECT_FALSE(file.ReadInt("own", value));
    EXPECT_TRUE(file.SelectSection("inner"));
    EXPECT_TRUE(file.ReadInt("end", value)) << "a header without its end is an ordinary line";
    EXPECT_EQ(value, 6);
    // Nested sections can't be found from the top level. After a failed search no section is
    // selected, so the reads that follow find nothing either.
    EXPECT_FALSE(file.SelectSection("Innermost"));
    EXPECT_FALSE(file.NextLine());
    EXPECT_FALSE(file.ReadInt("top", value));

    // Passing true also enters the section: later searches look among those nested in it.
    // Selecting Second without it leaves the level as it is, so the Inner found next is the nested
    // one.
    ASSERT_TRUE(file.SelectSection("Group", true));
    EXPECT_TRUE(file.ReadInt("own", value));
    EXPECT_TRUE(file.SelectSection("Second"));
    EXPECT_TRUE(file.ReadInt("second", value));
    ASSERT_TRUE(file.SelectSection("Inner", true));
    EXPECT_TRUE(file.NextLine());
    // Leading blanks stay, while the comment goes, except for a # within quotes. The empty line
    // and the line with only a comment are skipped.
    EXPECT_STREQ(file.GetLine(), "  name = \"a # in quotes\" ");
    EXPECT_TRUE(file.NextLine());
    EXPECT_STREQ(file.GetLine(), "  last");
    // The braces after "last" hold a nested section, whose lines don't count as lines of Inner.
    EXPECT_FALSE(file.NextLine());
    EXPECT_TRUE(file.SelectSection("Innermost"));
    EXPECT_TRUE(file.ReadInt("DEPTH", value));
    EXPECT_EQ(value, 3);
}
}
