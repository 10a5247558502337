/*
 * Turns the state in gState into Vulkan commands when something is drawn or dispatched. Changes
 * are marked as bits in gRecording.mChanges and as mChanged in each stage, so a draw sends little
 * more than what is marked. PrepareDraw works in a fixed order: command buffer, targets, pipeline,
 * dynamic state, vertex buffers, descriptor sets. A step that can't succeed cancels the draw.
 * Copies of the counter gBufferWrites tell when buffer bindings must be looked at again.
 */
#include "platform/graphics/context.h"
#include "platform/graphics/context_state.h"
#include "platform/graphics/device.h"
#include "platform/graphics/triangle_count.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
static u32 sTriangles = 0; // of the frame that is recorded
static u32 sFrameTriangles = 0;

u32 GetFrameTriangles()
{
    return sFrameTriangles;
}

// Ends the count of one frame: its total stays readable through GetFrameTriangles while the next
// frame counts from 0.
void FinishTriangleCount()
{
    sFrameTriangles = std::exchange(sTriangles, 0u);
}

// Leftover vertices don't count: 7 in a list make 2 triangles, and 5 in a strip make 3, or 6 with
// two instances. Lines add nothing. The test before the subtraction keeps the unsigned value from
// wrapping around for 0 or 1 vertices.
static void CountTriangles(u32 vertices, u32 instances)
{
    const u32 strip = vertices > 2 ? vertices - 2 : 0;
    sTriangles += gState.mTopology == Topology::Triangles       ? vertices / 3 * instances
                  : gState.mTopology == Topology::TriangleStrip ? strip * instances
                                                                : 0;
}

// The origin moves to the other edge along with the sign: y 0 and height 720 become y 720 and
// height -720. Vulkan wants depths from 0 to 1, hence the clamps.
static void ApplyViewport()
{
    const Viewport &viewport = gState.mViewport;
    // A negative height turns the device's y, which runs downwards.
    const VkViewport turned = {viewport.mX,
                               viewport.mY + viewport.mHeight,
                               viewport.mWidth,
                               -viewport.mHeight,
                               std::clamp(viewport.mMinDepth, 0.0f, 1.0f),
                               std::clamp(viewport.mMaxDepth, 0.0f, 1.0f)};
    vkCmdSetViewport(gRecording.mCommands, 0, 1, &turned);
}

static void ApplyScissor()
{
    const ScissorRect &rect = gState.mScissor;
    // Vulkan can't switch the scissor test off, so without it the rectangle covers the whole
    // target.
    VkRect2D area = {{0, 0}, gState.mArea};
    if (gState.mRaster.mScissor)
    {
        // Cuts the rectangle to the target, as Vulkan refuses negative offsets. In a target 800
        // wide, x -10 and width 100 give 0 to 90. With left and top as lower bounds, a rectangle
        // outside the target gets size 0 instead of a negative one. The sums are made in 64 bits
        // so that they can't overflow.
        const i64 left = std::clamp<i64>(rect.mX, 0, area.extent.width);
        const i64 top = std::clamp<i64>(rect.mY, 0, area.extent.height);
        const i64 right = std::clamp<i64>(i64{rect.mX} + rect.mWidth, left, area.extent.width);
        const i64 bottom = std::clamp<i64>(i64{rect.mY} + rect.mHeight, top, area.extent.height);
        area = {{static_cast<i32>(left), static_cast<i32>(top)},
                {static_cast<u32>(right - left), static_cast<u32>(bottom - top)}};
    }
    vkCmdSetScissor(gRecording.mCommands, 0, 1, &area);
}

static void ApplyRaster()
{
    // Indexed by the value of mCull, so the order must match that enumeration.
    static constexpr VkCullModeFlags kCull[] = {VK_CULL_MODE_NONE, VK_CULL_MODE_FRONT_BIT, VK_CULL_MODE_BACK_BIT};
    const RasterState &raster = gState.mRaster;
    vkCmdSetCullMode(gRecording.mCommands, kCull[static_cast<u32>(raster.mCull)]);
    vkCmdSetFrontFace(gRecording.mCommands,
                      raster.mFrontCounterClockwise ? VK_FRONT_FACE_COUNTER_CLOCKWISE : VK_FRONT_FACE_CLOCKWISE);
    vkCmdSetDepthBiasEnable(gRecording.mCommands, raster.mBias != 0 || raster.mSlopeBias != 0);
    vkCmdSetDepthBias(gRecording.mCommands, static_cast<f32>(raster.mBias), 0, raster.mSlopeBias);
}

