#pragma once

// Sizes of images in memory, by the format numbers used in files.

#include "platform/graphics/graphics.h"

namespace Kovra
{
// Two texels share their red and blue. Used in files, but not supported by devices.
inline constexpr PixelFormat kPairsRGBG = static_cast<PixelFormat>(68);
inline constexpr PixelFormat kPairsGRGB = static_cast<PixelFormat>(69);

/// Returns the sRGB version of the format, or the format itself if there is none.
PixelFormat MakeSrgbFormat(PixelFormat format);

inline u32 GetMipSide(u32 side, u32 mip)
{
    return side >> mip != 0 ? side >> mip : 1;
}

struct DdsSurfaceInfo
{
    u64 mBytes;
    u32 mRowBytes;
    u32 mRows; // rows of blocks in compressed formats
};
/// Returns the size of one mip level without padding. 0 bytes if textures can't have this format.
DdsSurfaceInfo GetDdsSurfaceInfo(u32 width, u32 height, PixelFormat format);

/// Returns the size of all mip levels of one layer in bytes. 0 for null.
u64 GetTextureByteSize(const Texture *texture);
}
