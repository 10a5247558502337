#include "render/decals/decal_clip.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct ClipCorner
{
    f32 mPlace[3]; // -1 to 1 within the box
    f32 mShares[3];
};
}

static ClipCorner BlendCorners(const ClipCorner &a, const ClipCorner &b, f32 share)
{
    ClipCorner out;
    for (u32 i = 0; i < 3; ++i)
    {
        out.mPlace[i] = a.mPlace[i] + (b.mPlace[i] - a.mPlace[i]) * share;
        out.mShares[i] = a.mShares[i] + (b.mShares[i] - a.mShares[i]) * share;
    }
    return out;
}

/// Keeps what lies on the inner side of one of the box's faces.
static u32 ClipToFace(const ClipCorner *corners, u32 count, u32 axis, f32 side, ClipCorner *out)
{
    u32 kept = 0;
    for (u32 i = 0; i < count; ++i)
    {
        const ClipCorner &corner = corners[i], &next = corners[(i + 1) % count];
        const f32 inside = 1 - side * corner.mPlace[axis], nextInside = 1 - side * next.mPlace[axis];
        if (inside >= 0)
        {
            out[kept++] = corner;
        }
        if ((inside < 0) != (nextInside < 0))
        {
            out[kept++] = BlendCorners(corner, next, inside / (inside - nextInside));
        }
    }
    return kept;
}

Bounds GetBoxBounds(const DecalBox &box)
{
    Bounds bounds;
    for (u32 corner = 0; corner < 8; ++corner)
    {
        const Vector3 local = {corner & 1 ? box.mHalf.x : -box.mHalf.x,
                               corner & 2 ? box.mHalf.y : -box.mHalf.y,
                               corner & 4 ? box.mHalf.z : -box.mHalf.z};
        bounds.IncludePoint(box.mCentre + ToWorld(box.mAxes, local));
    }
    return bounds;
}

u32 ClipToDecalBox(const DecalBox &box, const Vector3 (&triangle)[3], DecalCorner (&outCorners)[kMaxDecalCorners])
{
    ClipCorner buffers[2][kMaxDecalCorners + 1] = {};
    for (u32 i = 0; i < 3; ++i)
    {
        const Vector3 place = ToLocal(box.mAxes, triangle[i] - box.mCentre);
        buffers[0][i] = {{place.x / box.mHalf.x, place.y / box.mHalf.y, place.z / box.mHalf.z}, {}};
        buffers[0][i].mShares[i] = 1;
    }
    u32 count = 3, current = 0;
    for (u32 face = 0; face < 6 && count > 0; ++face, current ^= 1)
    {
        count = ClipToFace(buffers[current], count, face / 2, face % 2 ? -1 : 1, buffers[current ^ 1]);
        count = std::min(count, kMaxDecalCorners);
    }
    for (u32 i = 0; i < count; ++i)
    {
        const ClipCorner &corner = buffers[current][i];
        outCorners[i] = {{corner.mShares[0], corner.mShares[1], corner.mShares[2]},
                         corner.mPlace[0] * 0.5f + 0.5f,
                         corner.mPlace[1] * 0.5f + 0.5f};
    }
    return count < 3 ? 0 : count;
}
}
