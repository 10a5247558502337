#include "data/effects/particle_pictures.h"

#include "data/textures/computed_texture.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// A position within one of the pictures.
struct PicturePlace
{
    explicit PicturePlace(const Vector2 &atlas)
    {
        const Vector2 scaled = atlas * f32(kPicturesInRow);
        const f32 column = std::floor(scaled.x), row = std::floor(scaled.y);
        mUv = {scaled.x - column, scaled.y - row};
        mSeed = u32(row) * kPicturesInRow + u32(column);
        mFromCentre = {2 * mUv.x - 1, 2 * mUv.y - 1};
        mRadius = std::hypot(mFromCentre.x, mFromCentre.y);
    }

    Vector2 mUv;
    Vector2 mFromCentre; // -1 to 1
    f32 mRadius;
    u32 mSeed; // differs between pictures
};

struct PictureRow
{
    const char *mName;
    TexelPainter mPaint;
    u32 mSide;
};
}

static Texel PaintPuff(const Vector2 &atlas)
{
    const PicturePlace place(atlas);
    const f32 billows = TilingNoise(place.mUv, 3, 3, 5, 200 + place.mSeed);
    const f32 rim = place.mRadius + 0.3f * TilingNoise(place.mUv, 2, 2, 3, 210 + place.mSeed);
    const f32 alpha = SmoothStep(0.86f, 0.1f, rim) * SmoothStep(0.98f, 0.7f, place.mRadius);
    // Lit from above.
    const f32 light = 0.8f - 0.22f * place.mFromCentre.y + 0.3f * billows;
    return {
        Vector3{1, 1, 1} * std::clamp(light, 0.3f, 1.0f), 0, alpha * std::clamp(0.75f + 0.6f * billows, 0.0f, 1.0f)};
}

static Texel PaintTongue(const Vector2 &atlas)
{
    const PicturePlace place(atlas);
    const f32 sway = 0.35f * (1 - place.mUv.y) * TilingNoise({0.3f, place.mUv.y}, 1, 3, 2, 220 + place.mSeed);
    const f32 aside = std::fabs(place.mFromCentre.x + sway) /
                      (0.08f + 0.6f * SmoothStep(0.02f, 0.7f, place.mUv.y) * SmoothStep(1.05f, 0.7f, place.mUv.y));
    const f32 licks = 0.35f * TilingNoise(place.mUv, 5, 3, 3, 230 + place.mSeed);
    const f32 heat = SmoothStep(1, 0.1f, aside + licks) * SmoothStep(0.02f, 0.3f, place.mUv.y) *
                     SmoothStep(0.98f, 0.75f, place.mUv.y) * SmoothStep(0.98f, 0.8f, std::fabs(place.mFromCentre.x));
    return {LerpVector3({1, 0.3f, 0.06f}, {1, 0.8f, 0.45f}, heat * heat), 0, heat};
}

static Texel PaintSpark(const Vector2 &atlas)
{
    const PicturePlace place(atlas);
    const f32 glow = SmoothStep(0.95f, 0, place.mRadius);
    return {{1, 1, 1}, 0, glow * glow};
}

/// Returns the distance to the nearest of several straight edges around the centre; negative outside.
static f32 GetShardEdge(const PicturePlace &place, f32 height)
{
    f32 edge = 1;
    for (i32 side = 0; side < 6; ++side)
    {
        const f32 angle = (f32(side) + 0.7f * Scatter(side, i32(place.mSeed), 240)) * kPi / 3;
        const f32 distance = 0.5f + 0.35f * Scatter(side, i32(place.mSeed), 241);
        const f32 along = std::cos(angle) * place.mFromCentre.x + std::sin(angle) * place.mFromCentre.y / height;
        edge = std::min(edge, distance - along);
    }
    return edge;
}

