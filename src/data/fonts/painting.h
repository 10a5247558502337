#pragma once

// A picture for menus and signs, painted in layers. Colours are display values from 0 to 1.

#include "core/maths/vector.h"
#include "data/fonts/pen.h"

namespace Kovra
{
class Stream;

/// From 0xRRGGBB.
constexpr Vector4 MakePaint(u32 rgb, f32 alpha = 1)
{
    return {static_cast<f32>(rgb >> 16 & 255) / 255,
            static_cast<f32>(rgb >> 8 & 255) / 255,
            static_cast<f32>(rgb & 255) / 255,
            alpha};
}

/// Transparent at first.
class Painting
{
public:
    Painting(u32 width, u32 height) : mWidth(width), mHeight(height), mTexels(width * height) {}

    u32 GetWidth() const { return mWidth; }
    u32 GetHeight() const { return mHeight; }

    /// Blends over the existing texel, by the colour's alpha times the coverage.
    void Blend(u32 x, u32 y, const Vector4 &colour, f32 coverage = 1)
    {
        const f32 alpha = colour.w * coverage;
        Vector4 &texel = mTexels[y * mWidth + x];
        texel = texel * (1 - alpha) + Vector4{colour.x, colour.y, colour.z, 1} * alpha;
    }

    /// Blends paint(u, v) over the whole picture. u and v run from 0 to 1.
    template <class Paint>
    void Cover(Paint &&paint)
    {
        for (u32 y = 0; y < mHeight; ++y)
        {
            for (u32 x = 0; x < mWidth; ++x)
            {
                Blend(x,
                      y,
                      paint((static_cast<f32>(x) + 0.5f) / static_cast<f32>(mWidth),
                            (static_cast<f32>(y) + 0.5f) / static_cast<f32>(mHeight)));
            }
        }
    }

    /// Draws a drawing of 1000 x 1000 units into a square of `size` texels.
    void Draw(const PenDrawing &drawing, const Vector4 &colour, u32 left, u32 top, u32 size);

    /// Returns a part of it with three bytes a pixel, for a plain picture file.
    std::vector<u8> MakePlainPicture(const Vector2 &leftTop, f32 texelsPerPixel, u32 width, u32 height) const;

    /// Writes it as a texture with all mip levels.
    void Write(Stream &file, const char *name) const;

private:
    Painting MakeHalfSize() const;

    u32 mWidth;
    u32 mHeight;
    std::vector<Vector4> mTexels; // colour times alpha, and alpha
};
}
