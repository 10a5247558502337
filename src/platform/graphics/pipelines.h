#pragma once

// Everything about a draw that the device wants to know before it compiles its programs. The rest is dynamic state.
// Only while holding the render lock.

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
    VkPipeline mHandle; // null: can't be made, which was reported
    VkPipelineLayout mLayout;
    u32 mVertexSlots; // up to the last that it reads
    Pipeline *mNext;
};

/// 0 writes nothing.
u32 PackBlend(const BlendTarget &target);

/// Compiles it on first use. Never null.
const Pipeline *FindPipeline(const PipelineKey &key, const VulkanShader &vertex, const VulkanShader *pixel,
                             const VulkanLayout *layout);

/// Of a compute shader, with its one set. The same holds for it.
const Pipeline *FindComputePipeline(const VulkanShader &shader);

/// How many were compiled since the program began.
u32 GetCompiledPipelineCount();

/// Those of a shader or vertex layout that goes.
void ForgetPipelines(u32 id);

void FreePipelines();
}
