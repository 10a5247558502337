#pragma once

#include "platform/graphics/graphics.h"

namespace Kovra
{
class Stream;
struct DdsImage;

/// Option bits of a texture, as stored in files.
enum TextureLoadOptions : u32
{
    kTextureIsSrgb = 2, // contains sRGB colours
};

/// Creates a texture from a DDS image in the next `size` bytes of the stream. Returns false if the image is damaged or
/// the device doesn't support it. Without a device no view is created, but damage is still detected. Any thread, never
/// with the render lock.
[[nodiscard]] bool LoadTextureView(Stream &stream, u32 size, i32 texture, u32 options, Ref<TextureView> &outView);

/// largestSide: skips mip levels larger than this, if there are smaller ones. 0: no limit.
Ref<TextureView> CreateTextureFromDds(const DdsImage &image, bool isSrgb, u32 largestSide);

/// Sets the player's texture detail, 0 to 3. It limits the size of scenery textures and the memory for streaming.
/// Higher values are ignored.
void SetTextureDetail(u32 detail);
u32 GetTextureDetail();
}
