#pragma once

// Solids and sheets for a WorldMesh, with fitting texture coordinates.

#include "core/maths/matrix.h"
#include "render/world/world_mesh.h"

namespace Kovra
{
/// Adds a face that is visible from the side to which `outwards` points, whatever the order of its corners.
void AddFacing(WorldMesh &mesh, const Vector3 (&places)[4], const Vector3 &outwards, const WorldSurface &surface);

/// Extrudes a flat outline, which may be a triangle, along `depth`. Each one gets its own shade and part of the
/// texture, like a stone in a wall.
void AddPrism(WorldMesh &mesh, const Vector3 (&outline)[4], const Vector3 &depth, const WorldSurface &surface);

/// Adds a box with these half sizes, rotated about its middle.
void AddStone(WorldMesh &mesh, const Vector3 &centre, const Vector3 &half, const Matrix3 &turn,
              const WorldSurface &surface);

/// Adds a beam with the grain along its length. Its width is horizontal; that of a vertical beam runs along x.
void AddBeam(WorldMesh &mesh, const Vector3 &from, const Vector3 &to, f32 width, f32 height,
             const WorldSurface &surface);

struct LatheRing
{
    f32 mRadius;
    f32 mHeight;
};

/// Adds a body of revolution about a vertical axis. The rings run up its outside, then down its inside.
void AddLathe(WorldMesh &mesh, const Vector3 &foot, Span<const LatheRing> rings, u32 sides,
              const WorldSurface &surface);

/// Adds a picture that is visible from both sides, with the same normal on both. roundness: how far the normals of its
/// two edges lean apart, to make it look round.
void AddCard(WorldMesh &mesh, const Vector3 &foot, const Vector3 &halfWidth, const Vector3 &rise, const Vector3 &normal,
             const WorldSurface &surface, f32 shade = 1, f32 roundness = 0);

/// Returns a horizontal unit vector. 0 is north, positive angles turn east.
Vector3 GetLevelDirection(f32 angle);
}
