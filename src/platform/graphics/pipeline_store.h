#pragma once

// Remembers with what pipelines were made, from run to run: so they can be made before they are needed. Shaders and
// vertex layouts are known by what they hold, because their ids change with each start.

#include "platform/graphics/pipelines.h"

namespace Kovra
{
/// Of shaders and vertex layouts. Any thread.
u64 HashContents(const void *bytes, u32 size, u64 hash = 0xCBF29CE484222325);

// Who can be found by PreparePipelines. Any thread.
void AddPipelinePart(const VulkanShader &shader);
void AddPipelinePart(const VulkanLayout &layout);
void RemovePipelinePart(u32 id);

// The rest only while holding the render lock.

/// What the driver has compiled; it takes parts of it again for similar pipelines.
VkPipelineCache GetPipelineCache();

void RememberPipeline(const PipelineKey &key, const VulkanShader &vertex, const VulkanShader *pixel,
                      const VulkanLayout *layout);

void FreePipelineStore();
}
