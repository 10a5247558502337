#include "data/level/water.h"

#include "core/maths/half.h"
#include "core/text/name_hash.h"
#include "data/level/level_kit.h"
#include "data/textures/noise.h"
#include "render/materials/material_file.h"
#include "resources/textures/dds.h"
#include "resources/textures/texture_files.h"

#include <cmath>
#include <iterator>
#include <vector>

namespace Kovra
{
static constexpr char kMirroredSky[] = "\\Environments\\mirrored_sky.dds";

void FillWater(MaterialRecord &material)
{
    material.mIsWater = true;
    material.mTextureKeys[static_cast<u32>(MaterialTexture::Surroundings)] = HashNameNoExtension(kMirroredSky);
    material.mWater = {.mFogColour = {0.012f, 0.022f, 0.026f, 1},
                       .mScroll1 = {0, 0.02f, 0.23f}, // flows along v
                       .mScroll2 = {0.015f, 0.09f, 0.9f},
                       .mRippleScale = 0.3f,
                       .mDepth = 1.6f};
}

/// Returns the colour of the sky in a direction, above a line of woods.
static Vector3 GetMirrored(const LevelLight &sky, const Vector3 &way)
{
    const f32 up = -way.y, low = ClampToUnit(1 - up);
    const f32 towardsSun = 0.5f + 0.5f * Dot3(way, GetSunset(sky));
    Vector3 light = LerpVector3(sky.mSky, sky.mHaze, std::pow(low, 2.5f));
    light = LerpVector3(light, sky.mHorizon, std::pow(low, 9.0f));
    light = LerpVector3(light, sky.mSunGlow, std::pow(towardsSun, 14.0f));
    const f32 tops = 0.12f + 0.06f * TilingNoise({std::atan2(way.x, way.z) / (2 * kPi), 0}, 14, 1, 4, 140);
    return LerpVector3(light, sky.mSkyLight / 3, SmoothStep(tops + 0.03f, tops - 0.03f, up));
}

void WriteMirroredSky(Stream &file, const LevelLight &light)
{
    constexpr u32 kSide = 32;
    std::vector<Half> texels;
    for (u32 i = 0; i < 6 * kSide * kSide; ++i)
    {
        const f32 x = (2 * static_cast<f32>(i % kSide) + 1) / kSide - 1;
        const f32 y = (2 * static_cast<f32>(i / kSide % kSide) + 1) / kSide - 1;
        const Vector3 ways[] = {{1, -y, -x}, {-1, -y, x}, {x, 1, y}, {x, -1, -y}, {x, -y, 1}, {-x, -y, -1}};
        const Vector3 colour = GetMirrored(light, Normalised(ways[i / (kSide * kSide)]));
        for (const f32 channel : {colour.x, colour.y, colour.z, 1.0f})
        {
            texels.push_back(FloatToHalf(channel));
        }
    }
    WriteTextureResource(file,
                         kMirroredSky,
                         {.mWidth = kSide,
                          .mHeight = kSide,
                          .mLayers = 6,
                          .mIsCube = true,
                          .mFormat = PixelFormat::RGBA16Float,
                          .mPixels = {reinterpret_cast<const u8 *>(texels.data()), u32(texels.size() * sizeof(Half))}});
    // The material was loaded at program start, before this texture. Reading it again connects them.
    WriteMaterialChunk(file, {&GetStuffMaterials()[static_cast<u32>(Stuff::OpenWater)], 1});
}
}
