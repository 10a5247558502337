#include "data/people/paints.h"
#include "data/people/shapes.h"
#include "data/weapons/weapons.h"

#include "data/textures/noise.h"

#include <cmath>

// Short weapons, and things to throw or lay.

namespace Kovra
{
namespace
{
constexpr u32 kSteel = 0x24282d;
constexpr u32 kBlued = 0x17191b;
constexpr u32 kWood = 0x48392f;
constexpr u32 kBrass = 0x9d875a;

/// A model made of rigid parts.
class Thing
{
public:
    Thing() : mFigure(GetBodyPlan(Build::Soldier), 1) {}

    Thing &Add(Surface surface, u32 segments, u32 rows, const Painter &paint, bool isSmall = false)
    {
        mFigure.Add({.mSurface = std::move(surface),
                     .mSegments = segments,
                     .mRows = rows,
                     .mSkin = {{kRootBone}},
                     .mPaint = paint,
                     .mIsSmall = isSmall});
        return *this;
    }

    Figure mFigure;
};
}

/// Returns a tube along z. up: metres above the grip.
static Surface Tube(f32 from, f32 to, f32 up, f32 radius, f32 farRadius = 0)
{
    return Rod(Measure(0, up, from), Measure(0, up, to), radius, farRadius);
}

static Surface Guard(f32 from, f32 to, f32 down)
{
    return Strap({{Measure(0, down + 0.03f, to), {0, 1, 0.6f}},
                  {Measure(0, down + 0.005f, to - 0.008f), {0, 1, 0.4f}},
                  {Measure(0, down, 0.5f * (from + to)), {0, 1, 0}},
                  {Measure(0, down + 0.012f, from), {0, 1, -0.5f}}},
                 0.005f,
                 0.0025f);
}

Figure MakePistol()
{
    const Painter steel = Metal({.mColour = kBlued});
    Thing pistol;
    pistol
        .Add(Carve({{-1.4f, 2.2f, 0.1f, 0.1f, 0.1f, 3},
                    {-1.2f, 2.2f, 1.1f, 1.4f, 1.2f, 3},
                    {2, 3.2f, 1.3f, 1.5f, 1.5f, 4},
                    {14, 3.2f, 1.3f, 1.5f, 1.4f, 4},
                    {14.3f, 3.2f, 0.2f, 0.2f, 0.2f, 3}}),
             10,
             7,
             steel)
        .Add(Surface({LevelRing(-0.098f, 0.3f, 0.5f, 0.5f, -2.5f, 3),
                      LevelRing(-0.094f, 1.45f, 2.2f, 2, -2.4f, 3),
                      LevelRing(-0.05f, 1.4f, 1.9f, 1.9f, -1.1f, 3),
                      LevelRing(-0.005f, 1.3f, 2, 1.9f, 0.2f, 3),
                      LevelRing(0.016f, 1.1f, 2, 1.8f, 0.6f, 3),
                      LevelRing(0.018f, 0.3f, 0.5f, 0.5f, 0.6f, 3)}),
             9,
             7,
             Wood(kWood))
        // A silencer.
        .Add(Tube(0.14f, 0.29f, 0.036f, 0.0165f), 10, 5, Metal({.mColour = 0x36383a}))
        .Add(Guard(0.012f, 0.06f, -0.022f), 4, 5, steel, true)
        .Add(Box(Measure(0, 0.05f, 0.132f), 0.0015f, 0.005f, 0.004f), 6, 3, steel, true);
    return pistol.mFigure;
}

Figure MakeSubmachineGun()
{
    const Painter steel = Metal({.mColour = kSteel});
    const Painter blued = Metal({.mColour = kBlued});
    Thing gun;
    gun.Add(Carve({{-29, -1.6f, 0.1f, 0.1f, 0.1f, 2.6f},
                   {-28.8f, -1.6f, 1.7f, 4.6f, 6, 2.6f},
                   {-22, -0.6f, 1.8f, 3.8f, 4.6f, 2.5f},
                   {-10, 0.8f, 1.7f, 2, 2.6f, 2.3f},
                   {0, 1.4f, 1.9f, 1.8f, 2.6f, 2.6f},
                   {14, 1.6f, 2.1f, 1.6f, 2.3f, 2.8f},
                   {29, 1.8f, 1.9f, 1.5f, 1.9f, 2.6f},
                   {31, 1.8f, 0.2f, 0.2f, 0.2f, 2.6f}}),
            12,
            12,
            Wood(kWood))
        .Add(Tube(-0.05f, 0.2f, 0.042f, 0.0195f), 11, 6, steel)
        // Holes that let out the heat.
        .Add(Tube(0.19f, 0.47f, 0.042f, 0.0175f),
             11,
             6,
             [blued](const PaintSite &site)
             {
                 Paint paint = blued(site);
                 const f32 along = std::remainder(site.mPlace.z, 0.032f);
                 const f32 round = std::remainder(site.u, 0.2f) * 0.11f;
                 const f32 hole = std::sqrt(along * along * 0.35f + round * round);
                 paint.mColour *= hole < 0.0052f && site.mPlace.z > 0.21f && site.mPlace.z < 0.45f ? 0.08f : 1;
                 return paint;
             })
        .Add(Tube(0.46f, 0.5f, 0.042f, 0.009f), 8, 4, blued, true)
        .Add(Box(Measure(-0.075f, 0.04f, 0.12f), 0.07f, 0.011f, 0.018f),
             8,
             5,
             blued) // the magazine sticks out to the left
        .Add(Guard(0.015f, 0.065f, -0.038f), 4, 5, steel, true)
        .Add(Rod(Measure(0.015f, 0.045f, 0.03f), Measure(0.045f, 0.048f, 0.03f), 0.005f), 6, 4, steel, true)
        .Add(Box(Measure(0, 0.067f, 0.455f), 0.002f, 0.009f, 0.005f), 6, 3, blued, true)
        .Add(Box(Measure(0, 0.067f, 0.02f), 0.009f, 0.007f, 0.006f), 6, 3, blued, true);
    return gun.mFigure;
}

Figure MakeShotgun()
{
    const Painter steel = Metal({.mColour = kSteel});
    const Painter blued = Metal({.mColour = kBlued});
    Thing gun;
    gun.Add(Carve({{-35.4f, -4.4f, 0.1f, 0.1f, 0.1f, 2.6f},
                   {-35.2f, -4.4f, 1.8f, 5.2f, 6, 2.6f},
                   {-30, -4, 2, 5, 5.6f, 2.5f},
                   {-20, -2.4f, 1.9f, 4, 4, 2.4f},
                   {-9, -0.2f, 1.7f, 2.2f, 2.9f, 2.2f},
                   {-1, 1, 1.9f, 2, 2.8f, 2.4f},
                   {3, 1.4f, 1.9f, 1.8f, 2.4f, 2.6f},
                   {3.4f, 1.4f, 0.2f, 0.2f, 0.2f, 2.6f}}),
            12,
            12,
            Wood(kWood))
        .Add(Carve({{-3, 2.6f, 0.1f, 0.1f, 0.1f, 3},
                    {-2.8f, 2.8f, 1.6f, 1.4f, 1.5f, 3},
                    {4, 2.6f, 2.4f, 2.6f, 3, 3.4f},
                    {10, 2.8f, 2.5f, 2.4f, 2.7f, 3.4f},
                    {10.3f, 2.8f, 0.2f, 0.2f, 0.2f, 3}}),
             12,
             7,
             Metal({.mColour = 0x6a675f}))
        .Add(Carve({{12, 1, 0.2f, 0.2f, 0.2f, 2.6f},
                    {12.4f, 1, 2.3f, 1.6f, 1.8f, 2.6f},
                    {22, 1, 2.5f, 1.6f, 1.9f, 2.5f},
                    {34, 1.4f, 2, 1.4f, 1.3f, 2.5f},
                    {35, 1.6f, 0.2f, 0.2f, 0.2f, 2.5f}}),
             10,
             7,
             Wood(kWood))
        .Add(Guard(0.01f, 0.065f, -0.038f), 4, 5, steel, true)
        .Add(Box(Measure(0, 0.056f, 0.7f), 0.002f, 0.003f, 0.003f), 6, 3, Metal({.mColour = kBrass}), true);
    for (const f32 side : {-0.0115f, 0.0115f})
    {
        gun.Add(Rod(Measure(side, 0.036f, 0.09f), Measure(side, 0.036f, 0.715f), 0.0135f, 0.0118f), 9, 5, blued)
            .Add(
                Rod(Measure(side, 0.036f, 0.713f), Measure(side, 0.036f, 0.716f), 0.0085f),
                8,
                3,
                [](const PaintSite &) {
                    return Paint{.mColour = {0.004f, 0.004f, 0.004f}, .mGloss = 0};
                },
                true);
    }
    return gun.mFigure;
}

Figure MakeMachineGun()
{
    const Painter steel = Metal({.mColour = kSteel, .mRust = 0.3f});
    const Painter blued = Metal({.mColour = kBlued});
    Thing gun;
    gun.Add(Carve({{-32, -1.4f, 0.1f, 0.1f, 0.1f, 2.8f},
                   {-31.8f, -1.4f, 2.2f, 5, 6.4f, 2.8f},
                   {-24, -0.6f, 2.3f, 4.2f, 5, 2.8f},
                   {-12, 1, 2.2f, 2.8f, 3.4f, 2.6f},
                   {-9, 1.4f, 0.2f, 0.2f, 0.2f, 2.6f}}),
            10,
            7,
            Wood(kWood))
        .Add(Box(Measure(0, 0.038f, 0.06f), 0.031f, 0.036f, 0.17f), 12, 6, steel)
        .Add(Carve({{0.6f, 0, 0.2f, 0.2f, 0.2f, 2.6f},
                    {0, -1.4f, 1.5f, 1.8f, 1.6f, 2.6f},
                    {-1.6f, -5.6f, 1.6f, 1.8f, 1.8f, 2.6f},
                    {-2.8f, -9.4f, 1.6f, 1.6f, 1.4f, 2.6f},
                    {-3, -9.9f, 0.2f, 0.2f, 0.2f, 2.6f}}),
             8,
             6,
             Wood(kWood))
        .Add(Tube(0.22f, 0.72f, 0.042f, 0.029f),
             12,
             8,
             [steel](const PaintSite &site)
             {
                 Paint paint = steel(site);
                 const f32 rib = std::fabs(std::remainder(site.mPlace.z, 0.026f)) / 0.013f; // cooling fins
                 paint.mHeight += 3 * rib;
                 paint.mColour *= 0.4f + 0.6f * SmoothStep(0.1f, 0.5f, rib);
                 return paint;
             })
        .Add(Tube(0.7f, 0.88f, 0.042f, 0.012f, 0.01f), 9, 4, blued)
        .Add(Tube(0.86f, 0.92f, 0.042f, 0.014f, 0.021f), 10, 4, blued, true)
        .Add(Rod(Measure(-0.035f, -0.02f, 0.06f), Measure(-0.11f, -0.02f, 0.06f), 0.068f),
             16,
             5,
             Metal({.mColour = 0x4b4f45, .mRust = 0.35f}))
        .Add(Rod(Measure(0, 0.09f, 0.12f), Measure(0, 0.09f, 0.28f), 0.011f), 8, 4, Wood(kWood))
        .Add(Guard(0.01f, 0.055f, -0.03f), 4, 5, steel, true);
    for (const f32 side : {-1.0f, 1.0f}) // a bipod, folded back
    {
        gun.Add(Rod(Measure(0.012f * side, 0.008f, 0.68f), Measure(0.03f * side, -0.014f, 0.4f), 0.007f),
                6,
                4,
                blued,
                true);
    }
    return gun.mFigure;
}

Figure MakeGunMount(f32 ahead, f32 height)
{
    const Painter iron = Metal({.mColour = kSteel, .mRust = 0.5f});
    const f32 fork = height - 0.16f;
    Thing mount;
    mount.Add(Rod(Measure(0, 0, ahead), Measure(0, 0.03f, ahead), 0.2f), 14, 4, iron)
        .Add(Rod(Measure(0, 0.02f, ahead), Measure(0, fork, ahead), 0.045f, 0.034f), 12, 8, iron)
        .Add(Rod(Measure(0, fork - 0.06f, ahead), Measure(0, fork, ahead), 0.06f), 12, 4, iron)
        .Add(Box(Measure(0, fork + 0.01f, ahead), 0.07f, 0.016f, 0.03f), 8, 4, iron);
    for (const f32 side : {-1.0f, 1.0f})
    {
        mount
            .Add(Rod(Measure(side * 0.062f, fork, ahead), Measure(side * 0.056f, height + 0.03f, ahead), 0.011f),
                 8,
                 5,
                 iron)
            .Add(Rod(Measure(side * 0.03f, 0.3f, ahead), Measure(side * 0.3f, 0, ahead - 0.16f), 0.018f), 8, 5, iron);
    }
    return mount.mFigure;
}

Figure MakeGrenade()
{
    const Painter iron = Metal({.mColour = 0x3c423a, .mRust = 0.25f});
    Thing grenade;
    grenade
        .Add(Surface({LevelRing(-0.048f, 0.2f, 0.2f, 0.2f),
                      LevelRing(-0.044f, 1.8f, 1.8f, 1.8f),
                      LevelRing(-0.02f, 3, 3, 3),
                      LevelRing(0.012f, 3.1f, 3.1f, 3.1f),
                      LevelRing(0.04f, 2, 2, 2),
                      LevelRing(0.046f, 0.9f, 0.9f, 0.9f)}),
             12,
             9,
             [iron](const PaintSite &site)
             {
                 Paint paint = iron(site);
                 const f32 row = std::fabs(std::remainder(site.mPlace.y, 0.017f)) / 0.0085f;
                 const f32 column = std::fabs(std::remainder(site.u, 0.125f)) / 0.0625f;
                 const f32 groove = std::min(1 - row, 1 - column);
                 paint.mHeight += 2 * SmoothStep(0, 0.3f, groove);
                 paint.mColour *= 0.35f + 0.65f * SmoothStep(0.05f, 0.3f, groove);
                 return paint;
             })
        .Add(Rod(Measure(0, 0.042f, 0), Measure(0, 0.066f, 0), 0.011f), 8, 4, Metal({.mColour = kBrass}))
        .Add(Strap({{Measure(0, 0.066f, 0), {0, -1, 0}},
                    {Measure(0.022f, 0.06f, 0), {0.7f, -0.7f, 0}},
                    {Measure(0.036f, 0.02f, 0), {1, 0, 0}},
                    {Measure(0.038f, -0.022f, 0), {1, 0.1f, 0}}},
                   0.006f,
                   0.0015f),
             4,
             5,
             Metal({.mColour = 0x5e6258}));
    return grenade.mFigure;
}

Figure MakeMagazine()
{
    Thing magazine;
    magazine.Add(Box(Vector3(), 0.011f, 0.038f, 0.028f), 8, 5, Metal({.mColour = kBlued}))
        .Add(Rod(Measure(0, 0.041f, -0.02f), Measure(0, 0.041f, 0.022f), 0.0045f, 0.003f),
             6,
             4,
             Metal({.mColour = kBrass}));
    return magazine.mFigure;
}

/// A box of supplies, large enough to be noticed. Its contents start at a height of 0.12.
static Thing MakeBox(u32 colour)
{
    Thing box;
    box.Add(Box(Measure(0, 0.07f, 0), 0.16f, 0.07f, 0.1f, 0, 9), 14, 8, Wood(colour));
    for (const f32 side : {-0.1f, 0.1f})
    {
        box.Add(Box(Measure(side, 0.07f, 0), 0.012f, 0.074f, 0.104f, 0, 9), 10, 6, Metal({.mColour = 0x3b3c3b}));
    }
    return box;
}

Figure MakeBandages()
{
    Thing box = MakeBox(0x8c3a30);
    for (const f32 x : {-0.09f, 0.0f, 0.09f})
    {
        for (const f32 z : {-0.045f, 0.045f})
        {
            box.Add(Rod(Measure(x, 0.12f, z), Measure(x, 0.19f, z), 0.038f),
                    9,
                    5,
                    Leather({.mColour = 0xcfc6ae, .mSeam = 0, .mWraps = 0.012f}));
        }
    }
    return box.mFigure;
}

Figure MakeGrenades()
{
    Thing box = MakeBox(0x5a6440);
    for (const f32 x : {-0.075f, 0.075f})
    {
        box.Add(Rod(Measure(x, 0.12f, 0), Measure(x, 0.2f, 0), 0.05f, 0.035f), 9, 5, Metal({.mColour = 0x3c423a}))
            .Add(Rod(Measure(x, 0.2f, 0), Measure(x, 0.24f, 0), 0.016f), 8, 4, Metal({.mColour = kBrass}));
    }
    return box.mFigure;
}

/// Two gold bars, one across the other.
Figure MakeGoldBar()
{
    const Painter gold = Metal({.mColour = 0xe0a93a});
    Thing bars;
    bars.Add(Box(Measure(0, 0.025f, 0), 0.045f, 0.025f, 0.11f, 0, 6), 12, 7, gold)
        .Add(Box(Measure(0, 0.075f, 0), 0.11f, 0.025f, 0.042f, 0, 6), 12, 7, gold);
    return bars.mFigure;
}

Figure MakeRounds()
{
    Thing box = MakeBox(kWood);
    for (const f32 x : {-0.06f, -0.03f, 0.0f, 0.03f, 0.06f})
    {
        for (const f32 z : {-0.05f, 0.0f, 0.05f})
        {
            box.Add(Rod(Measure(x, 0.12f, z), Measure(x, 0.18f, z), 0.01f, 0.005f), 6, 4, Metal({.mColour = kBrass}));
        }
    }
    return box.mFigure;
}

Figure MakeMine()
{
    const Painter iron = Metal({.mColour = 0x3e4238, .mRust = 0.35f});
    Thing mine;
    mine.Add(Surface({LevelRing(0, 0.2f, 0.2f, 0.2f),
                      LevelRing(0.001f, 10.4f, 10.4f, 10.4f),
                      LevelRing(0.012f, 11.4f, 11.4f, 11.4f),
                      LevelRing(0.048f, 11.2f, 11.2f, 11.2f),
                      LevelRing(0.058f, 8.6f, 8.6f, 8.6f),
                      LevelRing(0.06f, 5, 5, 5),
                      LevelRing(0.072f, 4.8f, 4.8f, 4.8f),
                      LevelRing(0.076f, 0.3f, 0.3f, 0.3f)}),
             16,
             9,
             iron)
        .Add(Rod(Measure(0, 0.07f, 0), Measure(0, 0.095f, 0), 0.008f), 7, 4, Metal({.mColour = kBrass}));
    for (const f32 side : {-1.0f, 1.0f}) // prongs that set it off when stepped on
    {
        mine.Add(Rod(Measure(0, 0.088f, 0), Measure(0.03f * side, 0.108f, 0.01f), 0.0018f), 5, 3, iron, true);
    }
    return mine.mFigure;
}

Figure MakeSatchel()
{
    const Painter canvas = Cloth({.mColour = 0x5b543f, .mFolds = 0.8f, .mHem = 0});
    const Painter leather = Leather({.mColour = 0x4a3b2e, .mSeam = 0.004f});
    Thing satchel;
    satchel.Add(Box(Measure(0, 0.12f, 0), 0.16f, 0.12f, 0.06f), 14, 8, canvas);
    for (const f32 side : {-0.07f, 0.07f})
    {
        satchel.Add(Strap({{Measure(side, 0.02f, 0.063f), {0, 0, 1}},
                           {Measure(side, 0.2f, 0.065f), {0, 0, 1}},
                           {Measure(side, 0.245f, 0.02f), {0, -1, 0.4f}},
                           {Measure(side, 0.242f, -0.05f), {0, -1, -0.3f}}},
                          0.013f,
                          0.004f),
                    4,
                    6,
                    leather);
    }
    satchel.Add(Rod(Measure(0.1f, 0.235f, 0), Measure(0.16f, 0.3f, 0.02f), 0.004f),
                5,
                4,
                Cloth({.mColour = 0x80745c, .mHem = 0}));
    return satchel.mFigure;
}

/// The keg lies across its carrier's shoulders. A red band warns of its contents.
Figure MakeKeg()
{
    const Painter iron = Metal({.mColour = 0x4b4c4b, .mRust = 0.4f});
    const auto round = [](std::initializer_list<Vector2> profile) // distance to the side and radius, in centimetres
    {
        std::vector<Ring> rings;
        for (const Vector2 &at : profile)
        {
            const f32 radius = at.y * 0.01f;
            rings.push_back({.mCentre = {at.x * 0.01f, 0, 0},
                             .mSide = {0, 0, 1},
                             .mFront = kWorldUp,
                             .mWidth = radius,
                             .mFrontDepth = radius,
                             .mBackDepth = radius});
        }
        return Surface(rings);
    };
    Thing keg;
    keg.Add(round({{-27, 0.3f},
                   {-27.2f, 14},
                   {-28, 14.6f},
                   {-28, 15.6f},
                   {-14, 18},
                   {0, 19},
                   {14, 18},
                   {28, 15.6f},
                   {28, 14.6f},
                   {27.2f, 14},
                   {27, 0.3f}}),
            18,
            14,
            [wood = Wood(0x86674a), red = Rgb(0x9a3526)](const PaintSite &site)
            {
                PaintSite turned = site;
                turned.mPlace = {site.mPlace.y, site.mPlace.z, site.mPlace.x};
                Paint paint = wood(turned);
                const f32 worn = SpaceNoise(site.mPlace, 24, 91) + 0.3f * SpaceNoise(turned.mPlace, 90, 92);
                const bool isRed = std::fabs(site.mPlace.x) < 0.09f && worn < 0.92f;
                paint.mColour = isRed ? red * (0.7f + 0.5f * SpaceNoise(site.mPlace, 30, 93)) : paint.mColour;
                const f32 gap = std::fabs(std::remainder(site.u, 1.0f / 14)) * 14;
                paint.mColour *= 0.35f + 0.65f * SmoothStep(0.01f, 0.06f, gap);
                paint.mHeight -= 2 * SmoothStep(0.06f, 0.01f, gap);
                return paint;
            });
    for (const f32 aside : {-24.0f, -11.0f, 11.0f, 24.0f})
    {
        const f32 radius = std::fabs(aside) > 20 ? 17 : 19;
        keg.Add(round({{aside - 1.6f, radius - 1.5f},
                       {aside - 1.5f, radius},
                       {aside + 1.5f, radius},
                       {aside + 1.6f, radius - 1.5f}}),
                18,
                3,
                iron);
    }
    keg.Add(
        Rod(Measure(0, 0.18f, 0), Measure(0.01f, 0.26f, 0.01f), 0.008f), 6, 4, Cloth({.mColour = 0x80745c, .mHem = 0}));
    return keg.mFigure;
}

Figure MakeBinoculars()
{
    const Painter black = Leather({.mColour = 0x2a2724, .mSeam = 0});
    Thing glasses;
    for (const f32 side : {-0.034f, 0.034f})
    {
        glasses.Add(Rod(Measure(side, 0, -0.07f), Measure(side, 0, 0.03f), 0.017f, 0.022f), 10, 6, black)
            .Add(Rod(Measure(side, 0, 0.025f), Measure(side, 0, 0.09f), 0.026f, 0.029f), 10, 5, black)
            .Add(Rod(Measure(side, 0, 0.089f), Measure(side, 0, 0.0915f), 0.025f),
                 10,
                 3,
                 [](const PaintSite &) {
                     return Paint{.mColour = {0.012f, 0.02f, 0.03f}, .mGloss = 1};
                 });
    }
    glasses.Add(Rod(Measure(0, 0.004f, -0.04f), Measure(0, 0.004f, 0.05f), 0.007f), 8, 5, Metal({.mColour = kBrass}))
        .Add(Box(Measure(0, 0, 0.03f), 0.03f, 0.005f, 0.014f), 8, 4, black);
    return glasses.mFigure;
}

Figure MakeBandage()
{
    const Painter linen = Leather({.mColour = 0x9a9078, .mSeam = 0, .mWraps = 0.012f});
    Thing roll;
    roll.Add(Rod(Measure(-0.03f, 0, 0), Measure(0.03f, 0, 0), 0.026f), 11, 6, linen)
        .Add(Rod(Measure(-0.034f, 0, 0), Measure(0.034f, 0, 0), 0.008f), 8, 4, linen)
        // The loose end.
        .Add(Strap({{Measure(0, -0.025f, 0), {0, 1, 0}},
                    {Measure(0, -0.026f, 0.03f), {0, 1, 0.1f}},
                    {Measure(0, -0.034f, 0.055f), {0, 1, 0.5f}}},
                   0.028f,
                   0.003f),
             4,
             5,
             linen);
    return roll.mFigure;
}
}
