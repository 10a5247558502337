#pragma once

// Solids and sheets for a WorldMesh, with pictures that lie on them as they should.

#include "core/maths/matrix.h"
#include "render/world/world_mesh.h"

namespace Kovra
{
/// A face that is seen from the side to which `outwards` points, whichever way its corners run.
void AddFacing(WorldMesh &mesh, const Vector3 (&places)[4], const Vector3 &outwards, const WorldSurface &surface);

/// A flat outline, which may be a triangle, drawn out along `depth`. Each has its own shade and part of the picture,
/// like a stone among others.
void AddPrism(WorldMesh &mesh, const Vector3 (&outline)[4], const Vector3 &depth, const WorldSurface &surface);

/// A box with these half sides, turned around its middle.
void AddStone(WorldMesh &mesh, const Vector3 &centre, const Vector3 &half, const Matrix3 &turn,
              const WorldSurface &surface);

/// The grain runs along it. Its width is level; that of an upright one runs along x.
void AddBeam(WorldMesh &mesh, const Vector3 &from, const Vector3 &to, f32 width, f32 height,
             const WorldSurface &surface);

struct LatheRing
{
    f32 mRadius;
    f32 mHeight;
};

/// Round about an upright axis. The rings run up its outside, and down its inside.
void AddLathe(WorldMesh &mesh, const Vector3 &foot, Span<const LatheRing> rings, u32 sides,
              const WorldSurface &surface);

/// One picture, seen from both sides, and lit on both as if it had this normal. roundness: how far the normals of its
/// two edges lean apart, as those of something round would.
void AddCard(WorldMesh &mesh, const Vector3 &foot, const Vector3 &halfWidth, const Vector3 &rise, const Vector3 &normal,
             const WorldSurface &surface, f32 shade = 1, f32 roundness = 0);

/// Level, of length 1. 0 is north, positive turns east.
Vector3 GetLevelDirection(f32 angle);
}
