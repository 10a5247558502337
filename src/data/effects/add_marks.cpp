// Bullet holes, blood and burns. Two textures hold them all, so that many marks take a single draw call.

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/level/stuff.h"
#include "data/textures/computed_texture.h"
#include "data/textures/noise.h"
#include "render/decals/decal_types.h"
#include "render/materials/material_file.h"
#include "render/materials/material_shaders.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kCells = 4; // in each row and column of the texture with the small marks

/// A position within a mark.
struct MarkPlace
{
    f32 mX, mY;  // -1 to 1
    f32 mRadius; // from the middle
    f32 mAngle;  // 0 to 1 around it
    u32 mSeed;   // differs between marks
};

enum MarkRow : u32
{
    kStoneRow,
    kWoodRow,
    kMetalRow, // two of metal, two of earth
    kBloodRow, // two on bodies, two on walls
};
}

static MarkPlace MakePlace(const Vector2 &uv, u32 seed)
{
    const f32 x = 2 * uv.x - 1, y = 2 * uv.y - 1;
    return {x, y, std::hypot(x, y), std::atan2(y, x) / (2 * kPi) + 0.5f, seed};
}

/// Returns the distance from the middle, distorted to give the mark an irregular rim.
static f32 GetRoughRadius(const MarkPlace &place, i32 waves, f32 roughness)
{
    return place.mRadius * (1 + roughness * TilingNoise({place.mAngle, 0.5f}, waves, 1, 3, 300 + place.mSeed));
}

static Texel PaintStoneHole(const MarkPlace &place)
{
    const f32 rim = GetRoughRadius(place, 7, 0.55f), hole = GetRoughRadius(place, 5, 0.3f);
    const f32 grain = TilingNoise({place.mX * 0.5f + 0.5f, place.mY * 0.5f + 0.5f}, 9, 9, 3, 320 + place.mSeed);
    const f32 depth = SmoothStep(0.34f, 0.12f, hole);
    // Freshly broken stone is lighter, and its upper edge is in shadow.
    const f32 light = (1 + 0.25f * grain) * (1 + 0.3f * place.mY / std::max(place.mRadius, 0.2f));
    const Vector3 broken = Vector3{0.52f, 0.48f, 0.42f} * light;
    return {LerpVector3(broken, {0.025f, 0.022f, 0.02f}, depth), 0, SmoothStep(0.72f, 0.56f, rim)};
}

static Texel PaintWoodHole(const MarkPlace &place)
{
    const f32 hole = GetRoughRadius(place, 6, 0.35f);
    const f32 torn =
        std::hypot(place.mX * 0.85f, place.mY * 1.7f) *
        (1 + 0.8f * TilingNoise({place.mX * 0.2f + 0.5f, place.mY * 0.5f + 0.5f}, 2, 14, 2, 340 + place.mSeed));
    const f32 fibre = TilingNoise({place.mX * 0.5f + 0.5f, place.mY * 0.5f + 0.5f}, 2, 22, 2, 350 + place.mSeed);
    const Vector3 fresh = Vector3{0.5f, 0.33f, 0.18f} * (1 + 0.45f * fibre);
    return {LerpVector3(fresh, {0.02f, 0.014f, 0.01f}, SmoothStep(0.42f, 0.24f, hole)),
            0,
            std::max(SmoothStep(0.78f, 0.62f, torn), SmoothStep(0.48f, 0.38f, hole))};
}

static Texel PaintMetalHole(const MarkPlace &place)
{
    const f32 hole = GetRoughRadius(place, 5, 0.15f);
    const f32 bright = SmoothStep(0.42f, 0.52f, hole) * SmoothStep(0.8f, 0.6f, GetRoughRadius(place, 11, 0.4f));
    return {LerpVector3({0.015f, 0.015f, 0.016f}, {0.55f, 0.54f, 0.5f}, bright),
            0,
            std::max(bright, SmoothStep(0.56f, 0.46f, hole))};
}

static Texel PaintEarthHole(const MarkPlace &place)
{
    const f32 rim = GetRoughRadius(place, 8, 0.6f);
    const f32 crumbs = TilingNoise({place.mX * 0.5f + 0.5f, place.mY * 0.5f + 0.5f}, 7, 7, 3, 360 + place.mSeed);
    return {Vector3{0.075f, 0.055f, 0.035f} * (1 + 0.6f * crumbs), 0, 0.9f * SmoothStep(0.8f, 0.35f, rim)};
}

/// A hole in cloth or skin, with blood around it.
static Texel PaintWound(const MarkPlace &place)
{
    const f32 rim = GetRoughRadius(place, 5, 0.4f), hole = GetRoughRadius(place, 4, 0.3f);
    const Vector3 blood = LerpVector3({0.07f, 0.005f, 0.004f}, {0.035f, 0.003f, 0.003f}, SmoothStep(0.7f, 0.3f, rim));
    return {LerpVector3(blood, {0.012f, 0.002f, 0.002f}, SmoothStep(0.2f, 0.12f, hole)),
            0,
            0.94f * SmoothStep(0.78f, 0.6f, rim)};
}

/// A burst of drops.
static Texel PaintSplash(const MarkPlace &place)
{
    const f32 rays = TilingNoise({place.mAngle, 0.5f}, 17, 1, 2, 380 + place.mSeed);
    const f32 drops = TilingNoise({place.mX * 0.5f + 0.5f, place.mY * 0.5f + 0.5f}, 11, 11, 2, 390 + place.mSeed);
    const f32 pool = SmoothStep(0.5f, 0.4f, place.mRadius * (1 - 0.7f * rays));
    const f32 spray = SmoothStep(0.34f, 0.42f, drops) * SmoothStep(0.95f, 0.7f, place.mRadius);
    return {{0.06f, 0.005f, 0.004f}, 0, 0.92f * std::max(pool, spray) * SmoothStep(0.97f, 0.9f, place.mRadius)};
}

