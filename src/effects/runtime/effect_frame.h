#pragma once

#include "core/maths/bounds.h"
#include "render/core/view.h"

namespace Kovra
{
/// A camera, as it was when the update began: passes may change the views while particles are still being moved.
struct EffectView
{
    Vector3 mPosition;
    Vector3 mRight, mDown, mForward;
    bool mIsActive = false;
};

/// Input of the running update. The main thread writes it before the workers begin.
struct EffectFrame
{
    f32 mSeconds = 0; // since the last update
    f32 mTime = 0;    // game time
    u32 mNumber = 0;  // of the update
    Vector3 mWind;
    u32 mViewCount = 0;
    EffectView mViews[kMaxViews];
};
extern EffectFrame gEffectFrame;
}
