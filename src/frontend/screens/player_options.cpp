#include "frontend/screens/player_options.h"

#include "audio/mixer/categories.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/startup/ini_file.h"
#include "core/startup/user_files.h"
#include "core/text/format.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/difficulty.h"
#include "frontend/screens/key_options.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/key_commands.h"
#include "platform/files/files.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
namespace
{
constexpr char kFile[] = "Corvane Velmoran 2/Player.ini";
constexpr char kSection[] = "Player";

struct Volumes
{
    f32 mOptions[kVolumeOptionCount] = {1, 1, 1, 1};
    bool operator==(const Volumes &other) const = default;
};

/// A line of the file, and a variable that pages edit. One of the three places holds the value.
struct Option
{
    const char *mKey;
    const char16_t *mVariable;
    f32 ControlOptions::*mSlider = nullptr;
    bool ControlOptions::*mSwitch = nullptr;
    VolumeOption mVolume = kVolumeOptionCount;
};

#define AUDIO(name) u"Frontend.Options.Audio." name
#define CONTROLS(name) u"Frontend.Options.Controls." name
constexpr Option kOptions[] = {
    {.mKey = "MusicVolume", .mVariable = AUDIO("MusicVolume"), .mVolume = kMusicVolume},
    {.mKey = "EffectsVolume", .mVariable = AUDIO("SFXVolume"), .mVolume = kEffectsVolume},
    {.mKey = "SpeechVolume", .mVariable = AUDIO("SpeechVolume"), .mVolume = kSpeechVolume},
    {.mKey = "VoiceChatVolume", .mVariable = AUDIO("VoiceVolume"), .mVolume = kVoiceChatVolume},
    {.mKey = "InvertY", .mVariable = CONTROLS("InvertYAxis"), .mSwitch = &ControlOptions::mInvertY},
    {.mKey = "AutoCentreView", .mVariable = CONTROLS("AutoCentreView"), .mSwitch = &ControlOptions::mAutoCentreView},
    {.mKey = "SensitivityX", .mVariable = CONTROLS("XSensitivity"), .mSlider = &ControlOptions::mSensitivityX},
    {.mKey = "SensitivityY", .mVariable = CONTROLS("YSensitivity"), .mSlider = &ControlOptions::mSensitivityY},
    {.mKey = "AimSensitivityX", .mVariable = CONTROLS("XAimSensitivity"), .mSlider = &ControlOptions::mAimSensitivityX},
    {.mKey = "AimSensitivityY", .mVariable = CONTROLS("YAimSensitivity"), .mSlider = &ControlOptions::mAimSensitivityY},
    {.mKey = "AcceleratesMouse",
     .mVariable = u"Profile.CMD.Control.UseMouseAcceleration",
     .mSwitch = &ControlOptions::mAcceleratesMouse},
    {.mKey = "SmoothsMouse",
     .mVariable = u"Profile.CMD.Control.UseMouseSmoothing",
     .mSwitch = &ControlOptions::mSmoothsMouse},
    {.mKey = "BulletCameras", .mVariable = CONTROLS("BulletCams"), .mSlider = &ControlOptions::mBulletCams},
    {.mKey = "Vibration", .mVariable = u"Frontend.Options.Game.Vibration", .mSwitch = &ControlOptions::mVibrates},
};
#undef AUDIO
#undef CONTROLS

Volumes sVolumes;
Volumes sEditedVolumes;
ControlOptions sEditedControls;
bool sIsUnsaved;
}

static f32 *FindNumber(const Option &option, Volumes &volumes, ControlOptions &controls)
{
    return option.mSlider                         ? &(controls.*option.mSlider)
           : option.mVolume != kVolumeOptionCount ? &volumes.mOptions[option.mVolume]
                                                  : nullptr;
}

// The file

void LoadPlayerOptions()
{
    char path[kLongestPath];
    IniFile file;
    if (BuildSettingsPath(kFile, path, sizeof(path)) && file.Open(path) && file.SelectSection(kSection))
    {
        for (const Option &option : kOptions)
        {
            f32 *number = FindNumber(option, sVolumes, gControlOptions);
            f32 value;
            if (number && file.ReadFloat(option.mKey, value) && value >= 0 && value <= 1)
            {
                *number = value;
            }
            else if (option.mSwitch)
            {
                file.ReadBool(option.mKey, gControlOptions.*option.mSwitch);
            }
        }
        ReadKeyOptions(file);
        ReadDifficulty(file);
    }
    ApplyVolumeOptions(sVolumes.mOptions);
}

