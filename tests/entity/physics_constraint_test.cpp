#include "entity/classes/physics/physics_constraint.h"

#include "core/streams/memory_stream.h"
#include "entity/messages/entity_message.h"
#include "entity_fixture.h"
#include "physics/physics.h"
#include "physics/physics_component.h"

namespace Kovra
{
using PhysicsConstraintTest = EntityTest;

TEST_F(PhysicsConstraintTest, OneFromALevelHoldsItsObjectUntilItIsDestroyed)
{
    const EntityCollisionShape shape(Bounds{{-0.2f, 0.2f}, {-0.2f, 0.2f}, {-0.2f, 0.2f}});
    for (const u16 classId : {OneBodyConstraint::kClass, TwoBodyConstraint::kClass})
    {
        PhysicsComponent *lamp = CreatePhysicsComponent(BodyKind::Free),
                         *beam = CreatePhysicsComponent(BodyKind::Fixed);
        lamp->SetPhysicsComponentShapeFromBox(&shape);
        beam->SetPhysicsComponentShapeFromBox(&shape);
        lamp->SetPhysicsBodyPosition({0, 1, 0});
        lamp->SetPhysicsBodyOwner(2001);
        beam->SetPhysicsBodyOwner(2002);

        MemoryStream record;
        auto *placed = static_cast<PhysicsConstraint *>(CreateEntityOfClass(classId, kNoEntity));
        EXPECT_FALSE(placed->HasBodies());
        placed->mObjects[0] = 2001;
        placed->mObjects[1] = 2002;
        placed->AttachJointAtTransform({0, 0.3f, 0}, {});
        placed->Write(record);
        TearDownWorld();
        EXPECT_EQ(GetJointCount(), 0u);

        MemoryStream input(record.GetData());
        auto *constraint = static_cast<PhysicsConstraint *>(CreateEntityFromStream(classId, kNoEntity, input));
        ASSERT_TRUE(constraint);
        constraint->ReapplyState();
        EXPECT_TRUE(constraint->UsesBody(2001));
        EXPECT_EQ(constraint->UsesBody(2002), classId == TwoBodyConstraint::kClass);
        const auto fall = [lamp]
        {
            for (u32 frame = 0; frame < 60; ++frame)
            {
                StepPhysicsWorld(1.0f / 60);
            }
            return lamp->GetPhysicsBodyPosition().y - 1;
        };
        EXPECT_NEAR(fall(), 0, 0.005f);

        EntityMessage message{};
        message.mId = MessageId::Trigger;
        EXPECT_FALSE(constraint->HandleMessage(message));
        message.mId = MessageId::Destroy;
        EXPECT_TRUE(constraint->HandleMessage(message));
        EXPECT_TRUE(constraint->IsMarkedForDestroy());
        EXPECT_GT(fall(), 4);

        MemoryStream withoutJoint;
        constraint->Write(withoutJoint);
        EXPECT_EQ(withoutJoint.GetData().mCount, classId == OneBodyConstraint::kClass ? 12u : 20u);
        MemoryStream saved(withoutJoint.GetData());
        EXPECT_TRUE(CreateEntityFromStream(classId, kNoEntity, saved));
        EXPECT_EQ(GetJointCount(), 0u);
        TearDownWorld();
        ResetPhysicsWorld();
    }
}
}
