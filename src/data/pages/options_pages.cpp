// The options, in the front end as well as in a level's pause menu.

#include "data/pages/option_list.h"
#include "data/sounds/game_sounds.h"
#include "gui/widgets/text_box.h"
#include "resources/data_names.h"

namespace Kovra
{
static constexpr f32 kHeadingLine = 150;
static constexpr f32 kTop = 170;

/// reset: command that restores the defaults of everything on the page.
static void EndPage(PageBuilder &page, OptionList &list, const char *reset, DataSet &data)
{
    list.AddAction({.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true});
    list.Link();
    page.AddHints(true, {{"Hint.Reset", kInputX, reset}});
    page.Write(data, Names::kOptionsPagesFile);
}

static void AddMainPage(DataSet &data)
{
    constexpr f32 kFirstLine = Look::kMenuTop - 2 * Look::kRowHeight;
    PageBuilder page(Names::kOptionsPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    // If the difficulty can't be chosen, the first line is missing and the heading moves down.
    constexpr char kCanChoose[] = "Frontend.SinglePlayer.Difficulty.CanChoose";
    for (const bool canChoose : {false, true})
    {
        Group &group = AddObject<Group>(page.GetBody(), {{}, Look::kPageSize});
        AddHeading(group, "Options.Heading", kFirstLine + (canChoose ? 0 : Look::kRowHeight) - 30);
        ShowWhenAnswered(group, kCanChoose, nullptr, canChoose ? "1" : "0");
    }
    const auto lines = AddMenu(page.GetBody(),
                               {{.mKey = "Main.Difficulty", .mPage = Names::kDifficultyPage},
                                {.mKey = "Options.Game", .mPage = "GameOptions"},
                                {.mKey = "Options.Display", .mPage = "DisplayOptions"},
                                {.mKey = "Options.Quality", .mPage = "QualityOptions"},
                                {.mKey = "Options.Sound", .mPage = "SoundOptions"},
                                {.mKey = "Options.Controls", .mPage = "ControlOptions"},
                                {.mKey = "Options.Keys", .mPage = "KeyOptions"},
                                {.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true}},
                               kFirstLine);
    AddChoice(*lines[0], kPrintDifficulty);
    ShowWhenAnswered(*lines[0], kCanChoose, nullptr, "1");
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
}

#define DISPLAY(name) "Frontend.Options.Display." name

/// Changes take effect at once. When the player leaves, he is asked whether to keep them.
static void SetUpDisplayPage(PageBuilder &page, const char *heading)
{
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, DISPLAY("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, DISPLAY("OnUpdate"));
    SetBindingName(page.GetPage().mDeinitCommand, DISPLAY("OnDeInit"));
    SetBindingName(page.GetPage().mBackCommand, DISPLAY("OnBack2D"));
    AddHeading(page.GetBody(), heading, kHeadingLine);
}

static void AddDisplayPage(DataSet &data)
{
    PageBuilder page("DisplayOptions");
    SetUpDisplayPage(page, "Options.Display");
    OptionList list(page.GetBody(), kTop);
    list.AddSlider("Display.Brightness", DISPLAY("Brightness"));
    list.AddLevel("Display.Supersampling", DISPLAY("Supersampling"), DISPLAY("CMD.Supersampling"));
    list.AddSwitch("Display.VerticalSync", DISPLAY("VerticalSync"));
    list.AddSwitch("Display.MouseLag", DISPLAY("ReduceMouseLag"));
    ListBox &resolutions =
        AddList(page.GetBody(),
                {.mName = "Resolutions",
                 .mPlace = MakePlace(790, 400, 386, 5 * 34),
                 .mCapacity = 50,
                 .mChoose = DISPLAY("ChangeResolution")},
                {{.mCommand = DISPLAY("IsCurrentResolution"), .mWidth = 40, .mSign = Look::kDiamondTexture},
                 {.mCommand = DISPLAY("ResolutionsList"), .mHeading = "Display.Resolution"}});
    resolutions.mListFlags |= ListBox::RefreshesAlways;
    resolutions.mSelectionSource.SetBindingName(DISPLAY("SelectedResolution"));
    list.AddWidget(resolutions);
    EndPage(page, list, DISPLAY("SetToDefaults"), data);
}

static void AddQualityPage(DataSet &data)
{
    PageBuilder page("QualityOptions");
    SetUpDisplayPage(page, "Options.Quality");
    OptionList list(page.GetBody(), kTop);
    list.AddLevel("Display.Preset", DISPLAY("GraphicDetail"), DISPLAY("CMD.GraphicDetail"));
    list.AddLevel("Display.Textures", DISPLAY("TextureDetails"), DISPLAY("CMD.TextureDetail"));
    list.AddLevel("Display.Distance", DISPLAY("DrawDistance"), DISPLAY("CMD.DrawDistance"));
    list.AddLevel("Display.Shadows", DISPLAY("ShadowQuality"), DISPLAY("CMD.ShadowDetail"));
    list.AddLevel("Display.AntiAliasing", DISPLAY("FXAAQuality"), DISPLAY("CMD.Anti-Aliasing"));
    list.AddLevel("Display.Anisotropy", DISPLAY("AnisotropicFiltering"), DISPLAY("CMD.AnisotropicFiltering"));
    list.AddSwitch("Display.Occlusion", DISPLAY("AmbientOcclusion"));
    list.AddSwitch("Display.MotionBlur", DISPLAY("MotionBlur"));
    EndPage(page, list, DISPLAY("SetToDefaults"), data);
}

#undef DISPLAY

static void AddGamePage(DataSet &data)
{
#define GAME(name) "Frontend.Options.Game." name
    PageBuilder page("GameOptions");
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, GAME("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, GAME("OnUpdate"));
    SetBindingName(page.GetPage().mDeinitCommand, GAME("OnDeInit"));
    constexpr f32 kRaised = 40; // moved up to make room for all lines
    AddHeading(page.GetBody(), "Options.Game", kHeadingLine - kRaised);
    OptionList list(page.GetBody(), kTop - kRaised);
    list.AddSwitch("Game.Subtitles", GAME("Subtitles"));
    list.AddSwitch("Game.DialogueSubtitles", GAME("DialogueSubtitles"));
    list.AddSwitch("Game.Tutorials", GAME("TutorialsEnabled"));
    list.AddSwitch("Game.Markers", GAME("DisplayObjectiveMarkers"));
    list.AddLevel("Game.BulletCams", "Profile.BulletCamFrequency", GAME("PopBulletCamFrequency"));
    list.AddSwitch("Game.CoopBulletCams", GAME("CoopBulletCam"));
    list.AddSwitch("Game.MatchBulletCams", GAME("AdversarialBulletCam"));
    list.AddSwitch("Game.KeepZoom", GAME("KeepScopeZoomLevel"));
    list.AddSwitch("Game.Vibration", GAME("Vibration"));
    TextBox &name = list.AddTextLine("Game.PlayerName", GAME("PlayerName"), 32);
    SetBindingName(name.mAcceptCommand, GAME("OnDeInit")); // keeps the name
    SetBindingName(name.mCancelCommand, GAME("OnInit"));   // restores the last name
    EndPage(page, list, GAME("SetToDefaults"), data);
#undef GAME
}

static void AddSoundPage(DataSet &data)
{
#define AUDIO(name) "Frontend.Options.Audio." name
    PageBuilder page("SoundOptions");
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, AUDIO("OnInit"));
    SetBindingName(page.GetPage().mDeinitCommand, AUDIO("OnDeInit"));
    SetBindingName(page.GetPage().mUpdateCommand, AUDIO("OnUpdate"));
    AddHeading(page.GetBody(), "Options.Sound", kHeadingLine);
    OptionList list(page.GetBody(), kTop);
    list.AddSlider("Sound.Effects", AUDIO("SFXVolume"), kEffectsSample);
    list.AddSlider("Sound.Music", AUDIO("MusicVolume"));
    list.AddSlider("Sound.Speech", AUDIO("SpeechVolume"), kSpeechSample);
    list.AddSlider("Sound.Friends", AUDIO("VoiceVolume"), kFriendsSample);
    EndPage(page, list, AUDIO("SetToDefaults"), data);
#undef AUDIO
}

static void AddControlsPage(DataSet &data)
{
#define CONTROLS(name) "Frontend.Options.Controls." name
    PageBuilder page("ControlOptions");
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, CONTROLS("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, "Frontend.Options.ControlLayout.OnUpdate");
    SetBindingName(page.GetPage().mDeinitCommand, CONTROLS("OnDeInit"));
    AddHeading(page.GetBody(), "Options.Controls", kHeadingLine);
    OptionList list(page.GetBody(), kTop);
    list.AddSlider("Controls.SpeedX", CONTROLS("XSensitivity"));
    list.AddSlider("Controls.SpeedY", CONTROLS("YSensitivity"));
    list.AddSlider("Controls.ScopeSpeedX", CONTROLS("XAimSensitivity"));
    list.AddSlider("Controls.ScopeSpeedY", CONTROLS("YAimSensitivity"));
    list.AddSwitch("Controls.Invert", CONTROLS("InvertYAxis"));
    list.AddSwitch("Controls.Reload", CONTROLS("AutoReload"));
    list.AddLevel("Keys.PadLayout", CONTROLS("Layout"), CONTROLS("CMD.Layout"));
    list.AddAction({.mKey = "Keys.PadButtons", .mPage = "PadButtons"});
    EndPage(page, list, CONTROLS("SetToDefaults"), data);
#undef CONTROLS
}

void AddOptionsPages(DataSet &data)
{
    AddMainPage(data);
    AddGamePage(data);
    AddDisplayPage(data);
    AddQualityPage(data);
    AddSoundPage(data);
    AddControlsPage(data);
}
}
