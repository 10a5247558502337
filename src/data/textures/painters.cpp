#include "data/textures/painters.h"

#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// A point in a wall of stones that are laid in courses.
struct BondStone
{
    Vector2 mWithin; // 0 to 1
    f32 mRim;        // distance to the next joint, as a share of the picture
    f32 mKind;       // 0 to 1, the same for the whole stone
    f32 mLean;       // -1 to 1, also the same for the whole stone
};

/// One of `count` stretches of uneven length that fill 0 to 1 in a row.
struct Stretch
{
    i32 mIndex;
    f32 mWithin;
    f32 mLength;
};

constexpr Vector3 kMoss = {0.085f, 0.11f, 0.04f};
}

static f32 Fraction(f32 value)
{
    return value - std::floor(value);
}

static Stretch FindStretch(f32 place, i32 count, f32 unevenness, u32 seed)
{
    const f32 along = Fraction(place) * static_cast<f32>(count);
    const auto start = [&](i32 index)
    { return static_cast<f32>(index) + unevenness * (Scatter((index + count) % count, 0, seed) - 0.5f); };
    i32 index = static_cast<i32>(along);
    index += along < start(index) ? -1 : along >= start(index + 1) ? 1 : 0;
    const f32 length = start(index + 1) - start(index);
    return {(index + count) % count, (along - start(index)) / length, length / static_cast<f32>(count)};
}

static BondStone FindBondStone(const Vector2 &uv, i32 stones, i32 courses, f32 unevenness, u32 seed)
{
    constexpr f32 kCornerRadius = 0.014f;
    const Stretch course = FindStretch(uv.y, courses, 0.7f * unevenness, seed);
    const f32 shift = (0.5f * static_cast<f32>(course.mIndex) + unevenness * Scatter(course.mIndex, 1, seed)) /
                      static_cast<f32>(stones);
    const Stretch stone = FindStretch(uv.x + shift, stones, unevenness, seed + 1 + static_cast<u32>(course.mIndex));
    const f32 across = std::min(stone.mWithin, 1 - stone.mWithin) * stone.mLength;
    const f32 down = std::min(course.mWithin, 1 - course.mWithin) * course.mLength;
    const f32 corner = std::max(kCornerRadius - std::fabs(across - down), 0.0f);
    return {{stone.mWithin, course.mWithin},
            std::min(across, down) - corner * corner / (4 * kCornerRadius),
            Scatter(stone.mIndex, course.mIndex, seed + 50),
            2 * Scatter(stone.mIndex, course.mIndex, seed + 51) - 1};
}

static Vector2 Warp(const Vector2 &uv, i32 waves, f32 amount, u32 seed)
{
    return uv + Vector2{TilingNoise(uv, waves, waves, 2, seed), TilingNoise(uv, waves, waves, 2, seed + 1)} * amount;
}

/// From cool grey to warm ochre, lighter or darker.
static Vector3 GetStoneColour(f32 kind, f32 lightness)
{
    return LerpVector3({0.27f, 0.27f, 0.265f}, {0.37f, 0.31f, 0.235f}, kind) * (1 + lightness);
}

Texel PaintMasonry(const Vector2 &uv)
{
    const BondStone stone = FindBondStone(Warp(uv, 12, 0.005f, 1), 6, 11, 0.8f, 3);
    const f32 rough = TilingNoise(uv + Vector2{stone.mKind, stone.mLean}, 20, 28, 4, 4);
    const f32 grain = TilingNoise(uv, 160, 160, 1, 5);
    const f32 rim = stone.mRim + 0.0018f * rough;
    const f32 face = SmoothStep(0.0012f, 0.004f, rim);
    Vector3 colour = GetStoneColour(stone.mKind, 0.24f * stone.mLean + 0.2f * rough + 0.1f * grain);
    colour = LerpVector3(Vector3{0.15f, 0.138f, 0.115f} * (1 + 0.4f * grain), colour, face);
    colour *= 1 - 0.3f * SmoothStep(0, 0.7f, TilingNoise(uv, 14, 2, 3, 6)); // streaks of rain
    const f32 moss = SmoothStep(0.25f, 0.8f, TilingNoise(uv, 5, 5, 4, 7) + 0.3f * (1 - face));
    const f32 bulge = SmoothStep(0, 0.011f, rim) * (0.022f + 0.012f * stone.mLean * (stone.mWithin.x - 0.5f));
    return {LerpVector3(colour, kMoss, 0.5f * moss), bulge + 0.007f * rough * face + 0.001f * grain};
}

