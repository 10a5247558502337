#pragma once

// A body's shape where it stands in the world.

#include "physics/collision/collision_mesh.h"
#include "physics/collision/contacts.h"
#include "physics/physics_body.h"

namespace Kovra
{
inline PlacedShape GetPlacedShape(const PhysicsBody &body)
{
    return {body.mShapeKind, body.GetBox()};
}

/// Calls visit(triangle) for the triangles of a mesh body that may meet a box. Both are in world space.
template <class Visit>
void VisitMeshTriangles(const PhysicsBody &body, const Bounds &box, Visit &&visit)
{
    const CollisionMesh &mesh = *body.GetMesh();
    const Vector3 origin = body.GetShapeOrigin();
    const Matrix3 worldAxes = MatrixFromAxes(
        ToLocal(body.mRotation, {1, 0, 0}), ToLocal(body.mRotation, {0, 1, 0}), ToLocal(body.mRotation, {0, 0, 1}));
    const OrientedBox local = MakeOrientedBox(box, TransposeMatrix3ToRows(worldAxes), ToLocal(body.mRotation, -origin));
    const auto visitQuad = [&](u32 quad)
    {
        const u16(&corners)[4] = mesh.mQuads[quad].mCorners;
        const auto getCorner = [&](u32 i) { return origin + ToWorld(body.mRotation, mesh.mVertices[corners[i]]); };
        const Vector3 first = getCorner(0), third = getCorner(2);
        visit(StaticTriangle{{first, getCorner(1), third}});
        if (corners[3] != CollisionMesh::Quad::kNoCorner)
        {
            visit(StaticTriangle{{third, getCorner(3), first}});
        }
    };
    BoxWalkWorldTree(mesh.mTree, GetOrientedBoxBounds(local), visitQuad);
}
}
