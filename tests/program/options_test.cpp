#include "audio/mixer/categories.h"
#include "core/console/panel.h"
#include "core/startup/user_files.h"
#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "flow/front_end_loading.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/pause_menu.h"
#include "frontend/screens/profile_options.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/key_commands.h"
#include "game/moves/player/player_object.h"
#include "gui/core/message_box.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/button_signs.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/list_box.h"
#include "platform/files/files.h"
#include "play/game_settings.h"
#include "play/last_checkpoint.h"
#include "play/subtitle.h"
#include "render/core/display_settings.h"
#include "render/draw2d/batch2d.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "resources/textures/tiles.h"
#include "saves/profile/local_options.h"
#include "saves/profile/player_profile.h"
#include "tests/program/player.h"
#include "tests/support/game_driver.h"

#include <algorithm>
#include <fstream>

namespace Kovra
{
namespace fs = std::filesystem;

static constexpr char kRunBenchmark[] = "FrontEnd.SinglePlayer.Benchmark.Run";

static fs::path GetPlayerFile(const char *name)
{
    char path[kLongestPath];
    EXPECT_TRUE(BuildSettingsPath(name, path, sizeof(path)));
    return path;
}

static std::string ReadText(const fs::path &path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

static bool AnswerYes(GameDriver &game)
{
    game.Wait(1);
    const bool isAsked = GetFirstMessageBox() != nullptr;
    game.Run("GUIMenu.Messagebox.AcceptXButtonYes");
    game.Wait(1);
    return isAsked && !GetFirstMessageBox();
}

static bool ReachMainMenu(GameDriver &game)
{
    return game.ReachFrontEnd() && game.Run("FrontEnd.Start.OnPressStart") &&
           game.WaitUntil([] { return GetFeSubState() == FeMainMenu; });
}

TEST(DisplaySettings, StayForTheNextStart)
{
    GameDriver game({.mWidth = 160, .mHeight = 120, .mValidate = kValidation});
    ASSERT_TRUE(ReachMainMenu(game));
    static u32 sUndone;
    for (const u32 undone : {1u, 1u})
    {
        ShowTrialBox(
            Names::kKeepResolutionQuestion, [] { ++sUndone; }, 15);
        game.Wait(0.5f);
        sUndone == 0 ? CloseAllMessageBoxes() : void(game.Run("GUIMenu.Messagebox.AcceptXButtonYes"));
        EXPECT_EQ(sUndone, undone) << "unless somebody has said that he sees a picture";
        game.Wait(0.5f);
    }
    game.Run("Frontend.Options.Display.SetToDefaults");
    EXPECT_EQ(gDisplaySettings.mWidth, 160) << "the resolution has a list of its own";
    for (const char *line : {"OnInit",
                             "GraphicDetail 2",
                             "OnUpdate",
                             "OnUpdate",
                             "Supersampling 1",
                             "Brightness 1",
                             "OnUpdate",
                             "OnBack2D"})
    {
        EXPECT_TRUE(game.Run(std::string("Frontend.Options.Display.") + line)) << line;
    }
    ASSERT_TRUE(AnswerYes(game));

    // The resolution has its own question. Players who keep it can still undo the rest.
    const f32 brightness = gDisplaySettings.mBrightness;
    game.Run("Frontend.Options.Display.OnInit");
    gDisplaySettings.mWidth = gEditedDisplaySettings.mWidth = 200;
    for (const char *line : {"Brightness 0.25", "OnUpdate", "OnBack2D"})
    {
        EXPECT_TRUE(game.Run(std::string("Frontend.Options.Display.") + line)) << line;
    }
    game.Wait(1);
    EXPECT_NE(gDisplaySettings.mBrightness, brightness);
    game.Run("GUIMenu.Messagebox.AcceptXButtonNo");
    game.Wait(1);
    EXPECT_EQ(gDisplaySettings.mBrightness, brightness);
    EXPECT_EQ(gDisplaySettings.mWidth, 200);

    for (const char *page : {"SoundOptions", "GameOptions", "DisplayOptions"})
    {
        ASSERT_TRUE(OpenMenuPage(HashName(page)));
        game.Wait(1);
    }
    game.Run("Frontend.Options.Audio.MusicVolume 0.25");
    game.Run("Frontend.Options.Game.Vibration 0");
    game.Run("Frontend.Options.Display.VerticalSync 1");
    game.Wait(0.2f);

    StopApplication(); // by closing the window
    ASSERT_TRUE(StartApplication("-subwindow", GameDriver::GetBuiltDataFolder().c_str()));
    EXPECT_TRUE(game.Frame());
    EXPECT_EQ(GetFrameSize().mWindowWidth, 200);
    EXPECT_EQ(GetFrameSize().mScale, 1.5f);
    EXPECT_EQ(gGraphicsOptions.mMaxAnisotropy, 8u);
    EXPECT_FLOAT_EQ(gGraphicsOptions.mOutputGamma, 0.7f);
    EXPECT_EQ(gDisplaySettings.mPreset, kPresetHigh);
    EXPECT_TRUE(gDisplaySettings.mVerticalSync);
    EXPECT_EQ(gEditedDisplaySettings, gDisplaySettings);
    EXPECT_EQ(gLocalOptions.mVolumes[kMusicVolume], 0.25f);
    EXPECT_FALSE(gPlayerProfile.mOptions.mVibrates);

    std::ofstream(GetPlayerFile("Corvane Velmoran 2/Settings.ini"))
        << "[Display Settings]\nResolution_Width = 2147483647\nResolution_Height = 90\n";
    LoadDisplaySettings();
    EXPECT_TRUE(game.Frame());
    EXPECT_EQ(GetFrameSize().mWidth, 200) << "an impossible size leaves the picture as it is";
    EXPECT_EQ(gDisplaySettings.mWidth, 200);

    // A resolution that was chosen on a larger screen.
    ToggleFullScreen();
    std::ofstream(GetPlayerFile("Corvane Velmoran 2/Settings.ini"))
        << "[Display Settings]\nResolution_Width = 3840\nResolution_Height = 2160\n";
    LoadDisplaySettings();
    EXPECT_EQ(GetFrameSize().mWindowWidth, GetSimulatedDesktop().mScreenWidth);
    EXPECT_EQ(gDisplaySettings.mWidth, 3840) << "he will go back to it";
}

/// Copies the built data, with the fort in place of the benchmark's level.
static void AddBenchmarkLevel(const fs::path &folder)
{
    const fs::path built = GameDriver::GetBuiltDataFolder();
    for (const auto &entry : fs::directory_iterator(built))
    {
        if (entry.path().filename() != "Envs")
        {
            fs::create_symlink(entry.path(), folder / entry.path().filename());
        }
    }
    fs::path level = folder / Names::kBenchmarkFile;
    fs::create_directories(level.parent_path());
    fs::create_symlink(built / kFortFile, level);
    fs::create_symlink(built / kFortWorldFile, level.replace_extension(".world"));
    fs::create_symlink(built / kFortMissionFile, level.replace_extension(".ent"));
}

static std::string TakeReport(const fs::path &folder)
{
    std::string report;
    for (const auto &file : fs::directory_iterator(folder))
    {
        EXPECT_TRUE(file.path().filename().string().starts_with("KRV2__20"));
        report += ReadText(file.path());
    }
    fs::remove_all(folder);
    return report;
}

TEST(Benchmark, TimesItsLevelAndReports)
{
    const TestFolder data;
    AddBenchmarkLevel(data.GetPath());
    GameDriver game({.mWidth = 160, .mHeight = 120, .mDataFolder = data.GetPath()});
    const fs::path reports = GetPlayerFile("CorvaneV2_Benchmark");
    ASSERT_TRUE(ReachMainMenu(game));
    game.Run("Render.GraphicsOptions.LODMultiplier 2.7");
    game.Run("Render.GraphicsOptions.ShadowDetail 4");

    // Runs to the end of the level.
    ASSERT_TRUE(game.Run(kRunBenchmark) && game.ReachPlay());
    EXPECT_FALSE(game.Run(kRunBenchmark));
    game.PressKey(kKeyBackQuote);
    EXPECT_FALSE(IsConsoleOpen());
    game.Run("Dravik2.Checkpoint.Save");
    game.Wait(1);
    EXPECT_FALSE(HasCheckpoint()) << "it would replace that of the player's game";
    game.Run("Dravik2.Cheat.SkipLevel");
    ASSERT_TRUE(game.ReachFrontEnd());
    EXPECT_NE(TakeReport(reports).find("    Maximum Frame:\t200.000ms\n"), std::string::npos);
    ASSERT_TRUE(AnswerYes(game));

    // A second run counts from the start. Each frame counts the time of the one before.
    ASSERT_TRUE(game.Run(kRunBenchmark) && game.WaitUntil([] { return GetLevelState() == LevelState::Play; }));
    for (u32 frame = 0; frame < 9; ++frame)
    {
        game.Frame(0.02f);
    }
    game.Frame(0.04f);
    FeedKey(kKeyEscape, true);
    game.Frame();
    FeedKey(kKeyEscape, false);
    ASSERT_TRUE(game.ReachFrontEnd());
    const std::string report = TakeReport(reports);
    for (const char *lines : {"\n\n      Average FPS:\t33.3\n      Minimum FPS:\t25.0\n      Maximum FPS:\t50.0\n\n",
                              " Number Of Frames:\t2\n    Average Frame:\t30.000ms\n    Minimum Frame:\t20.000ms\n",
                              "\n    Feature Level:\tDX1",
                              ".0\n   Driver version:\t",
                              "MB\n\n Resolution Width:\t160\nResolution Height:\t120\n   Texture Detail:\tHIGH\n",
                              "   Shadows Detail:\tHYPER\n    Draw Distance:\tMEDIUM\n",
                              "        Stereo 3D:\tOFF\n\n\n"})
    {
        EXPECT_NE(report.find(lines), std::string::npos) << lines << "\nisn't in\n" << report;
    }
    game.Wait(1);
    game.TakePicture("benchmark_result");
    ASSERT_TRUE(AnswerYes(game));

    // Everything is as before.
    EXPECT_FALSE(gGameSettings.mIsBenchmark || IsBenchmarkFolderUsed());
    game.PressKey(kKeyBackQuote);
    EXPECT_TRUE(IsConsoleOpen());
    EXPECT_EQ(game.TakeOutput(), "");

    constexpr char kAsk[] = "FrontEnd.SinglePlayer.Benchmark.IsAvailable";
    game.Run(kAsk);
    fs::remove(Names::kBenchmarkFile);
    game.Run(kAsk);
    EXPECT_EQ(game.TakeOutput(), "1\n0\n");
    EXPECT_FALSE(game.Run(kRunBenchmark));
}

TEST(Profile, KeepsHowManyEnemiesACampaignHas)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(ReachMainMenu(game));
    game.Run("Frontend.SinglePlayer.Difficulty.SetNumPlayerOverride 2");
    game.Run("Profile.CMD.Control.Save");
    game.Wait(1);
    gGameSettings.mOptions.mSimulatedPlayers = 1;
    game.Run("Profile.CMD.Control.Load"); // in a later game
    game.Wait(1);
    EXPECT_EQ(gGameSettings.mOptions.mSimulatedPlayers, 3);
    EXPECT_EQ(game.TakeOutput(), "");
}

static f32 GetNumber(const char16_t *variable)
{
    return *FindConsoleVariable(variable)->mStorage.mFloat;
}

/// Moves to the left end of the slider, then two steps to the right: a tenth.
static void SetSlider(Player &player, const std::string &widget)
{
    ASSERT_TRUE(player.See(widget.substr(0, widget.find('.')).c_str()));
    for (u32 step = 0; step < 16 && Player::GetFocus() != widget; ++step)
    {
        player.PressKey(kKeyDown);
    }
    ASSERT_EQ(Player::GetFocus(), widget);
    player.HoldKey(kKeyLeft, 4);
    player.PressKey(kKeyRight);
    player.PressKey(kKeyRight);
}

/// Expects changed options to affect the running game.
static void ExpectEffects(Player &player)
{
    const auto set = [&player](const std::string &page, const std::string &line)
    {
        EXPECT_TRUE(player.Run("Frontend.Options." + page + ".OnInit") && player.Run("Frontend.Options." + line) &&
                    player.Run("Frontend.Options." + page + ".OnDeInit"))
            << line;
    };
    /// Returns how far the mouse turns him to the right and up.
    const auto look = [&player]
    {
        const Vector3 before = FindLocalPlayerActor()->GetAimDirection();
        player.MoveMouse(60, -40);
        player.Wait(0.3f, GameDriver::kFrameTime);
        const Vector3 after = FindLocalPlayerActor()->GetAimDirection();
        player.MoveMouse(-60, 40);
        player.Wait(0.3f, GameDriver::kFrameTime);
        return Vector2{std::abs(std::atan2(after.x, after.z) - std::atan2(before.x, before.z)), before.y - after.y};
    };
    set("Controls", "Controls.XSensitivity 0.5");
    set("Controls", "Controls.InvertYAxis 0"); // the keys that chose a line may have changed it
    const Vector2 plain = look();
    EXPECT_GT(plain.y, 0.01f);
    set("Controls", "Controls.XSensitivity 1");
    set("Controls", "Controls.InvertYAxis 1");
    const Vector2 changed = look();
    EXPECT_GT(changed.x, plain.x * 1.3f);
    EXPECT_LT(changed.y, -0.01f);

    player.TakeOutput();
    for (const char *isOn : {"0", "1"})
    {
        set("Game", std::string("Game.DialogueSubtitles ") + isOn);
        SetSubtitle(u"Who goes there?");
        player.Run("Dravik2.HUD.SubtitlesPopFn");
        EXPECT_EQ(player.TakeOutput(), *isOn == '1' ? "Who goes there?\n" : "");
    }
}

TEST(OptionPages, AStickMovesThroughThemWithoutChangingAnything)
{
    Player player(kQuick, Device::Pad);
    ASSERT_TRUE(player.ReachFrontEnd());
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Options") &&
                player.Choose("Options.Quality") && player.See("QualityOptions"));
    const auto getSum = []
    {
        f32 sum = 0;
        for (const char16_t *name : {u"Frontend.Options.Display.GraphicDetail",
                                     u"Frontend.Options.Display.TextureDetails",
                                     u"Frontend.Options.Display.DrawDistance",
                                     u"Frontend.Options.Display.ShadowQuality",
                                     u"Frontend.Options.Display.FXAAQuality"})
        {
            sum += GetNumber(name);
        }
        return sum;
    };
    const f32 before = getSum();
    const auto push = [&player](f32 seconds)
    {
        constexpr f32 kAside = 20 * kDegree;
        player.FeedPad(kPadLeftStickRight, std::sin(kAside));
        player.SetPad(kPadLeftStickDown, std::cos(kAside));
        player.Wait(seconds, 0.05f);
        player.FeedPad(kPadLeftStickRight, 0);
        player.SetPad(kPadLeftStickDown, 0);
        player.Wait(0.1f, 0.05f);
    };
    EXPECT_EQ(Player::GetFocus(), "QualityOptions.Preset");
    push(0.1f);
    EXPECT_EQ(Player::GetFocus(), "QualityOptions.Textures");
    push(0.8f);
    EXPECT_EQ(Player::GetFocus(), "QualityOptions.AntiAliasing") << "it goes on while it is held";
    EXPECT_EQ(getSum(), before);
}

