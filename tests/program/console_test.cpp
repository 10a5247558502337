#include "core/console/input_line.h"
#include "core/console/panel.h"
#include "core/console/registry.h"
#include "core/text/wide_text.h"
#include "game/cameras/fly_camera.h"
#include "gui/core/message_box.h"
#include "play/game_settings.h"
#include "tests/program/player.h"
#include "tests/support/stored_picture.h"

namespace Kovra
{
namespace
{
class ConsoleInTheGame : public testing::Test
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mPlayer.ReachFrontEnd());
        Open();
    }

    void Open()
    {
        if (!IsConsoleOpen())
        {
            mPlayer.PressKey(kKeyBackQuote);
        }
        ASSERT_TRUE(IsConsoleOpen());
    }

    void Type(const std::string &text)
    {
        static constexpr size_t kCharactersPerFrame = 12;
        for (size_t start = 0; start < text.size(); start += kCharactersPerFrame)
        {
            mPlayer.Type(text.substr(start, kCharactersPerFrame).c_str());
        }
    }

    /// Types and enters a line. Returns the answer without the echo.
    std::string Enter(const std::string &line)
    {
        Type(line);
        mPlayer.PressKey(kKeyReturn);
        const std::string output = mPlayer.TakeOutput();
        const std::string echo = "> " + line + "\n";
        EXPECT_TRUE(output.starts_with(echo)) << line << ": " << output;
        return output.substr(std::min(echo.size(), output.size()));
    }

    static std::string Narrow(const char16_t *text)
    {
        char narrow[kConsoleLineSize];
        NarrowText(narrow, text, sizeof(narrow));
        return narrow;
    }

    std::string LineAfter(u32 key)
    {
        mPlayer.PressKey(key);
        return Narrow(GetConsoleInputLine().mText);
    }

    Player mPlayer{kQuick};
};
}

TEST_F(ConsoleInTheGame, AnswersByItsRules)
{
    static char16_t sName[6];
    {
        // Types of names that the game itself has no typable example of.
        const ConsolePermissionScope scope(kConsoleInputLine);
        SetConsoleVariableHelp(RegisterStringVariable(u"Test.Name", sName, std::size(sName)), "Who plays");
        RegisterUnsignedCommand(u"Test.Count", [](i32, bool) { return true; });
        RegisterFloatCommand(u"Test.Scale", [](f32, bool) { return true; });
    }
    const std::pair<const char *, const char *> kLines[] = {
        {"? clear", "Clear\n    Clears the console.\n"},
        {"help Core.StartGame", "Starts a single player game from the front end, using the given level name\n"},
        {"help Load.Progress", "no help available for var Load.Progress\nvar is read-only\n"},
        {"help Test.Name", "Who plays\nAllowed length of Test.Name: 5 characters\n"},
        {"help Player.FlyCam",
         "no help available for var Player.FlyCam\n"
         "Allowed range of Player.FlyCam: true or false (can also use 0 or 1)\n"},
        {"help nothing", "Command 'nothing' not found.\n"},

        {"listcmds core.",
         "Available console commands:\n    Core.HostMatch\n    Core.JoinMatch\n    Core.Quit\n    Core.Restart\n    "
         "Core.StartGame\n"},
        {"listvars LOAD", "Available variables:\n    Load.Progress\n    Load.ReadyToContinue\n"},
        {"listcmds Font", "Available console commands:\n    [none found matching specified prefix]\n"},

        {"Camera.FlyCam.Behaviour.DeadZone .3", ""},
        {"Camera.FlyCam.Behaviour.DeadZone 0.31",
         "Could not set floating point variable 'Camera.FlyCam.Behaviour.DeadZone' because value specified was outside "
         "permitted range.\nAllowed range of Camera.FlyCam.Behaviour.DeadZone: [0.0,0.3]\n"},
        {"camera.flycam.behaviour.deadzone", "Camera.FlyCam.Behaviour.DeadZone: 0.300000\n"},
        {"Camera.FlyCam.CurrentIndex 08",
         "Could not set integer variable 'Camera.FlyCam.CurrentIndex' because value specified was invalid.\n"},
        {"Player.FlyCam yes", "Could not set boolean variable 'Player.FlyCam' because value specified was invalid.\n"},
        {"Test.Name \"a b c d\"",
         "Truncated setting of string variable 'Test.Name' because value specified was too long.\n"
         "Allowed length of Test.Name: 5 characters\n"},
        {"Test.Name", "Test.Name: a b c\n"},
        {"Load.Progress 0", "Variable 'Load.Progress' is read-only.\n"},

        {"Load.SetReadyToContinue 2", "Load.SetReadyToContinue: ERROR: Invalid parameter (requires a boolean).\n"},
        {"Test.Count 1.5", "Test.Count: ERROR: Invalid parameter (requires an integer).\n"},
        {"Test.Count -1", "Test.Count: ERROR: Parameter cannot be negative.\n"},
        {"Test.Scale 1e3", "Test.Scale: ERROR: Invalid parameter (requires a floating-point number).\n"},

        {"Core.JoinMatch 10.0.0.7", "Unknown mode \"\"\n"},

        {"nothing %s", "Invalid command or variable 'nothing'.\n"},
        {"FontScale 2", "Invalid command or variable 'FontScale'.\n"},
        {"GUIMenu.AllowBack", "Invalid command or variable 'GUIMenu.AllowBack'.\n"},
        {"Dravik2.Cheat.SkipLevel", "Invalid command or variable 'Dravik2.Cheat.SkipLevel'.\n"},
    };
    for (const auto &[line, answer] : kLines)
    {
        EXPECT_EQ(Enter(line), answer) << line;
    }
    EXPECT_TRUE(Enter("help").starts_with("How to use the console:\n\n"));
    EXPECT_EQ(Enter("clear"), "");
    EXPECT_EQ(GetConsoleLineCount(), 0u);
    EXPECT_EQ(GetFeSubState(), FeTitle) << "Return has reached the title page";
}

