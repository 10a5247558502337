#pragma once

// Pictures that face the camera and add their light to the scene. Whoever has them adds those of a pass and then draws
// them all.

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

/// False when there are too many: draw them first.
[[nodiscard]] bool AddGlowQuad(const GlowQuad &quad);
/// Within a pass.
void DrawGlowQuads();

// With the device.
void CreateGlowResources();
void ReleaseGlowResources();
}