static Texel PaintChip(const Vector2 &atlas)
{
    const PicturePlace place(atlas);
    const f32 edge = GetShardEdge(place, 0.8f);
    const f32 grain = TilingNoise(place.mUv, 4, 4, 3, 250 + place.mSeed);
    const f32 light = 0.7f - 0.3f * place.mFromCentre.y + 0.2f * grain;
    return {Vector3{1, 1, 1} * std::clamp(light, 0.15f, 1.0f), 0, SmoothStep(0, 0.06f, edge)};
}

static Texel PaintSplinter(const Vector2 &atlas)
{
    const PicturePlace place(atlas);
    const f32 width = 0.2f * SmoothStep(0.95f, 0.3f, std::fabs(place.mFromCentre.x)) *
                      (1 + 0.5f * TilingNoise({place.mUv.x, 0.5f}, 6, 1, 2, 260 + place.mSeed));
    const f32 grain = TilingNoise(place.mUv, 2, 24, 2, 270 + place.mSeed);
    return {Vector3{1, 0.85f, 0.68f} * std::clamp(0.75f + 0.35f * grain, 0.2f, 1.0f),
            0,
            SmoothStep(0, 0.05f, width - std::fabs(place.mFromCentre.y))};
}

static Texel PaintDrop(const Vector2 &atlas)
{
    const PicturePlace place(atlas);
    const f32 rim = place.mRadius + 0.55f * TilingNoise(place.mUv, 4, 4, 4, 280 + place.mSeed);
    return {Vector3{1, 1, 1} * (0.7f + 0.3f * SmoothStep(0.6f, 0.1f, rim)),
            0,
            SmoothStep(0.62f, 0.45f, rim) * SmoothStep(0.97f, 0.85f, place.mRadius)};
}

/// A muzzle flash, seen from the front.
static Texel PaintStar(const Vector2 &atlas)
{
    constexpr i32 kTongues = 5;
    const PicturePlace place(atlas);
    const f32 angle = std::atan2(place.mFromCentre.y, place.mFromCentre.x);
    f32 heat = SmoothStep(0.34f, 0, place.mRadius);
    for (i32 tongue = 0; tongue < kTongues; ++tongue)
    {
        const f32 way = 2 * kPi * (f32(tongue) + 0.5f * Scatter(tongue, i32(place.mSeed), 290)) / kTongues;
        const f32 length = 0.45f + 0.5f * Scatter(tongue, i32(place.mSeed), 291);
        const f32 along = place.mRadius / length;
        const f32 aside = std::fabs(std::remainder(angle - way, 2 * kPi)) * place.mRadius;
        heat = std::max(heat, SmoothStep(1, 0.1f, along) * SmoothStep(0.13f * (1.1f - along), 0, aside));
    }
    return {LerpVector3({1, 0.32f, 0.07f}, {1, 0.86f, 0.55f}, heat * heat), 0, heat};
}

static constexpr PictureRow kPictures[] = {{"\\SpecialFX\\puff.dds", PaintPuff, 256},
                                           {"\\SpecialFX\\flame.dds", PaintTongue, 256},
                                           {"\\SpecialFX\\spark.dds", PaintSpark, 64},
                                           {"\\SpecialFX\\chip.dds", PaintChip, 64},
                                           {"\\SpecialFX\\splinter.dds", PaintSplinter, 128},
                                           {"\\SpecialFX\\drop.dds", PaintDrop, 128},
                                           {"\\SpecialFX\\star.dds", PaintStar, 128}};
static_assert(sizeof(kPictures) / sizeof(PictureRow) == u32(ParticlePicture::Count));

const char *GetPictureName(ParticlePicture picture)
{
    return kPictures[u32(picture)].mName;
}

void WriteParticlePictures(Stream &file)
{
    for (const PictureRow &row : kPictures)
    {
        WriteComputedTexture(file, {.mPaint = row.mPaint, .mSide = row.mSide, .mMetres = 0}, row.mName, nullptr);
    }
}
}