TEST_F(ConsoleInTheGame, CompletesNamesAndRemembersLines)
{
    Type("cor");
    EXPECT_EQ(LineAfter(kKeyTab), "Core");
    Type(".s");
    EXPECT_EQ(LineAfter(kKeyTab), "Core.StartGame ");
    EXPECT_EQ(LineAfter(kKeyEscape), "");

    Enter("first");
    Enter("second");
    EXPECT_EQ(LineAfter(kKeyUp), "second");
    EXPECT_EQ(LineAfter(kKeyUp), "first");
    EXPECT_EQ(LineAfter(kKeyBackspace), "firs");

    // Ctrl+Tab closes it as its own key does, and the line is kept.
    FeedKey(kKeyLeftControl, true);
    EXPECT_EQ(LineAfter(kKeyTab), "firs");
    FeedKey(kKeyLeftControl, false);
    EXPECT_FALSE(IsConsoleOpen());
    mPlayer.HoldKey(kKeyBackQuote, 1);
    EXPECT_FALSE(IsConsoleOpen());
}

TEST_F(ConsoleInTheGame, LeadsIntoALevelAndOutAgain)
{
    gGameSettings.mMode = GameMode::Deathmatch; // as after a match
    gGameSettings.mMatchTimeLimit = 10;
    EXPECT_EQ(Enter(kStartFort), "");
    ASSERT_TRUE(mPlayer.ReachPlay());
    EXPECT_EQ(gGameSettings.mMode, GameMode::Solo);
    EXPECT_EQ(gGameSettings.mMatchTimeLimit, 0u);
    Open();
    for (const bool isOn : {false, true})
    {
        EXPECT_EQ(Enter(isOn ? "Player.FlyCam 1" : "Player.FlyCam false"), "");
        EXPECT_EQ(gIsFlyCameraOn, isOn);
    }
    EXPECT_EQ(Enter("Core.Restart"), "");
    ASSERT_TRUE(mPlayer.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && mPlayer.ReachPlay());
    Open();
    EXPECT_EQ(Enter("Core.Quit"), "");
    ASSERT_TRUE(mPlayer.ReachFrontEnd());

    // The keys control the menus again, and the next level is shown from its players' view.
    EXPECT_FALSE(IsConsoleOpen());
    EXPECT_FALSE(gIsFlyCameraOn);
    ASSERT_TRUE(mPlayer.See(Names::kMainMenuPage));
    const std::string focus = Player::GetFocus();
    mPlayer.PressKey(kKeyDown);
    EXPECT_NE(Player::GetFocus(), focus);
    EXPECT_EQ(mPlayer.TakeOutput(), "");
}

