#pragma once

// Creates textures from a function that describes the surface at each place.

#include "core/maths/vector.h"

#include <vector>

namespace Kovra
{
class Stream;

struct Texel
{
    Vector3 mColour; // linear
    f32 mHeight = 0; // metres above the surface
    f32 mAlpha = 1;
};

/// u and v run from 0 to 1, v downwards. Any thread.
using TexelPainter = Texel (*)(const Vector2 &uv);

struct ComputedTexture
{
    TexelPainter mPaint = nullptr;
    u32 mSide = 256;        // texels, a power of two
    f32 mMetres = 1;        // width that it covers; 0: a picture of a single thing, without relief
    bool mHasHoles = false; // alpha is tested: thin parts mustn't vanish in the distance
};

/// Writes the texture with all mip levels. Baked light has no direction, so the colours also include the relief, lit
/// from above. name, normalsName: null to leave out that picture.
void WriteComputedTexture(Stream &file, const ComputedTexture &texture, const char *name, const char *normalsName);

enum class TexelStorage : u8
{
    Colours,         // unchanged
    Directions,      // unchanged, but not colours
    SmallColours,    // compressed; alpha is only hole or solid
    SmallDirections, // x and y only
    SmallNumbers,    // x only
};

/// Writes a square of linear texels, row by row, with all mip levels. hasHoles: see ComputedTexture.
void WriteTexels(Stream &file, const char *name, std::vector<Vector4> texels, bool hasHoles, TexelStorage storage);
}
