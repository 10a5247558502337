/*
 * Copies triangles into the flat arrays that Bullet expects and builds a collision shape over
 * them. MakeVertices writes three corners for each triangle without sharing any, so the indices
 * simply count up. Bullet's mesh refers to the arrays rather than copying them, so a BulletMesh
 * must outlive the bodies that use its shape.
 */
#pragma once

// Holds the same triangles for the library that we compare with.

#include "physics/collision/static_world.h"

#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>

#include <vector>

namespace Kovra
{
inline btVector3 ToBullet(const Vector3 &v)
{
    return {v.x, v.y, v.z};
}

struct BulletMesh
{
    explicit BulletMesh(const std::vector<StaticTriangleSource> &triangles)
        : mIndices(triangles.size() * 3), mVertices(MakeVertices(triangles)),
          mMesh(int(triangles.size()), mIndices.data(), 12, int(mIndices.size()), mVertices.data(), 12)
    {
        for (u32 i = 0; i < mIndices.size(); ++i)
        {
            mIndices[i] = int(i);
        }
        // Has to follow the loop above, because the constructor reads the indices to build its
        // tree.
        mShape = new btBvhTriangleMeshShape(&mMesh, true);
    }
    ~BulletMesh() { delete mShape; }
    BulletMesh(const BulletMesh &) = delete;
    BulletMesh &operator=(const BulletMesh &) = delete;

    static std::vector<btScalar> MakeVertices(const std::vector<StaticTriangleSource> &triangles)
    {
        std::vector<btScalar> vertices;
        for (const StaticTriangleSource &triangle : triangles)
        {
            for (const Vector3 &corner : triangle.mCorners)
            {
                vertices.insert(vertices.end(), {corner.x, corner.y, corner.z});
            }
        }
        return vertices;
    }

    // Declared before mMesh, whose initialiser takes the addresses of both arrays.
    std::vector<int> mIndices;
    std::vector<btScalar> mVertices;
    btTriangleIndexVertexArray mMesh;
    btBvhTriangleMeshShape *mShape;
};
}
