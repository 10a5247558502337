/*
 * Turns DDS images into device textures, from memory or straight from a stream. The player's
 * detail setting decides how many of the largest mip levels are left out, and the streaming
 * budget. Levels normally go from the stream to the device one at a time; formats that store
 * texels in pairs are first read whole and unpacked to RGBA. Both ways walk the levels layer by
 * layer, each with its largest mip first, and must step over the ones left out.
 */
#include "resources/textures/texture_loading.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/stream.h"
#include "platform/graphics/texture_reading.h"
#include "resources/textures/dds.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_formats.h"
#include "resources/textures/texture_table.h"

#include <algorithm>
#include <atomic>

namespace Kovra
{
namespace
{
struct TextureDetail
{
    u32 mLargestSide; // 0: any
    u32 mStreamingMegabytes;
};
constexpr TextureDetail kDetails[] = {{256, 100}, {512, 200}, {1024, 300}, {0, 500}};
}

// Atomic because loads on any thread read it. A change affects textures loaded afterwards; nothing
// here reloads those that exist.
static std::atomic<u32> sDetail = 2;

void SetTextureDetail(u32 detail)
{
    if (detail >= sizeof(kDetails) / sizeof(kDetails[0]))
    {
        return;
    }
    sDetail = detail;
    const u32 budget = kDetails[detail].mStreamingMegabytes << 20;
    if (budget != GetStreamingBudget())
    {
        SetStreamingBudget(budget);
    }
}

u32 GetTextureDetail()
{
    return sDetail;
}

static bool IsInPairs(const DdsImage &image)
{
    return image.mFormat == kPairsRGBG || image.mFormat == kPairsGRGB;
}

/// All levels in a format that devices have. False without memory.
static bool UnpackPairs(DdsImage &image, DynamicArray<u8> &memory)
{
    const bool isGreenFirst = image.mFormat == kPairsGRGB;
    u64 size = 0;
    for (u32 mip = 0; mip < image.mMips; ++mip)
    {
        size += u64{GetMipSide(image.mWidth, mip)} * GetMipSide(image.mHeight, mip) * 4 * image.mLayers;
    }
    // Reserves the full size up front, since the appends below don't check for failure. Sizes
    // beyond 32 bits are refused.
    if (size > ~0u || !memory.ReserveArray(static_cast<u32>(size)))
    {
        return false;
    }
    const u8 *row = image.mPixels.mData;
    for (u32 level = 0; level < image.mLayers * image.mMips; ++level)
    {
        const u32 width = GetMipSide(image.mWidth, level % image.mMips);
        // An odd width still ends with a whole pair: 5 texels take 12 bytes.
        for (u32 y = GetMipSide(image.mHeight, level % image.mMips); y > 0; --y, row += (width + 1) / 2 * 4)
        {
            for (u32 x = 0; x < width; ++x)
            {
                const u8 *pair = row + x / 2 * 4;
                const u32 first = isGreenFirst ? 1 : 0; // place of red, with blue two behind it
                memory.AppendToArray(pair[first]);
                // Green is at 1 and 3 if red comes first, at 0 and 2 if green does.
                memory.AppendToArray(pair[1 - first + x % 2 * 2]);
                memory.AppendToArray(pair[first + 2]);
                memory.AppendToArray(0xFF);
            }
        }
    }
    image.mPixels = memory;
    image.mFormat = PixelFormat::RGBA8Unorm;
    return true;
}

/// Returns how many of the largest mip levels to leave out.
static u32 CountLeftOut(const DdsImage &image, u32 largestSide)
{
    u32 first = 0;
    // With a limit of 512, a 2048 x 1024 image loses two levels and starts at 512 x 256. The
    // smallest level always stays, so an image without mip levels keeps its size.
    while (largestSide != 0 && first + 1 < image.mMips && std::max(image.mWidth, image.mHeight) >> first > largestSide)
    {
        ++first;
    }
    return first;
}

static TextureDesc DescribeTexture(const DdsImage &image, bool isSrgb, u32 first)
{
    // Expects the image after any unpacking, since its format may have changed. `first` becomes
    // level 0 of the new texture.
    return {.mWidth = GetMipSide(image.mWidth, first),
            .mHeight = GetMipSide(image.mHeight, first),
            .mLayers = image.mLayers,
            .mMips = image.mMips - first,
            .mFormat = isSrgb ? MakeSrgbFormat(image.mFormat) : image.mFormat,
            .mCube = image.mIsCube};
}

/// Shaders see one picture, also of an array.
static Ref<TextureView> ShowFirstPicture(const Ref<Texture> &texture, const DdsImage &image)
{
    // A cube needs all six faces in its view; of anything else only the first layer is shown.
    return GraphicsDevice::CreateView(texture, {.mLayers = image.mIsCube ? 6u : 1u});
}

Ref<TextureView> CreateTextureFromDds(const DdsImage &stored, bool isSrgb, u32 largestSide)
{
    DdsImage image = stored;
    // Has to live until the texture is created, because `levels` points into it.
    DynamicArray<u8> unpacked;
    if (IsInPairs(image) && !UnpackPairs(image, unpacked))
    {
        return nullptr;
    }
    const u32 first = CountLeftOut(image, largestSide);
    const TextureDesc desc = DescribeTexture(image, isSrgb, first);
    DynamicArray<PixelData> levels;
    if (!levels.ReserveArray(desc.mLayers * desc.mMips))
    {
        return nullptr;
    }
    const u8 *next = image.mPixels.mData;
    for (u32 level = 0; level < image.mLayers * image.mMips; ++level)
    {
        const u32 mip = level % image.mMips;
        const DdsSurfaceInfo size =
            GetDdsSurfaceInfo(GetMipSide(image.mWidth, mip), GetMipSide(image.mHeight, mip), image.mFormat);
        if (mip >= first)
        {
            levels.AppendToArray({.mData = next, .mRowPitch = size.mRowBytes});
        }
        // Advances over left-out levels too, or the later ones would be read from the wrong place.
        next += size.mBytes;
    }
    return ShowFirstPicture(GraphicsDevice::CreateTexture(desc, levels.GetData()), image);
}

namespace
{
/// Levels as they follow each other in a file.
class StoredLevels final : public LevelReader
{
public:
    StoredLevels(Stream &stream, const DdsImage &image, u32 first) : mStream(stream), mImage(image), mFirst(first) {}

