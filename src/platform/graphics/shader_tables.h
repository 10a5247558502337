#pragma once

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Converts the compiler's SPIR-V to the device's format (see shader_code.h): collects its tables, removes names and
/// gives each stage its descriptor set. Returns null, and the reason in outFault, if the shader uses something that the
/// device doesn't support. Free the block with FreeHeap.
[[nodiscard]] u32 *MakeShaderCode(ShaderStage stage, const u32 *spirv, u32 spirvCount, u32 &outCount,
                                  const char *&outFault);
}