// The casts need StencilFace to use Vulkan's own numbers for operations and comparisons.
static void ApplyStencilFace(VkStencilFaceFlags face, const StencilFace &state)
{
    vkCmdSetStencilOp(gRecording.mCommands,
                      face,
                      static_cast<VkStencilOp>(state.mFail),
                      static_cast<VkStencilOp>(state.mPass),
                      static_cast<VkStencilOp>(state.mDepthFail),
                      static_cast<VkCompareOp>(state.mCompare));
}

static void ApplyDepth()
{
    const DepthState &depth = gState.mDepth;
    // A read-only view turns depth writes off whatever the state says. A change of view must
    // therefore mark kChangedDepth as well.
    const bool isReadOnly = gState.mDepthView && gState.mDepthView->GetDesc().mReadOnlyDepth;
    vkCmdSetDepthTestEnable(gRecording.mCommands, depth.mTest);
    vkCmdSetDepthWriteEnable(gRecording.mCommands, depth.mWrite && !isReadOnly);
    vkCmdSetDepthCompareOp(gRecording.mCommands, static_cast<VkCompareOp>(depth.mCompare));
    vkCmdSetStencilTestEnable(gRecording.mCommands, depth.mStencil);
    ApplyStencilFace(VK_STENCIL_FACE_FRONT_BIT, depth.mFront);
    ApplyStencilFace(VK_STENCIL_FACE_BACK_BIT, depth.mBack);
    vkCmdSetStencilCompareMask(gRecording.mCommands, VK_STENCIL_FACE_FRONT_AND_BACK, depth.mReadMask);
    vkCmdSetStencilWriteMask(gRecording.mCommands, VK_STENCIL_FACE_FRONT_AND_BACK, depth.mWriteMask);
    vkCmdSetStencilReference(gRecording.mCommands, VK_STENCIL_FACE_FRONT_AND_BACK, gState.mStencilReference);
}

static void ApplyTopology()
{
    static constexpr VkPrimitiveTopology kTopologies[] = {
        VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST, VK_PRIMITIVE_TOPOLOGY_TRIANGLE_STRIP, VK_PRIMITIVE_TOPOLOGY_LINE_LIST};
    vkCmdSetPrimitiveTopology(gRecording.mCommands, kTopologies[static_cast<u32>(gState.mTopology)]);
}

// Fills every slot that the pipeline reads. One without a buffer, or with an offset at or past its
// end, gets the empty buffer with stride 0, so that each vertex reads the same bytes at its start.
static void ApplyVertices(u32 slots)
{
    VkBuffer buffers[kMaxVertexSlots];
    VkDeviceSize offsets[kMaxVertexSlots];
    VkDeviceSize strides[kMaxVertexSlots];
    for (u32 i = 0; i < slots; ++i)
    {
        const VertexSlot &vertices = gState.mVertices[i];
        const bool isEmpty = !vertices.mBuffer || vertices.mOffset >= vertices.mBuffer->GetSize();
        buffers[i] = isEmpty ? gEmpty.mBuffer->mHandle : vertices.mBuffer->mHandle;
        // The buffer may start somewhere inside its Vulkan handle, so its own offset is added to
        // that of the slot.
        offsets[i] = isEmpty ? 0 : vertices.mBuffer->mOffset + vertices.mOffset;
        strides[i] = isEmpty ? 0 : vertices.mStride;
    }
    vkCmdBindVertexBuffers2(gRecording.mCommands, 0, slots, buffers, offsets, nullptr, strides);
}

// Gathers what a pipeline has fixed, so that equal states give equal keys. Needs a vertex shader,
// which both callers check; a missing pixel shader or layout becomes 0.
static PipelineKey MakePipelineKey()
{
    const VulkanShader *pixel = gState.mStages[1].mShader;
    const u32 written = pixel ? pixel->GetWrittenTargets() : 0;
    PipelineKey key;
    key.mVertexShader = gState.mStages[0].mShader->mId;
    key.mPixelShader = pixel ? pixel->mId : 0;
    key.mLayout = gState.mLayout ? gState.mLayout->mId : 0;
    for (u32 i = 0; i < kMaxTargets; ++i)
    {
        if (gState.mTargets[i])
        {
            static const BlendTarget kOff;
            const BlendDesc *blend = gState.mBlend ? &gState.mBlend->mDesc : nullptr;
            // Without independent blending, the settings of target 0 go for each target.
            const BlendTarget &target = blend ? blend->mTargets[blend->mIndependent ? i : 0] : kOff;
            key.mTargetFormats[i] = static_cast<u8>(gState.mTargets[i]->mFormat);
            // A target that the pixel shader doesn't write gets 0, so its blend state makes no
            // difference to the key. If written is 5, binary 101, targets 0 and 2 keep their
            // blending and target 1 gets 0.
            key.mBlend[i] = written & 1u << i ? PackBlend(target) : 0;
        }
    }
    key.mDepthFormat = gState.mDepthView ? static_cast<u8>(gState.mDepthView->mFormat) : 0;
    // Lists and strips of triangles share a class, so changing between them needs no other
    // pipeline; ApplyTopology sets the exact kind.
    key.mTopologyClass =
        gState.mTopology == Topology::Lines ? VK_PRIMITIVE_TOPOLOGY_LINE_LIST : VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST;
    key.mWireframe = gState.mRaster.mWireframe;
    return key;
}

