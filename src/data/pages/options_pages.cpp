// What the player may set, in the front end as well as in the pause of a level.

#include "data/pages/key_list.h"
#include "data/pages/option_list.h"
#include "resources/data_names.h"

#include <string>

namespace Kovra
{
static constexpr f32 kHeadingLine = 150;
static constexpr f32 kTop = 170;

static void AddBackLine(OptionList &list)
{
    list.AddAction({.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true});
    list.Link();
}

static void AddMainPage(DataSet &data)
{
    constexpr f32 kFirstLine = Look::kMenuTop - Look::kRowHeight;
    PageBuilder page(Names::kOptionsPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    AddHeading(page.GetBody(), "Options.Heading", kFirstLine - 30);
    const auto lines = AddMenu(page.GetBody(),
                               {{.mKey = "Main.Difficulty", .mPage = Names::kDifficultyPage},
                                {.mKey = "Options.Display", .mPage = "DisplayOptions"},
                                {.mKey = "Options.Quality", .mPage = "QualityOptions"},
                                {.mKey = "Options.Sound", .mPage = "SoundOptions"},
                                {.mKey = "Options.Controls", .mPage = "ControlOptions"},
                                {.mKey = "Options.Keys", .mPage = "KeyOptions"},
                                {.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true}},
                               kFirstLine);
    AddChoice(*lines[0], kPrintDifficulty);
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
}

/// Who presses one has chosen it, and goes back.
static void AddDifficultyPage(DataSet &data)
{
    constexpr f32 kNoteHeight = 34, kFirstLine = Look::kMenuTop - 40;
    PageBuilder page(Names::kDifficultyPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, "Frontend.SinglePlayer.Difficulty.OnInit");
    Group &body = page.GetBody();
    AddHeading(body, "Main.Difficulty", kFirstLine - 30);
    std::vector<GUIWidget *> lines;
    f32 y = kFirstLine;
    const auto add = [&](const MenuItem &item)
    {
        lines.push_back(&AddButton(body, MakePlace(Look::kMargin - 30, y, 440, Look::kRowHeight), item));
        y += Look::kRowHeight;
    };
    for (const char *preset : {"easy", "medium", "hard"})
    {
        const std::string key = std::string(Names::kDifficultyPage) + '.' + preset;
        add({.mKey = key.c_str(),
             .mCommand = "Frontend.SinglePlayer.Difficulty.SetDifficulty",
             .mArgument = preset,
             .mGoesBack = true});
        AddText(body, MakePlace(Look::kMargin, y - 8, 640, kNoteHeight), (key + ".Note").c_str(), Look::kHintSize);
        y += kNoteHeight;
    }
    add({.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true});
    LinkColumn(lines);
    PreferFocus(*lines.front());
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
}

#define DISPLAY(name) "Frontend.Options.Display." name

/// What is set on it counts at once. The player is asked whether to keep it when he leaves.
static void SetUpDisplayPage(PageBuilder &page, const char *heading)
{
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, DISPLAY("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, DISPLAY("OnUpdate"));
    SetBindingName(page.GetPage().mBackCommand, DISPLAY("OnBack2D"));
    AddHeading(page.GetBody(), heading, kHeadingLine);
}

static void AddDisplayPage(DataSet &data)
{
    PageBuilder page("DisplayOptions");
    SetUpDisplayPage(page, "Options.Display");
    OptionList list(page.GetBody(), kTop);
    list.AddLevel("Display.Resolution", DISPLAY("SelectedResolution"), DISPLAY("CMD.SelectedResolution"));
    list.AddAction({.mKey = "Display.ApplyResolution", .mCommand = DISPLAY("ApplySelectedResolution")});
    list.AddSlider("Display.Brightness", DISPLAY("Brightness"));
    list.AddLevel("Display.Supersampling", DISPLAY("Supersampling"), DISPLAY("CMD.Supersampling"));
    list.AddSwitch("Display.VerticalSync", DISPLAY("VerticalSync"));
    list.AddSwitch("Display.MouseLag", DISPLAY("ReduceMouseLag"));
    list.AddAction({.mKey = "Options.Reset", .mCommand = DISPLAY("SetToDefaults")});
    AddBackLine(list);
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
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
    list.AddAction({.mKey = "Options.Reset", .mCommand = DISPLAY("SetToDefaults")});
    AddBackLine(list);
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
}

#undef DISPLAY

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
    list.AddSlider("Sound.Effects", AUDIO("SFXVolume"));
    list.AddSlider("Sound.Music", AUDIO("MusicVolume"));
    list.AddSlider("Sound.Speech", AUDIO("SpeechVolume"));
    list.AddAction({.mKey = "Options.Reset", .mCommand = AUDIO("SetToDefaults")});
    AddBackLine(list);
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
#undef AUDIO
}

static void AddControlsPage(DataSet &data)
{
#define CONTROLS(name) "Frontend.Options.Controls." name
    PageBuilder page("ControlOptions");
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, CONTROLS("OnInit"));
    SetBindingName(page.GetPage().mDeinitCommand, CONTROLS("OnDeInit"));
    AddHeading(page.GetBody(), "Options.Controls", 100); // it is the longest list
    OptionList list(page.GetBody(), 112);
    list.AddSlider("Controls.SpeedX", CONTROLS("XSensitivity"));
    list.AddSlider("Controls.SpeedY", CONTROLS("YSensitivity"));
    list.AddSlider("Controls.ScopeSpeedX", CONTROLS("XAimSensitivity"));
    list.AddSlider("Controls.ScopeSpeedY", CONTROLS("YAimSensitivity"));
    list.AddSwitch("Controls.Invert", CONTROLS("InvertYAxis"));
    list.AddSwitch("Controls.Accelerate", "Profile.CMD.Control.UseMouseAcceleration");
    list.AddSwitch("Controls.Smooth", "Profile.CMD.Control.UseMouseSmoothing");
    list.AddSwitch("Controls.Centre", CONTROLS("AutoCentreView"));
    list.AddSwitch("Controls.Vibration", "Frontend.Options.Game.Vibration");
    list.AddSlider("Controls.BulletCams", CONTROLS("BulletCams"));
    list.AddAction({.mKey = "Options.Reset", .mCommand = CONTROLS("SetToDefaults")});
    AddBackLine(list);
    AddKeyList(page.GetBody(), 776, 138);
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
#undef CONTROLS
}

void AddOptionsPages(DataSet &data)
{
    AddMainPage(data);
    AddDifficultyPage(data);
    AddDisplayPage(data);
    AddQualityPage(data);
    AddSoundPage(data);
    AddControlsPage(data);
}
}
