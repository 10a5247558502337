#pragma once

// Makes a level's static world of quads and boxes, where data is made: what is seen and what is touched, with the light
// from the sky baked into the vertices.
//
//     WorldMesh mesh;
//     mesh.AddBox({-20, 0, -20}, {20, 1, 20}, {.mMaterial = HashName("concrete")}); // a floor: y points down
//     mesh.AddQuad(corner, side1, side2, {.mMaterial = HashName("poster"), .mTextureSize = 0, .mIsTouched = false});
//     WriteWorldMesh(file, mesh, materials);
//
// The materials are those that the level names, with their texture keys: they decide in which order all is drawn.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
class Stream;
struct MaterialRecord;

struct WorldSurface
{
    NameHash mMaterial = 0; // the default one
    NameHash mSecondMaterial = 0;
    f32 mOpacity = 1;     // or the first material's share of two
    f32 mTextureSize = 2; // metres that a picture covers; 0: one picture covers all of it
    bool mIsSeen = true;
    bool mIsTouched = true;
    bool mIsDoubleSided = false; // to rays
};

class WorldMesh
{
public:
    /// A parallelogram that is seen from where its sides turn counter-clockwise: side1 x side2 points there.
    void AddQuad(const Vector3 &corner, const Vector3 &side1, const Vector3 &side2, const WorldSurface &surface);

    /// All six sides, seen from outside.
    void AddBox(const Vector3 &min, const Vector3 &max, const WorldSurface &surface);

    struct Quad
    {
        Vector3 mCorner;
        Vector3 mSide1;
        Vector3 mSide2;
        WorldSurface mSurface;
    };
    const DynamicArray<Quad> &GetQuads() const { return mQuads; }

private:
    DynamicArray<Quad> mQuads;
};

/// What falls on surfaces from all sides, darker in corners.
struct WorldMeshLight
{
    Vector3 mSky = {0.42f, 0.48f, 0.58f};
    Vector3 mGround = {0.2f, 0.18f, 0.16f};
    f32 mReach = 4;     // metres within which other surfaces take light away
    u32 mRays = 48;     // for each vertex; 0: corners are as bright as all else
    f32 mTileSize = 2;  // metres between two vertices
    f32 mCellSize = 16; // metres that an instance covers
};

/// The world to look at and the world to touch, in chunks of their own. False without memory, and when it is too large.
[[nodiscard]] bool WriteWorldMesh(Stream &file, const WorldMesh &mesh, Span<const MaterialRecord> materials,
                                  const WorldMeshLight &light = {});
}
