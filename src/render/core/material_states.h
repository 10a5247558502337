#pragma once

// What all drawing with materials shares. Made with the renderer.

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

/// Of decals that are drawn into the G-buffer: the colours only. Without a normal map the normals below stay. Null,
/// which is no blending, for opaque ones.
BlendState *GetDecalBlendState(MaterialBlend blend, bool hasNormalMap);

/// A row of 256 texels for each of 1,024 materials.
Texture *GetMaterialLookupTexture();

/// At pixel slot 0, where materials and lights read it.
void BindMaterialLookupTexture();

/// 96 bytes: PrimitiveConstants in shaders/shared.hlsli, slot 3 of both stages.
GraphicsBuffer *GetPrimitiveConstants();

void CreateModelDrawStates();
void ReleaseModelDrawStates();
}