// The console takes lines while a level loads and begins, where no menu offers these commands.
TEST_F(ConsoleInTheGame, LevelIsRestartedOrLeftAtAnyMomentOfItsStart)
{
    for (u32 changes = 0; changes < 8; ++changes)
    {
        for (const bool restarts : {true, false})
        {
            ASSERT_TRUE(mPlayer.Run(kStartFort));
            ASSERT_TRUE(mPlayer.WaitUntil([] { return GetLevelState() != LevelState::None; }));
            for (u32 change = 0; change < changes && GetLevelState() != LevelState::Play; ++change)
            {
                ASSERT_TRUE(mPlayer.WaitUntil([before = GetLevelState()] { return GetLevelState() != before; }));
            }
            const LevelState state = GetLevelState();
            SCOPED_TRACE(static_cast<int>(state));
            if (restarts)
            {
                ASSERT_TRUE(mPlayer.Run("Core.Restart") && mPlayer.Frame() && mPlayer.ReachPlay());
            }
            ASSERT_TRUE(mPlayer.Run("Core.Quit") && mPlayer.ReachFrontEnd());
            EXPECT_EQ(mPlayer.TakeOutput(), "");
            if (state == LevelState::Play && !restarts)
            {
                return;
            }
        }
    }
}

// "help" calls every command, also those that may not be typed: one that overlooks its flag could be run that way.
TEST_F(ConsoleInTheGame, AskingForHelpRunsNoCommand)
{
    ASSERT_TRUE(mPlayer.StartLevel(Names::kFortLevel));
    const MenuPage *page = GetFocusedPage();
    const NameHash menu = GetCurrentMenuPageName();
    for (u32 index = 0; index < GetConsoleCommands().mCount; ++index)
    {
        const std::string name = Narrow(GetConsoleCommands()[index]->mName);
        mPlayer.Run("help " + name);
        mPlayer.Wait(2 * GameDriver::kFrameTime, GameDriver::kFrameTime);
        ASSERT_EQ(GetApplicationState(), ApplicationState::InLevel) << name;
        ASSERT_EQ(GetLevelState(), LevelState::Play) << name;
        ASSERT_TRUE(GetFocusedPage() == page && GetCurrentMenuPageName() == menu && !GetFirstMessageBox()) << name;
    }
}

/// Returns the mean difference of their bytes.
static f32 Compare(const Picture &first, const Picture &second)
{
    u32 sum = 0;
    for (size_t byte = 0; byte < first.mBytes.size(); ++byte)
    {
        sum += static_cast<u32>(std::abs(first.mBytes[byte] - second.mBytes[byte]));
    }
    return static_cast<f32>(sum) / static_cast<f32>(first.mBytes.size());
}

TEST(Screenshots, ShowFireButNotTheConsole)
{
    const GameOptions options;
    Player player(options);
    Picture before;
    Picture picture;
    const auto grab = [&](const std::string &scene)
    {
        before = player.TakePicture("screenshot_before_" + scene);
        const TestFolder folder;
        player.PressKey(kKeyBackQuote);
        player.Wait(1);
        player.Type("Render.Grab");
        player.Type("Screenshot");
        player.PressKey(kKeyReturn);
        player.Frame();
        ASSERT_TRUE(std::filesystem::exists("sshots")) << scene;
        const std::filesystem::path file = std::filesystem::directory_iterator("sshots")->path();
        picture = ReadPictureFile(file, options.mWidth, options.mHeight);
        ASSERT_EQ(picture.mBytes.size(), before.mBytes.size());
        WritePicture(picture, player.GetPictureFolder().c_str(), ("screenshot_" + scene).c_str());
        EXPECT_LT(Compare(before, picture), 8) << scene << " is behind the console";
        EXPECT_TRUE(IsConsoleOpen());
        player.Frame();
        EXPECT_GT(Compare(before, player.TakePicture("screenshot_after_" + scene)), 12) << "the console is back";
        player.PressKey(kKeyBackQuote);
        player.Wait(1);
    };
    ASSERT_TRUE(player.ReachFrontEnd());
    player.Wait(1);
    grab("title");

    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(1);
    grab("play");
    const auto countFlames = [](const Picture &shown)
    {
        u32 count = 0;
        for (size_t pixel = 0; pixel < shown.mBytes.size(); pixel += 4)
        {
            count += shown.mBytes[pixel] > 240 && shown.mBytes[pixel + 2] < 190;
        }
        return count;
    };
    const u32 flames = countFlames(before);
    EXPECT_GT(flames, 100u) << "a fire burns beside the bridge";
    EXPECT_GT(countFlames(picture), flames / 2);

    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage));
    grab("pause");
}
}
