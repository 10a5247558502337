/*
 * Reads and writes DDS images, translating between the header's pixel description and PixelFormat
 * through one table. Both readers hand ReadRecords a function that takes the next record, from
 * memory or from a stream; it fills a DdsImage, and IsWhole compares the claimed size with the
 * bytes that are left. Reading reduces a stored format to the fields that count before looking it
 * up; writing takes the first row of a format or falls back to the extension. WriteDds uses
 * IsWhole too, so both directions share the same limits.
 */
#include "resources/textures/dds.h"

#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"
#include "resources/textures/texture_formats.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
namespace
{
enum PixelFlags : u32
{
    kHasAlpha = 0x1, // beside one of the others
    kAlphaOnly = 0x2,
    kFourCC = 0x4,
    kRGB = 0x40,
    kLuminance = 0x20000,
};

// Compared as a whole, so a format from a file has to go through GetWhatCounts first: a stray
// value in an ignored field would otherwise match no row.
struct DdsPixelFormat
{
    u32 mSize;
    u32 mFlags;
    u32 mFourCC;
    u32 mBits;
    u32 mMasks[4]; // red, green, blue, alpha

    friend bool operator==(const DdsPixelFormat &, const DdsPixelFormat &) = default;
};

// Copied to and from the file as raw memory, so the order and width of the fields are the file's
// layout. Of the 128 bytes, mSize counts 124.
struct DdsHeader
{
    static constexpr u32 kVolume = 0x800000; // flag

    u32 mMagic;
    u32 mSize; // without the magic
    u32 mFlags;
    u32 mHeight;
    u32 mWidth;
    u32 mPitch;
    u32 mDepth;
    u32 mMips;
    u32 mUnused[11];
    DdsPixelFormat mFormat;
    u32 mCaps;
    u32 mCaps2; // not 0 for a cube
    u32 mUnusedCaps[3];
};
static_assert(sizeof(DdsHeader) == 128);

/// Behind it with the code "DX10".
struct DdsExtension
{
    static constexpr u32 kPlane = 3; // dimension

    u32 mFormat;
    u32 mDimension;
    u32 mFlags;
    u32 mPictures; // a cube is one
    u32 mAlphaMode;
};
static_assert(sizeof(DdsExtension) == 20);

constexpr u32 kMostMips = 15;
constexpr u32 kMostPictures = 2048;

constexpr DdsPixelFormat WithMasks(u32 flag, u32 bits, u32 red, u32 green, u32 blue, u32 alpha)
{
    // Sets mSize whatever a file's header said, so that it never decides a comparison.
    return {sizeof(DdsPixelFormat), flag, 0, bits, {red, green, blue, alpha}};
}

constexpr DdsPixelFormat WithCode(u32 code)
{
    // Bits and masks stay 0, so that two formats with the same code are equal whatever else the
    // file holds.
    return {sizeof(DdsPixelFormat), kFourCC, code, 0, {}};
}

// Several rows may share a format: R32Float is read from a 32-bit mask or from code 114, and
// written with the mask because that row comes first.
struct FormatRow
{
    DdsPixelFormat mStored;
    PixelFormat mFormat;
};
}

// The first row of a format is the one that is written.
static constexpr FormatRow kFormats[] = {
    {WithMasks(kRGB, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000), PixelFormat::BGRA8Unorm},
    {WithMasks(kRGB, 32, 0xFF0000, 0xFF00, 0xFF, 0), PixelFormat::BGRA8Unorm},
    {WithMasks(kRGB, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000), PixelFormat::RGBA8Unorm},
    {WithMasks(kRGB, 32, 0xFF, 0xFF00, 0xFF0000, 0), PixelFormat::RGBA8Unorm},
    {WithMasks(kRGB, 32, 0x3FF, 0xFFC00, 0x3FF00000, 0xC0000000), PixelFormat::RGB10A2Unorm},
    {WithMasks(kRGB, 32, 0xFFFF, 0xFFFF0000, 0, 0), PixelFormat::RG16Unorm},
    {WithMasks(kRGB, 32, 0xFFFFFFFF, 0, 0, 0), PixelFormat::R32Float},
    {WithMasks(kRGB, 16, 0xF800, 0x7E0, 0x1F, 0), PixelFormat::B5G6R5Unorm},
    {WithMasks(kRGB, 16, 0x7C00, 0x3E0, 0x1F, 0x8000), PixelFormat::B5G5R5A1Unorm},
    {WithMasks(kRGB, 16, 0x7C00, 0x3E0, 0x1F, 0), PixelFormat::B5G5R5A1Unorm},
    {WithMasks(kLuminance, 8, 0xFF, 0, 0, 0), PixelFormat::R8Unorm},
    {WithMasks(kLuminance, 16, 0xFFFF, 0, 0, 0), PixelFormat::R16Unorm},
    {WithMasks(kLuminance, 16, 0xFF, 0, 0, 0xFF00), PixelFormat::RG8Unorm},
    {WithMasks(kAlphaOnly, 8, 0, 0, 0, 0), PixelFormat::A8Unorm},
    {WithCode(ChunkCode("DXT1")), PixelFormat::BC1},
    {WithCode(ChunkCode("DXT3")), PixelFormat::BC2},
    {WithCode(ChunkCode("DXT5")), PixelFormat::BC3},
    {WithCode(ChunkCode("RGBG")), kPairsRGBG},
    {WithCode(ChunkCode("GRGB")), kPairsGRGB},
    {WithCode(36), PixelFormat::RGBA16Unorm},
    {WithCode(110), PixelFormat::RGBA16Snorm},
    {WithCode(111), PixelFormat::R16Float},
    {WithCode(112), PixelFormat::RG16Float},
    {WithCode(113), PixelFormat::RGBA16Float},
    {WithCode(114), PixelFormat::R32Float},
    {WithCode(115), PixelFormat::RG32Float},
    {WithCode(116), PixelFormat::RGBA32Float},
};

