/*
 * Builds painters, functions that compute the colour, height, gloss and alpha of one spot on
 * cloth, leather, metal or wood. A painter keeps a copy of its settings and a base colour
 * converted to linear once, then layers its effects for the site it is given. The patterns come
 * from SpaceNoise at the site's place, and separate seeds keep many layers from repeating each
 * other. Order matters, since later layers tint or cover earlier ones: cloth, leather and metal
 * end with dirt, while wood gets none.
 */
#include "data/people/paints.h"

#include "core/maths/scalar.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// Blends the values at the eight corners of the cell around the place. Scatter takes two
// coordinates, so x and z go in directly and y picks a seed for each layer.
f32 SpaceNoise(const Vector3 &place, f32 wavesPerMetre, u32 seed)
{
    // Rotated, or the cells would line up with everything that is upright.
    const Vector3 turned = {0.8f * place.x + 0.36f * place.y + 0.48f * place.z,
                            -0.6f * place.x + 0.48f * place.y + 0.64f * place.z,
                            0.8f * place.y - 0.6f * place.z};
    // The casts below cut towards zero, which equals rounding down only for positive numbers. The
    // offset keeps them positive while turned * wavesPerMetre stays above -900: -2.5 becomes
    // 897.87, cell 897 with a fraction of 0.87, instead of cell -2 with -0.5.
    const Vector3 at = turned * wavesPerMetre + Vector3{900.37f, 900.11f, 900.73f};
    const auto x = static_cast<i32>(at.x);
    const auto y = static_cast<i32>(at.y);
    const auto z = static_cast<i32>(at.z);
    const f32 fx = SmoothStep(0, 1, at.x - static_cast<f32>(x));
    const f32 fy = SmoothStep(0, 1, at.y - static_cast<f32>(y));
    const f32 fz = SmoothStep(0, 1, at.z - static_cast<f32>(z));
    const auto layer = [&](i32 height)
    {
        const u32 s = seed * 131 + static_cast<u32>(height) * 17;
        const f32 near = Scatter(x, z, s) * (1 - fx) + Scatter(x + 1, z, s) * fx;
        const f32 far = Scatter(x, z + 1, s) * (1 - fx) + Scatter(x + 1, z + 1, s) * fx;
        return near * (1 - fz) + far * fz;
    };
    return layer(y) * (1 - fy) + layer(y + 1) * fy;
}

Vector3 Rgb(u32 colour)
{
    // Decodes sRGB. The mask drops the higher channels that the shifts leave: 0x80 gives 0.502,
    // and then about 0.216.
    const auto linear = [](u32 byte)
    {
        const f32 value = static_cast<f32>(byte & 0xff) / 255;
        return value < 0.04045f ? value / 12.92f : std::pow((value + 0.055f) / 1.055f, 2.4f);
    };
    return {linear(colour >> 16), linear(colour >> 8), linear(colour)};
}

Paint Blend(const Paint &a, const Paint &b, f32 share)
{
    // These values go by position, so their order must match the fields of Paint.
    return {LerpVector3(a.mColour, b.mColour, share),
            BlendValue(a.mHeight, b.mHeight, share),
            BlendValue(a.mGloss, b.mGloss, share),
            BlendValue(a.mAlpha, b.mAlpha, share)};
}

