#pragma once

// Makes a level's static world of faces and boxes, where data is made: what is seen and what is touched, with light
// baked into the vertices (world_light.h).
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
    bool mCastsShadow = false;   // although it isn't touched
    bool mHasOcclusion = true;   // without it the sky lights it as if it stood alone, which is quicker to bake
    Vector3 mBounce;             // the share of light that it passes on to others
    f32 mTileSize = 0;           // in place of the whole mesh's, see WorldMeshLight
    f32 mCellSize = 0;
    /// May change all of a vertex but its place: for stains that are larger than a picture.
    void (*mPaint)(WorldCorner &corner) = nullptr;
};

class WorldMesh
{
public:
    /// A parallelogram that is seen from where its sides turn counter-clockwise: side1 x side2 points there.
    void AddQuad(const Vector3 &corner, const Vector3 &side1, const Vector3 &side2, const WorldSurface &surface);

    /// All six sides, seen from outside.
    void AddBox(const Vector3 &min, const Vector3 &max, const WorldSurface &surface);

    /// A flat face with four corners, counter-clockwise. For a triangle the last two are the same.
    void AddFace(const Vector3 (&places)[4], const WorldSurface &surface);

    struct Face
    {
        WorldCorner mCorners[4];
        WorldSurface mSurface;
    };

    /// The same with normals and pictures of the caller's own, for what is round.
    void AddFace(const Face &face);

    const DynamicArray<Face> &GetFaces() const { return mFaces; }

    /// More of SurfaceFlag for the faces from this one on.
    void AddTouchFlags(u32 firstFace, u16 flags);

private:
    DynamicArray<Face> mFaces;
};

/// Where a place lies in a picture that covers a metre and stands upright on a wall with this normal.
Vector2 ProjectPicture(const Vector3 &place, const Vector3 &normal);

/// The world to look at and the world to touch, in chunks of their own. False without memory, and when it is too large.
[[nodiscard]] bool WriteWorldMesh(Stream &file, const WorldMesh &mesh, Span<const MaterialRecord> materials,
                                  const WorldMeshLight &light = {});
/// Only that to touch.
[[nodiscard]] bool WriteWorldCollision(Stream &file, const WorldMesh &mesh);
}
