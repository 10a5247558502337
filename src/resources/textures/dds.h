#pragma once

// Textures are stored as DDS images: a header, then all mip levels of the first layer from the largest down, then those
// of the next layer.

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
    Span<const u8> mPixels; // rows and levels without padding
};

/// Returns false if the image is damaged or truncated, or isn't a 2D texture. The pixels aren't copied.
[[nodiscard]] bool ReadDds(Span<const u8> bytes, DdsImage &outImage);

/// Reads only the header, from an image of `size` bytes in the stream, and leaves the stream at the pixels. outImage
/// has their size but no data.
[[nodiscard]] bool ReadDdsHeader(Stream &stream, u32 size, DdsImage &outImage);

/// Fails the stream if the number of pixels doesn't match the size.
void WriteDds(Stream &stream, const DdsImage &image);
}