/// Returns false if there is nothing to draw with.
static bool ApplyPipeline()
{
    const VulkanShader *vertex = gState.mStages[0].mShader;
    if (!vertex)
    {
        return false;
    }
    const Pipeline *pipeline = FindPipeline(MakePipelineKey(), *vertex, gState.mStages[1].mShader, gState.mLayout);
    if (pipeline != gRecording.mPipeline && pipeline->mHandle)
    {
        vkCmdBindPipeline(gRecording.mCommands, VK_PIPELINE_BIND_POINT_GRAPHICS, pipeline->mHandle);
        gRecording.mChanges |= kChangedVertices; // one without vertex buffers forgets their strides
    }
    gRecording.mPipeline = pipeline;
    // Without a handle the draw is dropped before ApplyChanges can clear kChangedPipeline, so the
    // next draw looks the pipeline up again.
    return pipeline->mHandle != VK_NULL_HANDLE;
}

/// Constants come first in a set. Returns true if the set no longer fits; moved constants only need new offsets.
static bool RefreshConstants(const StageState &stage, RecordedSet &set, const SetLayout &layout)
{
    bool hasChanged = false;
    set.mOffsetCount = 0;
    for (u32 i = 0; i < layout.mBindingCount && layout.mBindings[i].mKind == BindingKind::Constants; ++i)
    {
        const u32 slot = layout.mBindings[i].mBinding;
        const VulkanBuffer *buffer = stage.mConstants[slot] ? stage.mConstants[slot] : gEmpty.mBuffer;
        // A dynamic slot has offset 0 in its entry and gets the real one when the set is bound. If
        // its buffer moves from 256 to 512 within one Vulkan handle, the entry stays equal and the
        // same set serves with a new offset.
        const bool isDynamic = layout.mDynamicSlots & 1u << slot;
        const SetEntry entry = {reinterpret_cast<u64>(buffer->mHandle),
                                isDynamic ? 0 : buffer->mOffset,
                                std::min(buffer->GetSize(), gVulkan.mLimits.maxUniformBufferRange)};
        if (isDynamic)
        {
            set.mOffsets[set.mOffsetCount++] = buffer->mOffset;
        }
        if (std::memcmp(&set.mEntries[i], &entry, sizeof(entry)) != 0)
        {
            set.mEntries[i] = entry;
            hasChanged = true;
        }
    }
    return hasChanged;
}

static void RefreshTextures(const StageState &stage, RecordedSet &set, const SetLayout &layout)
{
    for (u32 i = 0; i < layout.mBindingCount; ++i)
    {
        const ShaderBinding &binding = layout.mBindings[i];
        if (binding.mKind == BindingKind::Texture)
        {
            const VulkanView *view = stage.mTextures[binding.mBinding - kFirstTextureBinding];
            const VulkanView *empty = gEmpty.mTextures[static_cast<u32>(binding.mShape)];
            // A view of the wrong shape gives way to the empty texture of the right one, so the
            // descriptor still matches what the shader declares. An empty slot gets the same, but
            // without a report.
            const VulkanView *chosen = view && view->Fits(binding.mShape) ? view : empty;
            if (view && view != chosen)
            {
                ReportMisuse("the texture at t%u is of another kind than its shader reads",
                             binding.mBinding - kFirstTextureBinding);
            }
            set.mEntries[i] = {reinterpret_cast<u64>(chosen->mHandle), 0, 0};
        }
        else if (binding.mKind == BindingKind::Sampler)
        {
            const VulkanSampler *sampler = stage.mSamplers[binding.mBinding - kFirstSamplerBinding];
            set.mEntries[i] = {reinterpret_cast<u64>((sampler ? sampler : gEmpty.mSampler.Get())->mHandle), 0, 0};
        }
        else if (binding.mKind == BindingKind::UnorderedTexture)
        {
            const VulkanView *view = stage.mUnordered[binding.mBinding - kFirstUnorderedBinding];
            set.mEntries[i] = {view ? reinterpret_cast<u64>(view->mHandle) : 0, 0, 0};
        }
    }
}