static Vector3 Multiply(const Vector3 &a, const Vector3 &b)
{
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

/// Adds the dirt of war: mud from below, dust from above.
static void AddDirt(const PaintSite &site, Vector3 &colour, f32 &gloss)
{
    static const Vector3 kMud = Rgb(0x544c43);
    static const Vector3 kDust = Rgb(0x787269);
    const f32 height = site.mHeight;
    const f32 splashes = 0.6f * SpaceNoise(site.mPlace, 12) + 0.4f * SpaceNoise(site.mPlace, 37);
    // At the ground the height terms add 0.22, so mud starts where splashes exceed 0.2. Above 0.75
    // they take away 0.6, and splashes, at most 1, can't reach 0.42 any more.
    const f32 mud = 0.85f * SmoothStep(0.42f,
                                       0.62f,
                                       splashes + 0.32f * SmoothStep(0.5f, 0, height) - 0.1f -
                                           0.5f * SmoothStep(0.3f, 0.75f, height));
    // The y axis points down, so -y is the upward share of the normal. A share below 0.35 gets no
    // dust, and a level top gets at most 0.195.
    const f32 dust = ClampToUnit(-site.mNormal.y - 0.35f) * 0.3f * SpaceNoise(site.mPlace, 14, 3);
    colour = LerpVector3(LerpVector3(colour, kMud, mud), kDust, dust);
    gloss *= 1 - 0.7f * std::max(mud, dust);
}

/// Adds a seam. distance: metres from its line.
static void AddSeam(f32 distance, f32 along, Paint &paint)
{
    const f32 groove = 1 - SmoothStep(0.0012f, 0.003f, std::fabs(distance));
    paint.mHeight -= 1.2f * groove;
    paint.mColour *= 1 - 0.5f * groove;
    // The sign of distance matters here: stitches lie only on the positive side, 4.4 to 6.6 mm
    // away, 7 mm long with gaps of 4 mm. A negative along would close the gaps, as fmod keeps its
    // sign.
    const bool isStitch = std::fabs(distance - 0.0055f) < 0.0011f && std::fmod(along, 0.011f) < 0.007f;
    if (isStitch)
    {
        paint.mColour = paint.mColour * 1.5f + Vector3{0.015f, 0.014f, 0.012f};
        paint.mHeight += 0.4f;
    }
}

struct Folds
{
    f32 mHeight; // millimetres
    f32 mShade;
};

/// Returns wide swells, and sharp creases where the noise crosses a value.
static Folds FindFolds(const PaintSite &site, bool runDown)
{
    // A small factor stretches the noise along its axis: 0.22 makes folds about 4.5 times as long
    // in y.
    const Vector3 across = runDown ? Vector3{1, 0.22f, 1} : Vector3{0.45f, 1.25f, 0.45f};
    const Vector3 place = Multiply(site.mPlace, across);
    const f32 swell = SpaceNoise(place, 9, 5);
    Folds folds = {4.5f * swell, 0.86f + 0.28f * swell};
    for (const f32 waves : {7.0f, 12.5f})
    {
        const f32 value = SpaceNoise(place, waves, 6) + 0.25f * SpaceNoise(place, waves * 2.6f, 7) - 0.62f;
        const f32 strength = SmoothStep(0.35f, 0.75f, SpaceNoise(site.mPlace, 5.5f, 8));
        const f32 crease = (1 - SmoothStep(0, 0.05f, std::fabs(value))) * strength;
        // The ridge peaks at a value of 0.07, beside the crease at 0, so a fold has one raised
        // lip. At full strength the crease lies at 1.5 - 2.6 = -1.1 mm and the lip at 3 mm.
        folds.mHeight += strength * (3 * SmoothStep(0.14f, 0, std::fabs(value - 0.07f)) - 2.6f * crease);
        folds.mShade *= 1 - 0.28f * crease;
    }
    return folds;
}

Painter Cloth(const ClothLook &look)
{
    return [look, base = Rgb(look.mColour)](const PaintSite &site)
    {
        Paint paint;
        paint.mGloss = 0.04f;
        const f32 fine = SpaceNoise(site.mPlace, 210, 1);
        paint.mColour = base * ((0.74f + 0.42f * SpaceNoise(site.mPlace, 5.5f)) *
                                (0.8f + 0.3f * SpaceNoise(site.mPlace, 38, 2)) * (0.84f + 0.32f * fine));
        const f32 stain =
            ClampToUnit(2.4f * (0.7f * SpaceNoise(Multiply(site.mPlace, {1, 0.45f, 1}), 7, 4) + 0.3f * fine - 0.47f));
        paint.mColour = LerpVector3(paint.mColour, Multiply(paint.mColour, {0.58f, 0.52f, 0.46f}), 0.8f * stain);

        const Folds folds = FindFolds(site, look.mFoldsRunDown);
        paint.mHeight += folds.mHeight * look.mFolds + 0.16f * fine;
        // Shading stops deepening at 1: with mFolds 2 a shade of 0.7 stays 0.7, where the plain
        // product would give 0.4.
        paint.mColour *= 1 + (folds.mShade - 1) * std::min(look.mFolds, 1.0f);

        if (look.mQuilt > 0)
        {
            // This is 0 on a quilting seam and 1 midway between two. With seams 0.08 apart, 0.1
            // lies 0.02 from the nearest, which gives 0.5 and a padding of 4.2 mm.
            const f32 from = std::fabs(std::remainder(site.mAcross, look.mQuilt)) / (0.5f * look.mQuilt);
            paint.mHeight += 6 * std::sqrt(ClampToUnit(from));
            paint.mColour *= 0.5f + 0.5f * SmoothStep(0, 0.3f, from);
        }
        if (look.mKnit > 0)
        {
            const f32 row = std::sin(site.mAlong * 2 * kPi / look.mKnit);
            const f32 stitch = std::sin(site.mAcross * 2 * kPi / look.mKnit + (row > 0 ? kPi : 0));
            paint.mHeight += 0.35f * row * stitch;
            paint.mColour *= 0.9f + 0.14f * row * stitch;
        }

        const f32 wear =
            SmoothStep(0.68f, 0.95f, site.mOpenness) * SmoothStep(0.45f, 0.8f, SpaceNoise(site.mPlace, 17, 9));
        paint.mColour *= 1 + 0.45f * wear;

        const f32 toHem = site.mLength - site.mAlong;
        if (look.mTorn > 0)
        {
            // The power makes long tears rare: with mTorn 0.1, noise of 0.5 takes off about 4.9
            // cm. A torn end gets no hem seam, even if mHem is set.
            const f32 tear = look.mTorn *
                             std::pow(0.55f * SpaceNoise(Multiply(site.mPlace, {1, 0.25f, 1}), 17, 11) +
                                          0.45f * SpaceNoise(Multiply(site.mPlace, {1, 0.3f, 1}), 46, 12),
                                      1.7f) *
                             1.6f;
            paint.mAlpha = toHem < tear ? 0.0f : 1.0f;
            paint.mColour *= 0.45f + 0.55f * SmoothStep(0, 0.018f, toHem - tear);
        }
        else if (look.mHem > 0)
        {
            AddSeam(toHem - look.mHem, site.mAcross, paint);
            paint.mColour *= 1 + 0.35f * (1 - SmoothStep(0.002f, 0.006f, toHem));
        }
        if (look.mSideHem > 0)
        {
            const f32 toSide = std::min(site.mAcross, site.mGirth - site.mAcross);
            AddSeam(toSide - look.mSideHem, site.mAlong, paint);
            paint.mColour *= 1 + 0.35f * (1 - SmoothStep(0.002f, 0.006f, toSide));
        }
        if (look.mHoles > 0)
        {
            const f32 hole = 0.6f * SpaceNoise(site.mPlace, 11, 13) + 0.4f * SpaceNoise(site.mPlace, 37, 14);
            // More holes lower the threshold: 0.72 for mHoles 0.5, 0.62 for 1. Outside a hole the
            // alpha stays as it was, so a torn end isn't filled again.
            const f32 edge = 0.82f - 0.2f * look.mHoles;
            paint.mAlpha = hole > edge ? 0 : paint.mAlpha;
            paint.mColour *= 1 - 0.5f * SmoothStep(edge - 0.035f, edge, hole);
        }
        AddDirt(site, paint.mColour, paint.mGloss);
        return paint;
    };
}

Painter Leather(const LeatherLook &look)
{
    return [look, base = Rgb(look.mColour)](const PaintSite &site)
    {
        Paint paint;
        const f32 grain = SpaceNoise(site.mPlace, 160, 21);
        paint.mGloss = 0.3f + 0.2f * SpaceNoise(site.mPlace, 12, 22);
        paint.mColour = base * ((0.65f + 0.6f * SpaceNoise(site.mPlace, 8, 23)) * (0.85f + 0.25f * grain));
        paint.mHeight = 0.22f * grain;
        const f32 crack = SpaceNoise(site.mPlace, 34, 24) + 0.3f * SpaceNoise(site.mPlace, 90, 25) - 0.65f;
        const f32 creased = 1 - SmoothStep(0, 0.05f, std::fabs(crack));
        paint.mHeight -= 0.7f * creased;
        paint.mColour *= 1 - 0.3f * creased;
        if (look.mWraps > 0)
        {
            // The wave makes the turns lean. It completes one period as u goes from 0 to 1, so the
            // bands meet where the surface closes.
            const f32 turn = site.mAlong + 0.35f * look.mWraps * std::sin(2 * kPi * site.u);
            const f32 from = std::fabs(std::remainder(turn, look.mWraps)) / (0.5f * look.mWraps);
            paint.mHeight += 3.2f * std::sqrt(from);
            paint.mColour *= 0.45f + 0.55f * SmoothStep(0, 0.35f, from);
        }
        const f32 wear =
            SmoothStep(0.6f, 0.95f, site.mOpenness) * SmoothStep(0.5f, 0.8f, SpaceNoise(site.mPlace, 21, 26));
        paint.mColour = LerpVector3(paint.mColour, paint.mColour * 1.7f + Vector3{0.02f, 0.016f, 0.012f}, 0.7f * wear);
        if (look.mSeam > 0)
        {
            // Measuring from the nearer edge lets one call draw the seams at both.
            AddSeam(std::min(site.mAlong, site.mLength - site.mAlong) - look.mSeam, site.mAcross, paint);
        }
        AddDirt(site, paint.mColour, paint.mGloss);
        return paint;
    };
}

Painter Metal(const MetalLook &look)
{
    return [look, base = Rgb(look.mColour)](const PaintSite &site)
    {
        static const Vector3 kDarkRust = Rgb(0x35261d);
        static const Vector3 kBrightRust = Rgb(0x6b4630);
        Paint paint;
        paint.mGloss = 0.85f;
        paint.mColour = base * ((0.75f + 0.5f * SpaceNoise(site.mPlace, 11, 31)) *
                                (0.9f + 0.2f * SpaceNoise(site.mPlace, 120, 32)));
        const f32 scratch = SpaceNoise(Multiply(site.mPlace, {1, 0.25f, 1.6f}), 70, 33);
        paint.mColour *= scratch > 0.86f ? 1.5f : 1.0f;
        const f32 wear = SmoothStep(0.7f, 0.95f, site.mOpenness) * SpaceNoise(site.mPlace, 19, 34);
        paint.mColour *= 1 + 0.7f * wear;
        if (look.mRivets > 0)
        {
            const f32 toEnd = std::min(site.mAlong, site.mLength - site.mAlong) - 0.012f;
            const f32 next = std::remainder(site.mAcross, look.mRivets);
            const f32 from = std::sqrt(toEnd * toEnd + next * next);
            paint.mHeight += 2.2f * SmoothStep(0.0065f, 0.002f, from);
            // The two steps overlap into a dark ring, strongest 6.5 mm from the rivet's middle and
            // gone at 4 and 10 mm.
            paint.mColour *= 1 - 0.5f * SmoothStep(0.004f, 0.0065f, from) * SmoothStep(0.01f, 0.0065f, from);
        }
        const f32 spots = 0.55f * SpaceNoise(site.mPlace, 13, 35) + 0.3f * SpaceNoise(site.mPlace, 47, 36) +
                          0.15f * SpaceNoise(site.mPlace, 150, 37);
        // Here rust is the share that is still clean: the edges are reversed, so it falls from 1
        // at 0.56 to 0 at 0.74. With mRust 1 a fully open spot starts to rust where spots exceed
        // 0.39, and shelter adds up to 0.2.
        const f32 rust = SmoothStep(0.74f, 0.56f, spots + 0.34f * (look.mRust - 0.5f) + 0.2f * (1 - site.mOpenness));
        // Without this test, mRust 0 would still leave rust where spots are high.
        const f32 rusted = look.mRust > 0 ? 1 - rust : 0;
        const Vector3 colour = LerpVector3(kDarkRust, kBrightRust, SpaceNoise(site.mPlace, 60, 38));
        paint.mColour = LerpVector3(paint.mColour, colour, rusted);
        paint.mGloss *= 1 - 0.85f * rusted;
        paint.mHeight += rusted * (0.3f + 0.7f * SpaceNoise(site.mPlace, 170, 39));
        AddDirt(site, paint.mColour, paint.mGloss);
        return paint;
    };
}

Painter Wood(u32 colour)
{
    return [base = Rgb(colour)](const PaintSite &site)
    {
        Paint paint;
        // Lengthens the grain about eight times along z, so a wooden part must lie along z in the
        // bind pose for the grain to follow it.
        const Vector3 stretched = Multiply(site.mPlace, {1, 1, 0.12f});
        const f32 grain = 0.6f * SpaceNoise(stretched, 90, 41) + 0.4f * SpaceNoise(stretched, 240, 42);
        paint.mColour = base * (0.55f + 0.9f * grain);
        paint.mHeight = 0.35f * grain;
        paint.mGloss = 0.35f;
        const f32 wear = SmoothStep(0.6f, 0.9f, SpaceNoise(site.mPlace, 15, 43));
        paint.mColour *= 1 + 0.4f * wear;
        return paint;
    };
}
}