Texel PaintDressedStone(const Vector2 &uv)
{
    const f32 rough = TilingNoise(uv, 14, 14, 5, 10);
    const f32 pits = SmoothStep(0.4f, 0.75f, TilingNoise(uv, 56, 56, 2, 11));
    const f32 chips = FindNoiseCell(Warp(uv, 16, 0.015f, 14), 11, 13, 16).mRim;
    const Vector3 colour = GetStoneColour(0.55f + 0.6f * TilingNoise(uv, 3, 3, 2, 12), 0.28f * rough - 0.25f * pits);
    const f32 lichen = SmoothStep(0.2f, 0.65f, TilingNoise(uv, 6, 6, 5, 13));
    return {LerpVector3(colour, kMoss, 0.55f * lichen), 0.012f * rough - 0.003f * pits - 0.02f * chips};
}

Texel PaintFlagstones(const Vector2 &uv)
{
    const BondStone stone = FindBondStone(Warp(uv, 8, 0.004f, 20), 4, 6, 0.7f, 22);
    const f32 rough = TilingNoise(uv + Vector2{stone.mKind, stone.mLean}, 12, 12, 5, 23);
    const f32 grain = TilingNoise(uv, 90, 90, 2, 24);
    const f32 flakes = SmoothStep(0, 0.1f, rough) + SmoothStep(0.3f, 0.38f, rough);
    const f32 face = SmoothStep(0.001f, 0.004f, stone.mRim + 0.0015f * rough);
    const Vector3 colour =
        GetStoneColour(0.8f * stone.mKind, -0.17f + 0.16f * stone.mLean + 0.22f * rough + 0.1f * grain);
    return {LerpVector3({0.075f, 0.072f, 0.05f}, colour, face),
            0.01f * SmoothStep(0, 0.008f, stone.mRim) + 0.006f * rough + 0.0015f * flakes};
}

Texel PaintCobbles(const Vector2 &uv)
{
    const NoiseCell cell = FindNoiseCell(Warp(uv, 16, 0.005f, 30), 13, 16, 32);
    const f32 rough = TilingNoise(uv, 48, 48, 3, 33);
    const f32 round = cell.mFromCentre.x * cell.mFromCentre.x + cell.mFromCentre.y * cell.mFromCentre.y;
    const f32 rim = cell.mRim - 0.12f * round;
    const Vector3 colour = GetStoneColour(Fraction(7 * cell.mKind), -0.4f + 0.45f * cell.mKind + 0.14f * rough);
    const Vector3 joint =
        LerpVector3({0.1f, 0.08f, 0.055f}, kMoss * 0.8f, SmoothStep(-0.1f, 0.4f, TilingNoise(uv, 4, 4, 2, 34)));
    return {LerpVector3(joint * (1 + 0.4f * rough), colour, SmoothStep(0.005f, 0.06f, rim)),
            0.02f * SmoothStep(0, 0.22f, rim) + 0.002f * rough};
}

Texel PaintPlaster(const Vector2 &uv)
{
    const f32 trowel = TilingNoise(uv, 10, 10, 5, 40);
    const f32 stain =
        SmoothStep(-0.2f, 0.9f, 0.6f * TilingNoise(uv, 12, 2, 3, 41) + 0.7f * TilingNoise(uv, 3, 3, 4, 42));
    const f32 crack = SmoothStep(0.012f, 0, FindNoiseCell(Warp(uv, 12, 0.02f, 43), 3, 3, 45).mRim) *
                      SmoothStep(0, 0.4f, TilingNoise(uv, 4, 4, 1, 46));
    const Vector3 colour = LerpVector3({0.62f, 0.56f, 0.45f}, {0.36f, 0.3f, 0.21f}, stain);
    return {colour * (1 + 0.07f * trowel - 0.4f * crack), 0.005f * trowel - 0.002f * crack};
}

Texel PaintTimber(const Vector2 &uv)
{
    const Vector2 bent = {uv.x + 0.012f * TilingNoise(uv, 5, 3, 2, 50), uv.y};
    const f32 grain = TilingNoise(bent, 44, 2, 3, 51);
    const f32 split = SmoothStep(0.5f, 0.7f, TilingNoise(bent, 64, 3, 1, 52));
    const Vector3 colour =
        LerpVector3({0.15f, 0.09f, 0.05f}, {0.16f, 0.125f, 0.09f}, 0.5f + 0.6f * TilingNoise(uv, 4, 2, 3, 53));
    return {colour * (1 + 0.4f * grain - 0.4f * split), 0.002f * grain - 0.003f * split};
}