/// Only the first of these flags counts, and with it only some of the fields.
static DdsPixelFormat GetWhatCounts(const DdsPixelFormat &format)
{
    // Flags 0x41 become plain kRGB, as no row contains kHasAlpha; the alpha mask tells the rows
    // with and without alpha apart. Without a known flag the result is all zeros, which equals no
    // row because each row has a flag.
    const u32(&masks)[4] = format.mMasks;
    return format.mFlags & kRGB         ? WithMasks(kRGB, format.mBits, masks[0], masks[1], masks[2], masks[3])
           : format.mFlags & kLuminance ? WithMasks(kLuminance, format.mBits, masks[0], masks[1], masks[2], masks[3])
           : format.mFlags & kAlphaOnly ? WithMasks(kAlphaOnly, format.mBits, 0, 0, 0, 0)
           : format.mFlags & kFourCC    ? WithCode(format.mFourCC)
                                        : DdsPixelFormat{};
}

static PixelFormat DdsPixelFormatToDxgi(const DdsPixelFormat &format)
{
    const DdsPixelFormat stored = GetWhatCounts(format);
    // What matches no row is Unknown, for example RGB with 24 bits.
    for (const FormatRow &row : kFormats)
    {
        if (row.mStored == stored)
        {
            return row.mFormat;
        }
    }
    return PixelFormat::Unknown;
}

/// Prefers a form that older readers understand too.
static DdsPixelFormat GetStoredFormat(PixelFormat format, u32 pictures)
{
    // The plain header has no field for the number of pictures, so more than one needs the
    // extension even if the format has a row. A cube is one picture: six layers of BC1 are still
    // written with the code DXT1.
    for (const FormatRow &row : kFormats)
    {
        if (row.mFormat == format && pictures == 1)
        {
            DdsPixelFormat stored = row.mStored;
            // The rows leave this flag out for the comparison, so it is put back here: BGRA8Unorm
            // is written with 0x41, B5G6R5Unorm with 0x40.
            stored.mFlags |= stored.mMasks[3] != 0 ? u32{kHasAlpha} : 0;
            return stored;
        }
    }
    return WithCode(ChunkCode("DX10"));
}

/// Includes all mip levels.
static u64 GetLayerSize(const DdsImage &image)
{
    // A 4 x 4 image in BGRA8Unorm with three mips has 64 + 16 + 4 = 84 bytes. Without mips the sum
    // is 0, which IsWhole refuses.
    u64 size = 0;
    for (u32 mip = 0; mip < image.mMips; ++mip)
    {
        size += GetDdsSurfaceInfo(GetMipSide(image.mWidth, mip), GetMipSide(image.mHeight, mip), image.mFormat).mBytes;
    }
    return size;
}

/// Whether the pixels are there.
static bool IsWhole(const DdsImage &image)
{
    // Two such sides at 16 bytes a pixel make 2^38 bytes; even with mips and 12288 layers the
    // total stays far below 2^64.
    constexpr u32 kLargestSide = 1 << 17; // so that no size runs over
    const u32 pictures = image.mIsCube ? image.mLayers / 6 : image.mLayers;
    // Subtracting 1 turns 0 into the largest u32, so one comparison refuses both 0 and too much:
    // sides run from 1 to 131072. The limits come first because GetLayerSize relies on them. Bytes
    // to spare behind the pixels are accepted.
    return image.mWidth - 1 < kLargestSide && image.mHeight - 1 < kLargestSide && image.mMips <= kMostMips &&
           pictures - 1 < kMostPictures && GetLayerSize(image) != 0 &&
           GetLayerSize(image) * image.mLayers <= image.mPixels.mCount;
}

