#pragma once

// The display options survive between runs in "Settings.ini", a text file that players also edit by hand.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// What the file holds. Levels count from 0, low or off, to 3.
struct DisplayOptions
{
    bool operator==(const DisplayOptions &other) const = default;

    i32 mWidth = 0; // pixels
    i32 mHeight = 0;
    bool mMotionBlur = true;
    bool mAmbientOcclusion = true;
    bool mVerticalSync = false;
    bool mReduceMouseLag = false;
    u32 mTextureDetail = 1;
    u32 mShadowDetail = 1;
    u32 mAntiAliasing = 2;
    u32 mDrawDistance = 1;
    u32 mAnisotropicFiltering = 4; // samples, 1 to 16
    f32 mBrightness = 0.5f;        // 0 to 1
    bool mStereo = false;
    bool mStereoWhenScoped = false;
    f32 mStereoStrength = 1; // 0 to 1.2
    bool mComputeShaders = false;
    u32 mAdvancedShadows = 0;
    u32 mSupersampling = 0; // to 2
};

/// What the file needs of the display's owners. They set it at start-up; what isn't set is left out.
struct DisplaySettingsHooks
{
    bool mHasStereo = false;         // else the options for it are not read
    bool mHasComputeShaders = false; // the same

    /// Options that fit this machine, to begin with.
    void (*mResetDefaults)(DisplayOptions &options) = nullptr;

    /// Brings the options to the screen.
    void (*mApply)(const DisplayOptions &options) = nullptr;

    bool (*mSetResolution)(i32 width, i32 height) = nullptr;
};
void SetDisplaySettingsHooks(const DisplaySettingsHooks &hooks);

/// Reads the options and brings them to the screen. A value that is missing or out of range leaves the default; a
/// resolution from the command line goes before the stored one. False when the resolution can't be set.
bool ReadDisplaySettingsFile(DisplayOptions &options);

/// The old file stays when the new one can't be written whole.
[[nodiscard]] bool WriteDisplaySettingsFile(const DisplayOptions &options);

/// Start-up: sets the stored resolution before anything is drawn.
void ApplyStartupResolution();
}
