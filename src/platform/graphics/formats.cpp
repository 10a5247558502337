/*
 * Translates pixel formats to Vulkan and computes the memory layout of mip levels. One constant
 * table holds the Vulkan format, block size and flags of each supported format, and the lookups
 * return pointers into it. The size and copy functions take such a row, so callers look up the
 * format first and handle null themselves. There is no changing state.
 */
#include "platform/graphics/formats.h"

#include <cstring>

namespace Kovra
{
using Info = FormatInfo;

// Lookups compare mFormat, so the order of the rows is free. Several formats may share a Vulkan
// format and differ only in flags, as R8Unorm and A8Unorm do. Vulkan names packed formats from the
// highest bit down, which is why B5G6R5Unorm maps to R5G6B5. The 4 bytes of the D24 rows fit a
// copy of the depth part alone, a 32-bit float without stencil.
static constexpr FormatInfo kFormats[] = {
    {PixelFormat::RGBA32Float, VK_FORMAT_R32G32B32A32_SFLOAT, 16, 1, 0},
    {PixelFormat::RGB32Float, VK_FORMAT_R32G32B32_SFLOAT, 12, 1, 0},
    {PixelFormat::RGBA16Float, VK_FORMAT_R16G16B16A16_SFLOAT, 8, 1, 0},
    {PixelFormat::RGBA16Unorm, VK_FORMAT_R16G16B16A16_UNORM, 8, 1, 0},
    {PixelFormat::RGBA16Snorm, VK_FORMAT_R16G16B16A16_SNORM, 8, 1, 0},
    {PixelFormat::RG32Float, VK_FORMAT_R32G32_SFLOAT, 8, 1, 0},
    {PixelFormat::RGB10A2Unorm, VK_FORMAT_A2B10G10R10_UNORM_PACK32, 4, 1, 0},
    {PixelFormat::RGBA8Typeless, VK_FORMAT_R8G8B8A8_UNORM, 4, 1, Info::kTypeless},
    {PixelFormat::RGBA8Unorm, VK_FORMAT_R8G8B8A8_UNORM, 4, 1, 0},
    {PixelFormat::RGBA8Srgb, VK_FORMAT_R8G8B8A8_SRGB, 4, 1, 0},
    {PixelFormat::RGBA8Uint, VK_FORMAT_R8G8B8A8_UINT, 4, 1, Info::kUint},
    {PixelFormat::RG16Float, VK_FORMAT_R16G16_SFLOAT, 4, 1, 0},
    {PixelFormat::RG16Unorm, VK_FORMAT_R16G16_UNORM, 4, 1, 0},
    {PixelFormat::R32Typeless, VK_FORMAT_R32_SFLOAT, 4, 1, Info::kTypeless},
    {PixelFormat::D32Float, VK_FORMAT_D32_SFLOAT, 4, 1, Info::kDepth},
    {PixelFormat::R32Float, VK_FORMAT_R32_SFLOAT, 4, 1, 0},
    {PixelFormat::R32Uint, VK_FORMAT_R32_UINT, 4, 1, Info::kUint},
    {PixelFormat::D24S8Typeless, kDepthStencilFormat, 4, 1, Info::kDepth | Info::kStencil},
    {PixelFormat::D24S8, kDepthStencilFormat, 4, 1, Info::kDepth | Info::kStencil},
    {PixelFormat::D24Read, kDepthStencilFormat, 4, 1, Info::kDepth | Info::kStencil},
    {PixelFormat::RG8Unorm, VK_FORMAT_R8G8_UNORM, 2, 1, 0},
    {PixelFormat::R16Float, VK_FORMAT_R16_SFLOAT, 2, 1, 0},
    {PixelFormat::D16Unorm, VK_FORMAT_D16_UNORM, 2, 1, Info::kDepth},
    {PixelFormat::R16Unorm, VK_FORMAT_R16_UNORM, 2, 1, 0},
    {PixelFormat::R8Typeless, VK_FORMAT_R8_UNORM, 1, 1, Info::kTypeless},
    {PixelFormat::R8Unorm, VK_FORMAT_R8_UNORM, 1, 1, 0},
    {PixelFormat::R8Uint, VK_FORMAT_R8_UINT, 1, 1, Info::kUint},
    {PixelFormat::A8Unorm, VK_FORMAT_R8_UNORM, 1, 1, Info::kAlphaOnly},
    {PixelFormat::BC1, VK_FORMAT_BC1_RGBA_UNORM_BLOCK, 8, 4, 0},
    {PixelFormat::BC1Srgb, VK_FORMAT_BC1_RGBA_SRGB_BLOCK, 8, 4, 0},
    {PixelFormat::BC2, VK_FORMAT_BC2_UNORM_BLOCK, 16, 4, 0},
    {PixelFormat::BC2Srgb, VK_FORMAT_BC2_SRGB_BLOCK, 16, 4, 0},
    {PixelFormat::BC3, VK_FORMAT_BC3_UNORM_BLOCK, 16, 4, 0},
    {PixelFormat::BC3Srgb, VK_FORMAT_BC3_SRGB_BLOCK, 16, 4, 0},
    {PixelFormat::BC4, VK_FORMAT_BC4_UNORM_BLOCK, 8, 4, 0},
    {PixelFormat::BC4Snorm, VK_FORMAT_BC4_SNORM_BLOCK, 8, 4, 0},
    {PixelFormat::BC5, VK_FORMAT_BC5_UNORM_BLOCK, 16, 4, 0},
    {PixelFormat::BC5Snorm, VK_FORMAT_BC5_SNORM_BLOCK, 16, 4, 0},
    {PixelFormat::B5G6R5Unorm, VK_FORMAT_R5G6B5_UNORM_PACK16, 2, 1, 0},
    {PixelFormat::B5G5R5A1Unorm, VK_FORMAT_A1R5G5B5_UNORM_PACK16, 2, 1, 0},
    {PixelFormat::BGRA8Unorm, VK_FORMAT_B8G8R8A8_UNORM, 4, 1, 0},
    {PixelFormat::BGRX8Unorm, VK_FORMAT_B8G8R8A8_UNORM, 4, 1, Info::kOpaque},
    {PixelFormat::BGRA8Srgb, VK_FORMAT_B8G8R8A8_SRGB, 4, 1, 0},
    {PixelFormat::BC6HUnsigned, VK_FORMAT_BC6H_UFLOAT_BLOCK, 16, 4, 0},
    {PixelFormat::BC6HSigned, VK_FORMAT_BC6H_SFLOAT_BLOCK, 16, 4, 0},
    {PixelFormat::BC7, VK_FORMAT_BC7_UNORM_BLOCK, 16, 4, 0},
    {PixelFormat::BC7Srgb, VK_FORMAT_BC7_SRGB_BLOCK, 16, 4, 0},
};

// The result points into the static table, so it stays valid and nobody frees it. Unknown has no
// row and gives null.
const FormatInfo *FindFormat(PixelFormat format)
{
    for (const FormatInfo &info : kFormats)
    {
        if (info.mFormat == format)
        {
            return &info;
        }
    }
    return nullptr;
}

const FormatInfo *FindDepthFormat(PixelFormat format)
{
    // Both have rows without kDepth, so the check at the end would reject them.
    if (format == PixelFormat::R32Typeless || format == PixelFormat::R32Float)
    {
        return FindFormat(PixelFormat::D32Float);
    }
    // R16Unorm is swapped for D16Unorm in the same way. D24S8Typeless needs no swap, as its own
    // row has kDepth; RGBA8Unorm has a row without it and gives null.
    const FormatInfo *info = FindFormat(format == PixelFormat::R16Unorm ? PixelFormat::D16Unorm : format);
    return info && (info->mFlags & FormatInfo::kDepth) ? info : nullptr;
}

u64 GetLevelSize(const FormatInfo &format, u32 width, u32 height, u32 depth)
{
    // Rounds up to whole blocks, since a partly covered block is stored in full. A BC1 level of 10
    // x 5 texels has 3 x 2 blocks of 8 bytes, 48 in all, and one of 1 x 1 still takes 8.
    const u64 across = (width + format.mBlockSide - 1) / format.mBlockSide;
    const u64 down = (height + format.mBlockSide - 1) / format.mBlockSide;
    return across * down * depth * format.mBlockBytes;
}

// The destination needs room for GetLevelSize bytes with the same arguments, which is also the
// result.
u64 PackLevel(u8 *destination, const FormatInfo &format, const PixelData &data, u32 width, u32 height, u32 depth)
{
    // A height of 1 gives a single row of blocks: 24 bytes for BC1 at width 10.
    const u64 rowSize = GetLevelSize(format, width, 1, 1);
    const u32 rows = (height + format.mBlockSide - 1) / format.mBlockSide;
    // Widened before multiplying, because the product of two 32-bit values could overflow.
    const u64 slicePitch = data.mSlicePitch ? data.mSlicePitch : static_cast<u64>(data.mRowPitch) * rows;
    u8 *next = destination;
    for (u32 slice = 0; slice < depth; ++slice)
    {
        const u8 *source = static_cast<const u8 *>(data.mData) + slice * slicePitch;
        for (u32 row = 0; row < rows; ++row, next += rowSize)
        {
            // Copies only the used part of a row, so the source may end without padding after its
            // last row. With a row pitch of 32 and 24 used bytes, the second row moves from offset
            // 32 to 24.
            std::memcpy(next, source + static_cast<u64>(row) * data.mRowPitch, rowSize);
        }
    }
    return static_cast<u64>(next - destination);
}
}
