#pragma once

// Which lights reach something that the current view sees.

#include "core/containers/dynamic_array.h"
#include "render/lights/render_light.h"

namespace Kovra
{
struct RenderView;

struct VisibleLight
{
    const RenderLight *mLight;
    f32 mDistanceFade; // 0 to 1
    f32 mShadowFade;   // 0 to 1; 0: no shadow
};

/// Valid from the culling pass to the end of the lighting pass.
struct VisibleLights
{
    DynamicArray<VisibleLight> mPointLights;
    DynamicArray<VisibleLight> mProjectedLights;
    const RenderLight *mSun = nullptr;
};

void LightCullingPass();
const VisibleLights &GetVisibleLights();
/// Keeps the memory for the next frame.
void FreeVisibleLights();

/// By the view's planes and by what hides its box.
bool IsLightVisible(RenderLight &light);

/// How large a sphere at the light's place looks: 1 is the height of the picture.
f32 LightScreenSize(const RenderLight &light, f32 radius, const RenderView &view);

/// What a view sees, as a frustum whose near corners all lie at the camera.
VolumeCorners BuildViewPyramid(const RenderView &view);
/// Exact for any two frusta or boxes. Those that touch overlap.
bool VolumesOverlap(const VolumeCorners &a, const VolumeCorners &b);
}
