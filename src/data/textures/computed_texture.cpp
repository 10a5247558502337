/*
 * Paints a square texture from a function, bakes light into its colours, and writes colours and
 * normals as separate pictures with mip levels. WriteComputedTexture fills a Canvas first and then
 * derives normals from the heights of neighbouring texels, so painting must be complete before
 * shading starts. WriteTexels accepts any square of linear texels: it turns a level into bytes,
 * appends them raw or compressed after the larger levels, then halves the level until nothing is
 * left.
 */
#include "data/textures/computed_texture.h"

#include "core/maths/scalar.h"
#include "core/threads/parallel_for.h"
#include "data/textures/block_compression.h"
#include "resources/textures/dds.h"
#include "resources/textures/texture_files.h"
#include "resources/textures/texture_loading.h"

#include <cmath>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kTexelsInBatch = 4096;

struct Canvas
{
    const ComputedTexture &mTexture;
    std::vector<Texel> mTexels;
};

using Level = std::vector<Vector4>; // a square of texels
}

static Texel Paint(const ComputedTexture &texture, u32 x, u32 y)
{
    // Samples the centre of the texel: with side 256, x 0 becomes u 0.5 / 256.
    const Vector2 texel = {static_cast<f32>(x) + 0.5f, static_cast<f32>(y) + 0.5f};
    return texture.mPaint(texel * (1 / static_cast<f32>(texture.mSide)));
}

static Vector3 GetNormal(const Canvas &canvas, u32 x, u32 y)
{
    if (canvas.mTexture.mMetres == 0)
    {
        return {0, 0, 1};
    }
    const u32 side = canvas.mTexture.mSide;
    // The mask wraps round the edges so that the relief tiles: at x 0, x - 1 becomes the largest
    // u32, which side 256 masks to 255. This needs a side that is a power of two.
    const auto height = [&](u32 column, u32 row)
    { return canvas.mTexels[(row & (side - 1)) * side + (column & (side - 1))].mHeight; };
    const f32 step = 2 * canvas.mTexture.mMetres / static_cast<f32>(side);
    return Normalised({height(x - 1, y) - height(x + 1, y), height(x, y - 1) - height(x, y + 1), step});
}

static Level Halve(const Level &level, u32 side)
{
    const u32 halfSide = side / 2;
    Level half(size_t(halfSide) * halfSide);
    const auto blend = [&](u32 i)
    {
        // With side 8, i 6 is row 1, column 2 of the half, so its four sources start at row 2,
        // column 4, which is index 20.
        const Vector4 *texel = &level[size_t(i / halfSide) * 2 * side + i % halfSide * 2];
        half[i] = (texel[0] + texel[1] + texel[side] + texel[side + 1]) * 0.25f;
    };
    ParallelFor(halfSide * halfSide, kTexelsInBatch, blend);
    return half;
}

// Linear 0.5 gives 188 with sRGB encoding and 128 without. Clamping first keeps the result within
// a byte.
static u8 ToByte(f32 value, bool isSrgb)
{
    value = ClampToUnit(value);
    if (isSrgb)
    {
        value = value < 0.0031308f ? value * 12.92f : 1.055f * std::pow(value, 1 / 2.4f) - 0.055f;
    }
    return static_cast<u8>(value * 255 + 0.5f);
}

/// Converts a level to the bytes that are stored.
static void StoreLevel(const std::vector<u8> &texels, u32 side, TexelStorage storage, std::vector<u8> &outPixels)
{
    switch (storage)
    {
    case TexelStorage::SmallColours:
        CompressColours(texels.data(), side, outPixels);
        break;
    case TexelStorage::SmallDirections:
        CompressChannels(texels.data(), side, true, outPixels);
        break;
    case TexelStorage::SmallNumbers:
        CompressChannels(texels.data(), side, false, outPixels);
        break;
    default:
        outPixels.insert(outPixels.end(), texels.begin(), texels.end());
        break;
    }
}

void WriteTexels(Stream &file, const char *name, std::vector<Vector4> level, bool hasHoles, TexelStorage storage)
{
    constexpr f32 kAlphaGain = 0.12f; // per level
    // In the order of TexelStorage, whose value is the index.
    constexpr PixelFormat kFormats[] = {
        PixelFormat::BGRA8Unorm, PixelFormat::BGRA8Unorm, PixelFormat::BC1, PixelFormat::BC5, PixelFormat::BC4};
    const bool isSrgb = storage == TexelStorage::Colours || storage == TexelStorage::SmallColours;
    std::vector<u8> pixels;
    std::vector<u8> texels;
    const auto width = static_cast<u32>(std::lround(std::sqrt(static_cast<f32>(level.size()))));
    DdsImage image = {.mWidth = width, .mHeight = width, .mMips = 0, .mFormat = kFormats[static_cast<u32>(storage)]};
    for (u32 side = width; side > 0; side /= 2, ++image.mMips)
    {
        // Averaging with holes lowers the alpha of thin parts, so the gain grows with each level:
        // at mip 5 it is 1.6, and 0.4 becomes 0.64. ToByte cuts off what exceeds 1.
        const f32 gain = hasHoles ? 1 + kAlphaGain * static_cast<f32>(image.mMips) : 1;
        texels.resize(level.size() * 4);
        const auto store = [&](u32 i)
        {
            const Vector4 &texel = level[i];
            texels[i * 4] = ToByte(texel.z, isSrgb);
            texels[i * 4 + 1] = ToByte(texel.y, isSrgb);
            texels[i * 4 + 2] = ToByte(texel.x, isSrgb);
            texels[i * 4 + 3] = ToByte(texel.w * gain, false);
        };
        ParallelFor(side * side, kTexelsInBatch, store);
        StoreLevel(texels, side, storage, pixels);
        // Halves the linear values, not the encoded bytes, so rounding doesn't add up. At side 1
        // the result is empty and the loop ends.
        level = Halve(level, side);
    }
    image.mPixels = pixels;
    WriteTextureResource(file, name, image, isSrgb ? u32(kTextureIsSrgb) : 0);
}

void WriteComputedTexture(Stream &file, const ComputedTexture &texture, const char *name, const char *normalsName)
{
    constexpr Vector3 kLight = {-0.2f, -0.6f, 1};
    const u32 side = texture.mSide;
    Canvas canvas = {texture, std::vector<Texel>(side * side)};
    ParallelFor(side * side, kTexelsInBatch, [&](u32 i) { canvas.mTexels[i] = Paint(texture, i % side, i / side); });

    Level colours(side * side);
    Level normals(side * side);
    const auto shade = [&](u32 i)
    {
        const Vector3 normal = GetNormal(canvas, i % side, i / side);
        // For a flat surface the product is 1 and the colour stays as painted; one turned away
        // from the light keeps a fifth.
        const Vector3 colour = canvas.mTexels[i].mColour * (0.2f + 0.8f * ClampValue(Dot3(normal, kLight), 0, 2));
        colours[i] = {colour.x, colour.y, colour.z, canvas.mTexels[i].mAlpha};
        // Maps -1 to 1 onto 0 to 1, as the bytes hold no negative numbers: flat becomes 0.5, 0.5,
        // 1, with alpha 1.
        normals[i] = Vector4{normal.x + 1, normal.y + 1, normal.z + 1, 2} * 0.5f;
    };
    ParallelFor(side * side, kTexelsInBatch, shade);
    if (name)
    {
        WriteTexels(file, name, std::move(colours), texture.mHasHoles, TexelStorage::Colours);
    }
    if (normalsName)
    {
        WriteTexels(file, normalsName, std::move(normals), texture.mHasHoles, TexelStorage::Directions);
    }
}
}
