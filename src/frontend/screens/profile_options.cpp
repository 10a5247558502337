#include "frontend/screens/profile_options.h"

#include "audio/mixer/categories.h"
#include "core/console/registry.h"
#include "core/input/key_codes.h"
#include "frontend/screens/old_options.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/key_commands.h"
#include "online/profile/local_options.h"
#include "online/profile/player_profile.h"
#include "online/profile/profile_files.h"
#include "play/game_settings.h"
#include "play/save_requests.h"
#include "resources/blueprints/input_bindings.h"

#include <cmath>
#include <iterator>

namespace Kovra
{
/// Where the key of each of our commands is stored, in their order (game/moves/player/key_commands.h).
static constexpr u8 kStoredKeys[] = {0,  1, 3, 2,  5,  4,  6,  37, 14, 16, 15, 26,
                                     10, 7, 8, 38, 30, 28, 17, 18, 42, 34, 23, 24};
static_assert(std::size(kStoredKeys) == kKeyCommandCount);

static constexpr u32 kMostBulletCams = 4;

static_assert(LocalOptions::kVolumeCount == kVolumeOptionCount);

// Keys that are as the data have them aren't chosen: they follow the data.

static void ApplyKeys()
{
    gControlChoice = {};
    gControlChoice.mPadLayout =
        gLocalOptions.mPadLayout < ControlChoice::kPadLayouts ? static_cast<i32>(gLocalOptions.mPadLayout) : 0;
    for (u32 command = 0; command < kKeyCommandCount && gLocalOptions.mHasKeys; ++command)
    {
        const u32 key = gLocalOptions.mKeys[kStoredKeys[command]];
        if (key != GetCommandKey(command))
        {
            SetCommandKey(command, key);
        }
    }
    BindPlayerControls();
}

static void ApplyDifficulty()
{
    const DifficultyChoice &choice = gPlayerProfile.mDifficulty;
    GameRuleOptions &options = gGameSettings.mOptions;
    if (choice.mPreset != 0)
    {
        SetDifficultyPreset(options, choice.mPreset);
        return;
    }
    SetAIDifficulty(options, choice.mAi);
    SetWeaponDifficulty(options, choice.mWeapons);
    SetTacticalDifficulty(options, choice.mTactics);
    options.mDifficulty = 0;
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
    };
    ApplyKeys();
    ApplyDifficulty();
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
    gLocalOptions.mPadLayout = static_cast<u32>(gControlChoice.mPadLayout);
    gLocalOptions.mHasKeys = true;
    for (u32 command = 0; command < kKeyCommandCount; ++command)
    {
        gLocalOptions.mKeys[kStoredKeys[command]] = GetCommandKey(command);
    }
    gPlayerProfile.mOptions.mKeepsScopeZoom = gControlOptions.mKeepsZoom;
    gPlayerProfile.mOptions.mVibrates = gControlOptions.mVibrates;
    gPlayerProfile.mBulletCamFrequency = static_cast<u32>(std::lround(gControlOptions.mBulletCams * kMostBulletCams));

    const GameRuleOptions &options = gGameSettings.mOptions;
    gPlayerProfile.mDifficulty = {
        options.mDifficulty, options.mAiDifficulty, options.mWeaponDifficulty, options.mTacticalDifficulty};
    ChangeProfile(ProfileFile::LocalOptions);
    ChangeProfile(ProfileFile::Settings);
}

// Commands

template <SaveRequest kRequest>
static bool Post(bool showHelp)
{
    if (!showHelp)
    {
        PostSaveRequest(kRequest);
    }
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
    RegisterCommand(u"Profile.CMD.IsSaveInProgress", [](bool showHelp) { return showHelp; });
}
}