/// take(record) gives the next record of the image, or false. pixels: what is left behind the records.
template <class Take>
static bool ReadRecords(Take &&take, const Span<const u8> &pixels, DdsImage &outImage)
{
    // pixels refers to the caller's own span, which take shortens, so it may be stored only after
    // the last record has been taken.
    DdsHeader header;
    if (!take(header) || header.mMagic != ChunkCode("DDS "))
    {
        return false;
    }
    DdsExtension extension;
    // Without an extension its fields are derived from the header, so that the code below handles
    // a single form. Either way mFormat holds the number of a PixelFormat.
    if (GetWhatCounts(header.mFormat) != WithCode(ChunkCode("DX10")))
    {
        extension = {.mFormat = static_cast<u32>(DdsPixelFormatToDxgi(header.mFormat)),
                     .mDimension = header.mFlags & DdsHeader::kVolume ? 0 : DdsExtension::kPlane,
                     .mPictures = 1};
    }
    else if (!take(extension) || extension.mPictures > kMostPictures)
    {
        // Refused before the multiplication by 6 below, which therefore gives at most 12288
        // layers.
        return false;
    }
    const bool isCube = header.mCaps2 != 0;
    // A header with 0 mips counts as having one. With 0 pictures there are no layers, and IsWhole
    // refuses the image.
    outImage = {.mWidth = header.mWidth,
                .mHeight = header.mHeight,
                .mMips = std::max(header.mMips, 1u),
                .mLayers = isCube ? extension.mPictures * 6 : extension.mPictures,
                .mIsCube = isCube,
                .mFormat = static_cast<PixelFormat>(extension.mFormat),
                .mPixels = pixels};
    return extension.mDimension == DdsExtension::kPlane && IsWhole(outImage);
}

bool ReadDds(Span<const u8> bytes, DdsImage &outImage)
{
    // Shortens bytes itself, which ReadRecords sees through its reference. A 4 x 4 BC1 image of
    // 136 bytes leaves 8 behind the header, exactly its one block.
    const auto take = [&bytes](auto &record)
    {
        if (bytes.mCount < sizeof(record))
        {
            return false;
        }
        // Copied rather than cast, as the bytes needn't be aligned for a u32.
        std::memcpy(&record, bytes.mData, sizeof(record));
        bytes = {bytes.mData + sizeof(record), bytes.mCount - static_cast<u32>(sizeof(record))};
        return true;
    };
    return ReadRecords(take, bytes, outImage);
}

bool ReadDdsHeader(Stream &stream, u32 size, DdsImage &outImage)
{
    // A count without data: IsWhole looks only at the count, so the size is checked before any
    // pixel is loaded.
    Span<const u8> pixels = {nullptr, size};
    const auto take = [&](auto &record)
    {
        constexpr u32 kSize = sizeof(record);
        // The remaining size is tested first, so that a short image doesn't read on into what
        // follows it in the stream.
        const bool isRead = pixels.mCount >= kSize && stream.Read(kSize, &record) == kSize;
        pixels.mCount -= isRead ? kSize : 0;
        return isRead;
    };
    return ReadRecords(take, pixels, outImage);
}

void WriteDds(Stream &stream, const DdsImage &image)
{
    constexpr u32 kUsualFlags = 0x1 | 0x2 | 0x4 | 0x1000 | 0x20000; // caps, height, width, format, mips
    constexpr u32 kTextureCaps = 0x1000 | 0x8 | 0x400000;           // texture, with mips
    constexpr u32 kWholeCube = 0xFE00;
    constexpr u32 kCubeFlag = 4; // of the extension
    // Comes before the first write, so a refused image leaves no partial header behind.
    if (!IsWhole(image))
    {
        stream.Fail("a texture's pixels don't fit its size");
        return;
    }
    const u32 pictures = image.mIsCube ? image.mLayers / 6 : image.mLayers;
    const DdsHeader header = {.mMagic = ChunkCode("DDS "),
                              .mSize = sizeof(DdsHeader) - 4,
                              .mFlags = kUsualFlags,
                              .mHeight = image.mHeight,
                              .mWidth = image.mWidth,
                              .mMips = image.mMips,
                              .mFormat = GetStoredFormat(image.mFormat, pictures),
                              .mCaps = kTextureCaps,
                              .mCaps2 = image.mIsCube ? kWholeCube : 0};
    WriteStreamBytes(stream, sizeof(header), &header);
    // Rows with masks have the code 0, so this is true just when GetStoredFormat fell back to the
    // extension.
    if (header.mFormat.mFourCC == ChunkCode("DX10"))
    {
        const DdsExtension extension = {.mFormat = static_cast<u32>(image.mFormat),
                                        .mDimension = DdsExtension::kPlane,
                                        .mFlags = image.mIsCube ? kCubeFlag : 0,
                                        .mPictures = pictures};
        WriteStreamBytes(stream, sizeof(extension), &extension);
    }
    // The cast loses nothing, since IsWhole has shown that the product is at most mPixels.mCount.
    // Surplus pixels aren't written.
    WriteStreamBytes(stream, static_cast<u32>(GetLayerSize(image) * image.mLayers), image.mPixels.mData);
}
}
