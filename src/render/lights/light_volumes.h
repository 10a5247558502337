#pragma once

// The shapes that are drawn for lamps, so that only pixels near them are shaded. All are convex, and their corners run
// clockwise seen from outside. Within a frame, or holding the render lock.

#include "render/lights/render_light.h"

namespace Kovra
{
class Shader;
struct RenderView;

/// The shape that is drawn for one lamp in one view.
struct LightVolume
{
    enum class Shape : u8
    {
        Sphere,  // around PointParams' position
        Cone,    // around PointParams' position, with a round end
        ClipBox, // by PointParams' matrix
        Corners, // of a projected light
    };

    Shape mShape = Shape::Sphere;
    u32 mLevel = 0; // of detail, 0 is the finest
    // Slightly larger than the light's own, because the faces are flat.
    f32 mRadius = 0;
    f32 mHalfAngle = 0;
    /// True if the camera is inside, or so near that the near plane may clip the front.
    bool mHoldsCamera = false;
};

LightVolume ChooseLightVolume(const RenderLight &light, const RenderView &view);

/// Runs the pixel shader once for each pixel that shows something inside the volume, and for some more. The caller sets
/// constants, textures and blending.
void DrawLightVolume(const RenderLight &light, const LightVolume &volume, Shader *pixelShader);

// Created and released with the device.
void CreateLightVolumes();
void ReleaseLightVolumes();
}