/// Returns true if the stage's set must be bound again.
static bool RefreshSet(StageState &stage, RecordedSet &set)
{
    if (!stage.mShader || stage.mShader->mSetLayout->mBindingCount == 0)
    {
        // A null handle together with false tells ApplySets that this stage has nothing to bind.
        set.mHandle = VK_NULL_HANDLE;
        return false;
    }
    // Constants may lie elsewhere after a buffer write, so a new count is reason enough to look at
    // them again even if the stage itself is unchanged.
    if (!stage.mChanged && set.mWrites == gBufferWrites)
    {
        return false;
    }
    const SetLayout &layout = *stage.mShader->mSetLayout;
    const bool haveConstantsChanged = RefreshConstants(stage, set, layout);
    if (stage.mChanged)
    {
        RefreshTextures(stage, set, layout);
    }
    if (stage.mChanged || haveConstantsChanged)
    {
        // Skipped if only dynamic offsets have moved. The handle stays, yet the function returns
        // true, as new offsets take effect only by binding again.
        set.mHandle = gRecording.mDescriptors->Find(layout, set.mEntries);
    }
    stage.mChanged = false;
    set.mWrites = gBufferWrites;
    return true;
}

/// Returns false if out of memory for a set.
static bool ApplySets()
{
    const VkPipelineLayout layout = gRecording.mPipeline->mLayout;
    const bool isNewLayout = gRecording.mSetsLayout != layout;
    // The index of a stage is also the number of its set.
    for (u32 i = 0; i < kDrawStages; ++i)
    {
        const RecordedSet &set = gRecording.mSets[i];
        const bool hasChanged = RefreshSet(gState.mStages[i], gRecording.mSets[i]);
        if (hasChanged && !set.mHandle)
        {
            gState.mStages[i].mChanged = true; // the next draw tries again
            // Matches no pipeline layout, so the next draw binds the sets of the other stages
            // again too.
            gRecording.mSetsLayout = VK_NULL_HANDLE;
            return false;
        }
        // Sets bound with another pipeline layout may no longer be valid for this one, so a new
        // layout binds unchanged sets as well.
        if (set.mHandle && (hasChanged || isNewLayout))
        {
            vkCmdBindDescriptorSets(gRecording.mCommands,
                                    VK_PIPELINE_BIND_POINT_GRAPHICS,
                                    layout,
                                    i,
                                    1,
                                    &set.mHandle,
                                    set.mOffsetCount,
                                    set.mOffsets);
        }
    }
    gRecording.mSetsLayout = layout;
    return true;
}

static void ApplyChanges()
{
    static constexpr struct
    {
        u32 mChange;
        void (*mApply)();
    } kSteps[] = {{kChangedViewport, ApplyViewport},
                  {kChangedScissor, ApplyScissor},
                  {kChangedRaster, ApplyRaster},
                  {kChangedDepth, ApplyDepth},
                  {kChangedTopology, ApplyTopology}};
    for (const auto &step : kSteps)
    {
        if (gRecording.mChanges & step.mChange)
        {
            step.mApply();
        }
    }
    // The pipeline's mark can go, as ApplyPipeline ran before this. Vertices and indices are bound
    // later, by PrepareDraw and DrawIndexed, which clear their own marks.
    gRecording.mChanges &= kChangedVertices | kChangedIndices;
}

static bool PrepareDraw()
{
    if (!gRecording.mCommands)
    {
        BeginCommands();
    }
    // An empty viewport shows nothing, and Vulkan demands a width above 0. The targets are entered
    // only if no pass is open.
    if (gState.mViewport.mWidth <= 0 || gState.mViewport.mHeight <= 0 || (!gRecording.mInPass && !EnterTargets()))
    {
        return false;
    }
    // If nothing has changed, the pipeline of the last draw is used again, provided that there is
    // one and it has a handle.
    if (gRecording.mChanges & kChangedPipeline ? !ApplyPipeline()
                                               : !gRecording.mPipeline || !gRecording.mPipeline->mHandle)
    {
        return false;
    }
    ApplyChanges();
    const u32 vertexSlots = gRecording.mPipeline->mVertexSlots;
    // Comes after ApplyPipeline, which may set kChangedVertices. A pipeline without slots leaves
    // the mark for a later one that has them.
    if (vertexSlots != 0 && (gRecording.mChanges & kChangedVertices || gRecording.mVertexWrites != gBufferWrites))
    {
        ApplyVertices(vertexSlots);
        gRecording.mChanges &= ~static_cast<u32>(kChangedVertices);
        gRecording.mVertexWrites = gBufferWrites;
    }
    return ApplySets();
}

