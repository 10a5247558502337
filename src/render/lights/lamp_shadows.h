#pragma once

// Shadows of lamps. Only a few throw any: those that look largest among the ones whose light falls on something that is
// seen. Each has maps of its own, which are kept while neither the lamp nor the world around it changes.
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

/// Pass: draws the maps of this frame.
void RenderLampShadows();
LampShadow GetLampShadow(const RenderLight &light);

/// 0 to 1: how much of its light to draw. None while it has no shadow and would only be seen through walls.
f32 GetLampGlow(const RenderLight &light);

/// The level has gone, or the device.
void FreeLampShadows();
}
