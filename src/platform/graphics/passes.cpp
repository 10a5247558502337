/*
 * Records render passes and their clears into the current command buffer, with gRecording holding
 * what has been recorded so far and gState the targets that are bound. A clear of a bound target
 * only leaves a note in mClears, which EnterTargets turns into the load operation of the next
 * pass, while LeaveTargets opens an empty pass if no draw has used the note. BeginCopies and
 * SubmitContext call LeaveTargets first, since copies and the end of a recording must lie outside
 * a pass. Passes and copies are kept in order by one full barrier, recorded when the next work
 * begins rather than when the last work ends.
 */
#include "platform/graphics/context.h"
#include "platform/graphics/context_state.h"

namespace Kovra
{
void BeginCommands()
{
    FrameSlot &slot = GetRecordingSlot();
    gRecording.mCommands = slot.mCommands;
    gRecording.mDescriptors = &slot.mDescriptors;
    // A new command buffer inherits no bindings from the previous one, so everything is marked as
    // changed and the remembered pipeline and sets are forgotten. Otherwise a draw could skip a
    // binding that this buffer never received.
    gRecording.mChanges = kChangedAll;
    gRecording.mPipeline = nullptr;
    gRecording.mSetsLayout = VK_NULL_HANDLE;
    // The first pass or copy also has to wait for work submitted earlier to the queue.
    gRecording.mNeedsBarrier = true;
    for (u32 i = 0; i < kStages; ++i)
    {
        gRecording.mSets[i].mHandle = VK_NULL_HANDLE;
        gState.mStages[i].mChanged = true;
    }
}

static void WaitForAll()
{
    // The flag merges waits: it is set after work has been recorded and cleared here, so two calls
    // without work in between record one barrier. Call this outside a pass, because Vulkan
    // restricts barriers between vkCmdBeginRendering and vkCmdEndRendering.
    if (gRecording.mNeedsBarrier)
    {
        const VkMemoryBarrier2 barrier = {.sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
                                          .srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
                                          .srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT,
                                          .dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
                                          .dstAccessMask = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT};
        const VkDependencyInfo dependency = {
            .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .memoryBarrierCount = 1, .pMemoryBarriers = &barrier};
        vkCmdPipelineBarrier2(gRecording.mCommands, &dependency);
        gRecording.mNeedsBarrier = false;
    }
}

static VkRenderingAttachmentInfo MakeAttachment(const VulkanView *view, PendingClear &clear)
{
    VkRenderingAttachmentInfo info = {.sType = VK_STRUCTURE_TYPE_RENDERING_ATTACHMENT_INFO};
    if (view)
    {
        info.imageView = view->mHandle;
        info.imageLayout = VK_IMAGE_LAYOUT_GENERAL;
        info.loadOp = clear.mOn ? VK_ATTACHMENT_LOAD_OP_CLEAR : VK_ATTACHMENT_LOAD_OP_LOAD;
        // A view with read-only depth leaves the depth untouched, unless a clear is pending, whose
        // result has to be stored.
        info.storeOp =
            view->GetDesc().mReadOnlyDepth && !clear.mOn ? VK_ATTACHMENT_STORE_OP_NONE : VK_ATTACHMENT_STORE_OP_STORE;
        info.clearValue = clear.mValue;
    }
    // The clear is used up even if no view is bound, so it can't reach a later pass. A null view
    // yields a null imageView, which Vulkan treats as an unused attachment.
    clear.mOn = false;
    return info;
}

static void BeginPass(const VkRenderingAttachmentInfo *targets, u32 count, const VkRenderingAttachmentInfo &depth,
                      bool hasStencil, VkExtent2D area)
{
    VkRenderingAttachmentInfo stencil = depth;
    // Only the depth is read-only in that case; stencil values written by the pass must still be
    // kept.
    if (depth.storeOp == VK_ATTACHMENT_STORE_OP_NONE)
    {
        stencil.storeOp = VK_ATTACHMENT_STORE_OP_STORE;
    }
    const VkRenderingInfo info = {.sType = VK_STRUCTURE_TYPE_RENDERING_INFO,
                                  .renderArea = {{0, 0}, area},
                                  .layerCount = 1,
                                  .colorAttachmentCount = count,
                                  .pColorAttachments = targets,
                                  .pDepthAttachment = depth.imageView ? &depth : nullptr,
                                  .pStencilAttachment = depth.imageView && hasStencil ? &stencil : nullptr};
    WaitForAll();
    vkCmdBeginRendering(gRecording.mCommands, &info);
}

static void EndPass()
{
    vkCmdEndRendering(gRecording.mCommands);
    // Whatever follows may read what this pass has drawn, so the next WaitForAll must record a
    // barrier.
    gRecording.mNeedsBarrier = true;
}

static bool HasStencil(const VulkanView *view)
{
    return view && view->mFormat == kDepthStencilFormat;
}

/// Returns false if there are no targets.
bool EnterTargets()
{
    if (gState.mArea.width == 0)
    {
        return false;
    }
    VkRenderingAttachmentInfo targets[kMaxTargets];
    u32 count = 0;
    for (u32 i = 0; i < kMaxTargets; ++i)
    {
        targets[i] = MakeAttachment(gState.mTargets[i], gRecording.mClears[i]);
        // The count reaches to the highest bound target, and gaps stay as null attachments so that
        // indices match the shader's outputs. With targets 0 and 2 bound, it is 3.
        count = gState.mTargets[i] ? i + 1 : count;
    }
    const VkRenderingAttachmentInfo depth = MakeAttachment(gState.mDepthView, gRecording.mClears[kMaxTargets]);
    BeginPass(targets, count, depth, HasStencil(gState.mDepthView), gState.mArea);
    gRecording.mInPass = true;
    return true;
}

void LeaveTargets()
{
    bool isClearing = false;
    for (const PendingClear &clear : gRecording.mClears)
    {
        isClearing |= clear.mOn;
    }
    // Inside a pass, EnterTargets has already used up the clears. Outside one, pending clears need
    // a pass of their own, which begins and ends here without draws.
    if (gRecording.mInPass || (isClearing && EnterTargets()))
    {
        EndPass();
        gRecording.mInPass = false;
    }
}

VkCommandBuffer BeginCopies()
{
    if (!gRecording.mCommands)
    {
        BeginCommands();
    }
    LeaveTargets();
    WaitForAll();
    // The caller is about to record copies after the barrier above, so the next pass or the next
    // BeginCopies must wait for them.
    gRecording.mNeedsBarrier = true;
    return gRecording.mCommands;
}

void SubmitContext(VkSemaphore wait, VkSemaphore signal)
{
    if (gRecording.mCommands)
    {
        LeaveTargets();
    }
    // The null handle makes the next Clear or BeginCopies start a new recording. LeaveTargets
    // comes first because it still records into the old buffer. SubmitFrame is called even if
    // nothing was recorded.
    gRecording.mCommands = VK_NULL_HANDLE;
    SubmitFrame(wait, signal);
}

/// A clear of a bound target begins the next pass; others get a pass of their own.
static void Clear(TextureView *view, u32 use, const VkClearValue &value)
{
    const OneThread guard;
    auto *target = static_cast<VulkanView *>(view);
    if (!target || target->GetDesc().mUse != use)
    {
        return;
    }
    const TextureDesc &desc = target->GetTexture()->GetDesc();
    const VkExtent2D size = {desc.mWidth, desc.mHeight};
    if (!gRecording.mCommands)
    {
        BeginCommands();
    }
    for (u32 i = 0; i <= kMaxTargets; ++i)
    {
        const VulkanView *bound = i < kMaxTargets ? gState.mTargets[i] : gState.mDepthView;
        // The sizes must agree because a pass covers only mArea: with a smaller area, the load
        // operation would leave the rest of the target uncleared.
        if (bound == target && size.width == gState.mArea.width && size.height == gState.mArea.height)
        {
            if (gRecording.mInPass)
            {
                // A load operation acts only at the start of a pass, so the running pass ends here
                // and draws that follow begin another one, which clears first.
                LeaveTargets();
            }
            gRecording.mClears[i] = {true, value};
            return;
        }
    }
    // Ends the running pass, or carries out clears still pending for the bound targets, so that
    // the order of the calls is kept.
    LeaveTargets();
    PendingClear clear = {true, value};
    const VkRenderingAttachmentInfo attachment = MakeAttachment(target, clear);
    const VkRenderingAttachmentInfo none = {};
    const bool isDepth = use == kBindDepth;
    BeginPass(&attachment, isDepth ? 0 : 1, isDepth ? attachment : none, HasStencil(target), size);
    EndPass();
}

void GraphicsContext::ClearTarget(TextureView *view, const f32 (&colour)[4])
{
    VkClearValue value;
    std::memcpy(value.color.float32, colour, sizeof(colour));
    Clear(view, kBindTarget, value);
}

void GraphicsContext::ClearDepth(TextureView *view, f32 depth, u8 stencil)
{
    VkClearValue value;
    value.depthStencil = {depth, stencil};
    Clear(view, kBindDepth, value);
}
}
