#pragma once

// Picks the pixel shader for a material. A material's key says what its surface has; the program has a few variants of
// one general shader, and takes the cheapest that can do it all. The data may name a variant for a key, which takes
// precedence.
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

inline constexpr u64 kShaderKeyHeight = 3 << 14;     // either material's height map, which the player may disable
inline constexpr u64 kShaderKeyAlbedoOnly = 1 << 26; // a decal that leaves the light on the surface as it is
inline constexpr u64 kShaderKeyModel = 1 << 28;
inline constexpr u64 kShaderKeyDecal = 1 << 29;

/// Returns the key of a draw with these materials; null ones add nothing.
u64 ComputeShaderKey(const MaterialRecord *first, const MaterialRecord *second, bool isModel);

/// Returns the features that shaders read at b6: see shaders/render/material.hlsli. The default material never counts
/// as the second one, because it also stands for none.
u32 GetMaterialFeatures(u64 key, const MaterialRecord *first, const MaterialRecord *second);

void BindMaterialFeatures(u32 features);

/// Returns the shader for a draw with these features, or null without a device.
Shader *GetMaterialShader(u64 key, u32 features);

// Created and released with the device.
void CreateMaterialShaders();
void ReleaseMaterialShaders();

/// Returns true if the data names a variant for the key.
bool HasMaterialShader(u64 key);

struct KeyedShader
{
    u64 mKey;
    const char *mVariant; // "Plain", "General" ...: the names in shaders/render/materials.hlsl
};

/// Called by the loader. Treats unknown shaders as missing.
bool ReadMaterialShaders(const Resource &resource, Stream &stream);
void WriteMaterialShaders(Stream &stream, Span<const KeyedShader> shaders);

/// Shut-down.
void ClearMaterialShaders();
}
