/*
 * Works on the numeric values of pixel formats: it maps formats to their sRGB versions, and
 * computes how many bytes an image takes from a table of bits per block. Texture sizes are the sum
 * of these over the mip levels.
 */
#include "resources/textures/texture_formats.h"

namespace Kovra
{
PixelFormat MakeSrgbFormat(PixelFormat format)
{
    switch (static_cast<u32>(format))
    {
    case 27: // without a type, and the integer ones
    case 28:
    case 30:
    case 31:
    case 32:
        return PixelFormat::RGBA8Srgb;
    case 70:
    case 71:
        return PixelFormat::BC1Srgb;
    case 73:
    case 74:
        return PixelFormat::BC2Srgb;
    case 76:
    case 77:
        return PixelFormat::BC3Srgb;
    case 87:
    case 90:
        return PixelFormat::BGRA8Srgb;
    default:
        return format;
    }
}

namespace
{
/// Formats side by side that take the same memory.
struct FormatRange
{
    u32 mFirst; // up to the next row
    u32 mBits;  // of a block
    u32 mBlockWidth = 1;
    u32 mBlockHeight = 1;
};
}

// Each row holds up to the next one's first format, so rows must stay in ascending order. The
// first row must start at 0, or the search below could run off the front.
static constexpr FormatRange kRanges[] = {
    {0, 0},
    {1, 128},
    {5, 96},
    {9, 64},
    {23, 32},
    {48, 16},
    {60, 8},
    {66, 1},
    {67, 32},
    {68, 32, 2},
    {70, 64, 4, 4},
    {73, 128, 4, 4},
    {79, 64, 4, 4},
    {82, 128, 4, 4},
    {85, 16},
    {87, 32},
    {94, 128, 4, 4},
    {100, 0},
};

DdsSurfaceInfo GetDdsSurfaceInfo(u32 width, u32 height, PixelFormat format)
{
    const FormatRange *range = kRanges + sizeof(kRanges) / sizeof(kRanges[0]) - 1;
    while (range->mFirst > static_cast<u32>(format))
    {
        --range;
    }
    // Partial blocks count as whole ones. In format 71, 256 x 256 texels are 64 x 64 blocks of 8
    // bytes, 32768 in all, and a 1 x 1 level still takes 8.
    const u64 across = (u64{width} + range->mBlockWidth - 1) / range->mBlockWidth;
    const u64 down = (u64{height} + range->mBlockHeight - 1) / range->mBlockHeight;
    const u64 rowBytes = (across * range->mBits + 7) / 8;
    return {rowBytes * down, static_cast<u32>(rowBytes), static_cast<u32>(down)};
}

u64 GetTextureByteSize(const Texture *texture)
{
    if (!texture)
    {
        return 0;
    }
    const TextureDesc &desc = texture->GetDesc();
    u64 size = 0;
    for (u32 mip = 0; mip < desc.mMips; ++mip)
    {
        size += GetDdsSurfaceInfo(GetMipSide(desc.mWidth, mip), GetMipSide(desc.mHeight, mip), desc.mFormat).mBytes;
    }
    return size * desc.mDepth;
}
}
