#include "animation/animation_clip.h"
#include "data/people/paints.h"
#include "data/people/shapes.h"
#include "data/weapons/weapons.h"

#include "core/maths/scalar.h"

#include <cmath>

// A bolt-action rifle with a scope. The origin is at the right hand's grip, and the muzzle points along +z.

namespace Kovra
{
namespace
{
constexpr u32 kWalnut = 0x48392f;
constexpr u32 kSteel = 0x24282d;
constexpr f32 kBore = 0.036f; // metres above the grip
constexpr f32 kScope = 0.092f;
}

Figure MakeRifle()
{
    Figure rifle(GetBodyPlan(Build::Soldier), 1);
    const Skin firm = {{kRootBone}};
    const Painter steel = Metal({.mColour = kSteel});
    const Painter dark = Metal({.mColour = 0x17191b});
    const Painter brass = Metal({.mColour = 0x9d875a});
    const auto add = [&](Surface surface, u32 segments, u32 rows, const Painter &paint, bool isSmall = false)
    {
        rifle.Add({.mSurface = std::move(surface),
                   .mSegments = segments,
                   .mRows = rows,
                   .mSkin = firm,
                   .mPaint = paint,
                   .mIsSmall = isSmall});
    };
    const auto rod = [&](f32 from, f32 to, f32 up, f32 radius, f32 farRadius = 0)
    { return Rod(Measure(0, up, from), Measure(0, up, to), radius, farRadius); };

    // The stock, from the butt over the grip to the fore-end.
    add(Carve({{-34.5f, -4.2f, 0.1f, 0.1f, 0.1f, 2.5f},
               {-34.4f, -4.2f, 1.9f, 5.6f, 6.4f, 2.8f},
               {-32, -4, 2.1f, 5.8f, 6.2f, 2.6f},
               {-22, -2.6f, 2, 5, 4.6f, 2.4f},
               {-12, -0.6f, 1.8f, 3, 3.2f, 2.2f},
               {-6, 0.3f, 1.7f, 2.1f, 2.9f, 2.1f},
               {-1, 1, 1.9f, 2, 3, 2.3f},
               {5, 1.2f, 2.4f, 2.1f, 2.7f, 2.8f},
               {16, 1.3f, 2.4f, 2.1f, 2.6f, 2.8f},
               {30, 1.4f, 2.2f, 2, 2.3f, 2.5f},
               {46, 1.7f, 1.8f, 1.8f, 1.7f, 2.3f},
               {50, 1.9f, 1.4f, 1.3f, 1.2f, 2.2f},
               {50.4f, 1.9f, 0.1f, 0.1f, 0.1f, 2}}),
        12,
        22,
        Wood(kWalnut));
    add(Carve({{-0.8f, -1, 0.2f, 0.2f, 0.2f, 2.2f},
               {-1.4f, -2, 1.6f, 1.8f, 1.8f, 2.2f},
               {-2.8f, -4.5f, 1.7f, 1.9f, 2, 2.2f},
               {-3.6f, -7.2f, 1.6f, 1.2f, 1.2f, 2.2f},
               {-3.7f, -7.6f, 0.2f, 0.2f, 0.2f, 2.2f}}),
        8,
        4,
        Wood(kWalnut));
    add(Carve({{-35.7f, -4.2f, 0.1f, 0.1f, 0.1f, 2.8f},
               {-35.6f, -4.2f, 1.8f, 5.6f, 6.3f, 2.8f},
               {-35, -4.2f, 2.05f, 5.8f, 6.6f, 2.8f},
               {-33.8f, -4.2f, 2.1f, 5.8f, 6.6f, 2.8f},
               {-33.8f, -4.2f, 1.5f, 5, 6, 2.8f}}),
        10,
        3,
        Leather({.mColour = 0x3c332c, .mSeam = 0}));

    add(Carve({{-7, 3.4f, 0.1f, 0.1f, 0.1f, 3},
               {-6.8f, 3.4f, 1.3f, 1.2f, 1, 3},
               {-2, 3.6f, 1.7f, 1.8f, 1.6f, 3},
               {12, 3.6f, 1.8f, 1.9f, 1.8f, 3},
               {15, 3.6f, 1.6f, 1.6f, 1.6f, 2.4f},
               {15.4f, 3.6f, 0.2f, 0.2f, 0.2f, 2}}),
        12,
        8,
        steel);
    add(rod(0.14f, 0.872f, kBore, 0.0125f, 0.0085f), 9, 5, steel);
    add(rod(0.862f, 0.887f, kBore, 0.0118f), 9, 4, dark, true);
    add(Box(Measure(0, kBore + 0.018f, 0.855f), 0.002f, 0.012f, 0.008f), 6, 3, dark, true);
    for (const f32 ahead : {0.43f, 0.24f})
    {
        add(Carve({{ahead * 100 - 0.9f, 2.2f, 1.6f, 2.2f, 1.8f, 2.3f},
                   {ahead * 100 - 0.8f, 2.2f, 2.3f, 2.7f, 2.6f, 2.3f},
                   {ahead * 100 + 0.8f, 2.2f, 2.3f, 2.7f, 2.6f, 2.3f},
                   {ahead * 100 + 0.9f, 2.2f, 1.6f, 2.2f, 1.8f, 2.3f}}),
            10,
            3,
            brass,
            true);
    }
    // Rags around the fore-end, against glinting and for a better grip.
    Surface rags = Carve({{28.5f, 1.4f, 2, 2, 2, 2.3f},
                          {29, 1.4f, 2.6f, 2.5f, 2.8f, 2.3f},
                          {34, 1.5f, 2.7f, 2.5f, 2.8f, 2.3f},
                          {40.5f, 1.5f, 2.5f, 2.4f, 2.5f, 2.3f},
                          {41, 1.5f, 1.9f, 1.9f, 1.9f, 2.3f}});
    rags.mShape = [](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    { place += outwards * (0.0018f * std::sin(38 * v + 2 * kPi * u)); };
    add(rags, 9, 8, Leather({.mColour = 0x6b5f49, .mSeam = 0, .mWraps = 0.018f}));

    add(Box(Measure(0, -0.035f, 0.085f), 0.011f, 0.035f, 0.028f), 8, 5, dark);
    // Bolt handle, just ahead of the hand, and trigger guard.
    add(Rod(Measure(0.012f, 0.037f, 0.038f), Measure(0.05f, 0.017f, 0.032f), 0.0045f), 6, 3, steel, true);
    add(Rod(Measure(0.045f, 0.02f, 0.033f), Measure(0.062f, 0.011f, 0.03f), 0.0095f), 8, 4, steel, true);
    rifle.Add({.mSurface = rod(-0.092f, -0.06f, kBore, 0.0075f, 0.0055f),
               .mSegments = 8,
               .mRows = 4,
               .mSkin = {{RifleBone::kStriker}},
               .mPaint = steel,
               .mIsSmall = true});
    rifle.Add({.mSurface = Rod(Measure(0, -0.014f, 0.02f), Measure(0, -0.04f, 0.026f), 0.0035f, 0.0025f),
               .mSegments = 6,
               .mRows = 4,
               .mSkin = {{RifleBone::kTrigger}},
               .mPaint = steel,
               .mIsSmall = true});
    add(Strap({{Measure(0, -0.02f, 0.055f), {0, 1, 0.6f}},
               {Measure(0, -0.046f, 0.044f), {0, 1, 0.4f}},
               {Measure(0, -0.052f, 0.02f), {0, 1, 0}},
               {Measure(0, -0.04f, -0.004f), {0, 1, -0.5f}},
               {Measure(0, -0.018f, -0.012f), {0, 1, -0.7f}}},
              0.005f,
              0.0025f),
        4,
        6,
        steel,
        true);

    // The scope, with its wider ends, wheels and mounts.
    add(Carve({{-7.6f, 9.2f, 0.2f, 0.2f, 0.2f, 2},
               {-7.4f, 9.2f, 1.7f, 1.7f, 1.7f, 2},
               {-3.4f, 9.2f, 1.75f, 1.75f, 1.75f, 2},
               {-1.8f, 9.2f, 1.3f, 1.3f, 1.3f, 2},
               {12, 9.2f, 1.3f, 1.3f, 1.3f, 2},
               {15.5f, 9.2f, 2, 2, 2, 2},
               {22.4f, 9.2f, 2.1f, 2.1f, 2.1f, 2},
               {22.6f, 9.2f, 1.8f, 1.8f, 1.8f, 2},
               {21.8f, 9.2f, 0.2f, 0.2f, 0.2f, 2}}),
        12,
        14,
        [dark, brass](const PaintSite &site)
        {
            const f32 ahead = site.mPlace.z;
            Paint paint =
                std::fabs(ahead - 0.218f) < 0.004f || std::fabs(ahead + 0.068f) < 0.003f ? brass(site) : dark(site);
            const bool isLens = site.v > 0.965f || site.v < 0.025f;
            return isLens ? Paint{.mColour = {0.012f, 0.02f, 0.03f}, .mGloss = 1} : paint;
        });
    add(Rod(Measure(0, kScope, 0.05f), Measure(0, kScope + 0.026f, 0.05f), 0.009f), 8, 4, dark, true);
    add(Rod(Measure(0, kScope, 0.05f), Measure(0.026f, kScope, 0.05f), 0.009f), 8, 4, dark, true);
    for (const f32 ahead : {0.005f, 0.105f})
    {
        add(Box(Measure(0, 0.07f, ahead), 0.008f, 0.014f, 0.009f), 6, 3, steel, true);
        add(rod(ahead - 0.008f, ahead + 0.008f, kScope, 0.0155f), 9, 3, steel, true);
    }
    return rifle;
}

/// Writes the clips for the trigger and the striker.
void WriteRifleClips(Stream &file)
{
    constexpr u32 kKeys = 6;
    constexpr f32 kStriker[kKeys] = {-0.016f, -0.016f, 0, -0.002f, 0, 0}, kTrigger[kKeys] = {0, -1, -1, -1, -0.5f, 0};
    RotationKey keys[kKeys];
    Vector3 striker[kKeys], trigger[kKeys];
    for (u32 i = 0; i < kKeys; ++i)
    {
        keys[i].mTime = static_cast<f32>(i) / (kKeys - 1);
        striker[i] = {0, 0, kStriker[i]};
        trigger[i] = {0, 0, 0.007f * kTrigger[i]};
    }
    AnimationClip clip;
    clip.mName.AssignText(kRifleFires);
    clip.mDuration = 0.1f;
    AddClipTrack(clip, {}, {});
    AddClipTrack(clip, {keys, kKeys}, {striker, kKeys});
    AddClipTrack(clip, {keys, kKeys}, {trigger, kKeys});
    WriteAnimationClip(file, clip);
}
}
