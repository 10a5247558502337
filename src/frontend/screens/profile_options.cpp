#include "frontend/screens/profile_options.h"

#include "audio/mixer/categories.h"
#include "core/console/registry.h"
#include "frontend/screens/difficulty.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/key_commands.h"
#include "gui/draw2d/captions.h"
#include "play/save_requests.h"
#include "play/subtitle.h"
#include "resources/blueprints/input_bindings.h"
#include "saves/profile/local_options.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
static constexpr u32 kMostBulletCams = 4;

static_assert(LocalOptions::kVolumeCount == kVolumeOptionCount);

// Keys that equal the data's defaults don't count as chosen, so that they follow the data.

static void ApplyKeys()
{
    gControlChoice = {};
    gControlChoice.mPadLayout =
        gLocalOptions.mPadLayout < ControlChoice::kPadLayouts ? static_cast<i32>(gLocalOptions.mPadLayout) : 0;
    SetPadButtons(gLocalOptions.mPadButtons);
    for (u32 command = 0; command < kKeyCommandCount; ++command)
    {
        const u32 number = GetStoredKeyNumber(command);
        if (number < gLocalOptions.mChosenKeys && gLocalOptions.mKeys[number] != GetCommandKey(command))
        {
            SetCommandKey(command, gLocalOptions.mKeys[number]);
        }
    }
    BindPlayerControls();
}

void ApplyProfileOptions()
{
    const GamePreferences &options = gPlayerProfile.mOptions;
    gControlOptions = {
        .mInvertY = gLocalOptions.mInvertsY,
        .mAutoCentreView = gLocalOptions.mCentresView,
        .mSensitivityX = gLocalOptions.mSensitivity[0],
        .mSensitivityY = gLocalOptions.mSensitivity[1],
        .mAimSensitivityX = gLocalOptions.mAimSensitivity[0],
        .mAimSensitivityY = gLocalOptions.mAimSensitivity[1],
        .mBulletCams = static_cast<f32>(gPlayerProfile.mBulletCamFrequency) / kMostBulletCams,
        .mKeepsZoom = options.mKeepsScopeZoom,
        .mAcceleratesMouse = gLocalOptions.mAcceleratesMouse,
        .mSmoothsMouse = gLocalOptions.mSmoothsMouse,
        .mVibrates = options.mVibrates,
        .mReloads = gLocalOptions.mReloads,
    };
    SetSubtitlesWanted(options.mHasSubtitles, options.mHasDialogueSubtitles);
    SetCaptionsShown(options.mHasSubtitles);
    ApplyKeys();
    TakeDifficultyFromProfile();
    ApplyVolumeOptions(gLocalOptions.mVolumes);
}

void KeepProfileOptions()
{
    gLocalOptions.mInvertsY = gControlOptions.mInvertY;
    gLocalOptions.mCentresView = gControlOptions.mAutoCentreView;
    gLocalOptions.mSensitivity[0] = gControlOptions.mSensitivityX;
    gLocalOptions.mSensitivity[1] = gControlOptions.mSensitivityY;
    gLocalOptions.mAimSensitivity[0] = gControlOptions.mAimSensitivityX;
    gLocalOptions.mAimSensitivity[1] = gControlOptions.mAimSensitivityY;
    gLocalOptions.mAcceleratesMouse = gControlOptions.mAcceleratesMouse;
    gLocalOptions.mSmoothsMouse = gControlOptions.mSmoothsMouse;
    gLocalOptions.mReloads = gControlOptions.mReloads;
    gLocalOptions.mPadLayout = static_cast<u32>(gControlChoice.mPadLayout);
    std::copy(std::begin(gControlChoice.mPadButtons), std::end(gControlChoice.mPadButtons), gLocalOptions.mPadButtons);
    gLocalOptions.mChosenKeys = LocalOptions::kKeyCount;
    for (u32 command = 0; command < kKeyCommandCount; ++command)
    {
        gLocalOptions.mKeys[GetStoredKeyNumber(command)] = GetCommandKey(command);
    }
    gPlayerProfile.mOptions.mKeepsScopeZoom = gControlOptions.mKeepsZoom;
    gPlayerProfile.mOptions.mVibrates = gControlOptions.mVibrates;
    gPlayerProfile.mBulletCamFrequency = static_cast<u32>(std::lround(gControlOptions.mBulletCams * kMostBulletCams));
    ChangeProfile(ProfileFile::LocalOptions);
    ChangeProfile(ProfileFile::Settings);
}

// Commands

template <SaveRequest kRequest>
static bool Post()
{
    PostSaveRequest(kRequest);
    return true;
}

static void ReloadProfile()
{
    LoadProfile();
    ApplyProfileOptions();
}

void RegisterProfileCommands()
{
    SetSaveRequestHandler(SaveRequest::LoadProfile, ReloadProfile);
    RegisterCommand(u"Profile.CMD.Control.Save", Post<SaveRequest::StoreProfile>);
    RegisterCommand(u"Profile.CMD.Control.Load", Post<SaveRequest::LoadProfile>);
    RegisterCommand(u"Profile.CMD.IsSaveInProgress", [] { return false; });
}
}
