#pragma once

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Makes what the device takes (see shader_code.h) out of the compiler's SPIR-V: gathers its tables, drops names and
/// gives each stage its descriptor set. Null when the shader has something that the device can't take; outFault then
/// says what. FreeHeap takes the block back.
[[nodiscard]] u32 *MakeShaderCode(ShaderStage stage, const u32 *spirv, u32 spirvCount, u32 &outCount,
                                  const char *&outFault);
}
