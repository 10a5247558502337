#pragma once

#include "core/types.h"

namespace Kovra
{
/// The player's settings for the controls. Sliders from 0 to 1.
struct ControlOptions
{
    bool operator==(const ControlOptions &other) const = default;

    bool mInvertY = false;
    bool mAutoCentreView = false;
    f32 mSensitivityX = 0.5f, mSensitivityY = 0.5f;
    f32 mAimSensitivityX = 0.5f, mAimSensitivityY = 0.5f; // through the scope
    f32 mBulletCams = 0.75f;                              // how often: 0 never, 1 whenever a shot can be shown
    bool mKeepsZoom = false;
    bool mAcceleratesMouse = true; // fast movements turn further than slow ones of the same length
    bool mSmoothsMouse = false;
    bool mVibrates = true; // the pad
    bool mReloads = true;  // an empty weapon is loaded by itself
};
extern ControlOptions gControlOptions;
}
