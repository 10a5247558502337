/*
 * Gives each test a physics world of its own, as the test framework makes a new BodiesTest for
 * every test and destroys it afterwards. A test typically loads a floor, adds bodies and then
 * calls Step to let time pass. MakeBoxMesh stands apart and builds a collision mesh from the
 * triangles of a box.
 */
#pragma once

// A physics world for tests, and bodies in it.

#include "physics/collision/collision_mesh.h"
#include "physics/physics.h"
#include "physics/physics_world.h"
#include "test_world.h"

#include <deque>

namespace Kovra
{
inline CollisionMesh MakeBoxMesh(const Bounds &box)
{
    Triangles triangles;
    AddBox(triangles, box);
    CollisionMesh mesh;
    for (const StaticTriangleSource &triangle : triangles)
    {
        // Taken before the corners are appended, so the triangles start at 0, 3, 6 and so on.
        // Corners are not shared: a box has 12 triangles and gets 36 vertices.
        const u16 first = u16(mesh.mVertices.GetCount());
        mesh.mQuads.GrowAndAppend({{first, u16(first + 1), u16(first + 2), CollisionMesh::Quad::kNoCorner}});
        for (const Vector3 &corner : triangle.mCorners)
        {
            mesh.mVertices.GrowAndAppend({corner.x, corner.y, corner.z, 0});
        }
    }
    mesh.mBounds = box;
    // ASSERT_TRUE would not compile here, since it returns without a value.
    EXPECT_TRUE(BuildCollisionMeshTree(mesh));
    return mesh;
}

class BodiesTest : public testing::Test
{
protected:
    BodiesTest()
    {
        InitPhysicsWorld();
        FreeStaticCollisionQuads(); // tests without bodies leave theirs
    }
    ~BodiesTest() override { ShutdownPhysicsWorld(); }

    /// Loads a floor of 80 x 80 metres at height 0.
    static void LoadFloor()
    {
        Triangles triangles;
        AddFloor(triangles, {-40, 0, -40}, 40, 2);
        LoadTestWorld(triangles);
    }

    PhysicsComponent *AddBody(BodyKind kind, const EntityCollisionShape *shape, BodyShapeKind shapeKind,
                              const Vector3 &position)
    {
        PhysicsComponent *body = CreatePhysicsComponent(kind);
        body->SetPhysicsComponentShapeFromBox(shape);
        body->SetPhysicsBodyShapeKind(shapeKind);
        body->SetPhysicsBodyPosition(position);
        body->WakeComponentBody();
        return body;
    }

    /// Adds an awake body with its centre at the position.
    PhysicsComponent *AddBody(BodyKind kind, const Vector3 &position, const Vector3 &half = {0.25f, 0.25f, 0.25f},
                              BodyShapeKind shapeKind = BodyShapeKind::Box)
    {
        const Bounds bounds{{-half.x, half.x}, {-half.y, half.y}, {-half.z, half.z}};
        return AddBody(kind, &mShapes.emplace_back(bounds), shapeKind, position);
    }

    static void Step(u32 steps)
    {
        for (u32 i = 0; i < steps; ++i)
        {
            StepPhysicsWorld(kPhysicsStep);
        }
    }

    // A deque leaves its elements in place as it grows, so pointers given to earlier bodies stay
    // valid. The shapes also outlive the world, because members are destroyed after the
    // destructor's body has run.
    std::deque<EntityCollisionShape> mShapes;
};
}
