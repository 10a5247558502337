/*
 * Keeps the state that callers bind for drawing and notes what has changed, so that a draw can
 * turn just the differences into commands. Most setters compare the new value with gState; on a
 * difference they store it and set bits in gRecording.mChanges, or the stage's mChanged for its
 * resources. Targets need more care: a change ends the open pass and empties the texture slots
 * that would read what is now written. The rest maps ring buffers, ties queries to frame numbers,
 * and starts and stops the context. StartContext must run before anything that goes through
 * gContext, such as TargetScope.
 */
#include "platform/graphics/context.h"

#include "platform/graphics/context_state.h"
#include "platform/graphics/device.h"

#include <algorithm>
#include <atomic>

namespace Kovra
{
ContextState gState;
Recording gRecording;
EmptyResources gEmpty;
u32 gBufferWrites = 0;

static GraphicsContext sContext;
GraphicsContext *gContext = nullptr;

// The mark of the thread that is inside a guard now, or null if there is none.
static void *sThreadInside = nullptr;

// Each thread has its own sMark, so the mark's address identifies the thread. A guard within
// another on the same thread finds its own mark and reports nothing. Relaxed order is enough,
// because this only detects misuse; the render lock is what orders the threads' work.
OneThread::OneThread()
{
    static thread_local char sMark;
    std::atomic_ref<void *> inside(sThreadInside);
    mBefore = inside.load(std::memory_order_relaxed);
    if (mBefore && mBefore != &sMark)
    {
        ReportMisuse("two threads use the context at once: one of them doesn't hold the render lock");
    }
    inside.store(&sMark, std::memory_order_relaxed);
}

// Puts back the previous mark instead of null, so that an outer guard on the same thread stays in
// force until it ends too.
OneThread::~OneThread()
{
    std::atomic_ref<void *>(sThreadInside).store(mBefore, std::memory_order_relaxed);
}

static bool IsWrittenAsTarget(const VulkanView &view)
{
    // ReplaceTarget counts the target and depth slots that hold a view of this texture. Zero is
    // the quick way out; any other count still needs the tests below, because it belongs to the
    // whole texture and not to this view.
    if (view.GetVulkanTexture()->mTargetUses == 0)
    {
        return false;
    }
    for (const Ref<VulkanView> &target : gState.mTargets)
    {
        if (target && target->Overlaps(view))
        {
            return true;
        }
    }
    // A depth view with mReadOnlyDepth isn't written by the pass, so shaders may read the same
    // texture meanwhile.
    const VulkanView *depth = gState.mDepthView;
    return depth && !depth->GetDesc().mReadOnlyDepth && depth->Overlaps(view);
}

/// Unbinds textures that are targets now: they can't be read while they are written.
static void EmptyTargetSlots()
{
    for (StageState &stage : gState.mStages)
    {
        for (Ref<VulkanView> &texture : stage.mTextures)
        {
            if (texture && IsWrittenAsTarget(*texture))
            {
                // The slot stays empty after the target is unbound; the caller must set the
                // texture again.
                texture = nullptr;
                stage.mChanged = true;
            }
        }
    }
}

static void ReplaceTarget(Ref<VulkanView> &slot, TextureView *view, u32 use)
{
    if (view && view->GetDesc().mUse != use)
    {
        ReportMisuse("a view that isn't made for it was bound as %s", use == kBindDepth ? "depth" : "target");
        view = nullptr;
    }
    // The old view's count must drop before the assignment below, which may release the last
    // reference to that view.
    if (slot)
    {
        --slot->GetVulkanTexture()->mTargetUses;
    }
    slot = static_cast<VulkanView *>(view);
    if (slot)
    {
        ++slot->GetVulkanTexture()->mTargetUses;
    }
}

/// Returns the smallest target's size.
static VkExtent2D GetTargetArea()
{
    // ~0u stands for "no target yet". Width and height shrink separately: targets of 1920x1080 and
    // 1024x2048 give 1024x1080, which is the size of neither but lies within both.
    VkExtent2D area = {~0u, ~0u};
    const auto shrink = [&area](const VulkanView *view)
    {
        if (view)
        {
            const TextureDesc &desc = view->GetTexture()->GetDesc();
            area.width = std::min(area.width, desc.mWidth);
            area.height = std::min(area.height, desc.mHeight);
        }
    };
    for (const Ref<VulkanView> &target : gState.mTargets)
    {
        shrink(target);
    }
    shrink(gState.mDepthView);
    return area.width == ~0u ? VkExtent2D{0, 0} : area;
}

void GraphicsContext::SetTargets(TextureView *const *targets, u32 count, TextureView *depth)
{
    const OneThread guard;
    bool isSame = gState.mDepthView.Get() == depth;
    for (u32 i = 0; i < kMaxTargets; ++i)
    {
        // Slots from count on are compared with null, so a shorter list unbinds the rest. With a
        // count of 0, targets is never read and may be null.
        isSame &= gState.mTargets[i].Get() == (i < count ? targets[i] : nullptr);
    }
    if (isSame)
    {
        return;
    }
    // The open pass was recorded for the old targets, so it has to end while gState still holds
    // them. Without a command buffer there is no pass to end.
    if (gRecording.mCommands)
    {
        LeaveTargets();
    }
    for (u32 i = 0; i < kMaxTargets; ++i)
    {
        ReplaceTarget(gState.mTargets[i], i < count ? targets[i] : nullptr, kBindTarget);
    }
    ReplaceTarget(gState.mDepthView, depth, kBindDepth);
    // Must follow all the replacements, because it tests the texture slots against the new targets
    // and their counts.
    EmptyTargetSlots();
    gState.mArea = GetTargetArea();
    gRecording.mChanges |= kChangedPipeline | kChangedScissor | kChangedDepth;
}

void GraphicsContext::SetLayout(VertexLayout *layout, Topology topology)
{
    if (gState.mLayout.Get() != layout)
    {
        gState.mLayout = static_cast<VulkanLayout *>(layout);
        gRecording.mChanges |= kChangedPipeline | kChangedVertices;
    }
    if (gState.mTopology != topology)
    {
        gState.mTopology = topology;
        gRecording.mChanges |= kChangedPipeline | kChangedTopology;
    }
}

void GraphicsContext::SetVertexBuffer(u32 slot, GraphicsBuffer *buffer, u32 stride, u32 offset)
{
    if (slot >= kMaxVertexSlots)
    {
        return;
    }
    VertexSlot &vertices = gState.mVertices[slot];
    if (vertices.mBuffer.Get() != buffer || vertices.mStride != stride || vertices.mOffset != offset)
    {
        vertices.mBuffer = static_cast<VulkanBuffer *>(buffer);
        vertices.mStride = stride;
        vertices.mOffset = offset;
        gRecording.mChanges |= kChangedVertices;
    }
}

void GraphicsContext::SetIndexBuffer(GraphicsBuffer *buffer)
{
    if (gState.mIndices.Get() != buffer)
    {
        gState.mIndices = static_cast<VulkanBuffer *>(buffer);
        gRecording.mChanges |= kChangedIndices;
    }
}

static StageState &GetStage(ShaderStage stage)
{
    return gState.mStages[static_cast<u32>(stage)];
}

// Sets both marks: the shader is part of the pipeline, and the stage's resources have to be looked
// at again for it.
void GraphicsContext::SetShader(ShaderStage stage, Shader *shader)
{
    StageState &state = GetStage(stage);
    if (state.mShader.Get() != shader)
    {
        state.mShader = static_cast<VulkanShader *>(shader);
        state.mChanged = true;
        gRecording.mChanges |= kChangedPipeline;
    }
}

void GraphicsContext::SetConstants(ShaderStage stage, u32 slot, GraphicsBuffer *buffer)
{
    StageState &state = GetStage(stage);
    if (slot < kMaxConstantSlots && state.mConstants[slot].Get() != buffer)
    {
        state.mConstants[slot] = static_cast<VulkanBuffer *>(buffer);
        state.mChanged = true;
    }
}

void GraphicsContext::SetTexture(ShaderStage stage, u32 slot, TextureView *view)
{
    StageState &state = GetStage(stage);
    auto *texture = static_cast<VulkanView *>(view);
    // A texture that is being written is replaced by null, which also removes whatever the slot
    // held before. So the slot ends up empty whether the texture or the target is bound first.
    if (texture && IsWrittenAsTarget(*texture))
    {
        texture = nullptr;
    }
    if (slot < kMaxTextureSlots && state.mTextures[slot].Get() != texture)
    {
        state.mTextures[slot] = texture;
        state.mChanged = true;
    }
}

void GraphicsContext::SetSampler(ShaderStage stage, u32 slot, Sampler *sampler)
{
    StageState &state = GetStage(stage);
    if (slot < kMaxSamplerSlots && state.mSamplers[slot].Get() != sampler)
    {
        state.mSamplers[slot] = static_cast<VulkanSampler *>(sampler);
        state.mChanged = true;
    }
}

void GraphicsContext::SetUnordered(u32 slot, TextureView *view)
{
    StageState &state = GetStage(ShaderStage::Compute);
    if (view && view->GetDesc().mUse != kBindUnordered)
    {
        ReportMisuse("a view that isn't made for it was bound for unordered access");
        view = nullptr;
    }
    if (slot < kMaxUnorderedSlots && state.mUnordered[slot].Get() != view)
    {
        state.mUnordered[slot] = static_cast<VulkanView *>(view);
        state.mChanged = true;
    }
}

void GraphicsContext::SetBlend(BlendState *state)
{
    if (gState.mBlend.Get() != state)
    {
        gState.mBlend = static_cast<VulkanBlendState *>(state);
        gRecording.mChanges |= kChangedPipeline;
    }
}

void GraphicsContext::SetDepth(const DepthState &state, u8 stencilReference)
{
    // The comparison below is of raw bytes. Padding would hold arbitrary values and show changes
    // where there are none, so a new member must leave no gaps.
    static_assert(sizeof(DepthState) == 14); // no gaps
    if (std::memcmp(&gState.mDepth, &state, sizeof(state)) != 0 || gState.mStencilReference != stencilReference)
    {
        gState.mDepth = state;
        gState.mStencilReference = stencilReference;
        gRecording.mChanges |= kChangedDepth;
    }
}

void GraphicsContext::SetRaster(const RasterState &state)
{
    static_assert(sizeof(RasterState) == 12); // no gaps
    if (std::memcmp(&gState.mRaster, &state, sizeof(state)) != 0)
    {
        gRecording.mChanges |= kChangedRaster;
        // These two lines compare old with new members, so they must come before the assignment to
        // gState.mRaster.
        gRecording.mChanges |= gState.mRaster.mWireframe != state.mWireframe ? u32{kChangedPipeline} : 0;
        gRecording.mChanges |= gState.mRaster.mScissor != state.mScissor ? u32{kChangedScissor} : 0;
        gState.mRaster = state;
    }
}

void GraphicsContext::SetViewport(const Viewport &viewport)
{
    gState.mViewport = viewport;
    gRecording.mChanges |= kChangedViewport;
}

void GraphicsContext::SetScissor(const ScissorRect &rect)
{
    gState.mScissor = rect;
    gRecording.mChanges |= kChangedScissor;
}

void GraphicsContext::ClearState()
{
    // Targets go first and through SetTargets, which ends the pass and lowers each texture's
    // mTargetUses. The plain assignment below would drop the views but leave the counts raised,
    // and IsWrittenAsTarget would lose its quick way out for those textures.
    SetTargets(nullptr, 0, nullptr);
    gState = {};
    gRecording.mChanges = kChangedAll;
}

TextureView *GraphicsContext::GetTarget(u32 slot) const
{
    return slot < kMaxTargets ? gState.mTargets[slot].Get() : nullptr;
}

TextureView *GraphicsContext::GetDepthView() const
{
    return gState.mDepthView;
}

const Viewport &GraphicsContext::GetViewport() const
{
    return gState.mViewport;
}

GraphicsBuffer *GraphicsContext::GetVertexBuffer(u32 slot, u32 &outStride, u32 &outOffset) const
{
    // A slot out of range reads slot 0, so the outputs are set in any case.
    const VertexSlot &vertices = gState.mVertices[slot < kMaxVertexSlots ? slot : 0];
    outStride = vertices.mStride;
    outOffset = vertices.mOffset;
    return vertices.mBuffer;
}

// Returns null for a buffer that isn't a ring, and if a discard finds no further slice. A discard
// moves to the next slice before the address is taken; other modes return the current slice and
// count no write, since the buffer's place doesn't change.
void *GraphicsContext::MapBuffer(GraphicsBuffer *buffer, MapMode mode)
{
    const OneThread guard;
    auto *ring = static_cast<VulkanBuffer *>(buffer);
    if (!ring || !ring->IsRing() || (mode == MapMode::Discard && !ring->TakeNextSlice()))
    {
        return nullptr;
    }
    gBufferWrites += mode == MapMode::Discard ? 1 : 0;
    return ring->GetMemory();
}

void GraphicsContext::Update(GraphicsBuffer *buffer, const void *data, u32 size)
{
    auto *ring = static_cast<VulkanBuffer *>(buffer);
    // The old address must be taken before MapBuffer moves the ring to its next slice.
    const u8 *old = ring && ring->IsRing() ? ring->GetMemory() : nullptr;
    u8 *memory = static_cast<u8 *>(MapBuffer(buffer, MapMode::Discard));
    if (memory)
    {
        // The new slice doesn't hold the old contents, so the part after the new data is copied
        // over. Updating 64 bytes of a 256-byte buffer takes 64 from data and 192 from the old
        // slice. A size beyond the buffer is cut off.
        const u32 length = std::min(size, ring->GetSize());
        std::memcpy(memory, data, length);
        std::memcpy(memory + length, old + length, ring->GetSize() - length);
    }
}

void GraphicsContext::EndQuery(EventQuery *query)
{
    if (query)
    {
        // With nothing recorded, the current frame has no work to wait for, so the query takes the
        // one before it: in frame 12 it gets 12 if commands exist, else 11. This also spares
        // IsQueryDone from submitting an empty frame.
        static_cast<VulkanQuery *>(query)->mFrame = GetCurrentFrame() - (gRecording.mCommands ? 0 : 1);
    }
}

bool GraphicsContext::IsQueryDone(EventQuery *query)
{
    const u64 frame = query ? static_cast<VulkanQuery *>(query)->mFrame : 0;
    if (frame == GetCurrentFrame())
    {
        Flush(); // else it would never be done
    }
    return gVulkan.mFrames.IsFinished(frame);
}

void GraphicsContext::WaitForQuery(EventQuery *query)
{
    // The check comes first because it submits the query's frame if that is still being recorded;
    // waiting for it without that would never end.
    if (!IsQueryDone(query))
    {
        gVulkan.mFrames.Wait(static_cast<VulkanQuery *>(query)->mFrame);
    }
}

void GraphicsContext::Flush()
{
    const OneThread guard;
    SubmitContext();
}

bool StartContext()
{
    // Set even if Create fails, so that StopContext still does its work afterwards.
    gContext = &sContext;
    return gEmpty.Create();
}

void StopContext()
{
    if (gContext)
    {
        // The order matters: unbinding ends an open pass, submitting hands over what is recorded,
        // and only then may the empty resources go, which those commands may use. A second call
        // does nothing.
        gContext->ClearState();
        SubmitContext();
        gEmpty.Release();
        gContext = nullptr;
    }
}

TargetScope::TargetScope() : mDepth(gContext->GetDepthView()), mViewport(gContext->GetViewport())
{
    for (u32 i = 0; i < kMaxTargets; ++i)
    {
        mTargets[i] = gContext->GetTarget(i);
    }
}

// Passes all kMaxTargets slots, with null for the empty ones, so that targets bound in further
// slots within the scope are unbound again. Scissor, shaders and textures stay as they were left,
// including texture slots that were emptied because of a target.
TargetScope::~TargetScope()
{
    TextureView *targets[kMaxTargets];
    for (u32 i = 0; i < kMaxTargets; ++i)
    {
        targets[i] = mTargets[i];
    }
    gContext->SetTargets(targets, kMaxTargets, mDepth);
    gContext->SetViewport(mViewport);
}
}