static Texel PaintMark(const Vector2 &uv)
{
    const f32 column = std::floor(uv.x * kCells), row = std::floor(uv.y * kCells);
    const u32 seed = u32(row) * kCells + u32(column);
    const MarkPlace place = MakePlace({uv.x * kCells - column, uv.y * kCells - row}, seed);
    const bool isSecondHalf = column >= 2;
    switch (u32(row))
    {
    case kStoneRow:
        return PaintStoneHole(place);
    case kWoodRow:
        return PaintWoodHole(place);
    case kMetalRow:
        return isSecondHalf ? PaintEarthHole(place) : PaintMetalHole(place);
    default:
        return isSecondHalf ? PaintSplash(place) : PaintWound(place);
    }
}

/// Soot, thrown outwards in streaks.
static Texel PaintBurn(const Vector2 &uv)
{
    const MarkPlace place = MakePlace(uv, 0);
    const f32 streaks = TilingNoise({place.mAngle, place.mRadius * 0.12f}, 23, 2, 3, 400);
    const f32 clouds = TilingNoise(uv, 5, 5, 4, 410);
    const f32 reach = place.mRadius * (1 - 0.35f * streaks) + 0.12f * clouds;
    return {Vector3{0.022f, 0.019f, 0.016f} * (1 + 0.5f * clouds),
            0,
            0.9f * SmoothStep(0.85f, 0.15f, reach) * SmoothStep(0.99f, 0.85f, place.mRadius)};
}

static MaterialRecord WriteMarkMaterial(Stream &file, const char *name, const char *picture, TexelPainter paint,
                                        u32 side)
{
    WriteComputedTexture(file, {.mPaint = paint, .mSide = side, .mMetres = 0}, picture, nullptr);
    MaterialRecord material;
    material.mHash = HashName(name);
    material.mBlend = MaterialBlend::Alpha;
    material.mFlags = kMaterialIsDecal;
    material.mPrelightStrength = kBrightestBakedLight;
    material.mVisibility = MaterialVisibility::NoShadow;
    for (const MaterialTexture slot : {MaterialTexture::Albedo, MaterialTexture::Transparency})
    {
        material.mTextureKeys[u32(slot)] = HashNameNoExtension(picture);
        material.mShaderKey |= GetMapBit(slot);
    }
    return material;
}

/// Returns a cell of the texture with the small marks.
static DecalPicture MakePicture(MarkRow row, u32 column, f32 halfSize)
{
    constexpr f32 kSide = 1.0f / kCells;
    return {f32(column) * kSide, f32(row) * kSide, f32(column + 1) * kSide, f32(row + 1) * kSide, halfSize, halfSize};
}

void AddMarks(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kCommonFile);
    const MaterialRecord materials[] = {WriteMarkMaterial(file, "marks", "\\SpecialFX\\marks.dds", PaintMark, 512),
                                        WriteMarkMaterial(file, "burns", "\\SpecialFX\\burns.dds", PaintBurn, 256)};
    WritePlainMaterials(file, materials);

    const DecalTypeDesc types[] = {
        {"Holes", {.mMaterial = HashName("marks"), .mFadeIn = 0, .mFadeOut = 8, .mLife = 120}},
        {"Blood", {.mMaterial = HashName("marks"), .mFadeIn = 0.15f, .mFadeOut = 10, .mLife = 90}},
        {"Burns", {.mMaterial = HashName("burns"), .mFadeIn = 0.1f, .mFadeOut = 15, .mLife = 180}}};
    DecalPicture stone[4], wood[4];
    for (u32 column = 0; column < kCells; ++column)
    {
        stone[column] = MakePicture(kStoneRow, column, 0.055f);
        wood[column] = MakePicture(kWoodRow, column, 0.04f);
    }
    const DecalPicture metal[] = {MakePicture(kMetalRow, 0, 0.022f), MakePicture(kMetalRow, 1, 0.022f)};
    const DecalPicture earth[] = {MakePicture(kMetalRow, 2, 0.08f), MakePicture(kMetalRow, 3, 0.08f)};
    const DecalPicture wound[] = {MakePicture(kBloodRow, 0, 0.065f), MakePicture(kBloodRow, 1, 0.065f)};
    const DecalPicture splash[] = {MakePicture(kBloodRow, 2, 0.28f), MakePicture(kBloodRow, 3, 0.28f)};
    const DecalPicture smallBurn = {.mHalfHeight = 1.3f, .mHalfWidth = 1.3f};
    const DecalPicture largeBurn = {.mHalfHeight = 2.2f, .mHalfWidth = 2.2f};
    const DecalGroupDesc groups[] = {{Names::kStoneMarks, "Holes", stone},
                                     {Names::kWoodMarks, "Holes", wood},
                                     {Names::kMetalMarks, "Holes", metal},
                                     {Names::kEarthMarks, "Holes", earth},
                                     {Names::kBloodMarks, "Blood", wound},
                                     {Names::kSplashMarks, "Blood", splash},
                                     {Names::kSmallBlast, "Burns", {&smallBurn, 1}},
                                     {Names::kLargeBlast, "Burns", {&largeBurn, 1}},
                                     {Names::kExplosionEffect, "Burns", {&smallBurn, 1}}};
    WriteDecalChunk(file, types, groups);
}
}
