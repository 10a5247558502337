#pragma once

#include "platform/graphics/graphics.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
struct FormatInfo
{
    enum Flags : u8
    {
        kTypeless = 1, // views may read it in another way
        kUint = 2,
        kDepth = 4,
        kStencil = 8,
        kAlphaOnly = 16,
        kOpaque = 32,
    };

    PixelFormat mFormat;
    VkFormat mVulkan;
    u8 mBlockBytes; // of a texel, or of a block in compressed formats
    u8 mBlockSide;  // texels
    u8 mFlags;
};

/// Null for formats that the layer doesn't know.
const FormatInfo *FindFormat(PixelFormat format);

/// 24-bit depth is kept as floats: drivers must have only one of the two, and there are none that lack this one.
inline constexpr VkFormat kDepthStencilFormat = VK_FORMAT_D32_SFLOAT_S8_UINT;

/// The format as it is in a texture that can be bound as depth. Null when it is no format for depth.
const FormatInfo *FindDepthFormat(PixelFormat format);

/// Bytes of a mip level that lies in memory without gaps.
u64 GetLevelSize(const FormatInfo &format, u32 width, u32 height, u32 depth);

/// Copies a level so that it lies without gaps. Returns its size.
u64 PackLevel(u8 *destination, const FormatInfo &format, const PixelData &data, u32 width, u32 height, u32 depth);
}
