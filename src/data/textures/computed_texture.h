#pragma once

// Makes textures of a function that says what a surface is like at each place.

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
    f32 mMetres = 1;        // that it covers; 0: a picture of one thing, without relief
    bool mHasHoles = false; // alpha is tested: what is there mustn't thin out in the distance
};

/// With all mip levels. Baked light has no direction, so the colours also show the relief, as if lit from above.
/// name, normalsName: null for no such picture.
void WriteComputedTexture(Stream &file, const ComputedTexture &texture, const char *name, const char *normalsName);

enum class TexelStorage : u8
{
    Colours,         // as they are
    Directions,      // the same, not for the eye
    SmallColours,    // compressed; alpha is a hole or none
    SmallDirections, // x and y alone
    SmallNumbers,    // x alone
};

/// A square of linear texels, row by row, with all smaller levels. hasHoles: as above.
void WriteTexels(Stream &file, const char *name, std::vector<Vector4> texels, bool hasHoles, TexelStorage storage);
}