TEST(OptionPages, APadThatCannotTypeLeavesTheNameByMovingOn)
{
    Player player(kQuick, Device::Pad);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Options") &&
                player.Choose("Options.Game") && player.Choose("GameOptions.PlayerName"));
    player.PressPad(kPadDown);
    player.PressPad(kPadDown);
    EXPECT_EQ(Player::GetFocus(), "GameOptions.Back");
}

TEST(OptionPages, LeadBackToWhereOneCameFrom)
{
    Player player(kQuick);
    ASSERT_TRUE(player.ReachFrontEnd());
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Options") &&
                player.Choose("Options.Sound"));
    SetSlider(player, "SoundOptions.Effects");
    EXPECT_NEAR(GetNumber(u"Frontend.Options.Audio.SFXVolume"), 0.1f, 0.01f);
    EXPECT_NEAR(FindCategory(HashName(kOptionCategoryNames[kEffectsVolume]))->mSettings.mVolume, 0.1f, 0.01f);
    player.TakePicture("options_sound");
    player.PressKey(kKeyF1);
    player.Wait(0.5f);
    EXPECT_GT(GetNumber(u"Frontend.Options.Audio.SFXVolume"), 0.5f) << "as it was at first";
    player.GoBack();
    EXPECT_TRUE(player.See(Names::kOptionsPage));
    player.GoBack();
    EXPECT_TRUE(player.See(Names::kMainMenuPage));

    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Options") && player.Choose("Options.Controls"));
    SetSlider(player, "ControlOptions.SpeedX");
    player.TakePicture("options_controls");
    ASSERT_TRUE(player.Choose("ControlOptions.Back") && player.See(Names::kOptionsPage));
    EXPECT_NEAR(gControlOptions.mSensitivityX, 0.1f, 0.01f);
    ASSERT_TRUE(player.Choose("Options.Display") && player.See("DisplayOptions"));
    player.TakePicture("options_display");
    SetSlider(player, "DisplayOptions.Brightness");
    const f32 brightness = gDisplaySettings.mBrightness;
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kMessageBoxPage));
    EXPECT_EQ(Player::GetFocus(), "MessageBox.Yes") << "who leaves in haste would lose what he has set";
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.See(Names::kOptionsPage));
    EXPECT_EQ(gDisplaySettings.mBrightness, brightness);
    ASSERT_TRUE(player.Choose("Options.Display") && player.See("DisplayOptions"));
    player.PressKey(kKeyRight);
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kMessageBoxPage));
    player.Wait(1);
    player.GoBack();
    ASSERT_TRUE(player.See(Names::kOptionsPage));
    EXPECT_GT(gDisplaySettings.mBrightness, brightness) << "the same with the key that has led out of the page";
    ASSERT_TRUE(player.Choose("Options.Quality") && player.See("QualityOptions"));
    player.TakePicture("options_quality");
    player.GoBack();
    ASSERT_TRUE(player.Choose("Options.Difficulty") && player.See(Names::kDifficultyPage));
    player.TakePicture("options_difficulty");
    ASSERT_TRUE(player.Choose("Difficulty.easy") && player.See(Names::kOptionsPage));
    player.TakePicture("options");
    ASSERT_TRUE(player.Choose("Options.Back") && player.See(Names::kPausePage));
    EXPECT_TRUE(IsGamePaused());

    // Matches have no difficulty.
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsAdversarial = true;
    ASSERT_TRUE(player.Choose("Pause.Options") && player.See(Names::kOptionsPage));
    EXPECT_EQ(Player::GetFocus(), "Options.Game");
    player.TakePicture("options_match");
    player.PressKey(kKeyUp);
    EXPECT_EQ(Player::GetFocus(), "Options.Back");
    player.GoBack();
    gGameSettings.mIsAdversarial = false;
    gGameSettings.mIsCampaign = true;

    // The next start of the program keeps all of it.
    gControlOptions = {};
    gGameSettings.mOptions = {};
    ApplyProfileOptions();
    EXPECT_EQ(gGameSettings.mOptions.mDifficulty, HashName("easy"));
    EXPECT_EQ(gGameSettings.mOptions.mAiDifficulty, HashName("easy"));
    EXPECT_NEAR(gControlOptions.mSensitivityX, 0.1f, 0.01f);

    ASSERT_TRUE(player.Choose("Pause.Options") && player.Choose("Options.Controls") && player.See("ControlOptions"));
    player.PressKey(kKeyF1);
    ASSERT_TRUE(AnswerYes(player) && player.See("ControlOptions"));
    player.GoBack();
    ASSERT_TRUE(player.Choose("Options.Back"));
    EXPECT_EQ(gControlOptions, ControlOptions()) << "all of the page is put back";

    ASSERT_TRUE(player.Choose("Pause.Resume"));
    player.Wait(1);
    ExpectEffects(player);
    EXPECT_EQ(player.TakeOutput(), "");
}

