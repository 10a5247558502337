#include "data/fonts/painting.h"

#include "core/maths/scalar.h"
#include "core/text/format.h"
#include "resources/textures/dds.h"
#include "resources/textures/texture_files.h"

#include <algorithm>

namespace Kovra
{
void Painting::Draw(const PenDrawing &drawing, const Vector4 &colour, u32 left, u32 top, u32 size)
{
    const f32 unit = 1000.0f / static_cast<f32>(size);
    const DistanceField field = MakeDistanceField(drawing, size, size, 0, 1000, unit, unit / 2);
    for (u32 i = 0; i < size * size; ++i)
    {
        Blend(left + i % size, top + i / size, colour, static_cast<f32>(field.mTexels[i]) / 255);
    }
}

Painting Painting::MakeHalfSize() const
{
    Painting half(std::max(mWidth / 2, 1u), std::max(mHeight / 2, 1u));
    for (u32 i = 0; i < half.mTexels.size(); ++i)
    {
        for (u32 part = 0; part < 4; ++part)
        {
            const u32 x = std::min(i % half.mWidth * 2 + part % 2, mWidth - 1);
            const u32 y = std::min(i / half.mWidth * 2 + part / 2, mHeight - 1);
            half.mTexels[i] = half.mTexels[i] + mTexels[y * mWidth + x] * 0.25f;
        }
    }
    return half;
}

static void AppendBytes(std::vector<u8> &bytes, const std::vector<Vector4> &texels)
{
    for (const Vector4 &texel : texels)
    {
        const f32 scale = texel.w > 0 ? 1 / texel.w : 0;
        for (const f32 value : {texel.z * scale, texel.y * scale, texel.x * scale, texel.w})
        {
            bytes.push_back(static_cast<u8>(ClampToUnit(value) * 255 + 0.5f));
        }
    }
}

std::vector<u8> Painting::MakePlainPicture(const Vector2 &leftTop, f32 texelsPerPixel, u32 width, u32 height) const
{
    char header[32];
    const u32 headerSize = FormatString(header, sizeof(header), "P6 %u %u 255\n", width, height);
    std::vector<u8> picture(header, header + headerSize);
    const auto findTexel = [texelsPerPixel](u32 pixel, f32 start, u32 size)
    { return std::min(static_cast<u32>(start + static_cast<f32>(pixel) * texelsPerPixel), size); };
    for (u32 pixel = 0; pixel < width * height; ++pixel)
    {
        const u32 left = findTexel(pixel % width, leftTop.x, mWidth - 1);
        const u32 right = findTexel(pixel % width + 1, leftTop.x, mWidth);
        const u32 top = findTexel(pixel / width, leftTop.y, mHeight - 1);
        const u32 bottom = findTexel(pixel / width + 1, leftTop.y, mHeight);
        Vector4 sum;
        for (u32 y = top; y < bottom; ++y)
        {
            for (u32 x = left; x < right; ++x)
            {
                sum = sum + mTexels[y * mWidth + x];
            }
        }
        const f32 scale = 1 / static_cast<f32>((right - left) * (bottom - top));
        for (const f32 value : {sum.x * scale, sum.y * scale, sum.z * scale})
        {
            picture.push_back(static_cast<u8>(ClampToUnit(value) * 255 + 0.5f));
        }
    }
    return picture;
}

void Painting::Write(Stream &file, const char *name) const
{
    std::vector<u8> bytes;
    AppendBytes(bytes, mTexels);
    u32 mips = 1;
    Painting smaller(0, 0);
    for (const Painting *level = this; level->mTexels.size() > 1; level = &smaller, ++mips)
    {
        smaller = level->MakeHalfSize();
        AppendBytes(bytes, smaller.mTexels);
    }
    WriteTextureResource(file, name, {.mWidth = mWidth, .mHeight = mHeight, .mMips = mips, .mPixels = bytes});
}
}
