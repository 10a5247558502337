/*
 * Holds the display settings twice: those in force, and a copy that menus edit through console
 * variables. A set of marks, shared by both, records which options have changed; Apply hands the
 * marked ones to the renderer and clears their marks. Presets are written into the edited copy
 * only, and after each Apply that copy is compared with the presets to find which one it matches.
 * Start-up first fills in defaults and registers the variables and hooks; the stored settings are
 * loaded and applied in a later step.
 */
#include "render/core/display_settings.h"

#include "core/console/registry.h"
#include "core/startup/command_line.h"
#include "core/streams/record_fields.h"
#include "core/window/main_window.h"
#include "platform/window/window.h"
#include "render/core/display.h"
#include "render/core/options.h"
#include "render/core/stereo.h"
#include "resources/textures/texture_loading.h"

#include <utility>

namespace Kovra
{
namespace
{
/// The options that wait for the next Apply.
struct Changes
{
    // Marks start as true, so the first Apply after a reset passes on every option that has one.
    bool mTextureDetail = true;
    bool mShadowDetail = true;
    bool mAnisotropicFiltering = true;
    bool mAmbientOcclusion = true;
    bool mVerticalSync = true;
    bool mAntiAliasing = true;
    bool mDrawDistance = true;
    bool mMotionBlur = true;
    bool mReduceMouseLag = true;
    bool mComputeShaders = true;
    bool mStereo = true;
    bool mStereoWhenScoped = true;
    bool mStereoStrength = true;
    bool mAdvancedShadows = true;
    bool mSupersampling = true;
    // The exception: with this mark set, the first Apply would put a preset over options that were
    // chosen one by one.
    bool mPreset = false;
};

// The options that a preset decides. A field added here also needs a line in CopyPreset and a mark
// in ApplyPreset; detection follows by itself, because it uses CopyPreset.
struct Preset
{
    u32 mShadowDetail;
    u32 mTextureDetail;
    u32 mAntiAliasing;
    u32 mDrawDistance;
    u32 mAnisotropicFiltering;
    bool mMotionBlur;
    bool mAmbientOcclusion;
};

// By DetailPreset
constexpr Preset kPresets[kPresetCustom] = {
    {0, 0, 1, 0, 1, false, false},
    {1, 1, 2, 1, 4, true, true},
    {2, 2, 3, 2, 8, true, true},
    {3, 3, 3, 3, 16, true, true},
};

constexpr u32 kProfileVersion = 3;
constexpr u32 kHighestLevel = 3;
}

DisplaySettings gDisplaySettings;
DisplaySettings gEditedDisplaySettings;
i32 gSelectedResolution = 0;

static Changes sChanges;
// Static, because a console variable and pages read it by address.
static bool sHasStereo = false;

// Presets

static void CopyPreset(const Preset &preset, DisplayOptions &settings)
{
    settings.mShadowDetail = preset.mShadowDetail;
    settings.mTextureDetail = preset.mTextureDetail;
    settings.mAntiAliasing = preset.mAntiAliasing;
    settings.mDrawDistance = preset.mDrawDistance;
    settings.mAnisotropicFiltering = preset.mAnisotropicFiltering;
    settings.mMotionBlur = preset.mMotionBlur;
    settings.mAmbientOcclusion = preset.mAmbientOcclusion;
}

// Changes the edited copy and marks its seven options; the renderer gets them with the next Apply.
// A number without a row in the table, such as the custom preset, changes nothing.
void ApplyPreset(u32 preset)
{
    if (preset < kPresetCustom)
    {
        CopyPreset(kPresets[preset], gEditedDisplaySettings);
        sChanges.mShadowDetail = sChanges.mTextureDetail = sChanges.mAntiAliasing = sChanges.mDrawDistance = true;
        sChanges.mAnisotropicFiltering = sChanges.mMotionBlur = sChanges.mAmbientOcclusion = true;
    }
}

static bool HasPreset(const DisplaySettings &settings, const Preset &preset)
{
    // Puts the preset over a copy: if the copy still equals the original, all seven options had
    // the preset's values already. The other fields are the same on both sides and can't affect
    // the result.
    DisplaySettings withPreset = settings;
    CopyPreset(preset, withPreset);
    return withPreset == settings;
}

// The first matching row wins. If none matches, the loop stops at kPresetCustom: a preset with
// only its motion blur switched off is a custom one.
void DetectPreset()
{
    u32 preset = 0;
    while (preset < kPresetCustom && !HasPreset(gEditedDisplaySettings, kPresets[preset]))
    {
        ++preset;
    }
    gEditedDisplaySettings.mPreset = preset;
}

// The settings

static void FitToMachine(DisplayOptions &options)
{
    // Also serves as the hook that resets defaults, so it handles the plain options and leaves the
    // preset number to ResetDefaults.
    const StartupOptions &startup = GetStartupOptions();
    options.mWidth = startup.mWidth;
    options.mHeight = startup.mHeight;
    // A resolution from the command line has precedence over the screen's. Without a window the
    // start-up values stay.
    if (!startup.mHasResolution && GetWindow())
    {
        GetWindow()->GetScreenSize(options.mWidth, options.mHeight);
    }
    // A software device is excluded even if it offers the feature level.
    options.mComputeShaders = IsFeatureLevel11() && !GraphicsDevice::IsSoftware();
    if (GraphicsDevice::IsSoftware())
    {
        CopyPreset(kPresets[kPresetLow], options);
    }
    // Marks everything but the preset, so the next Apply carries the new defaults to the renderer.
    sChanges = {};
}

// Three options keep their present values, everything else returns to its default. The new set is
// complete before it is assigned, so the three are read in time.
void DisplaySettings::ResetDefaults()
{
    *this = {.mTessellation = mTessellation,
             .mMorphologicalAntiAliasing = mMorphologicalAntiAliasing,
             .mSunlightCascades = mSunlightCascades};
    FitToMachine(*this);
    mPreset = GraphicsDevice::IsSoftware() ? kPresetLow : kPresetMedium;
}

static void SetDrawDistanceLevel(u32 level)
{
    if (level <= kHighestLevel)
    {
        // Level 0 gives a multiplier of 1 and level 3 one of 4. Higher levels leave it as it is.
        gGraphicsOptions.mLodMultiplier = static_cast<f32>(level + 1);
    }
}

// For options that are plain variables. The overload below is for those that need a function
// called, and ignores its result.
template <class Value>
static void ApplyChange(bool &isChanged, Value value, Value &option)
{
    // Reads the mark and clears it in one go, so a second Apply without new changes does nothing.
    if (std::exchange(isChanged, false))
    {
        option = value;
    }
}

template <class Value, class Result>
static void ApplyChange(bool &isChanged, Value value, Result (*set)(Value))
{
    if (std::exchange(isChanged, false))
    {
        set(value);
    }
}

void DisplaySettings::Apply() const
{
    GraphicsOptions &options = gGraphicsOptions;
    // Brightness has no mark and is set every time.
    SetGamma(mBrightness);
    ApplyChange(sChanges.mTextureDetail, mTextureDetail, SetTextureDetail);
    ApplyChange(sChanges.mShadowDetail, mShadowDetail, options.mShadowDetail);
    ApplyChange(sChanges.mAnisotropicFiltering, mAnisotropicFiltering, SetMaxAnisotropy);
    ApplyChange(sChanges.mAmbientOcclusion, mAmbientOcclusion, options.mUseSSAO);
    ApplyChange(sChanges.mVerticalSync, mVerticalSync, options.mUseVSync);
    ApplyChange(sChanges.mAntiAliasing, mAntiAliasing, options.mAntiAliasing);
    ApplyChange(sChanges.mDrawDistance, mDrawDistance, SetDrawDistanceLevel);
    ApplyChange(sChanges.mMotionBlur, mMotionBlur, options.mUseMotionBlur);
    ApplyChange(sChanges.mReduceMouseLag, mReduceMouseLag, options.mSyncToGpu);
    ApplyChange(sChanges.mComputeShaders, mComputeShaders, options.mUseComputeShaders);
    ApplyChange(sChanges.mStereo, mStereo, options.mUseStereo);
    ApplyChange(sChanges.mStereoWhenScoped, mStereoWhenScoped, options.mUseStereoWhenScoped);
    ApplyChange(sChanges.mStereoStrength, mStereoStrength, options.mStereoStrength);
    // The cast is needed because Value is deduced from both the option and the function's
    // parameter, and the two must agree.
    ApplyChange(sChanges.mAdvancedShadows, static_cast<i32>(mAdvancedShadows), SetShadowFiltering);
    ApplyChange(sChanges.mSupersampling, mSupersampling, SetSupersamplingLevel);
    ApplyChange(sChanges.mPreset, mPreset, ApplyPreset); // last: the options that it marks are not in this set yet
    // Looks at the edited copy, even when Apply was called on the current settings.
    DetectPreset();
}

// The record is a version and a brightness; version 2 has the display options behind them. An
// unknown version ends the transfer at once, and the brightness stays as it was.
void DisplaySettings::TransferFields(RecordFields &fields) const
{
    constexpr u32 kVersionWithOptions = 2;
    // Seven numbers of 4 bytes and six switches of 1 byte: 34 bytes to pass over.
    constexpr u32 kOptionsSize = 7 * sizeof(u32) + 6;
    const u32 version = fields.Value(kProfileVersion);
    if (version == 0 || version > kProfileVersion)
    {
        return;
    }
    const f32 brightness = fields.Value(mBrightness);
    fields.Unused(version == kVersionWithOptions ? kOptionsSize : 0);
    // Tested after the skipped bytes, so a record that breaks off within them is refused as well.
    // A value outside 0 to 1 also leaves the present brightness, and so does one that isn't a
    // number, because both comparisons fail.
    fields.Set(mBrightness, !fields.HasFailed() && brightness >= 0 && brightness <= 1 ? brightness : mBrightness);
}

// Start-up

static void RegisterSwitch(const char16_t *name, bool &value, bool *outChanged)
{
    // The variable is given the address of the mark that Apply tests. Null is for options that
    // Apply doesn't pass on.
    RegisterBoolVariable(name, &value)->mChanged = outChanged;
}

static void RegisterLevel(const char16_t *name, u32 &value, bool *outChanged, i32 least = 0, i32 most = kHighestLevel)
{
    // The registry takes signed numbers. Signed and unsigned share their representation from 0
    // upwards, and no range used here goes below 0.
    RegisterIntVariable(name, reinterpret_cast<i32 *>(&value), least, most)->mChanged = outChanged;
}

static void RegisterDisplayOptionVariables()
{
// The u prefix carries over to the plain literal beside it, so the joined name is a UTF-16 string.
#define NAME(option) u"Frontend.Options.Display." option
    // The variables point at the fields of this global object, so assigning a whole set to it
    // changes what they show, but sets no marks.
    DisplaySettings &edited = gEditedDisplaySettings;
    RegisterFloatVariable(NAME("Brightness"), &edited.mBrightness, 0, 1);
    RegisterLevel(NAME("TextureDetails"), edited.mTextureDetail, &sChanges.mTextureDetail);
    RegisterLevel(NAME("ShadowQuality"), edited.mShadowDetail, &sChanges.mShadowDetail);
    RegisterLevel(NAME("AnisotropicFiltering"), edited.mAnisotropicFiltering, &sChanges.mAnisotropicFiltering, 1, 16);
    RegisterSwitch(NAME("AmbientOcclusion"), edited.mAmbientOcclusion, &sChanges.mAmbientOcclusion);
    RegisterSwitch(NAME("VerticalSync"), edited.mVerticalSync, &sChanges.mVerticalSync);
    RegisterSwitch(NAME("Tessellation"), edited.mTessellation, nullptr);
    RegisterLevel(NAME("FXAAQuality"), edited.mAntiAliasing, &sChanges.mAntiAliasing);
    RegisterSwitch(NAME("MotionBlur"), edited.mMotionBlur, &sChanges.mMotionBlur);
    RegisterSwitch(NAME("MLAA"), edited.mMorphologicalAntiAliasing, nullptr);
    RegisterLevel(NAME("CSMSunlightShadows"), edited.mSunlightCascades, nullptr);
    RegisterLevel(NAME("DrawDistance"), edited.mDrawDistance, &sChanges.mDrawDistance);
    RegisterSwitch(NAME("ReduceMouseLag"), edited.mReduceMouseLag, &sChanges.mReduceMouseLag);
    RegisterLevel(NAME("GraphicDetail"), edited.mPreset, &sChanges.mPreset);
    RegisterSwitch(NAME("Stereo3D"), edited.mStereo, &sChanges.mStereo);
    RegisterSwitch(NAME("Stereo3DScoped"), edited.mStereoWhenScoped, &sChanges.mStereoWhenScoped);
    RegisterSwitch(NAME("ComputeShader"), edited.mComputeShaders, &sChanges.mComputeShaders);
    RegisterBoolVariable(NAME("IsStereo3DAvalible"), &sHasStereo)->mReadOnly = true; // pages spell it so
    RegisterFloatVariable(NAME("Stereo3DStrength"), &edited.mStereoStrength, 0, 1.2f)->mChanged =
        &sChanges.mStereoStrength;
    RegisterIntVariable(NAME("SelectedResolution"), &gSelectedResolution, 0, 50);
    RegisterLevel(NAME("AdvancedShadows"), edited.mAdvancedShadows, &sChanges.mAdvancedShadows);
    RegisterLevel(NAME("Supersampling"), edited.mSupersampling, &sChanges.mSupersampling, 0, 2);
#undef NAME
}

/// The file was read into the current settings.
static void ApplyStoredSettings(const DisplayOptions &)
{
    // Copied before Apply, which ends by detecting the preset from the edited copy. The number
    // found there is then taken back, so that both sets agree.
    gEditedDisplaySettings = gDisplaySettings;
    gDisplaySettings.Apply();
    gDisplaySettings.mPreset = gEditedDisplaySettings.mPreset;
}

/// Full screen shows no more than the screen has, so a larger picture would only be slow. It stays stored, for the
/// larger screen on which the player has chosen it.
static bool SetStoredResolution(i32 width, i32 height)
{
    i32 widest = width;
    i32 highest = height;
    // In a window, or with a resolution from the command line, the limits stay equal to the wanted
    // size, so it always fits.
    if (IsFullScreen() && GetWindow() && !GetStartupOptions().mHasResolution)
    {
        GetWindow()->GetScreenSize(widest, highest);
    }
    const bool fits = width <= widest && height <= highest;
    // If either side is too large, both are replaced: 2560 x 1440 on a screen of 1920 x 1080
    // becomes 1920 x 1080.
    return fits ? ResizeRenderTarget(width, height) : ResizeRenderTarget(widest, highest);
}

void StartDisplaySettings()
{
    // Emptied first, because ResetDefaults keeps three options, which would otherwise survive from
    // an earlier start in the same process.
    gDisplaySettings = {};
    gDisplaySettings.ResetDefaults();
    gEditedDisplaySettings = gDisplaySettings;
    gSelectedResolution = 0;
    // Found before the hooks are set, since they receive a copy of the value.
    sHasStereo = HasStereoScreen();
    RegisterDisplayOptionVariables();
    SetDisplaySettingsHooks({.mHasStereo = sHasStereo,
                             .mHasComputeShaders = IsFeatureLevel11(),
                             .mResetDefaults = FitToMachine,
                             .mApply = ApplyStoredSettings,
                             .mSetResolution = SetStoredResolution});
}

void StopDisplaySettings()
{
    // Empties all hooks, so that none leads back here after the stop.
    SetDisplaySettingsHooks({});
}

void LoadDisplaySettings()
{
    // Gives every option a value before the file is read, and marks them all for Apply.
    gDisplaySettings.ResetDefaults();
    if (!ReadDisplaySettingsFile(gDisplaySettings))
    {
        // The size that was stored can't be had, and isn't to be stored again.
        GetRenderSize(gDisplaySettings.mWidth, gDisplaySettings.mHeight);
    }
    // Has to precede Apply, whose preset detection reads the edited copy. Menus then begin with
    // the settings that were loaded.
    gEditedDisplaySettings = gDisplaySettings;
    gDisplaySettings.Apply(); // on the first start nothing is stored, but what menus show must be what is drawn
}
}
