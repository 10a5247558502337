#pragma once

// Shadows of lamps. Only a few lamps cast them: those that look largest among the ones that light something visible.
// Each has its own maps, which are kept while neither the lamp nor the world around it changes.
//
// Main thread, within a frame.

#include "core/maths/vector.h"

namespace Kovra
{
class TextureView;
struct RenderLight;

struct LampShadow
{
    TextureView *mMap = nullptr; // a cube, or flat for a projected light. Null: no shadow
    f32 mStrength = 0;           // 0 to 1
    Vector2 mDepthProjection;    // of a cube: depth = x + y / distance along the face's axis
};

/// Render pass: draws the maps of this frame.
void RenderLampShadows();
LampShadow GetLampShadow(const RenderLight &light);

/// Returns 0 to 1: how much of its light to draw. 0 while it has no shadow and would only be seen through walls.
f32 GetLampGlow(const RenderLight &light);

/// Call it when the level is unloaded and before the device is released.
void FreeLampShadows();
}
