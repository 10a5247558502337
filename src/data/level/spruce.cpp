#include "data/level/spruce.h"

#include "core/maths/matrix.h"
#include "data/textures/noise.h"
#include "data/textures/painters.h"

#include <cmath>
#include <vector>

namespace Kovra
{
Bough MakeBough(i32 bough, i32 boughs, f32 turn, u32 seed)
{
    constexpr f32 kGoldenAngle = 2.3999632f, kSlant = 0.75f;
    // Short boughs, near the top, are closer together.
    const f32 share = std::pow((static_cast<f32>(bough) + 0.5f) / static_cast<f32>(boughs), 1.4f); // 0 at the top
    const f32 length = (0.03f + 0.25f * share) * (0.75f + 0.45f * Scatter(bough, 0, seed));
    const f32 angle = kGoldenAngle * static_cast<f32>(bough) + turn;
    const Vector3 out = {std::sin(angle), 0, std::cos(angle)}, across = {out.z, 0, -out.x};
    const f32 droop = 0.9f * std::sqrt(share) - 0.45f + 0.3f * Scatter(bough, 1, seed);
    const f32 width = // the fewer, the broader
        0.5f * length * (0.85f + 0.3f * Scatter(bough, 2, seed)) * std::sqrt(64 / static_cast<f32>(boughs));
    const Vector3 way = Normalised(out + kWorldDown * droop) * length;
    const f32 roll = 0.5f * Scatter(bough, 3, seed) - 0.25f;
    return {kWorldUp * (0.985f - 0.83f * share),
            way,
            {Normalised(kWorldDown * (kSlant + roll) - across) * width,
             Normalised(kWorldDown * (kSlant - roll) + across) * width},
            Normalised(out + kWorldUp),
            1.1f - 0.4f * share};
}

void GetBoughHalf(const Bough &bough, u32 half, BoughCorner (&outCorners)[4])
{
    constexpr f32 kRim = 0.01f; // fraction of the texture where the opposite edge would bleed in
    const Vector3 &foot = bough.mFoot, &side = bough.mSides[half], &way = bough.mWay;
    const Vector3 normal = Normalised(bough.mNormal + Normalised(side) * 0.5f);
    const f32 edge = half ? 1 - kRim : kRim, inside = 0.6f * bough.mShade;
    outCorners[0] = {foot, bough.mNormal, {0.5f, 1 - kRim}, inside};
    outCorners[1] = {foot + side, normal, {edge, 1 - kRim}, inside};
    outCorners[2] = {foot + side + way, normal, {edge, kRim}, bough.mShade};
    outCorners[3] = {foot + way, bough.mNormal, {0.5f, kRim}, bough.mShade};
}

Bough MakeWoodBough(i32 bough)
{
    return MakeBough(bough, kWoodBoughs, 0, 40);
}

namespace
{
struct Leaf
{
    BoughCorner mCorners[4];
};
}

static std::vector<Leaf> MakeLeaves()
{
    std::vector<Leaf> leaves(2 * kWoodBoughs);
    for (u32 leaf = 0; leaf < leaves.size(); ++leaf)
    {
        GetBoughHalf(MakeWoodBough(static_cast<i32>(leaf / 2)), leaf % 2, leaves[leaf].mCorners);
    }
    return leaves;
}

Texel PaintSpruce(const Vector2 &uv)
{
    static const std::vector<Leaf> sLeaves = MakeLeaves();
    constexpr f32 kWidth = 0.6f, kTop = 0.03f, kFoot = 0.99f; // metres; v
    const f32 east = kWidth * (uv.x - 0.5f), up = (kFoot - uv.y) / (kFoot - kTop);
    const bool isTrunk = std::fabs(east) < 0.025f * (1 - up);
    Texel texel = {{0.03f, 0.035f, 0.025f}, 0, isTrunk ? 1.0f : 0};
    f32 nearest = isTrunk ? 0 : -1;
    for (const Leaf &leaf : sLeaves)
    {
        // Position along the leaf's sides.
        const auto &[foot, aside, tip, ahead] = leaf.mCorners;
        const Vector3 side = aside.mPlace - foot.mPlace, way = ahead.mPlace - foot.mPlace;
        const f32 x = east - foot.mPlace.x, y = -up - foot.mPlace.y;
        const f32 area = side.x * way.y - side.y * way.x;
        const f32 along = (side.x * y - side.y * x) / area, across = (x * way.y - y * way.x) / area;
        const f32 depth = foot.mPlace.z + side.z * across + way.z * along;
        if (!(along >= 0 && along <= 1 && across >= 0 && across <= 1 && depth > nearest))
        {
            continue;
        }
        const Texel needles = PaintBough(foot.mUv + (aside.mUv - foot.mUv) * across + (ahead.mUv - foot.mUv) * along);
        if (needles.mAlpha > 0.5f)
        {
            nearest = depth;
            texel = needles;
            texel.mColour = needles.mColour * (BlendValue(foot.mShade, tip.mShade, along) * (0.85f + depth));
        }
    }
    return texel;
}
}