static bool FocusOnLine(Player &player, const std::string &widget)
{
    for (u32 step = 0; step < kKeyCommandCount + 2 && Player::GetFocus() != widget; ++step)
    {
        player.PressKey(kKeyDown);
    }
    return Player::GetFocus() == widget;
}

static std::u16string ReadRow(const char *list, i32 row)
{
    std::u16string all;
    for (GUIObject *part : AsListBox(FindGUIWidget(HashName(list)))->GetItem(row)->GetOwnChildren())
    {
        const TextElement *text = AsText(part);
        all += text && text->GetShownText() ? text->GetShownText() : u"";
    }
    return all;
}

/// Changes a key, from the list of keys and back to it.
static bool ChangeKey(Player &player, const std::string &command, u32 key)
{
    if (!player.See("KeyOptions") || !FocusOnLine(player, "KeyOptions.List"))
    {
        return false;
    }
    player.Wait(0.2f);
    const ListBox &list = *AsListBox(FindGUIWidget(HashName("KeyOptions.List")));
    const u32 count = list.GetFilledCount();
    EXPECT_EQ(count, kKeyCommandCount + 4) << "with the headings";
    const std::u16string name = FindText(HashName(Names::kMenuTexts), HashName(("Keys." + command).c_str()));
    const auto isSelected = [&] { return ReadRow("KeyOptions.List", list.GetSelection()).starts_with(name); };
    for (u32 step = 0; step < count && !isSelected(); ++step)
    {
        player.PressKey(kKeyDown);
    }
    for (u32 step = 0; step < count && !isSelected(); ++step)
    {
        player.PressKey(kKeyUp);
    }
    EXPECT_TRUE(isSelected()) << command;
    player.PressKey(kKeyReturn);
    if (!player.See(Names::kPressKeyPage))
    {
        return false;
    }
    player.Wait(1);
    player.PressKey(key);
    return true;
}

