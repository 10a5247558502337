#pragma once

// Sizes of pictures in memory, by the format numbers that files hold.

#include "platform/graphics/graphics.h"

namespace Kovra
{
// Two texels share their red and blue. Files have these, devices don't.
inline constexpr PixelFormat kPairsRGBG = static_cast<PixelFormat>(68);
inline constexpr PixelFormat kPairsGRGB = static_cast<PixelFormat>(69);

/// The same format for sRGB colours, itself when there is none.
PixelFormat MakeSrgbFormat(PixelFormat format);

inline u32 GetMipSide(u32 side, u32 mip)
{
    return side >> mip != 0 ? side >> mip : 1;
}

struct DdsSurfaceInfo
{
    u64 mBytes;
    u32 mRowBytes;
    u32 mRows; // of blocks in compressed formats
};
/// One mip level without gaps. No bytes for a format that no texture can have.
DdsSurfaceInfo GetDdsSurfaceInfo(u32 width, u32 height, PixelFormat format);

/// All mip levels of one layer, in bytes. 0 for null.
u64 GetTextureByteSize(const Texture *texture);
}
