/*
 * Collects the bodies near a box and checks that the mask, the box and the reported velocity are
 * respected.
 */
#include "physics/nearby_bodies.h"

#include "tests/physics/test_bodies.h"

namespace Kovra
{
TEST_F(BodiesTest, FindsWhatIsNearAndHowItMoves)
{
    PhysicsComponent *ball = AddBody(BodyKind::Free, {3, -1, 0});
    // Reaches from -9 to -5, so it only partly lies in the box, which begins at -8, and must still
    // be found.
    PhysicsComponent *wall = AddBody(BodyKind::Fixed, {-7, -1, 0}, {2, 1, 1});
    PhysicsComponent *far = AddBody(BodyKind::Free, {12, -1, 0});
    for (PhysicsComponent *body : {ball, wall, far})
    {
        body->SetPhysicsBodyOwner(7);
    }
    wall->SetPhysicsBodyCollisionCategory(2);
    ball->SetPhysicsComponentVelocities({0, 0, 4}, {});
    const Bounds box = {{-8, 8}, {-8, 8}, {-8, 8}};
    DynamicArray<NearbyBody> found;
    CollectNearbyBodies(found, box, ~0u);
    ASSERT_EQ(found.GetCount(), 2u);
    // The mask lacks the wall's category, 2. The list is reused, and a count of 1 shows that each
    // call starts it anew.
    CollectNearbyBodies(found, box, ~2u);
    ASSERT_EQ(found.GetCount(), 1u);
    EXPECT_EQ(found[0].mBody, ball->GetBodyId());
    EXPECT_NEAR(found[0].mVelocity.z, 4, 1e-3f);
}
}
