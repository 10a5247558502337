#pragma once

// Which pixel shader draws a material. A material's key says what its surface has; the program has a few variants of
// one general shader, and takes the cheapest that can do it all. The data may name a variant for a key, which then
// counts.
//
// Keys: bits 0, 2, 4 ... 18 stand for the ten textures. With a second material, bits 1, 3, 5 ... 19 are its textures.

#include "render/materials/material.h"

namespace Kovra
{
class Stream;
struct Resource;

constexpr u32 GetMapBit(MaterialTexture texture)
{
    return 1u << (2 * static_cast<u32>(texture));
}

inline constexpr u64 kShaderKeyHeight = 3 << 14;     // either material's height map: the player may not want it
inline constexpr u64 kShaderKeyAlbedoOnly = 1 << 26; // a decal that leaves the light on the surface as it is
inline constexpr u64 kShaderKeyModel = 1 << 28;
inline constexpr u64 kShaderKeyDecal = 1 << 29;

/// Of a draw with these materials; null ones add nothing.
u64 ComputeShaderKey(const MaterialRecord *first, const MaterialRecord *second, bool isModel);

/// What the shaders read at b6 to find out what there is to do: see shaders/render/material.hlsli. The default material
/// never counts as the second one, because it also stands for none.
u32 GetMaterialFeatures(u64 key, const MaterialRecord *first, const MaterialRecord *second);

void BindMaterialFeatures(u32 features);

/// For a draw with these features. Null without a device.
Shader *GetMaterialShader(u64 key, u32 features);

// With the device.
void CreateMaterialShaders();
void ReleaseMaterialShaders();

/// Whether the data names a variant for the key.
bool HasMaterialShader(u64 key);

struct KeyedShader
{
    u64 mKey;
    const char *mVariant; // "Plain", "General" ...: the names in shaders/render/materials.hlsl
};

/// Of the loader. Shaders that the program doesn't know count as none.
bool ReadMaterialShaders(const Resource &resource, Stream &stream);
void WriteMaterialShaders(Stream &stream, Span<const KeyedShader> shaders);

/// Shut-down.
void ClearMaterialShaders();
}
