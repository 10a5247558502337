#include "data/people/paints.h"
#include "data/people/shapes.h"
#include "data/weapons/weapons.h"

#include <cmath>

// Flags and tags that teams fight for.

namespace Kovra
{
static void Add(Figure &figure, Surface surface, u32 segments, u32 rows, const Painter &paint, f32 lining = 0)
{
    figure.Add({.mSurface = std::move(surface),
                .mSegments = segments,
                .mRows = rows,
                .mSkin = {{kRootBone}},
                .mPaint = paint,
                .mLining = lining});
}

/// In metres. The pole goes from `foot` to `height`. The cloth hangs beside it, on the left if `width` is negative.
static void AddFlag(Figure &flag, u32 colour, f32 foot, f32 height, f32 width, f32 drop)
{
    Add(flag, Rod(Measure(0, foot, 0), Measure(0, height, 0), 0.022f, 0.016f), 8, 6, Wood(0x5a4634));
    Add(flag,
        Rod(Measure(0, height, 0), Measure(0, height + 0.12f, 0), 0.03f, 0.004f),
        8,
        4,
        Metal({.mColour = 0x9d875a}));
    // The cloth hangs from a bar, and the wind has left folds in it.
    Add(flag, Rod(Measure(0, height - 0.08f, 0), Measure(width, height - 0.05f, 0), 0.012f), 6, 4, Wood(0x5a4634));
    Surface cloth = Box(Measure(std::copysign(0.02f, width) + width / 2, height - 0.09f - drop / 2, 0),
                        std::fabs(width) / 2,
                        drop / 2,
                        0.006f,
                        0,
                        9);
    cloth.mShape = [shape = cloth.mShape](f32 u, f32 v, const Vector3 &outwards, Vector3 &place)
    {
        if (shape)
        {
            shape(u, v, outwards, place);
        }
        place.z += 0.05f * std::sin(11 * place.x) + 0.02f * std::sin(7 * place.y + 4 * place.x);
    };
    Add(flag, cloth, 40, 14, Cloth({.mColour = colour, .mFolds = 0.7f, .mHem = 0, .mFoldsRunDown = true}));
}

Figure MakeFlag(u32 colour)
{
    Figure flag(GetBodyPlan(Build::Soldier), 1);
    AddFlag(flag, colour, 0, 2.5f, 0.95f, 0.65f);
    Add(flag, Box(Measure(0, 0.05f, 0), 0.16f, 0.05f, 0.16f, 0, 4), 12, 5, Wood(0x48392f));
    return flag;
}

/// The flag is above and to the left of its carrier, because players look over his right shoulder.
Figure MakeCarriedFlag(u32 colour)
{
    Figure flag(GetBodyPlan(Build::Soldier), 1);
    AddFlag(flag, colour, -0.55f, 1.3f, -0.65f, 0.45f);
    return flag;
}

/// A metal disc on a chain, larger than real tags so that it is visible.
Figure MakeTag(u32 colour)
{
    const Painter metal = Metal({.mColour = colour});
    Figure tag(GetBodyPlan(Build::Soldier), 1);
    Add(tag, Rod(Measure(0, 0.1f, -0.012f), Measure(0, 0.1f, 0.012f), 0.1f), 18, 5, metal);
    Add(tag, Rod(Measure(0, 0.1f, -0.016f), Measure(0, 0.1f, 0.016f), 0.03f), 10, 5, Metal({.mColour = 0x5a4420}));
    for (const f32 side : {-1.0f, 1.0f})
    {
        Add(tag, Rod(Measure(0.05f * side, 0.18f, 0), Measure(0.02f * side, 0.34f, 0), 0.006f), 5, 4, metal);
    }
    return tag;
}
}
