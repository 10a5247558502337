#pragma once

// Remembers between runs how pipelines were created, so that they can be created before they are needed. Shaders and
// vertex layouts are identified by their contents, because their ids change with each start.

#include "platform/graphics/pipelines.h"

namespace Kovra
{
/// Hashes shaders and vertex layouts. Thread-safe.
u64 HashContents(const void *bytes, u32 size, u64 hash = 0xCBF29CE484222325);

// Parts that PreparePipelines can find. Thread-safe.
void AddPipelinePart(const VulkanShader &shader);
void AddPipelinePart(const VulkanLayout &layout);
void RemovePipelinePart(u32 id);

// The others only while holding the render lock.

/// The driver's compiled code, parts of which it reuses for similar pipelines.
VkPipelineCache GetPipelineCache();

void RememberPipeline(const PipelineKey &key, const VulkanShader &vertex, const VulkanShader *pixel,
                      const VulkanLayout *layout);

void FreePipelineStore();
}
