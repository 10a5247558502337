#pragma once

#include "platform/graphics/graphics.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
struct FormatInfo
{
    enum Flags : u8
    {
        kTypeless = 1, // views may use another format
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

/// Returns null for formats that the layer doesn't support.
const FormatInfo *FindFormat(PixelFormat format);

/// 24-bit depth is stored as floats: drivers need to support only one of the two formats, and all support this one.
inline constexpr VkFormat kDepthStencilFormat = VK_FORMAT_D32_SFLOAT_S8_UINT;

/// Returns the format of a texture that can be bound as depth, or null if it is no depth format.
const FormatInfo *FindDepthFormat(PixelFormat format);

/// Returns the size of a mip level without gaps, in bytes.
u64 GetLevelSize(const FormatInfo &format, u32 width, u32 height, u32 depth);

/// Copies a level without the gaps between its rows. Returns its size.
u64 PackLevel(u8 *destination, const FormatInfo &format, const PixelData &data, u32 width, u32 height, u32 depth);
}
