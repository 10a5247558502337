#pragma once

// The internals of the context. State that callers set is kept unchanged in ContextState. A draw turns the changes
// since the last one into commands; Recording tracks the command buffer's state:
//
//   targets        a render pass; it ends when they change, and before copies and clears (passes.cpp)
//   pipeline       shaders, layout, blending and formats (pipelines.h)
//   resources      one descriptor set for each stage (descriptors.h); constants move by dynamic offsets
//   all others     dynamic state (draws.cpp)
//
// Textures stay in the general layout, so the only synchronisation is one full barrier between passes and copies. No
// test would notice a missing one between passes: older validation layers check only around copies, and the software
// driver needs none. Only while holding the render lock.

#include "platform/graphics/empty_resources.h"
#include "platform/graphics/frames.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/pipelines.h"

namespace Kovra
{
enum Changes : u32
{
    kChangedPipeline = 1,
    kChangedViewport = 2,
    kChangedScissor = 4,
    kChangedRaster = 8,
    kChangedDepth = 16,
    kChangedTopology = 32,
    kChangedVertices = 64,
    kChangedIndices = 128,
    kChangedAll = 255,
};

inline constexpr u32 kStages = 3;     // by ShaderStage
inline constexpr u32 kDrawStages = 2; // vertex and pixel

struct StageState
{
    Ref<VulkanShader> mShader;
    Ref<VulkanBuffer> mConstants[kMaxConstantSlots];
    Ref<VulkanView> mTextures[kMaxTextureSlots];
    Ref<VulkanSampler> mSamplers[kMaxSamplerSlots];
    Ref<VulkanView> mUnordered[kMaxUnorderedSlots]; // compute only
    bool mChanged = true;                           // since the last draw
};

struct VertexSlot
{
    Ref<VulkanBuffer> mBuffer;
    u32 mStride = 0;
    u32 mOffset = 0;
};

struct ContextState
{
    StageState mStages[kStages];
    Ref<VulkanView> mTargets[kMaxTargets];
    Ref<VulkanView> mDepthView;
    Ref<VulkanLayout> mLayout;
    Ref<VulkanBlendState> mBlend;
    VertexSlot mVertices[kMaxVertexSlots];
    Ref<VulkanBuffer> mIndices;
    Topology mTopology = Topology::Triangles;
    DepthState mDepth;
    u8 mStencilReference = 0;
    RasterState mRaster;
    Viewport mViewport;
    ScissorRect mScissor;
    VkExtent2D mArea = {}; // of the smallest target
};

extern ContextState gState;

struct RecordedSet
{
    VkDescriptorSet mHandle = VK_NULL_HANDLE;
    SetEntry mEntries[kMaxBindings];
    u32 mOffsets[kMaxDynamicConstants];
    u32 mOffsetCount = 0;
    u32 mWrites = 0; // gBufferWrites at the set's last update
};

/// A clear of a bound target is delayed until the pass begins.
struct PendingClear
{
    bool mOn = false;
    VkClearValue mValue = {};
};

struct Recording
{
    VkCommandBuffer mCommands = VK_NULL_HANDLE; // null: nothing recorded since the last submission
    DescriptorCache *mDescriptors = nullptr;
    u32 mChanges = kChangedAll;
    const Pipeline *mPipeline = nullptr;
    VkPipelineLayout mSetsLayout = VK_NULL_HANDLE; // the layout with which the bound sets are compatible
    RecordedSet mSets[kStages];
    u32 mVertexWrites = 0;
    u32 mIndexWrites = 0;
    bool mInPass = false;
    bool mNeedsBarrier = true;
    PendingClear mClears[kMaxTargets + 1]; // the last is depth
};

extern Recording gRecording;
extern EmptyResources gEmpty;

/// Incremented for each new slice of a buffer, so that bound buffers are checked again.
extern u32 gBufferWrites;

/// Begins the pass of the bound targets. Returns false if there are none.
[[nodiscard]] bool EnterTargets();
void LeaveTargets();
void BeginCommands();

/// Detects threads that use the context without the render lock.
class OneThread
{
public:
    OneThread();
    ~OneThread();

private:
    void *mBefore;
};
}
