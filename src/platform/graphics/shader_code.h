#pragma once

// The shader compiler's output for the device, as 32-bit words: a ShaderHead, its bindings, its inputs, its outputs,
// then SPIR-V. The tables save the device from parsing SPIR-V, and stages are linked by the names in them.

#include "core/types.h"

namespace Kovra
{
/// Registers of one stage share one descriptor set: b starts at 0, t at 16, s at 48, u at 64.
inline constexpr u32 kFirstTextureBinding = 16;
inline constexpr u32 kFirstSamplerBinding = 48;
inline constexpr u32 kFirstUnorderedBinding = 64;

enum class BindingKind : u8
{
    Constants,
    Texture,
    Sampler,
    UnorderedTexture,
    UnorderedBuffer,
};

/// The kind of texture that a shader expects in a slot. Each has its own empty texture.
enum class TextureShape : u8
{
    Line,
    Plane,
    PlaneArray,
    Volume,
    Cube,
    UintLine,
    UintPlane,
    UintPlaneArray,
    UintVolume,
    UintCube,
    DepthPlane, // for comparison samplers
    DepthPlaneArray,
    DepthCube,
    Count,
};

struct ShaderBinding
{
    u8 mBinding; // in the descriptor set
    BindingKind mKind;
    TextureShape mShape;
    u8 mUnused;
};

struct ShaderVariable
{
    char mSemantic[22]; // capitals, without the index
    u8 mIndex;
    u8 mLocations; // more than one for matrices and arrays; the index increases with them
    u32 mLocation;
    u32 mLocationWord; // index of the SPIR-V word with the location
};

struct ShaderHead
{
    static constexpr u32 kMagic = 0x3153564B;

    u32 mMagic;
    u8 mStage;
    u8 mTargets; // bit n: the pixel shader writes target n
    u8 mBindingCount;
    u8 mInputCount;
    u8 mOutputCount;
    u8 mUnused[3];
    u32 mCodeWords;
};

static_assert(sizeof(ShaderBinding) == 4 && sizeof(ShaderVariable) == 32 && sizeof(ShaderHead) == 16);
}
