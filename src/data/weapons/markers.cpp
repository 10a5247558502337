#include "data/people/paints.h"
#include "data/people/shapes.h"
#include "data/weapons/weapons.h"

#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
static FigurePart MakeGlowing(Surface surface, u32 segments, u32 rows)
{
    return {.mSurface = std::move(surface),
            .mSegments = segments,
            .mRows = rows,
            .mSkin = {{kRootBone}},
            .mPaint =
                [](const PaintSite &) {
                    return Paint{.mColour = {1, 1, 1}};
                },
            .mIsThin = true,
            .mGroup = kGlowing};
}

/// A ring on the ground.
Figure MakeArcMarker()
{
    constexpr u32 kPieces = 16;
    constexpr f32 kRadius = 0.35f;
    Figure marker(GetBodyPlan(Build::Soldier), 1);
    for (u32 i = 0; i < kPieces; ++i)
    {
        const auto place = [](u32 corner)
        {
            const f32 angle = 2 * kPi * static_cast<f32>(corner) / kPieces;
            return Measure(kRadius * std::sin(angle), 0.01f, kRadius * std::cos(angle));
        };
        marker.Add(MakeGlowing(Rod(place(i), place(i + 1), 0.012f), 4, 3));
    }
    return marker;
}

Figure MakeCasing()
{
    Figure casing(GetBodyPlan(Build::Soldier), 1);
    casing.Add({.mSurface = Rod(Measure(0, 0, -0.03f), Measure(0, 0, 0.03f), 0.006f, 0.0045f),
                .mSegments = 7,
                .mRows = 4,
                .mSkin = {{kRootBone}},
                .mPaint = Metal({.mColour = 0xb08a45})});
    return casing;
}

Figure MakeBullet()
{
    Figure bullet(GetBodyPlan(Build::Soldier), 1);
    bullet.Add({.mSurface = Rod(Measure(0, 0, -0.022f), Measure(0, 0, 0.004f), 0.0055f, 0.0055f),
                .mSegments = 12,
                .mRows = 3,
                .mSkin = {{kRootBone}},
                .mPaint = Metal({.mColour = 0xb87a4a})});
    bullet.Add({.mSurface = Rod(Measure(0, 0, 0.004f), Measure(0, 0, 0.022f), 0.0055f, 0.0012f),
                .mSegments = 12,
                .mRows = 5,
                .mSkin = {{kRootBone}},
                .mPaint = Metal({.mColour = 0xc98e5a})});
    return bullet;
}

/// A bullet after it has passed through somebody.
Figure MakeSpentBullet()
{
    Figure bullet(GetBodyPlan(Build::Soldier), 1);
    const auto add = [&](f32 from, f32 to, f32 radius, f32 farRadius, u32 colour)
    {
        bullet.Add({.mSurface = Rod(Measure(0, 0, from), Measure(0, 0, to), radius, farRadius),
                    .mSegments = 12,
                    .mRows = 4,
                    .mSkin = {{kRootBone}},
                    .mPaint = Metal({.mColour = colour})});
    };
    add(-0.02f, -0.004f, 0.0056f, 0.0062f, 0x9a6542);
    add(-0.005f, 0.003f, 0.0065f, 0.0105f, 0x7c3524);
    add(0.002f, 0.007f, 0.0108f, 0.007f, 0x5d1a14);
    return bullet;
}

Figure MakeTripWire()
{
    Figure wire(GetBodyPlan(Build::Soldier), 1);
    wire.Add({.mSurface = Rod(Measure(0, 0, 0), Measure(0, 0, 0.25f), 0.0022f),
              .mSegments = 4,
              .mRows = 3,
              .mSkin = {{kRootBone}},
              .mPaint = Metal({.mColour = 0x6a6e70})});
    return wire;
}

Figure MakeTripPeg()
{
    Figure peg(GetBodyPlan(Build::Soldier), 1);
    peg.Add({.mSurface = Rod(Measure(0, -0.05f, 0), Measure(0, 0.24f, 0), 0.009f, 0.012f),
             .mSegments = 7,
             .mRows = 4,
             .mSkin = {{kRootBone}},
             .mPaint = Wood(0x5a4938)});
    return peg;
}
}
