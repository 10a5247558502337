#pragma once

// Objects in a world without a renderer, on 80 metres of floor at height 0.

#include "tests/entity/logic_fixture.h"
#include "tests/physics/test_bodies.h"

#include "game/characters/damage_event.h"
#include "game/objects/objects.h"
#include "game/objects/physics_object.h"
#include "render/models/model_instance.h"
#include "render/models/models.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
class ObjectTest : public LogicTest
{
protected:
    static void LoadBlueprints(NameHash category, const std::vector<BlueprintData> &blueprints)
    {
        const BlueprintCategoryData data = {category, blueprints, {}};
        ChunkFileWriter file;
        WriteBlueprintsChunk(file, {&data, 1});
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "blueprints"));
    }

    static constexpr f32 kFrame = 1.0f / 60;

    void SetUp() override
    {
        LogicTest::SetUp();
        InitPhysicsWorld();
        Triangles triangles;
        AddFloor(triangles, {-40, 0, -40}, 40, 2);
        LoadTestWorld(triangles);
        StartPhysicalObjects();
        InitBlueprints();
        StartModels();
    }

    void TearDown() override
    {
        LogicTest::TearDown();
        ClearModels();
        ClearBlueprints();
        ShutdownPhysicsWorld();
    }

    /// Adds a falling crate, which extends half a metre in each direction.
    static PhysicsObject &AddCrate(const Vector3 &position, BodyKind kind = BodyKind::Free, f32 health = 10)
    {
        auto *crate = new PhysicsObject(kNoEntity);
        crate->SetBodyKind(kind);
        crate->SetPosition(position);
        crate->SetHealth(health, health);
        crate->SetDamageable(true);
        StartObject(*crate);
        return *crate;
    }

    static void StartObject(PhysicalObject &object)
    {
        object.ReapplyState();
        if (object.GetPhysicsComponent())
        {
            object.GetPhysicsComponent()->WakeComponentBody();
        }
        object.ReplicateState(kNoEntity, true);
    }

    /// A cube of 60 cm, with a locator "Hook" above it.
    static void LoadBoxModel(const char *name)
    {
        std::vector<MeshVertex> vertices;
        std::vector<u16> indices;
        for (u32 i = 0; i < 8; ++i)
        {
            vertices.push_back({.mPosition = GetBoxCorner({0.3f, 0.3f, 0.3f}, i), .mNormal = kWorldUp});
        }
        for (const u16 corner : {0, 1, 3, 0, 3, 2, 4, 6, 7, 4, 7, 5})
        {
            indices.push_back(corner);
        }
        const MeshGroup group = {.mIndexCount = u32(indices.size())};
        const ModelBone root;
        const ModelLocatorDesc hook = {.mName = "Hook", .mBone = 0, .mPosition = {0, -1, 0}};
        ChunkFileWriter file;
        ASSERT_TRUE(WriteModel(file,
                               {.mName = name,
                                .mBones = {&root, 1},
                                .mMesh = {{vertices.data(), 8}, indices, {&group, 1}},
                                .mLocators = {&hook, 1}}));
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "model"));
    }

    static void Play(f32 seconds, f32 frame = kFrame)
    {
        for (; seconds > 0; seconds -= frame)
        {
            ++gFrameTimer.mFrameCounter;
            gFrameTimer.mFrameTime = frame;
            RunFrames(1, frame);
            StepPhysicsWorld(frame);
            WakeMovedObjects();
            UpdateEntitySync(true);
        }
    }
};
}