Texel PaintPlanks(const Vector2 &uv)
{
    const Stretch board = FindStretch(uv.x, 9, 0.35f, 60);
    const f32 kind = Scatter(board.mIndex, 0, 61);
    const f32 along = Fraction(uv.y + 5 * kind);
    const f32 rim =
        std::min(std::min(board.mWithin, 1 - board.mWithin) * board.mLength, 2 * std::min(along, 1 - along));
    const f32 face = SmoothStep(0.001f, 0.006f, rim);
    const Texel wood = PaintTimber({uv.x + kind, along});
    return {wood.mColour * ((1.15f + 0.6f * kind) * (0.25f + 0.75f * face)), wood.mHeight + 0.006f * face};
}

static Texel PaintTiles(const Vector2 &uv, const Vector3 &young, const Vector3 &old)
{
    const BondStone tile = FindBondStone(Warp(uv, 5, 0.004f, 70), 12, 10, 0.12f, 72);
    const f32 rough = TilingNoise(uv, 24, 24, 3, 73);
    const f32 aside = 2 * tile.mWithin.x - 1;
    const f32 end = 0.97f - 0.22f * aside * aside - 0.04f * tile.mLean; // the tile's lower edge is round
    const f32 face = SmoothStep(1, 0.86f, std::fabs(aside)) * SmoothStep(end, end - 0.07f, tile.mWithin.y);
    Vector3 colour = LerpVector3(young, old, tile.mKind);
    colour = LerpVector3(colour, kMoss, 0.6f * SmoothStep(0.15f, 0.8f, TilingNoise(uv, 4, 4, 4, 74)));
    const f32 shade = (0.5f + 0.5f * SmoothStep(0, 0.5f, tile.mWithin.y)) * (0.35f + 0.65f * face);
    return {colour * (shade * (1.15f + 0.2f * tile.mLean + 0.2f * rough)),
            0.014f * tile.mWithin.y * face + 0.002f * rough};
}

Texel PaintRoofTiles(const Vector2 &uv)
{
    return PaintTiles(uv, {0.27f, 0.11f, 0.065f}, {0.16f, 0.11f, 0.09f});
}

Texel PaintSlates(const Vector2 &uv)
{
    return PaintTiles(uv, {0.075f, 0.115f, 0.19f}, {0.085f, 0.1f, 0.125f});
}

Texel PaintIron(const Vector2 &uv)
{
    const f32 rust = TilingNoise(uv, 6, 6, 3, 80);
    return {LerpVector3({0.03f, 0.03f, 0.034f}, {0.075f, 0.04f, 0.025f}, SmoothStep(0, 0.7f, rust)), 0.001f * rust};
}

Texel PaintLeadedGlass(const Vector2 &uv)
{
    const Vector2 turned = {3 * uv.x + 2 * uv.y, 3 * uv.x - 2 * uv.y};
    const f32 rim = 0.5f - std::max(std::fabs(Fraction(turned.x) - 0.5f), std::fabs(Fraction(turned.y) - 0.5f));
    const Vector3 colour = LerpVector3({1, 0.42f, 0.1f}, {1, 0.56f, 0.19f}, 0.5f + TilingNoise(uv, 4, 4, 1, 85));
    return {colour * (0.1f + 0.9f * SmoothStep(0.03f, 0.09f, rim))};
}

Texel PaintEmbers(const Vector2 &uv)
{
    const NoiseCell coal = FindNoiseCell(Warp(uv, 14, 0.012f, 86), 15, 15, 88);
    const f32 heat = SmoothStep(-0.7f, 0.8f, TilingNoise(uv, 7, 7, 3, 87));
    const Vector3 glow = LerpVector3({0.1f, 0.008f, 0.001f}, {0.6f, 0.13f, 0.012f}, heat);
    const Vector3 crust = {0.006f + 0.1f * coal.mKind * heat, 0.004f + 0.006f * heat, 0.003f};
    return {LerpVector3(glow, crust, SmoothStep(0, 0.08f + 0.14f * heat, coal.mRim))};
}

