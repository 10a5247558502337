#pragma once

// Pictures of textures are stored as DDS images: a header, then all mip levels of the first layer from the largest
// down, then those of the next.

#include "platform/graphics/graphics.h"

namespace Kovra
{
class Stream;

struct DdsImage
{
    u32 mWidth = 1;
    u32 mHeight = 1;
    u32 mMips = 1;
    u32 mLayers = 1; // six for a cube, in the order +x, -x, +y, -y, +z, -z
    bool mIsCube = false;
    PixelFormat mFormat = PixelFormat::BGRA8Unorm;
    Span<const u8> mPixels; // rows and levels without gaps
};

/// False for a damaged or shortened image, and for what isn't a 2D texture. The pixels stay where they are.
[[nodiscard]] bool ReadDds(Span<const u8> bytes, DdsImage &outImage);

/// The same from the stream's next `size` bytes: it stands before the pixels afterwards, which the image only counts.
[[nodiscard]] bool ReadDdsHeader(Stream &stream, u32 size, DdsImage &outImage);

/// Fails the stream when the pixels don't fit the size.
void WriteDds(Stream &stream, const DdsImage &image);
}
