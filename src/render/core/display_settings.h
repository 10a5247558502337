#pragma once

// The display options that the player has chosen. There are two sets of them: the current one, which is stored in
// "Settings.ini" and applied to the renderer, and a copy that menus edit through the console variables
// "Frontend.Options.Display.". A variable that changes marks its option, and only marked options are applied.
//
//     gEditedDisplaySettings = gDisplaySettings;    a page opens
//     ... its widgets set the variables
//     gDisplaySettings = gEditedDisplaySettings;
//     gDisplaySettings.Apply();                     the player sees them
//     WriteDisplaySettingsFile(gDisplaySettings);   and keeps them
//
// Main thread, between frames.

#include "core/startup/settings_file.h"

namespace Kovra
{
class RecordFields;

/// Sets the detail of shadows and textures, anti-aliasing, draw distance, anisotropic filtering, motion blur and
/// ambient occlusion at once.
enum DetailPreset : u32
{
    kPresetLow,
    kPresetMedium,
    kPresetHigh,
    kPresetUltra,
    kPresetCustom, // none of them
};

struct DisplaySettings : DisplayOptions
{
    /// Sets the defaults for this machine and marks all options as changed.
    void ResetDefaults();

    /// Applies the brightness and the changed options to the renderer, but not the resolution. A newly chosen preset is
    /// applied to the edited copy, and so reaches the renderer with the next call.
    void Apply() const;

    /// For the player's profile, which holds the brightness only.
    void TransferFields(RecordFields &fields) const;

    bool operator==(const DisplaySettings &other) const = default;

    u32 mPreset = kPresetMedium;
    u32 mConfirmSeconds = 15; // until a new resolution is reverted unless the player confirms it

    // Menus may show these, but they have no effect.
    bool mTessellation = false;
    bool mMorphologicalAntiAliasing = false;
    u32 mSunlightCascades = 0;
};
extern DisplaySettings gDisplaySettings;
extern DisplaySettings gEditedDisplaySettings;

/// "Frontend.Options.Display.SelectedResolution": an index into GetMenuModes.
extern i32 gSelectedResolution;

/// Start-up, after the renderer: sets the defaults, registers their console variables and connects the settings file.
void StartDisplaySettings();
void StopDisplaySettings();

/// Reads the settings file and applies it with its resolution.
void LoadDisplaySettings();

// These change the edited copy.
void ApplyPreset(u32 preset); ///< Custom and unknown presets change nothing.
void DetectPreset();
}