Texel PaintEarth(const Vector2 &uv)
{
    const f32 rough = TilingNoise(uv, 8, 8, 5, 90);
    const NoiseCell cell = FindNoiseCell(uv, 36, 36, 91);
    const f32 pebble = cell.mKind > 0.8f ? SmoothStep(0.12f, 0.26f, cell.mRim) : 0;
    const Vector3 earth =
        Vector3{0.19f, 0.145f, 0.095f} * (1 + 0.35f * rough + 0.2f * TilingNoise(uv, 100, 100, 1, 92));
    return {LerpVector3(earth, GetStoneColour(Fraction(30 * cell.mKind), -0.2f), 0.6f * pebble),
            0.014f * rough + 0.006f * pebble};
}

Texel PaintGrass(const Vector2 &uv)
{
    const f32 blades = TilingNoise(Warp(uv, 24, 0.012f, 100), 150, 60, 2, 102);
    const f32 clumps = TilingNoise(uv, 18, 18, 3, 103);
    const f32 dry = SmoothStep(-0.9f, 1.1f, TilingNoise(uv, 13, 13, 3, 104));
    const Vector3 colour = LerpVector3({0.075f, 0.12f, 0.04f}, {0.17f, 0.165f, 0.065f}, dry);
    return {colour * (1 + 0.55f * blades + 0.3f * clumps), 0.02f * clumps};
}

Texel PaintRock(const Vector2 &uv)
{
    // Facets of two sizes, each with its own tilt.
    const Vector2 warped = Warp(uv, 9, 0.012f, 110);
    const NoiseCell slab = FindNoiseCell(warped, 5, 11, 112);
    const NoiseCell chip = FindNoiseCell(warped, 17, 30, 113);
    const auto getFacet = [](const NoiseCell &cell)
    { return cell.mFromCentre.x * (Fraction(9 * cell.mKind) - 0.5f) + cell.mFromCentre.y * (cell.mKind - 0.3f); };
    const f32 rough = TilingNoise(uv, 12, 36, 4, 114);
    const f32 cleft = SmoothStep(0.06f, 0, slab.mRim) * SmoothStep(-0.1f, 0.5f, TilingNoise(uv, 9, 9, 2, 116));
    const Vector3 colour = GetStoneColour(0.5f * slab.mKind - 0.2f, -0.42f + 0.12f * chip.mKind + 0.22f * rough);
    const f32 moss = SmoothStep(0.15f, 0.6f, TilingNoise(uv, 6, 10, 5, 115));
    return {LerpVector3(colour, kMoss, 0.75f * moss) * (1 - 0.45f * cleft),
            0.55f * getFacet(slab) * SmoothStep(0, 0.12f, slab.mRim) +
                0.14f * getFacet(chip) * SmoothStep(0, 0.15f, chip.mRim) + 0.05f * rough};
}

Texel PaintBark(const Vector2 &uv)
{
    const NoiseCell scale = FindNoiseCell(Warp(uv, 7, 0.045f, 115), 22, 6, 116);
    const f32 face = SmoothStep(-0.05f, 0.3f, scale.mRim);
    const f32 rough = TilingNoise(uv, 60, 16, 3, 117);
    const f32 moss = SmoothStep(0.1f, 0.9f, TilingNoise(uv, 3, 3, 4, 118));
    const Vector3 colour = LerpVector3({0.09f, 0.072f, 0.058f}, {0.125f, 0.112f, 0.096f}, scale.mKind);
    return {LerpVector3(colour, {0.06f, 0.075f, 0.04f}, 0.35f * moss) * ((0.45f + 0.55f * face) * (1 + 0.5f * rough)),
            0.012f * face + 0.003f * rough};
}

Texel PaintMist(const Vector2 &uv)
{
    const f32 thickness = TilingNoise(Warp(uv, 3, 0.06f, 120), 3, 4, 4, 122);
    return {Vector3{0.9f, 0.9f, 0.9f} * (1 + 0.1f * thickness), 0, 0.35f + 0.65f * SmoothStep(-0.7f, 0.6f, thickness)};
}

Texel PaintClouds(const Vector2 &uv)
{
    const f32 thickness = TilingNoise(Warp(uv, 6, 0.025f, 125), 6, 3, 6, 127);
    return {
        Vector3{1, 1, 1} * (1 - 0.55f * SmoothStep(0.15f, 0.9f, thickness)), 0, SmoothStep(-0.05f, 0.7f, thickness)};
}