TEST(KeyOptions, CountAtOnceAndAfterTheNextStart)
{
    Player player(kWithPictures);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(2);
    const auto isCrouchPressed = [&player](u32 key)
    {
        FeedKey(key, true);
        player.Frame();
        const PlayerController &controller = GetLocalPlayer()->mController;
        const bool isPressed = controller.IsPressed(PlayerAction::Crouch);
        EXPECT_FALSE(isPressed && controller.IsPressed(PlayerAction::TeamChat));
        FeedKey(key, false);
        player.Frame();
        return isPressed;
    };
    EXPECT_TRUE(isCrouchPressed('C'));
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Options") && player.Choose("Options.Keys") && player.See("KeyOptions"));
    EXPECT_EQ(AsListBox(FindGUIWidget(HashName("KeyOptions.List")))->GetSelection(), 1) << "below the first heading";
    ASSERT_TRUE(ChangeKey(player, "Crouch", 'U'));
    ASSERT_TRUE(ChangeKey(player, "Left", kKeyLeft));

    // Chooses a key that is taken, first by mistake.
    ASSERT_TRUE(ChangeKey(player, "Cover", 'R'));
    player.Wait(1);
    player.TakePicture("options_key_taken");
    player.Run("GUIMenu.Messagebox.AcceptXButtonNo");
    EXPECT_EQ(GetActionKey(u32(PlayerAction::Cover)), u32('Q'));
    ASSERT_TRUE(player.See(Names::kPressKeyPage));
    player.Wait(1);
    player.PressKey('R');
    ASSERT_TRUE(AnswerYes(player) && player.See("KeyOptions"));
    EXPECT_EQ(GetActionKey(u32(PlayerAction::Cover)), u32('R'));
    EXPECT_EQ(GetActionKey(u32(PlayerAction::Reload)), u32(kNoInput));

    // Escape changes nothing.
    ASSERT_TRUE(ChangeKey(player, "Fire", kKeyEscape) && player.See("KeyOptions"));
    EXPECT_EQ(GetActionKey(u32(PlayerAction::Fire)), u32(kMouseButton1));
    ASSERT_TRUE(ChangeKey(player, "LieDown", kKeyBackspace) && player.See("KeyOptions"));
    EXPECT_EQ(GetActionKey(u32(PlayerAction::Prone)), u32(kKeyBackspace));
    player.TakePicture("options_keys");
    player.GoBack();
    ASSERT_TRUE(player.Choose("Options.Controls") && FocusOnLine(player, "ControlOptions.PadLayout"));
    player.PressKey(kKeyRight);

    // The pad fires with the button that changed the weapon, and vice versa.
    ASSERT_TRUE(player.Choose("ControlOptions.PadButtons") && player.See("PadButtons"));
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.See(Names::kPressButtonPage));
    player.Wait(0.5f);
    player.TakePicture("options_pad_press");
    player.PressPad(kPadY);
    ASSERT_TRUE(player.See("PadButtons"));
    EXPECT_EQ(GetActionPadButton(u32(PlayerAction::Fire)), u32(kPadY));
    EXPECT_EQ(GetActionPadButton(u32(PlayerAction::NextWeapon)), u32(kPadRightTrigger));
    player.Wait(0.5f);
    player.TakePicture("options_pad");
    player.GoBack();
    ASSERT_TRUE(player.See("ControlOptions"));
    player.GoBack();
    ASSERT_TRUE(player.Choose("Options.Back") && player.Choose("Pause.Resume"));
    player.Wait(1);
    EXPECT_TRUE(isCrouchPressed('U'));
    EXPECT_FALSE(isCrouchPressed('C'));

    gControlChoice = {};
    ApplyProfileOptions();
    EXPECT_EQ(GetActionKey(u32(PlayerAction::Crouch)), u32('U'));
    EXPECT_EQ(GetActionKey(u32(PlayerAction::MoveRight), true), u32(kKeyLeft));
    EXPECT_EQ(GetActionKey(u32(PlayerAction::MoveRight)), u32('D'));
    EXPECT_EQ(GetActionKey(u32(PlayerAction::Reload)), u32(kNoInput));
    EXPECT_EQ(gControlChoice.mPadLayout, 1);
    EXPECT_EQ(GetActionPadButton(u32(PlayerAction::Fire)), u32(kPadY));

    // Restores the defaults, but not those of the pad.
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Options") && player.Choose("Options.Keys") && player.See("KeyOptions"));
    constexpr i32 kCoverRow = 10;                                                          // below the first heading
    AsListBox(FindGUIWidget(HashName("KeyOptions.List")))->SetListBoxSelection(kCoverRow); // in sight
    player.Wait(1);
    const std::u16string changed = ReadRow("KeyOptions.List", kCoverRow);
    player.PressKey(kKeyF1);
    ASSERT_TRUE(AnswerYes(player) && player.See("KeyOptions"));
    player.Wait(0.2f);
    EXPECT_NE(ReadRow("KeyOptions.List", kCoverRow), changed);
    player.GoBack();
    ASSERT_TRUE(player.Choose("Options.Back") && player.Choose("Pause.Resume"));
    player.Wait(1);
    EXPECT_TRUE(isCrouchPressed('C'));
    EXPECT_FALSE(isCrouchPressed('U'));
    EXPECT_EQ(GetActionPadButton(u32(PlayerAction::Fire)), u32(kPadY));
    EXPECT_EQ(player.TakeOutput(), "");
}

