#pragma once

// States that everything drawn with materials shares. Created with the renderer.

#include "platform/graphics/graphics.h"

namespace Kovra
{
inline constexpr DepthState kOpaqueDepth = {};
inline constexpr DepthState kTranslucentDepth = {.mWrite = false, .mCompare = CompareTest::LessEqual}; // decals too

/// Materials store these numbers.
enum class MaterialBlend : u32
{
    Opaque,
    Additive,
    Alpha,
};

/// Returns the blend state for decals in the G-buffer. Without a normal map they leave the normals below unchanged.
/// Returns null, which is no blending, for opaque ones.
BlendState *GetDecalBlendState(MaterialBlend blend, bool hasNormalMap);

/// Returns the texture with a row of 256 texels for each of 1,024 materials.
Texture *GetMaterialLookupTexture();

/// Binds it at pixel slot 0, where materials and lights read it.
void BindMaterialLookupTexture();

/// 96 bytes: PrimitiveConstants in shaders/shared.hlsli, slot 3 of both stages.
GraphicsBuffer *GetPrimitiveConstants();

void CreateModelDrawStates();
void ReleaseModelDrawStates();
}