Texel PaintFlood(const Vector2 &uv)
{
    const f32 waves = TilingNoise(Warp(uv, 4, 0.05f, 132), 5, 9, 4, 133);
    const f32 threads = std::fabs(TilingNoise(Warp(uv, 9, 0.04f, 134), 16, 6, 3, 135));
    const f32 rapids = SmoothStep(-0.2f, 0.7f, TilingNoise(uv, 4, 3, 3, 136) + 0.3f * waves);
    const Vector3 water = Vector3{0.05f, 0.075f, 0.075f} * (1 + 0.8f * waves);
    return {LerpVector3(water, {0.3f, 0.34f, 0.33f}, 0.75f * rapids * SmoothStep(0.02f + 0.2f * rapids, 0, threads)),
            0.02f * waves};
}

Texel PaintRipples(const Vector2 &uv)
{
    return {{}, 0.03f * TilingNoise(Warp(uv, 4, 0.05f, 132), 9, 14, 3, 133)};
}

/// A golden tower on cloth with a swallowtail.
static Texel PaintCloth(const Vector2 &uv, const Vector3 &cloth)
{
    const f32 aside = std::fabs(uv.x - 0.5f);
    const f32 hem = std::min(0.5f - aside, 2 * (0.84f + 0.3f * aside - uv.y));
    const bool isCrown =
        aside < 0.22f && uv.y > 0.24f && uv.y < 0.34f && (uv.y > 0.28f || aside < 0.045f || aside > 0.13f);
    const bool isShaft =
        aside < 0.16f && uv.y > 0.3f && uv.y < 0.6f && (aside > 0.055f || uv.y < 0.5f + 8 * aside * aside);
    const bool isGolden = isCrown || isShaft || (hem > 0.05f && hem < 0.085f);
    const Vector3 colour = isGolden ? Vector3{0.62f, 0.42f, 0.12f} : cloth;
    return {colour * (1 + 0.25f * TilingNoise(uv, 6, 3, 4, 130)), 0, hem > 0 ? 1.0f : 0};
}

Texel PaintBanner(const Vector2 &uv)
{
    return PaintCloth(uv, {0.22f, 0.022f, 0.02f});
}

Texel PaintBlueBanner(const Vector2 &uv)
{
    return PaintCloth(uv, {0.02f, 0.06f, 0.26f});
}

static Vector3 GetNeedleColour(f32 lightness)
{
    return LerpVector3({0.014f, 0.032f, 0.02f}, {0.042f, 0.068f, 0.036f}, ClampToUnit(lightness));
}

Texel PaintBough(const Vector2 &uv)
{
    constexpr f32 kTwigs = 13;
    const bool isLeft = uv.x < 0.5f;
    const f32 aside = std::fabs(uv.x - 0.5f);
    const f32 root = uv.y + 0.8f * aside; // where the needle's twig leaves the stem
    const f32 twig = root * kTwigs + (isLeft ? 0.4f : 0);
    const f32 length = 0.6f + 0.4f * Scatter(static_cast<i32>(twig), isLeft, 150);
    const f32 reach = 0.5f * length * SmoothStep(-0.1f, 0.5f, root) * SmoothStep(1.5f, 0.9f, root);
    const f32 ragged = TilingNoise(uv, 60, 60, 2, 151);
    const f32 grown = aside / reach, fromTwig = std::fabs(Fraction(twig) - 0.5f);
    const f32 width = 0.56f - 0.34f * grown * grown + 0.16f * ragged;
    const f32 needle = Fraction(64 * aside - 2.2f * fromTwig + 0.4f * ragged); // needles point outwards
    const bool isNeedle = aside < reach && fromTwig < width && (needle < 0.7f || fromTwig < 0.3f - 0.2f * grown);
    const bool isThere = isNeedle || (aside < 0.015f && uv.y > 0.03f);
    return {
        GetNeedleColour(0.5f + 0.7f * grown - 0.9f * fromTwig + 0.4f * ragged - 0.3f * needle), 0, isThere ? 1.0f : 0};
}

/// Blades of grass that grow from the lower edge. width: of the thickest.
static Texel PaintBlades(const Vector2 &uv, i32 blades, f32 width, u32 seed)
{
    Texel texel = {{0.11f, 0.14f, 0.05f}, 0, 0};
    for (i32 blade = 0; blade < blades; ++blade)
    {
        const f32 root = Scatter(blade, 0, seed) - 0.5f;
        const f32 grown = (1 - uv.y) / (0.4f + 0.58f * Scatter(blade, 1, seed));
        const f32 lean = 0.3f * root + 0.16f * (Scatter(blade, 2, seed) - 0.5f);
        const f32 middle = 0.5f + 0.5f * root + lean * grown * grown;
        if (std::fabs(uv.x - middle) < width * (1 - grown * grown))
        {
            const Vector3 colour = LerpVector3({0.08f, 0.14f, 0.04f}, {0.24f, 0.22f, 0.08f}, Scatter(blade, 3, seed));
            texel = {colour * (0.55f + 0.7f * grown), 0, 1};
        }
    }
    return texel;
}

