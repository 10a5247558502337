#pragma once

// Stores the display options in "Settings.ini", a text file that players also edit by hand.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// The file's contents. Levels are 0, low or off, to 3.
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

/// Functions that the display's owners set at start-up. Missing ones are skipped.
struct DisplaySettingsHooks
{
    bool mHasStereo = false;         // otherwise the stereo options aren't read
    bool mHasComputeShaders = false; // otherwise the options for compute shaders aren't read

    /// Sets defaults that suit this machine.
    void (*mResetDefaults)(DisplayOptions &options) = nullptr;

    /// Applies the options to the display.
    void (*mApply)(const DisplayOptions &options) = nullptr;

    bool (*mSetResolution)(i32 width, i32 height) = nullptr;
};
void SetDisplaySettingsHooks(const DisplaySettingsHooks &hooks);

/// Reads and applies the options. Values that are missing or out of range keep their defaults; a resolution from the
/// command line overrides the stored one. Returns false if the resolution can't be set.
bool ReadDisplaySettingsFile(DisplayOptions &options);

/// Keeps the old file if the new one can't be written completely.
[[nodiscard]] bool WriteDisplaySettingsFile(const DisplayOptions &options);

/// Start-up: sets the stored resolution before anything is drawn.
void ApplyStartupResolution();
}
