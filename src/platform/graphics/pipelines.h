#pragma once

// All state of a draw that the device needs to compile its programs. The rest is dynamic state. Only while holding the
// render lock.

#include "core/types.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
class VulkanLayout;
class VulkanShader;
struct BlendTarget;

struct PipelineKey
{
    u32 mVertexShader = 0;
    u32 mPixelShader = 0;
    u32 mLayout = 0;
    u32 mBlend[4] = {}; // packed
    u8 mTargetFormats[4] = {};
    u8 mDepthFormat = 0;
    u8 mTopologyClass = 0;
    u8 mWireframe = 0;
    u8 mUnused = 0;
};
static_assert(sizeof(PipelineKey) == 36);

struct Pipeline
{
    PipelineKey mKey;
    VkPipeline mHandle; // null: creation failed, which was reported
    VkPipelineLayout mLayout;
    u32 mVertexSlots; // number of slots up to the last one that it reads
    Pipeline *mNext;
};

/// 0 writes no channels.
u32 PackBlend(const BlendTarget &target);

/// Compiles the pipeline on first use. Never returns null.
const Pipeline *FindPipeline(const PipelineKey &key, const VulkanShader &vertex, const VulkanShader *pixel,
                             const VulkanLayout *layout);

/// Does the same for a compute shader, with its only descriptor set.
const Pipeline *FindComputePipeline(const VulkanShader &shader);

/// Returns how many were compiled since the program started.
u32 GetCompiledPipelineCount();

/// Removes the pipelines of a shader or vertex layout that is being destroyed.
void ForgetPipelines(u32 id);

void FreePipelines();
}