Texel PaintTuft(const Vector2 &uv)
{
    return PaintBlades(uv, 36, 0.012f, 170);
}

/// Seed heads or flowers at the tips of stalks.
static Texel PaintStalks(const Vector2 &uv, const Vector2 &headSize, const Vector3 &headColour, u32 seed)
{
    constexpr i32 kStalks = 5;
    Texel texel = PaintBlades(uv, 7, 0.03f, seed);
    for (i32 stalk = 0; stalk < kStalks; ++stalk)
    {
        const f32 x = 0.5f + 0.7f * (Scatter(stalk, 4, seed) - 0.5f), top = 0.1f + 0.4f * Scatter(stalk, 5, seed);
        const f32 bent = BlendValue(0.5f, x, SmoothStep(1, top, uv.y));
        const f32 across = (uv.x - x) / headSize.x, down = (uv.y - top) / headSize.y;
        if (across * across + down * down < 1)
        {
            texel = {headColour * (0.8f + 0.4f * Scatter(stalk, 6, seed)), 0, 1};
        }
        else if (uv.y > top && std::fabs(uv.x - bent) < 0.014f)
        {
            texel = {{0.12f, 0.14f, 0.05f}, 0, 1};
        }
    }
    return texel;
}

Texel PaintMeadow(const Vector2 &uv)
{
    constexpr f32 kRim = 0.03f; // around each picture, or the next one would shine through
    const auto inPicture = [&](f32 left, f32 width) -> Vector2 { return {(uv.x - left) / width, uv.y}; };
    const Vector2 place = uv.x < 0.5f    ? inPicture(0, 0.5f)
                          : uv.x < 0.75f ? inPicture(0.5f, 0.25f)
                                         : inPicture(0.75f, 0.25f);
    if (place.x < kRim || place.x > 1 - kRim || uv.y < kRim)
    {
        return {{0.11f, 0.14f, 0.05f}, 0, 0};
    }
    return uv.x < 0.5f    ? PaintBlades(place, 26, 0.018f, 171)
           : uv.x < 0.75f ? PaintStalks(place, {0.04f, 0.09f}, {0.3f, 0.24f, 0.12f}, 172)
                          : PaintStalks(place, {0.08f, 0.05f}, {0.6f, 0.6f, 0.52f}, 173);
}

/// Ivy, dense at the foot and in strands further up.
Texel PaintIvy(const Vector2 &uv)
{
    constexpr i32 kLeaves = 32; // across the picture
    const NoiseCell leaf = FindNoiseCell(uv, kLeaves, kLeaves, 180);
    const Vector2 from = leaf.mFromCentre, centre = uv - from * (1.0f / kLeaves);
    const f32 aside = centre.x - 0.5f;
    const f32 growth = (0.38f + 0.15f * centre.y + 0.9f * TilingNoise(centre, 11, 3, 2, 181) - 1.2f * aside * aside) *
                       SmoothStep(0.49f, 0.38f, std::fabs(aside)) * SmoothStep(0.02f, 0.2f, centre.y);
    const f32 kind = Fraction(9 * leaf.mKind), distance = std::hypot(from.x, from.y);
    const f32 turn = std::atan2(from.x, from.y) + 1.6f * (kind - 0.5f);        // 0 at the leaf's tip, which hangs down
    const f32 edge = 0.5f + 0.1f * std::cos(turn) + 0.1f * std::cos(5 * turn); // outline with five lobes
    const bool isLeaf = distance < edge;
    const bool isThere = growth > 0.15f + 0.45f * leaf.mKind;
    const Vector3 colour = LerpVector3({0.025f, 0.055f, 0.02f}, {0.1f, 0.135f, 0.04f}, kind);
    const f32 vein = SmoothStep(0.05f, 0.02f, std::fabs(distance * std::sin(turn)));
    const f32 light = isLeaf ? 0.55f + 0.6f * distance + 0.35f * vein - 0.3f * from.y : 0.22f; // more leaves hang below
    return {colour * light, 0, isThere && (isLeaf || growth > 0.62f) ? 1.0f : 0};
}
}
