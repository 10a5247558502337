/*
 * Creates images and the views onto them, and fills new images through the upload batch.
 * CreateImage checks the description and binds memory; the contents then come from a LevelReader,
 * from pixel data through PixelPacker, or from a clear to zero. GetTextureSize, WriteLevels and
 * RecordLevels share one staging layout: layer after layer, each with its mips from large to
 * small, and each level padded to 16 bytes. A change to that layout has to be made in all three.
 */
#include "platform/graphics/device.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/texture_reading.h"
#include "platform/graphics/uploads.h"

#include <algorithm>

namespace Kovra
{
// Halves a side once for each mip, rounding down but never below 1: a side of 5 gives 5, 2, 1, 1.
// The mip has to be below 32, which IsPossible makes sure of before an image exists.
static u32 GetLevel(u32 size, u32 mip)
{
    return std::max(size >> mip, 1u);
}

static VkImageCreateInfo DescribeImage(const TextureDesc &desc, const FormatInfo &format, bool isMutable)
{
    VkImageCreateInfo info = {.sType = VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO};
    info.flags =
        (isMutable ? VK_IMAGE_CREATE_MUTABLE_FORMAT_BIT : 0) | (desc.mCube ? VK_IMAGE_CREATE_CUBE_COMPATIBLE_BIT : 0);
    info.imageType = desc.mDimension == 1   ? VK_IMAGE_TYPE_1D
                     : desc.mDimension == 3 ? VK_IMAGE_TYPE_3D
                                            : VK_IMAGE_TYPE_2D;
    info.format = format.mVulkan;
    info.extent = {desc.mWidth, desc.mHeight, desc.mDepth};
    info.mipLevels = desc.mMips;
    info.arrayLayers = desc.mLayers;
    info.samples = VK_SAMPLE_COUNT_1_BIT;
    info.usage = VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT;
    info.usage |= desc.mBind & kBindTexture ? VK_IMAGE_USAGE_SAMPLED_BIT : 0;
    info.usage |= desc.mBind & kBindTarget ? VK_IMAGE_USAGE_COLOR_ATTACHMENT_BIT : 0;
    info.usage |= desc.mBind & kBindUnordered ? VK_IMAGE_USAGE_STORAGE_BIT : 0;
    info.usage |= desc.mBind & kBindDepth ? VK_IMAGE_USAGE_DEPTH_STENCIL_ATTACHMENT_BIT : 0;
    return info;
}

/// Checks the sizes against the device's limits, as they come from files.
static bool IsPossible(const VkImageCreateInfo &info)
{
    const VkExtent3D &size = info.extent;
    const u32 largest = std::max({size.width, size.height, size.depth});
    VkImageFormatProperties limits;
    // The order matters: a mip count of zero is refused first, so mipLevels - 1 can't wrap, and
    // the test against 32 keeps the shift defined. The shift bounds the mip chain: a largest side
    // of 256 allows 9 levels (256 >> 8 is 1) but not 10 (256 >> 9 is 0). The limits are read after
    // the query that fills them has succeeded.
    return size.width != 0 && size.height != 0 && size.depth != 0 && info.arrayLayers != 0 && info.mipLevels != 0 &&
           info.mipLevels < 32 && largest >> (info.mipLevels - 1) != 0 &&
           (info.imageType != VK_IMAGE_TYPE_1D || size.height == 1) &&
           (info.imageType == VK_IMAGE_TYPE_3D ? info.arrayLayers == 1 : size.depth == 1) &&
           (!(info.flags & VK_IMAGE_CREATE_CUBE_COMPATIBLE_BIT) ||
            (info.imageType == VK_IMAGE_TYPE_2D && size.width == size.height && info.arrayLayers == 6)) &&
           vkGetPhysicalDeviceImageFormatProperties(
               gVulkan.mAdapter, info.format, info.imageType, info.tiling, info.usage, info.flags, &limits) ==
               VK_SUCCESS &&
           size.width <= limits.maxExtent.width && size.height <= limits.maxExtent.height &&
           size.depth <= limits.maxExtent.depth && info.mipLevels <= limits.maxMipLevels &&
           info.arrayLayers <= limits.maxArrayLayers;
}

// Has to cover what WriteLevels fills, as the staging memory is taken by this number. With levels
// of 64, 16 and 4 bytes, one layer takes 64 + 16 + 16 = 96 bytes, and 6 layers take 576.
static u64 GetTextureSize(const TextureDesc &desc, const FormatInfo &format)
{
    u64 size = 0;
    for (u32 mip = 0; mip < desc.mMips; ++mip)
    {
        // Each level starts where any format may be copied from.
        size +=
            (GetLevelSize(format, GetLevel(desc.mWidth, mip), GetLevel(desc.mHeight, mip), GetLevel(desc.mDepth, mip)) +
             15) &
            ~15ull;
    }
    return size * desc.mLayers;
}

// The undefined old layout lets the device discard what was there, so this suits a new image and
// would lose the contents of one in use. It has to be recorded ahead of the copies or the clear,
// which name the general layout.
static void MakeGeneral(VkCommandBuffer commands, VkImage image, VkImageAspectFlags aspects)
{
    const VkImageMemoryBarrier2 barrier = {
        .sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2,
        .srcStageMask = VK_PIPELINE_STAGE_2_NONE,
        .dstStageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
        .dstAccessMask = VK_ACCESS_2_TRANSFER_WRITE_BIT,
        .oldLayout = VK_IMAGE_LAYOUT_UNDEFINED,
        .newLayout = VK_IMAGE_LAYOUT_GENERAL,
        .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
        .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
        .image = image,
        .subresourceRange = {aspects, 0, VK_REMAINING_MIP_LEVELS, 0, VK_REMAINING_ARRAY_LAYERS},
    };
    const VkDependencyInfo dependency = {
        .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .imageMemoryBarrierCount = 1, .pImageMemoryBarriers = &barrier};
    vkCmdPipelineBarrier2(commands, &dependency);
}

// Vulkan allows no color clears on block-compressed images, so those with a block side above 1
// keep undefined contents until something is copied in.
static void ClearImage(VkCommandBuffer commands, VkImage image, const FormatInfo &format, VkImageAspectFlags aspects)
{
    const VkImageSubresourceRange range = {aspects, 0, VK_REMAINING_MIP_LEVELS, 0, VK_REMAINING_ARRAY_LAYERS};
    if (format.mFlags & FormatInfo::kDepth)
    {
        const VkClearDepthStencilValue zero = {};
        vkCmdClearDepthStencilImage(commands, image, VK_IMAGE_LAYOUT_GENERAL, &zero, 1, &range);
    }
    else if (format.mBlockSide == 1)
    {
        const VkClearColorValue zero = {};
        vkCmdClearColorImage(commands, image, VK_IMAGE_LAYOUT_GENERAL, &zero, 1, &range);
    }
}

/// Returns false if the reader lacks a level.
static bool WriteLevels(const TextureDesc &desc, const FormatInfo &format, LevelReader &reader, u8 *memory)
{
    for (u32 i = 0; i < desc.mLayers * desc.mMips; ++i)
    {
        // The index runs over the mips of one layer before the next: with 3 mips, i = 4 is mip 1
        // of layer 1.
        const u32 mip = i % desc.mMips;
        const u64 size =
            GetLevelSize(format, GetLevel(desc.mWidth, mip), GetLevel(desc.mHeight, mip), GetLevel(desc.mDepth, mip));
        if (!reader.ReadLevel(memory, static_cast<u32>(size)))
        {
            return false;
        }
        // RecordLevels advances by the same step; if they differed, later copies would read the
        // wrong bytes.
        memory += (size + 15) & ~15ull;
    }
    return true;
}

/// Records the copies of all levels out of the staged bytes.
static void RecordLevels(const TextureDesc &desc, const FormatInfo &format, const StagedBytes &bytes, VkImage image,
                         VkImageAspectFlags aspects)
{
    // Holds the upload lock to the end of the function, so the batch can't be submitted halfway
    // through the copies.
    UploadScope upload;
    MakeGeneral(upload.mCommands, image, aspects);
    u64 offset = bytes.mOffset;
    for (u32 i = 0; i < desc.mLayers * desc.mMips; ++i)
    {
        const u32 mip = i % desc.mMips;
        const VkExtent3D extent = {GetLevel(desc.mWidth, mip), GetLevel(desc.mHeight, mip), GetLevel(desc.mDepth, mip)};
        // The row length and image height stay zero, which tells Vulkan that the rows are tightly
        // packed. A copy into a depth-stencil image names a single aspect, so stencil is left out
        // and isn't written here.
        const VkBufferImageCopy copy = {
            .bufferOffset = offset,
            .imageSubresource = {aspects & ~static_cast<u32>(VK_IMAGE_ASPECT_STENCIL_BIT), mip, i / desc.mMips, 1},
            .imageExtent = extent,
        };
        vkCmdCopyBufferToImage(upload.mCommands, bytes.mBuffer, image, VK_IMAGE_LAYOUT_GENERAL, 1, &copy);
        offset += (GetLevelSize(format, extent.width, extent.height, extent.depth) + 15) & ~15ull;
    }
    upload.Finish(bytes);
}

VkImageAspectFlags VulkanTexture::GetAspects() const
{
    return !(mInfo->mFlags & FormatInfo::kDepth)     ? VK_IMAGE_ASPECT_COLOR_BIT
           : !(mInfo->mFlags & FormatInfo::kStencil) ? VK_IMAGE_ASPECT_DEPTH_BIT
                                                     : VK_IMAGE_ASPECT_DEPTH_BIT | VK_IMAGE_ASPECT_STENCIL_BIT;
}

bool VulkanTexture::CreateImage(const TextureDesc &desc, bool mutableFormat)
{
    mDesc = desc;
    mInfo = desc.mBind & kBindDepth ? FindDepthFormat(desc.mFormat) : FindFormat(desc.mFormat);
    if (!mInfo || desc.mFormat == PixelFormat::RGB32Float) // staged bytes aren't aligned for texels of 12
    {
        return false;
    }
    mMutable = mutableFormat || (mInfo->mFlags & FormatInfo::kTypeless);
    const VkImageCreateInfo info = DescribeImage(desc, *mInfo, mMutable);
    if (!IsPossible(info) || vkCreateImage(gVulkan.mDevice, &info, nullptr, &mHandle) != VK_SUCCESS)
    {
        mHandle = VK_NULL_HANDLE;
        return false;
    }
    VkMemoryRequirements needs;
    vkGetImageMemoryRequirements(gVulkan.mDevice, mHandle, &needs);
    return AllocateDeviceMemory(needs, MemoryUse::Texture, mMemory) &&
           vkBindImageMemory(gVulkan.mDevice, mHandle, mMemory.mHandle, mMemory.mOffset) == VK_SUCCESS;
}

bool VulkanTexture::Upload(LevelReader &reader)
{
    StagedBytes bytes;
    // No upload lock is held while the reader fills the memory, so other threads can go on
    // recording. The pin set by Take keeps the chunk from being reused meanwhile.
    if (!StageUpload(GetTextureSize(mDesc, *mInfo), bytes))
    {
        return false;
    }
    if (!WriteLevels(mDesc, *mInfo, reader, bytes.mMemory))
    {
        // Gives the pin back though nothing was recorded from these bytes. Otherwise the chunk
        // would stay pinned and could never start over or be trimmed.
        UploadScope().Finish(bytes);
        return false;
    }
    RecordLevels(mDesc, *mInfo, bytes, mHandle, GetAspects());
    return true;
}

bool VulkanTexture::Create(const TextureDesc &desc, LevelReader &reader)
{
    return CreateImage(desc, false) && Upload(reader);
}

namespace
{
// Lets pixel data in memory take the same path as a reader's bytes. It keeps references, so the
// description, format and data have to outlive it. Each ReadLevel moves on by one entry, so data
// needs mLayers * mMips of them in the order of WriteLevels.
class PixelPacker final : public LevelReader
{
public:
    PixelPacker(const TextureDesc &desc, const FormatInfo &format, const PixelData *data)
        : mDesc(desc), mFormat(format), mData(data)
    {
    }
    bool ReadLevel(void *memory, u32) override
    {
        const u32 mip = mLevel % mDesc.mMips;
        PackLevel(static_cast<u8 *>(memory),
                  mFormat,
                  mData[mLevel++],
                  GetLevel(mDesc.mWidth, mip),
                  GetLevel(mDesc.mHeight, mip),
                  GetLevel(mDesc.mDepth, mip));
        return true;
    }

private:
    const TextureDesc &mDesc;
    const FormatInfo &mFormat;
    const PixelData *mData;
    u32 mLevel = 0;
};
}

bool VulkanTexture::Create(const TextureDesc &desc, const PixelData *data, bool mutableFormat)
{
    if (!CreateImage(desc, mutableFormat))
    {
        return false;
    }
    if (data)
    {
        PixelPacker packer(mDesc, *mInfo, data);
        return Upload(packer);
    }
    UploadScope upload;
    MakeGeneral(upload.mCommands, mHandle, GetAspects());
    ClearImage(upload.mCommands, mHandle, *mInfo, GetAspects());
    return true;
}

void VulkanTexture::FreeDeviceParts()
{
    if (mHandle)
    {
        vkDestroyImage(gVulkan.mDevice, mHandle, nullptr);
        mHandle = VK_NULL_HANDLE;
        FreeDeviceMemory(mMemory);
    }
}

/// Returns the kinds of texture slots that a view fits, as bits.
static u32 GetShapes(const TextureDesc &desc, const TextureViewDesc &view, const FormatInfo &format)
{
    // A cube counts as one when the view takes all six faces; a view of one face is a plane, and
    // one of two to five faces is a plane array.
    const TextureShape shape = desc.mDimension == 1              ? TextureShape::Line
                               : desc.mDimension == 3            ? TextureShape::Volume
                               : desc.mCube && view.mLayers == 6 ? TextureShape::Cube
                               : view.mLayers > 1                ? TextureShape::PlaneArray
                                                                 : TextureShape::Plane;
    const u32 index = static_cast<u32>(shape);
    if (format.mFlags & FormatInfo::kUint)
    {
        // The uint shapes have to be declared in the same order as the plain ones, with Line at
        // zero, for this sum to give the right bit. Integer views get no plain bit.
        return 1u << (index + static_cast<u32>(TextureShape::UintLine));
    }
    u32 shapes = 1u << index;
    if (format.mFlags & FormatInfo::kDepth)
    {
        const TextureShape depth = shape == TextureShape::Cube         ? TextureShape::DepthCube
                                   : shape == TextureShape::PlaneArray ? TextureShape::DepthPlaneArray
                                                                       : TextureShape::DepthPlane;
        // Added to the plain bit, so a depth view fits both kinds of slot.
        shapes |= 1u << static_cast<u32>(depth);
    }
    return shapes;
}

// Needs no test for the depth shapes, since GetShapes sets the plain bit beside them.
static VkImageViewType GetViewType(u32 shapes)
{
    const auto has = [shapes](TextureShape plain, TextureShape uint)
    { return shapes & (1u << static_cast<u32>(plain) | 1u << static_cast<u32>(uint)); };
    return has(TextureShape::Line, TextureShape::UintLine)               ? VK_IMAGE_VIEW_TYPE_1D
           : has(TextureShape::Volume, TextureShape::UintVolume)         ? VK_IMAGE_VIEW_TYPE_3D
           : has(TextureShape::Cube, TextureShape::UintCube)             ? VK_IMAGE_VIEW_TYPE_CUBE
           : has(TextureShape::PlaneArray, TextureShape::UintPlaneArray) ? VK_IMAGE_VIEW_TYPE_2D_ARRAY
                                                                         : VK_IMAGE_VIEW_TYPE_2D;
}

static VkComponentMapping GetSwizzle(const FormatInfo &format)
{
    if (format.mFlags & FormatInfo::kAlphaOnly)
    {
        return {
            VK_COMPONENT_SWIZZLE_ZERO, VK_COMPONENT_SWIZZLE_ZERO, VK_COMPONENT_SWIZZLE_ZERO, VK_COMPONENT_SWIZZLE_R};
    }
    return {VK_COMPONENT_SWIZZLE_IDENTITY,
            VK_COMPONENT_SWIZZLE_IDENTITY,
            VK_COMPONENT_SWIZZLE_IDENTITY,
            format.mFlags & FormatInfo::kOpaque ? VK_COMPONENT_SWIZZLE_ONE : VK_COMPONENT_SWIZZLE_IDENTITY};
}

bool VulkanView::Create(Texture *texture, const TextureViewDesc &desc)
{
    auto *image = static_cast<VulkanTexture *>(texture);
    const TextureDesc &whole = texture->GetDesc();
    const bool isDepth = image->mInfo->mFlags & FormatInfo::kDepth;
    const FormatInfo *format =
        isDepth || desc.mFormat == PixelFormat::Unknown ? image->mInfo : FindFormat(desc.mFormat);
    mDesc = desc;
    // Zero layers means the rest: with 6 layers, a view from layer 2 on gets 4. Views for uses
    // other than sampling get one layer. The subtraction wraps if the first layer is out of range,
    // but the check below then refuses the view.
    mDesc.mLayers = desc.mUse != kBindTexture ? 1 : desc.mLayers != 0 ? desc.mLayers : whole.mLayers - desc.mFirstLayer;
    // Subtracting avoids the overflow that first + count could have, and is done after the range
    // check of the first layer. Another format needs a mutable image and the same number of bytes
    // per block.
    if (!format || !(whole.mBind & desc.mUse) || desc.mFirstLayer >= whole.mLayers ||
        mDesc.mLayers > whole.mLayers - desc.mFirstLayer ||
        (format->mVulkan != image->mInfo->mVulkan && !image->mMutable) ||
        format->mBlockBytes != image->mInfo->mBlockBytes)
    {
        return false;
    }
    mDesc.mFormat = format->mFormat;
    mShapes = desc.mUse == kBindTexture ? GetShapes(whole, mDesc, *format) : 0;
    mFormat = format->mVulkan;
    const bool isTexture = desc.mUse == kBindTexture;
    // Attachments and storage images have to use the identity swizzle, and a sampled view may name
    // only one aspect of a depth-stencil image, hence the choices by use. Views that aren't
    // sampled reach the first mip alone.
    const VkImageViewCreateInfo info = {
        .sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
        .image = image->mHandle,
        .viewType = isTexture ? GetViewType(mShapes) : VK_IMAGE_VIEW_TYPE_2D,
        .format = mFormat,
        .components = isTexture ? GetSwizzle(*format) : VkComponentMapping{},
        .subresourceRange = {isTexture && isDepth ? static_cast<VkImageAspectFlags>(VK_IMAGE_ASPECT_DEPTH_BIT)
                                                  : image->GetAspects(),
                             0,
                             isTexture ? whole.mMips : 1,
                             desc.mFirstLayer,
                             mDesc.mLayers},
    };
    if (vkCreateImageView(gVulkan.mDevice, &info, nullptr, &mHandle) != VK_SUCCESS)
    {
        mHandle = VK_NULL_HANDLE;
        return false;
    }
    mTexture = texture;
    return true;
}

// Compares half-open layer ranges of the same texture: layers 0-1 and 2-3 don't overlap, 0-1 and
// 1-2 do. Mips need no test, since each view includes mip 0.
bool VulkanView::Overlaps(const VulkanView &other) const
{
    return mTexture.Get() == other.mTexture.Get() &&
           mDesc.mFirstLayer < other.mDesc.mFirstLayer + other.mDesc.mLayers &&
           other.mDesc.mFirstLayer < mDesc.mFirstLayer + mDesc.mLayers;
}

void VulkanView::FreeDeviceParts()
{
    if (mHandle)
    {
        vkDestroyImageView(gVulkan.mDevice, mHandle, nullptr);
        mHandle = VK_NULL_HANDLE;
    }
}
}
