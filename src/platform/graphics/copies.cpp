/*
 * Copies pixels from memory into textures, between textures, and from a texture back into memory.
 * Each operation checks its arguments first and then takes the command buffer from BeginCopies,
 * which leaves the pass and orders the copy after earlier commands. Uploads go through staging
 * memory that belongs to the frame, so they don't wait for the GPU. ReadTexture does wait: it
 * submits everything recorded so far and blocks until that frame is done. Images are used in the
 * general layout throughout, so there are no layout transitions.
 */
#include "platform/graphics/context.h"
#include "platform/graphics/context_state.h"
#include "platform/graphics/device.h"
#include "platform/graphics/uploads.h"

namespace Kovra
{
/// Returns true if the range covers whole blocks: compressed ones can't be written in part.
static bool IsOnBlocks(const FormatInfo &format, u32 first, u32 length, u32 size)
{
    // With blocks of 4 in a texture 10 wide, first 8 and length 2 pass because the range ends at
    // the edge, while first 4 and length 2 fail. With a block side of 1 every range passes.
    return first % format.mBlockSide == 0 && (length % format.mBlockSide == 0 || first + length == size);
}

// Writes one layer of the top mip level, through its whole depth. Requests that don't fit are
// dropped without a report.
void GraphicsContext::UpdateTexture(Texture *texture, const PixelData &data, u32 x, u32 y, u32 width, u32 height,
                                    u32 layer)
{
    const OneThread guard;
    auto *image = static_cast<VulkanTexture *>(texture);
    if (!image)
    {
        return;
    }
    const TextureDesc &desc = image->GetDesc();
    const FormatInfo &format = *image->mInfo;
    const u64 size = GetLevelSize(format, width, height, desc.mDepth);
    StagedBytes bytes;
    // The limits are written as subtractions because x + width could wrap: 4 + 4294967294 gives 2,
    // which would seem to fit. Testing x first keeps mWidth - x from wrapping too. StageForFrame
    // stands last, so that staging memory is taken only for a valid request.
    if (x > desc.mWidth || width > desc.mWidth - x || y > desc.mHeight || height > desc.mHeight - y || size == 0 ||
        layer >= desc.mLayers || !IsOnBlocks(format, x, width, desc.mWidth) ||
        !IsOnBlocks(format, y, height, desc.mHeight) || !StageForFrame(size, bytes))
    {
        return;
    }
    PackLevel(bytes.mMemory, format, data, width, height, desc.mDepth);
    // Vulkan allows one aspect for each region of a buffer copy, so stencil is left out and a
    // depth-stencil texture gets its depth alone. The row length stays 0, which means tightly
    // packed rows, and PackLevel has to write them that way.
    const VkBufferImageCopy copy = {
        .bufferOffset = bytes.mOffset,
        .imageSubresource = {image->GetAspects() & ~static_cast<u32>(VK_IMAGE_ASPECT_STENCIL_BIT), 0, layer, 1},
        .imageOffset = {static_cast<i32>(x), static_cast<i32>(y), 0},
        .imageExtent = {width, height, desc.mDepth}};
    vkCmdCopyBufferToImage(BeginCopies(), bytes.mBuffer, image->mHandle, VK_IMAGE_LAYOUT_GENERAL, 1, &copy);
    FinishStaging(bytes);
}

void GraphicsContext::UpdateTexture(Texture *texture, const PixelData &data)
{
    if (texture)
    {
        UpdateTexture(texture, data, 0, 0, texture->GetDesc().mWidth, texture->GetDesc().mHeight);
    }
}

void GraphicsContext::Copy(Texture *to, Texture *from)
{
    const OneThread guard;
    auto *target = static_cast<VulkanTexture *>(to);
    auto *source = static_cast<VulkanTexture *>(from);
    if (!target || !source || target == source)
    {
        return;
    }
    const TextureDesc &desc = source->GetDesc();
    // The formats may differ as long as their blocks have the same size and side, because
    // vkCmdCopyImage moves the bits without converting them.
    if (desc.mWidth != to->GetDesc().mWidth || desc.mHeight != to->GetDesc().mHeight ||
        desc.mDepth != to->GetDesc().mDepth || desc.mLayers != to->GetDesc().mLayers ||
        desc.mMips != to->GetDesc().mMips || source->mInfo->mBlockBytes != target->mInfo->mBlockBytes ||
        source->mInfo->mBlockSide != target->mInfo->mBlockSide || desc.mDimension != to->GetDesc().mDimension ||
        source->GetAspects() != target->GetAspects())
    {
        ReportMisuse("textures of different kinds can't be copied");
        return;
    }
    const VkCommandBuffer commands = BeginCopies();
    for (u32 mip = 0; mip < desc.mMips; ++mip)
    {
        // No side gets smaller than 1: at mip 7, 256x64 becomes 2x1, since 64 >> 7 is 0. The layer
        // count doesn't shrink with the mips.
        const auto level = [mip](u32 size) { return size >> mip > 1 ? size >> mip : 1; };
        const VkImageSubresourceLayers layers = {source->GetAspects(), mip, 0, desc.mLayers};
        const VkImageCopy copy = {.srcSubresource = layers,
                                  .dstSubresource = layers,
                                  .extent = {level(desc.mWidth), level(desc.mHeight), level(desc.mDepth)}};
        vkCmdCopyImage(
            commands, source->mHandle, VK_IMAGE_LAYOUT_GENERAL, target->mHandle, VK_IMAGE_LAYOUT_GENERAL, 1, &copy);
    }
}

// The size must match the top level's exactly. Slow, because the GPU's work has to finish before
// this returns.
bool GraphicsContext::ReadTexture(Texture *texture, void *pixels, u32 size, u32 layer)
{
    const OneThread guard;
    auto *image = static_cast<VulkanTexture *>(texture);
    if (!image || layer >= image->GetDesc().mLayers)
    {
        return false;
    }
    const TextureDesc &desc = image->GetDesc();
    VkBuffer buffer;
    DeviceMemory memory;
    if (size != GetLevelSize(*image->mInfo, desc.mWidth, desc.mHeight, desc.mDepth) ||
        !CreateVulkanBuffer(size, VK_BUFFER_USAGE_TRANSFER_DST_BIT, MemoryUse::ReadBack, buffer, memory))
    {
        return false;
    }
    const VkBufferImageCopy copy = {
        .imageSubresource = {image->GetAspects() & ~static_cast<u32>(VK_IMAGE_ASPECT_STENCIL_BIT), 0, layer, 1},
        .imageExtent = {desc.mWidth, desc.mHeight, desc.mDepth}};
    vkCmdCopyImageToBuffer(BeginCopies(), image->mHandle, VK_IMAGE_LAYOUT_GENERAL, buffer, 1, &copy);
    // Waiting for the frame doesn't by itself make the copied bytes visible to the CPU; Vulkan
    // also asks for this barrier to host reads.
    const VkMemoryBarrier2 barrier = {.sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
                                      .srcStageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
                                      .srcAccessMask = VK_ACCESS_2_TRANSFER_WRITE_BIT,
                                      .dstStageMask = VK_PIPELINE_STAGE_2_HOST_BIT,
                                      .dstAccessMask = VK_ACCESS_2_HOST_READ_BIT};
    const VkDependencyInfo dependency = {
        .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .memoryBarrierCount = 1, .pMemoryBarriers = &barrier};
    vkCmdPipelineBarrier2(gRecording.mCommands, &dependency);
    // Taken before the submission, after which the current frame may be another one.
    const u64 frame = GetCurrentFrame();
    SubmitContext();
    gVulkan.mFrames.Wait(frame);
    std::memcpy(pixels, memory.mMapped, size);
    // The wait is over, so the GPU no longer uses the buffer and it can go at once.
    DestroyVulkanBuffer(buffer, memory);
    // On a lost device the copy may not have run, so the pixels are written but mean nothing.
    return !GraphicsDevice::IsLost();
}
}
