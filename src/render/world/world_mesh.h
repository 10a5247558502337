#pragma once

// Builds a level's static world from faces and boxes, for the data builder: its visible geometry and its collision,
// with light baked into the vertices (world_light.h).
//
//     WorldMesh mesh;
//     mesh.AddBox({-20, 0, -20}, {20, 1, 20}, {.mMaterial = HashName("concrete")}); // a floor: y points down
//     mesh.AddQuad(corner, side1, side2, {.mMaterial = HashName("poster"), .mTextureSize = 0, .mIsTouched = false});
//     WriteWorldMesh(file, mesh, materials);
//
// The materials are those that the level names, with their texture keys: they decide in which order all is drawn.

#include "core/containers/dynamic_array.h"
#include "render/world/world_light.h"

namespace Kovra
{
class Stream;
struct MaterialRecord;

struct WorldCorner
{
    Vector3 mPlace;
    Vector3 mNormal;
    Vector2 mUv;
    Vector2 mSecondUv;
    Vector3 mTint = {1, 1, 1}; // of the baked light
    f32 mOpacity = 1;          // or the first material's share of two
};

struct WorldSurface
{
    NameHash mMaterial = 0; // the default one
    NameHash mSecondMaterial = 0;
    f32 mOpacity = 1;     // or the first material's share of two
    f32 mTextureSize = 2; // metres that a picture covers; 0: one picture covers all of it
    bool mIsSeen = true;
    bool mIsTouched = true;
    bool mIsDoubleSided = false; // to rays
    u16 mTouchFlags = 0;         // SurfaceFlag
    bool mCastsShadow = false;   // even without collision
    bool mHasOcclusion = true;   // without it the sky lights it as if it stood alone, which is quicker to bake
    Vector3 mBounce;             // the share of light that it reflects
    f32 mTileSize = 0;           // overrides that of the whole mesh, see WorldMeshLight
    f32 mCellSize = 0;
    /// May change everything of a vertex but its position: for stains that are larger than a texture.
    void (*mPaint)(WorldCorner &corner) = nullptr;
};

class WorldMesh
{
public:
    /// Adds a parallelogram. It is visible from where its sides turn counter-clockwise: side1 x side2 points there.
    void AddQuad(const Vector3 &corner, const Vector3 &side1, const Vector3 &side2, const WorldSurface &surface);

    /// Adds all six sides, visible from outside.
    void AddBox(const Vector3 &min, const Vector3 &max, const WorldSurface &surface);

    /// Adds a flat face with four corners, counter-clockwise. For a triangle the last two are the same.
    void AddFace(const Vector3 (&places)[4], const WorldSurface &surface);

    struct Face
    {
        WorldCorner mCorners[4];
        WorldSurface mSurface;
    };

    /// Adds a face with the caller's normals and texture coordinates, for round shapes.
    void AddFace(const Face &face);

    const DynamicArray<Face> &GetFaces() const { return mFaces; }

    /// Adds SurfaceFlag bits to the faces from this one on.
    void AddTouchFlags(u32 firstFace, u16 flags);

private:
    DynamicArray<Face> mFaces;
};

/// Returns the texture coordinates of a position, for a texture that covers a metre and stands upright on a wall with
/// this normal.
Vector2 ProjectPicture(const Vector3 &place, const Vector3 &normal);

/// Writes the visible geometry and the collision, in separate chunks. Returns false if out of memory or if the mesh is
/// too large.
[[nodiscard]] bool WriteWorldMesh(Stream &file, const WorldMesh &mesh, Span<const MaterialRecord> materials,
                                  const WorldMeshLight &light = {});
/// Writes only the collision.
[[nodiscard]] bool WriteWorldCollision(Stream &file, const WorldMesh &mesh);
}