// Makes the lookup that ApplyPipeline would make for the current state, but ahead of the draw: no
// command is recorded and no mark is cleared.
void GraphicsContext::PrepareDraws()
{
    const OneThread guard;
    const VulkanShader *vertex = gState.mStages[0].mShader;
    if (vertex)
    {
        FindPipeline(MakePipelineKey(), *vertex, gState.mStages[1].mShader, gState.mLayout);
    }
}

void GraphicsContext::Draw(u32 vertices, u32 first, u32 instances, u32 firstInstance)
{
    const OneThread guard;
    if (PrepareDraw())
    {
        // Vulkan takes the instance count before the first vertex, unlike this function.
        vkCmdDraw(gRecording.mCommands, vertices, instances, first, firstInstance);
        CountTriangles(vertices, instances);
    }
}

/// Returns false if a texture to write to is missing, which would be a fault for the driver.
static bool HasUnorderedTargets(const StageState &stage)
{
    const SetLayout &layout = *stage.mShader->mSetLayout;
    for (u32 i = 0; i < layout.mBindingCount; ++i)
    {
        if (layout.mBindings[i].mKind == BindingKind::UnorderedTexture &&
            !stage.mUnordered[layout.mBindings[i].mBinding - kFirstUnorderedBinding])
        {
            return false;
        }
    }
    return true;
}

// Bypasses PrepareDraw, as viewport, targets and vertex buffers mean nothing to compute. The
// checks come before BeginCopies, so a refused dispatch leaves the recording as it was.
void GraphicsContext::Dispatch(u32 x, u32 y, u32 z)
{
    const OneThread guard;
    constexpr u32 kCompute = static_cast<u32>(ShaderStage::Compute);
    StageState &stage = gState.mStages[kCompute];
    if (!stage.mShader || stage.mShader->GetStage() != ShaderStage::Compute || !HasUnorderedTargets(stage))
    {
        return;
    }
    const VkCommandBuffer commands = BeginCopies();
    const Pipeline *pipeline = FindComputePipeline(*stage.mShader);
    RecordedSet &set = gRecording.mSets[kCompute];
    const bool hasChanged = RefreshSet(stage, set);
    if (!pipeline->mHandle || !set.mHandle)
    {
        // RefreshSet cleared this mark if it returned true, so it is set again here.
        stage.mChanged |= hasChanged; // the next one tries again
        return;
    }
    // Compute has a bind point of its own, so mPipeline and mSetsLayout still describe what is
    // bound for draws.
    vkCmdBindPipeline(commands, VK_PIPELINE_BIND_POINT_COMPUTE, pipeline->mHandle);
    vkCmdBindDescriptorSets(commands,
                            VK_PIPELINE_BIND_POINT_COMPUTE,
                            pipeline->mLayout,
                            0,
                            1,
                            &set.mHandle,
                            set.mOffsetCount,
                            set.mOffsets);
    vkCmdDispatch(commands, x, y, z);
}

void GraphicsContext::DrawIndexed(u32 indices, u32 first, i32 baseVertex, u32 instances, u32 firstInstance)
{
    const OneThread guard;
    const VulkanBuffer *buffer = gState.mIndices;
    // Checked buffer access doesn't cover indices: a graphics card would read on, and may hang.
    if (buffer && u64{first} + indices > buffer->GetSize() / sizeof(u16))
    {
        // A buffer of 600 bytes holds 300 indices: 6 of them from 294 on are drawn, 6 from 295 on
        // are refused. The sum is made in 64 bits, as in 32 it could wrap around and pass the
        // test.
        ReportMisuse("a draw reads beyond its index buffer");
        return;
    }
    if (buffer && PrepareDraw())
    {
        // Has to follow PrepareDraw, which may begin the command buffer that this is recorded in.
        if (gRecording.mChanges & kChangedIndices || gRecording.mIndexWrites != gBufferWrites)
        {
            vkCmdBindIndexBuffer(gRecording.mCommands, buffer->mHandle, buffer->mOffset, VK_INDEX_TYPE_UINT16);
            gRecording.mChanges &= ~static_cast<u32>(kChangedIndices);
            gRecording.mIndexWrites = gBufferWrites;
        }
        vkCmdDrawIndexed(gRecording.mCommands, indices, instances, first, baseVertex, firstInstance);
        CountTriangles(indices, instances);
    }
}
}