static bool sHasKeySign;

/// Notices a key's name in the lower right corner, where scenes show how to skip them.
static void LookForKeySign(const DrawState2D &state, const Vertex2D *vertices, u32 count)
{
    const TextureTile *plate = FindTextureTile(HashName(kKeyPlateTile));
    const bool isInCorner = std::any_of(
        vertices, vertices + count, [](const Vertex2D &corner) { return corner.mX > 0.6f && corner.mY < -0.8f; });
    sHasKeySign |= plate && state.mTexture == plate->mTexture && isInCorner;
}

TEST(KeyOptions, SpaceSkipsScenesEvenIfNoKeyIsLeftForVaulting)
{
    Player player({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false, .mHasScenes = true});
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Options") &&
                player.Choose("Options.Keys"));
    ASSERT_TRUE(ChangeKey(player, "Throw", kKeySpace) && AnswerYes(player) && player.See("KeyOptions"));
    EXPECT_EQ(GetActionKey(u32(PlayerAction::ContextMove)), u32(kNoInput));
    player.GoBack();
    ASSERT_TRUE(player.Choose("Options.Back") && player.BeginCampaign());
    ASSERT_TRUE(player.WaitUntil(IsWaitingForPlayer));
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.WaitUntil(IsCutscenePlaying));
    sHasKeySign = false;
    SetDraw2DObserver(LookForKeySign);
    player.Wait(1.5f);
    SetDraw2DObserver(nullptr);
    EXPECT_TRUE(sHasKeySign);
    player.PressKey(kKeySpace);
    player.Wait(0.2f);
    EXPECT_FALSE(IsCutscenePlaying());
}
}
