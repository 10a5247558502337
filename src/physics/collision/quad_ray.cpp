#include "physics/collision/quad_ray.h"

#include <utility>

namespace Kovra
{
QuadRay MakeQuadRay(const Vector3 &origin, const Vector3 &direction)
{
    // Slides everything sideways, the more the further off it is, until the ray runs along the axis nearest to it. The
    // other two axes keep their order as seen along the ray.
    u32 along = 0;
    for (u32 axis = 1; axis < 3; ++axis)
    {
        along = __builtin_fabsf(direction[axis]) > __builtin_fabsf(direction[along]) ? axis : along;
    }
    u32 across = (along + 1) % 3;
    u32 down = (along + 2) % 3;
    if (direction[along] < 0)
    {
        std::swap(across, down);
    }

    QuadRay ray{};
    const f32 scale = 1 / direction[along];
    ray.mAcross[across] = ray.mDown[down] = Splat4(1);
    ray.mAcross[along] = Splat4(-direction[across] * scale);
    ray.mDown[along] = Splat4(-direction[down] * scale);
    ray.mAlong[along] = Splat4(scale);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        ray.mOrigin[axis] = Splat4(origin[axis]);
    }
    return ray;
}

f32 TriangleRayTest(const Vector3 &origin, const Vector3 &direction, const Vector3 &p0, const Vector3 &p1,
                    const Vector3 &p2, bool &outIsFront)
{
    constexpr f32 kMiss = 1e30f;
    const Vector4 corners[3] = {{p0.x, p0.y, p0.z}, {p1.x, p1.y, p1.z}, {p2.x, p2.y, p2.z}};
    QuadRayHit hit;
    if (!HitQuad(MakeQuadRay(origin, direction), corners[0], corners[1], corners[2], corners[0], kMiss, hit))
    {
        return kMiss;
    }
    outIsFront = hit.mIsFront[0];
    return hit.mDistances[0];
}
}
