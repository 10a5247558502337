#include "resources/textures/texture_loading.h"

#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/streams/stream.h"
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

/// All levels in a format that devices have. False without memory.
static bool UnpackPairs(DdsImage &image, DynamicArray<u8> &memory)
{
    const bool isGreenFirst = image.mFormat == kPairsGRGB;
    u64 size = 0;
    for (u32 mip = 0; mip < image.mMips; ++mip)
    {
        size += u64{GetMipSide(image.mWidth, mip)} * GetMipSide(image.mHeight, mip) * 4 * image.mLayers;
    }
    if (size > ~0u || !memory.ReserveArray(static_cast<u32>(size)))
    {
        return false;
    }
    const u8 *row = image.mPixels.mData;
    for (u32 level = 0; level < image.mLayers * image.mMips; ++level)
    {
        const u32 width = GetMipSide(image.mWidth, level % image.mMips);
        for (u32 y = GetMipSide(image.mHeight, level % image.mMips); y > 0; --y, row += (width + 1) / 2 * 4)
        {
            for (u32 x = 0; x < width; ++x)
            {
                const u8 *pair = row + x / 2 * 4;
                const u32 first = isGreenFirst ? 1 : 0; // place of red, with blue two behind it
                memory.AppendToArray(pair[first]);
                memory.AppendToArray(pair[1 - first + x % 2 * 2]);
                memory.AppendToArray(pair[first + 2]);
                memory.AppendToArray(0xFF);
            }
        }
    }
    image.mPixels = {memory.GetData(), memory.GetCount()};
    image.mFormat = PixelFormat::RGBA8Unorm;
    return true;
}

Ref<TextureView> CreateTextureFromDds(const DdsImage &stored, bool isSrgb, u32 largestSide)
{
    DdsImage image = stored;
    DynamicArray<u8> unpacked;
    if ((image.mFormat == kPairsRGBG || image.mFormat == kPairsGRGB) && !UnpackPairs(image, unpacked))
    {
        return nullptr;
    }
    u32 first = 0;
    while (largestSide != 0 && first + 1 < image.mMips && std::max(image.mWidth, image.mHeight) >> first > largestSide)
    {
        ++first;
    }
    const TextureDesc desc = {.mWidth = GetMipSide(image.mWidth, first),
                              .mHeight = GetMipSide(image.mHeight, first),
                              .mLayers = image.mLayers,
                              .mMips = image.mMips - first,
                              .mFormat = isSrgb ? MakeSrgbFormat(image.mFormat) : image.mFormat,
                              .mCube = image.mIsCube};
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
        next += size.mBytes;
    }
    const Ref<Texture> texture = GraphicsDevice::CreateTexture(desc, levels.GetData());
    // Shaders see one picture, also of an array.
    return GraphicsDevice::CreateView(texture, {.mLayers = image.mIsCube ? 6u : 1u});
}

bool LoadTextureView(Stream &stream, u32 size, i32 texture, u32 options, Ref<TextureView> &outView)
{
    u8 *bytes = size <= stream.GetReadableBytes() ? static_cast<u8 *>(AllocHeap(size)) : nullptr;
    DdsImage image;
    bool isRead = bytes && stream.Read(size, bytes) == size && ReadDds({bytes, size}, image);
    if (isRead && gContext)
    {
        const u32 largestSide = IsDetailScaledTexture(texture) ? kDetails[sDetail].mLargestSide : 0;
        outView = CreateTextureFromDds(image, options & kTextureIsSrgb, largestSide);
        isRead = outView != nullptr;
    }
    FreeHeap(bytes);
    return isRead;
}
}
