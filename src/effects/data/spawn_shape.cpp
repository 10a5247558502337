#include "effects/data/spawn_shape.h"

#include "core/streams/record_fields.h"

namespace Kovra
{
static constexpr u32 GetSizeCount(SpawnShape::Kind kind)
{
    constexpr u32 kCounts[] = {0, 6, 1, 3, 2, 3};
    return u32(kind) < 6 ? kCounts[u32(kind)] : 0;
}

static Vector3 RandomBallPoint(RandomState &random)
{
    Vector3 point;
    do
    {
        point = {
            RandomFloatInRange(random, -1, 1), RandomFloatInRange(random, -1, 1), RandomFloatInRange(random, -1, 1)};
    } while (Dot3(point, point) > 1);
    return point;
}

static Vector2 RandomDiscPoint(RandomState &random, f32 least)
{
    Vector2 point;
    f32 square;
    do
    {
        point = {RandomFloatInRange(random, -1, 1), RandomFloatInRange(random, -1, 1)};
        square = point.x * point.x + point.y * point.y;
    } while (square > 1 || square < least);
    return point;
}

static Vector2 RandomCirclePoint(RandomState &random)
{
    const Vector2 point = RandomDiscPoint(random, 0.01f);
    return point * (1 / __builtin_sqrtf(point.x * point.x + point.y * point.y));
}

static Vector3 GetBoxPoint(const SpawnShape &shape, RandomState &random)
{
    const f32(&size)[6] = shape.mSize;
    Vector3 point = {RandomFloatInRange(random, size[0], size[1]),
                     RandomFloatInRange(random, size[2], size[3]),
                     RandomFloatInRange(random, size[4], size[5])};
    if (shape.mFlags & SpawnShape::SurfaceOnly)
    {
        const u32 face = u32(RandomIntInRange(random, 0, 5));
        point[face / 2] = size[face];
    }
    return point;
}

static Vector3 GetTorusPoint(f32 ringX, f32 ringY, f32 tube, bool onSurface, RandomState &random)
{
    const Vector2 ring = RandomCirclePoint(random);
    const Vector2 part = onSurface ? RandomCirclePoint(random) : RandomDiscPoint(random, 0);
    const Vector3 outwards = Normalised({ringY * ring.x, ringX * ring.y, 0});
    return {ringX * ring.x + tube * outwards.x * part.x, ringY * ring.y + tube * outwards.y * part.x, tube * part.y};
}

Vector3 GetShapePoint(const SpawnShape &shape, RandomState &random)
{
    const f32(&size)[6] = shape.mSize;
    const bool onSurface = shape.mFlags & SpawnShape::SurfaceOnly;
    switch (shape.mKind)
    {
    case SpawnShape::Kind::Box:
        return GetBoxPoint(shape, random);
    case SpawnShape::Kind::Sphere:
    case SpawnShape::Kind::Ellipsoid:
    {
        const bool isRound = shape.mKind == SpawnShape::Kind::Sphere;
        const Vector3 point = onSurface ? RandomUnitVector(random) : RandomBallPoint(random);
        return {point.x * size[0], point.y * size[isRound ? 0 : 1], point.z * size[isRound ? 0 : 2]};
    }
    case SpawnShape::Kind::Torus:
        return GetTorusPoint(size[0], size[0], size[1], onSurface, random);
    case SpawnShape::Kind::EllipticTorus:
        return GetTorusPoint(size[0], size[1], size[2], onSurface, random);
    default:
        return {};
    }
}

static Bounds MakeBoundsAround(f32 x, f32 y, f32 z)
{
    return {{-x, x}, {-y, y}, {-z, z}};
}

Bounds GetShapeBounds(const SpawnShape &shape)
{
    const f32(&size)[6] = shape.mSize;
    switch (shape.mKind)
    {
    case SpawnShape::Kind::Box:
        return {{size[0], size[1]}, {size[2], size[3]}, {size[4], size[5]}};
    case SpawnShape::Kind::Sphere:
        return MakeBoundsAround(size[0], size[0], size[0]);
    case SpawnShape::Kind::Ellipsoid:
        return MakeBoundsAround(size[0], size[1], size[2]);
    case SpawnShape::Kind::Torus:
        return MakeBoundsAround(size[0] + size[1], size[0] + size[1], size[1]);
    case SpawnShape::Kind::EllipticTorus:
        return MakeBoundsAround(size[0] + size[2], size[1] + size[2], size[2]);
    default:
        return MakeBoundsAround(0, 0, 0);
    }
}

f32 GetShapeVolume(const SpawnShape &shape)
{
    const f32(&size)[6] = shape.mSize;
    switch (shape.mKind)
    {
    case SpawnShape::Kind::Box:
        return (size[1] - size[0]) * (size[3] - size[2]) * (size[5] - size[4]);
    case SpawnShape::Kind::Sphere:
        return 4 * kPi / 3 * size[0] * size[0] * size[0];
    case SpawnShape::Kind::Ellipsoid:
        return 4 * kPi / 3 * size[0] * size[1] * size[2];
    case SpawnShape::Kind::Torus:
        return 2 * kPi * kPi * size[0] * size[1] * size[1];
    case SpawnShape::Kind::EllipticTorus:
        return 2 * kPi * kPi * (size[0] + size[1]) / 2 * size[2] * size[2];
    default:
        return 0;
    }
}

f32 GetShapeArea(const SpawnShape &shape)
{
    const f32(&size)[6] = shape.mSize;
    const f32 x = size[1] - size[0], y = size[3] - size[2], z = size[5] - size[4];
    switch (shape.mKind)
    {
    case SpawnShape::Kind::Box:
        return 2 * (x * y + y * z + z * x);
    case SpawnShape::Kind::Sphere:
        return 4 * kPi * size[0] * size[0];
    case SpawnShape::Kind::Ellipsoid:
        return 4 * kPi / 3 * (size[0] * size[1] + size[1] * size[2] + size[0] * size[2]);
    case SpawnShape::Kind::Torus:
        return 4 * kPi * kPi * size[0] * size[1];
    case SpawnShape::Kind::EllipticTorus:
        return 4 * kPi * kPi * (size[0] + size[1]) / 2 * size[2];
    default:
        return 0;
    }
}

void TransferFields(RecordFields &fields, const SpawnShape &shape)
{
    fields.Set(shape, SpawnShape());
    fields(shape.mKind, shape.mFlags);
    for (u32 i = 0; i < GetSizeCount(shape.mKind); ++i)
    {
        fields(shape.mSize[i]);
    }
}
}
