#pragma once

// Billboards that add their light to the scene. Add those of a pass, then draw them all.

#include "core/maths/vector.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
struct GlowQuad
{
    Vector3 mCentre;
    f32 mHalfSize = 1;
    Vector3 mColour;    // linear
    f32 mSoftRange = 0; // metres in front of a surface over which it fades out; 0: it is cut off there
    f32 mMostFog = 1;   // the share of its light that fog may take
    i32 mTexture = kNoTexture;
};

/// Returns false if there are too many: draw them first.
[[nodiscard]] bool AddGlowQuad(const GlowQuad &quad);
/// Within a pass.
void DrawGlowQuads();

// Created and released with the device.
void CreateGlowResources();
void ReleaseGlowResources();
}
