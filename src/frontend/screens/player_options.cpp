#include "frontend/screens/player_options.h"

#include "audio/mixer/categories.h"
#include "core/console/registry.h"
#include "frontend/online/page_commands.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/profile_options.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/key_commands.h"
#include "resources/blueprints/input_bindings.h"
#include "resources/data_names.h"
#include "saves/profile/local_options.h"
#include "saves/profile/profile_files.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct Volumes
{
    f32 mOptions[kVolumeOptionCount] = {1, 1, 1, 1};
};

/// A variable that pages edit. One of the three other members says where its value is.
struct Option
{
    const char16_t *mVariable;
    f32 ControlOptions::*mSlider = nullptr;
    bool ControlOptions::*mSwitch = nullptr;
    VolumeOption mVolume = kVolumeOptionCount;
};

#define AUDIO(name) u"Frontend.Options.Audio." name
#define CONTROLS(name) u"Frontend.Options.Controls." name
constexpr Option kOptions[] = {
    {.mVariable = AUDIO("MusicVolume"), .mVolume = kMusicVolume},
    {.mVariable = AUDIO("SFXVolume"), .mVolume = kEffectsVolume},
    {.mVariable = AUDIO("SpeechVolume"), .mVolume = kSpeechVolume},
    {.mVariable = AUDIO("VoiceVolume"), .mVolume = kVoiceChatVolume},
    {.mVariable = CONTROLS("InvertYAxis"), .mSwitch = &ControlOptions::mInvertY},
    {.mVariable = CONTROLS("AutoCentreView"), .mSwitch = &ControlOptions::mAutoCentreView},
    {.mVariable = CONTROLS("AutoReload"), .mSwitch = &ControlOptions::mReloads},
    {.mVariable = CONTROLS("XSensitivity"), .mSlider = &ControlOptions::mSensitivityX},
    {.mVariable = CONTROLS("YSensitivity"), .mSlider = &ControlOptions::mSensitivityY},
    {.mVariable = CONTROLS("XAimSensitivity"), .mSlider = &ControlOptions::mAimSensitivityX},
    {.mVariable = CONTROLS("YAimSensitivity"), .mSlider = &ControlOptions::mAimSensitivityY},
    {.mVariable = u"Profile.CMD.Control.UseMouseAcceleration", .mSwitch = &ControlOptions::mAcceleratesMouse},
    {.mVariable = u"Profile.CMD.Control.UseMouseSmoothing", .mSwitch = &ControlOptions::mSmoothsMouse},
};
#undef AUDIO
#undef CONTROLS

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

void SavePlayerOptions(bool areChanged)
{
    if (areChanged || sIsUnsaved)
    {
        KeepProfileOptions();
        sIsUnsaved = false;
    }
    SaveProfile();
}

// The sound page. Changes are heard at once.

static void ApplyEditedVolumes()
{
    if (!std::ranges::equal(sEditedVolumes.mOptions, gLocalOptions.mVolumes))
    {
        std::ranges::copy(sEditedVolumes.mOptions, gLocalOptions.mVolumes);
        ApplyVolumeOptions(gLocalOptions.mVolumes);
        sIsUnsaved = true;
    }
}

static void OpenSoundPage()
{
    std::ranges::copy(gLocalOptions.mVolumes, sEditedVolumes.mOptions);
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

// The controls page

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

/// Resets the controls, except for options on the pages of the game and of the keys.
static void ResetControls()
{
    sEditedControls = {.mAutoCentreView = gControlOptions.mAutoCentreView,
                       .mBulletCams = gControlOptions.mBulletCams,
                       .mKeepsZoom = gControlOptions.mKeepsZoom,
                       .mAcceleratesMouse = gControlOptions.mAcceleratesMouse,
                       .mSmoothsMouse = gControlOptions.mSmoothsMouse,
                       .mVibrates = gControlOptions.mVibrates};
    ApplyEditedControls();
    gControlChoice.mPadLayout = 0;
}

void ResetMouseOptions()
{
    constexpr ControlOptions kDefaults;
    sEditedControls = gControlOptions;
    sEditedControls.mAutoCentreView = kDefaults.mAutoCentreView;
    sEditedControls.mAcceleratesMouse = kDefaults.mAcceleratesMouse;
    sEditedControls.mSmoothsMouse = kDefaults.mSmoothsMouse;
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

void RegisterPlayerOptionCommands()
{
    sEditedVolumes = {};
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
    RegisterCommand(u"Profile.CMD.Control.PCMenuOpened", RunAction<OpenControlsPage>);
    RegisterCommand(u"Profile.CMD.Control.PCMenuClosed", RunAction<CloseControlsPage>);
    RegisterCommand(u"Player.ChangeInvertedLook", RunAction<InvertLook>);
}
}
