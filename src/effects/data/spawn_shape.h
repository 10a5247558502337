#pragma once

#include "core/maths/bounds.h"
#include "core/maths/random.h"

namespace Kovra
{
class RecordFields;

/// Where the particles of an emitter are born, around its place.
struct SpawnShape
{
    enum class Kind : u32
    {
        Point,
        Box,           // min x, max x, min y, max y, min z, max z
        Sphere,        // radius
        Ellipsoid,     // a radius for each axis
        Torus,         // about z: radius of the ring, of the tube
        EllipticTorus, // about z: radius of the ring along x, along y, of the tube
    };
    enum Flags : u32
    {
        SurfaceOnly = 0x1,
        Turns = 0x2, // with the emitter; else it keeps to the axes of the world
    };

    Kind mKind = Kind::Point;
    f32 mSize[6] = {};
    u32 mFlags = 0;
};
static_assert(sizeof(SpawnShape) == 32);

/// Returns a random point of the shape, without its rotation.
Vector3 GetShapePoint(const SpawnShape &shape, RandomState &random);
/// Bounds of the shape, without its rotation.
Bounds GetShapeBounds(const SpawnShape &shape);
f32 GetShapeVolume(const SpawnShape &shape);
f32 GetShapeArea(const SpawnShape &shape);

void TransferFields(RecordFields &fields, const SpawnShape &shape);
}
