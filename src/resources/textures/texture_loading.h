#pragma once

#include "platform/graphics/graphics.h"

namespace Kovra
{
class Stream;
struct DdsImage;

/// Bits of a texture as files store them.
enum TextureLoadOptions : u32
{
    kTextureIsSrgb = 2, // colours for the eye
};

/// Makes a texture from the stream's next `size` bytes, a DDS image. False when it is damaged or the device can't have
/// it. Without a device there is no view, but damage still shows. Any thread, never the render lock.
[[nodiscard]] bool LoadTextureView(Stream &stream, u32 size, i32 texture, u32 options, Ref<TextureView> &outView);

/// largestSide: leaves out the mip levels above it, as far as there are smaller ones. 0: none.
Ref<TextureView> CreateTextureFromDds(const DdsImage &image, bool isSrgb, u32 largestSide);

/// The player's option, 0 to 3: how large scenery may be, and how much memory its full resolution may take. Higher
/// values are ignored.
void SetTextureDetail(u32 detail);
u32 GetTextureDetail();
}
