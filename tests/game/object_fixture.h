#pragma once

// Objects in a world without a screen: 80 metres of floor at height 0.

#include "tests/entity/logic_fixture.h"
#include "tests/physics/test_bodies.h"

#include "game/characters/damage_event.h"
#include "game/objects/objects.h"
#include "game/objects/physics_object.h"

namespace Kovra
{
class ObjectTest : public LogicTest
{
protected:
    static constexpr f32 kFrame = 1.0f / 60;

    void SetUp() override
    {
        LogicTest::SetUp();
        InitPhysicsWorld();
        Triangles triangles;
        AddFloor(triangles, {-40, 0, -40}, 40, 2);
        LoadTestWorld(triangles);
        StartPhysicalObjects();
    }

    void TearDown() override
    {
        LogicTest::TearDown();
        ShutdownPhysicsWorld();
    }

    /// Half a metre in each direction; it falls.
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

    static void Play(f32 seconds, f32 frame = kFrame)
    {
        for (; seconds > 0; seconds -= frame)
        {
            ++gFrameTimer.mFrameCounter;
            gFrameTimer.mFrameTime = frame;
            RunFrames(1, frame);
            StepPhysicsWorld(frame);
            UpdateEntitySync(true);
        }
    }
};
}