    bool ReadLevel(void *memory, u32 size) override
    {
        // Runs at the start of each layer. With 10 mips and `mFirst` 2, it skips levels 0 and 1,
        // then 10 and 11, and so on.
        for (; mLevel % mImage.mMips < mFirst; ++mLevel)
        {
            const u32 mip = mLevel % mImage.mMips;
            const u32 bytes =
                GetDdsSurfaceInfo(GetMipSide(mImage.mWidth, mip), GetMipSide(mImage.mHeight, mip), mImage.mFormat)
                    .mBytes;
            if (mStream.Skip(bytes) != bytes)
            {
                return false;
            }
        }
        ++mLevel;
        return mStream.Read(size, memory) == size;
    }

private:
    Stream &mStream;
    const DdsImage &mImage;
    const u32 mFirst;
    u32 mLevel = 0;
};
}

/// Loads images that have to be unpacked first.
static Ref<TextureView> LoadUnpacked(Stream &stream, DdsImage &image, bool isSrgb, u32 largestSide)
{
    DynamicArray<u8> pixels;
    if (!pixels.ReserveArray(image.mPixels.mCount) ||
        stream.Read(image.mPixels.mCount, pixels.GetData()) != image.mPixels.mCount)
    {
        return nullptr;
    }
    // These pixels last only for this call, so the texture is created before it returns.
    image.mPixels.mData = pixels.GetData();
    return CreateTextureFromDds(image, isSrgb, largestSide);
}

bool LoadTextureView(Stream &stream, u32 size, i32 texture, u32 options, Ref<TextureView> &outView)
{
    DdsImage image;
    if (size > stream.GetReadableBytes() || !ReadDdsHeader(stream, size, image))
    {
        return false;
    }
    // Taken before any pixels are read, so that the end is known however far loading gets.
    const u32 end = stream.GetPosition() + image.mPixels.mCount;
    if (gContext)
    {
        const bool isSrgb = options & kTextureIsSrgb;
        // Only scenery textures are reduced; the others keep their full size at any detail.
        const u32 largestSide = IsDetailScaledTexture(texture) ? kDetails[sDetail].mLargestSide : 0;
        if (IsInPairs(image))
        {
            outView = LoadUnpacked(stream, image, isSrgb, largestSide);
        }
        else
        {
            const u32 first = CountLeftOut(image, largestSide);
            StoredLevels levels(stream, image, first);
            outView =
                ShowFirstPicture(GraphicsDevice::CreateTexture(DescribeTexture(image, isSrgb, first), levels), image);
        }
    }
    // Whatever wasn't read is skipped, so the stream ends up behind the image. Without a device
    // that is all of the pixels, and a skip that comes up short reveals a truncated file.
    const u32 rest = end - stream.GetPosition();
    return stream.Skip(rest) == rest && (!gContext || outView);
}
}
