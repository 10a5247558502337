#pragma once

// The sun's shadows: six maps of growing width, one behind the other along the view. The nearest one shows every
// strap, the last one whole hills.
//
// A map is drawn a little wider than it has to be, and then kept until the camera has left that margin. Moving things
// are drawn into a copy in each frame.
//
// Main thread, within a frame.

#include "core/maths/matrix.h"
#include "platform/graphics/graphics.h"

namespace Kovra
{
struct RenderLight;

inline constexpr u32 kShadowCascades = 6;

/// Same layout as in shaders/render/sunlight.hlsl.
struct SunShadowParams
{
    Vector4 mKernel[2]; // three places around a texel, as fractions of a map
    Matrix4 mWorldToSun;
    Vector4 mCascades[kShadowCascades]; // the middle in the sun's space, 1 / half its width
    Vector4 mBlur[kShadowCascades];     // of the kernel, in x
    f32 mReach = 0;                     // metres towards the sun within which things cast shadows
    f32 mMapSize = 1;                   // texels
};

/// Overrides of a level, whatever its sun. 0 metres: the default distance; a strength below 0: the sun's own.
struct SunShadowSettings
{
    f32 mStrength = -1; // 0 to 1
    f32 mDistance = 0;  // metres from the camera
};
void SetSunShadowSettings(const SunShadowSettings &settings);
const SunShadowSettings &GetSunShadowSettings();

/// Returns 0 to 1; 0 without shadows.
f32 GetSunShadowStrength(const RenderLight &sun);

/// Render pass: updates the maps.
void RenderSunShadows();

/// Returns the maps of this frame, or null without a sun that casts shadows.
TextureView *GetSunShadowMaps();
const SunShadowParams &GetSunShadowParams();

/// Call it when the level is unloaded: the maps are redrawn.
void ForgetSunShadows();

/// Released with the device.
void FreeSunShadows();
}
