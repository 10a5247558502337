#pragma once

#include "core/types.h"

namespace Kovra
{
/// What the player's graphics options say about the frame. Read each frame, so they may change at any time; the
/// anisotropy counts from the next CreateSamplerStates on.
struct RenderOptions
{
    f32 mOutputGamma = 1; // exponent: below 1 is brighter
    bool mUseVSync = false;
    bool mSyncToGpu = false; // never more than two frames ahead of the graphics card: less delay behind the mouse
    u32 mMaxAnisotropy = 1;  // 1 to 16
    bool mUseParallaxMapping = true;
};
extern RenderOptions gRenderOptions;
}
