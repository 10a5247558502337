#pragma once

#include "core/maths/vector.h"
#include "platform/graphics/graphics.h"
#include "render/core/material_states.h"

namespace Kovra
{
/// The ten textures, in the order of the data and of the shaders' slots. Each has a bit in shader keys.
enum class MaterialTexture : u32
{
    Albedo,
    Normal,
    Specular,     // strength of highlights
    Transparency, // alpha: holes below a half
    Glow,
    Surroundings, // cube: reflected surroundings, also of water
    Mirror,       // strength of reflections
    Height,
    AlbedoDetail,
    NormalDetail,
    Count,
};
inline constexpr u32 kMaterialTextures = static_cast<u32>(MaterialTexture::Count);

enum MaterialFlag : u32
{
    kMaterialIsDecal = 1,      // lies on another surface and is blended into the G-buffer
    kMaterialHasDepthPass = 2, // translucent models: only its nearest surface is seen
    kMaterialRefracts = 0x10,  // translucent: bends what is behind it
    kMaterialIsSoft = 0x100,   // translucent: thins out in front of what is close behind it, as mist does
};

enum class MaterialVisibility : u32
{
    Full,
    NoShadow,
    Hidden, // collision only
};

/// Colours of 0.5 leave reflection and refraction as they are.
struct WaterSurface
{
    Vector4 mReflectionColour = {0.5f, 0.5f, 0.5f, 0.5f};
    Vector4 mRefractionColour = {0.5f, 0.5f, 0.5f, 0.5f};
    Vector4 mFogColour = {0.25f, 0.25f, 0.25f, 0.25f};
    f32 mFogScale = 1;
    Vector3 mScroll1 = {0, 0, 1}; // speeds of the ripples along u and v, their scale
    Vector3 mScroll2 = {0, 0, 1};
    f32 mRippleScale = 1;
    f32 mDistortionScale = 1;
    f32 mDepth = 1;              // metres through which one can see well
    Vector3 mWavesX = {0, 1, 1}; // height in metres, waves along x, their speed
    Vector3 mWavesZ = {0, 1, 1};
};

struct MaterialRecord
{
    NameHash mHash = 0;
    i32 mLookupRow = -1;                           // in the texture that lights read
    NameHash mTextureKeys[kMaterialTextures] = {}; // hashes of the names without extension; 0: none
    i32 mTextures[kMaterialTextures] = {-1, -1, -1, -1, -1, -1, -1, -1, -1, -1}; // their indices

    f32 mReflectivity = 0;
    f32 mRefractivity = 0;
    f32 mGlowStrength = 0;
    Vector4 mGlowColour;
    f32 mGlowColourShare = 0; // of the glow; the rest has the surface's own colour
    f32 mParallaxScale = 0.04f;
    f32 mAlbedoDetailUVScale = 4;
    f32 mAlbedoDetailScale = 0.25f;
    f32 mNormalDetailUVScale = 4;
    f32 mNormalDetailScale = 0.25f;
    f32 mPrelightStrength = 1; // of the light that is baked into vertices
    Vector3 mAlbedoModifier = {1, 1, 1};

    NameHash mTextureAnimation = 0;
    MaterialBlend mBlend = MaterialBlend::Opaque;
    MaterialVisibility mVisibility = MaterialVisibility::Full;
    u32 mFlags = 0; // MaterialFlag
    u32 mClass = 0; // for code that draws certain materials differently
    bool mIsWater = false;
    NameHash mPhysicalClass = 0; // how hits and steps sound and look; 0: the game's default
    u64 mShaderKey = 0;
    WaterSurface mWater;

    // Kept by the table.
    Ref<GraphicsBuffer> mConstants; // null without a device
    bool mIsOfStartup = false;      // stays when a level is unloaded
    u16 mSurfaceFlags = 0;

    /// Returns the texture's index. Loading may set it while other threads draw.
    i32 GetTexture(MaterialTexture texture) const
    {
        return __atomic_load_n(&mTextures[static_cast<u32>(texture)], __ATOMIC_RELAXED);
    }
    bool HasTexture(MaterialTexture texture) const { return GetTexture(texture) != -1; }
    bool IsDecal() const { return mFlags & kMaterialIsDecal; }
    /// Returns true if it is drawn after the lights, over the lit picture.
    bool IsTranslucent() const { return mBlend != MaterialBlend::Opaque && !IsDecal(); }
    bool NeedsScreenCopies() const { return (mFlags & kMaterialRefracts) && IsTranslucent(); }
};

inline constexpr NameHash kDefaultMaterial = 0x5c13d641; // "default"
}
