#pragma once

// Finds the lights that reach something in the current view.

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
/// Clears the lists, but keeps their memory for the next frame.
void FreeVisibleLights();

/// Tests the light's box against the view's planes and the occlusion buffer.
bool IsLightVisible(RenderLight &light);

/// Returns the size on the screen of a sphere at the light's position: 1 is the height of the picture.
f32 LightScreenSize(const RenderLight &light, f32 radius, const RenderView &view);

/// Returns the frustum of a view, with all near corners at the camera.
VolumeCorners BuildViewPyramid(const RenderView &view);
/// Exact for any two frusta or boxes. Touching ones overlap.
bool VolumesOverlap(const VolumeCorners &a, const VolumeCorners &b);
}