void SavePlayerOptions(bool areChanged)
{
    sIsUnsaved |= areChanged;
    if (!sIsUnsaved)
    {
        return;
    }
    char text[2048];
    u32 length = FormatString(text, sizeof(text), "[%s]\r\n", kSection);
    for (const Option &option : kOptions)
    {
        const f32 *number = FindNumber(option, sVolumes, gControlOptions);
        const f32 value = number ? *number : gControlOptions.*option.mSwitch ? 1.0f : 0.0f;
        length += FormatString(
            text + length, sizeof(text) - length, number ? "%s = %.3f\r\n" : "%s = %.0f\r\n", option.mKey, value);
    }
    length += WriteKeyOptions(text + length, sizeof(text) - length);
    length += WriteDifficulty(text + length, sizeof(text) - length);
    sIsUnsaved = !WriteSaveFile(length, text, kFile);
    if (sIsUnsaved)
    {
        ConsolePrint(u"The player's options can't be saved");
    }
}

// The page of the sound. What is set is heard at once.

static void ApplyEditedVolumes()
{
    if (sEditedVolumes != sVolumes)
    {
        sVolumes = sEditedVolumes;
        ApplyVolumeOptions(sVolumes.mOptions);
        sIsUnsaved = true;
    }
}

static void OpenSoundPage()
{
    sEditedVolumes = sVolumes;
    SetOptionCategoriesIgnoreTimeScale(true);
}

static void CloseSoundPage()
{
    ApplyEditedVolumes();
    SetOptionCategoriesIgnoreTimeScale(false);
    SavePlayerOptions();
}

static void ResetVolumes()
{
    sEditedVolumes = {};
    ApplyEditedVolumes();
}

// The page of the controls

static void OpenControlsPage()
{
    sEditedControls = gControlOptions;
}

static void ApplyEditedControls()
{
    if (sEditedControls != gControlOptions)
    {
        gControlOptions = sEditedControls;
        sIsUnsaved = true;
        BindPlayerControls();
    }
}

static void CloseControlsPage()
{
    ApplyEditedControls();
    SavePlayerOptions();
}

static void ResetControls()
{
    sEditedControls = {};
    ApplyEditedControls();
}

static void AskToResetControls()
{
    ShowConfirmBox(Names::kResetControlsQuestion, ResetControls);
}

static void InvertLook()
{
    gControlOptions.mInvertY = !gControlOptions.mInvertY;
    sEditedControls.mInvertY = gControlOptions.mInvertY;
    sIsUnsaved = true;
    SavePlayerOptions();
}

template <void (*Action)()>
static bool RunAction(bool showHelp)
{
    if (!showHelp)
    {
        Action();
    }
    return true;
}

void RegisterPlayerOptionCommands()
{
    sVolumes = sEditedVolumes = {};
    sEditedControls = {};
    sIsUnsaved = false;
    for (const Option &option : kOptions)
    {
        f32 *number = FindNumber(option, sEditedVolumes, sEditedControls);
        number ? RegisterFloatVariable(option.mVariable, number, 0, 1)
               : RegisterBoolVariable(option.mVariable, &(sEditedControls.*option.mSwitch));
    }
    RegisterCommand(u"Frontend.Options.Audio.OnInit", RunAction<OpenSoundPage>);
    RegisterCommand(u"Frontend.Options.Audio.OnUpdate", RunAction<ApplyEditedVolumes>);
    RegisterCommand(u"Frontend.Options.Audio.OnDeInit", RunAction<CloseSoundPage>);
    RegisterCommand(u"Frontend.Options.Audio.SetToDefaults", RunAction<ResetVolumes>);
    RegisterCommand(u"Frontend.Options.Controls.OnInit", RunAction<OpenControlsPage>);
    RegisterCommand(u"Frontend.Options.Controls.OnDeInit", RunAction<CloseControlsPage>);
    RegisterCommand(u"Frontend.Options.Controls.SetToDefaults", RunAction<AskToResetControls>);
    RegisterCommand(u"Player.ChangeInvertedLook", RunAction<InvertLook>);
}
}
