#include "physics/body_collector.h"

#include "tests/physics/test_bodies.h"

namespace Kovra
{
namespace
{
class Neighbours final : public BodyCollector
{
public:
    BodyId mOwn = kNoBody;
    u32 mMask = ~0u;

private:
    Bounds ComputeBox() const override { return {{-8, 8}, {-8, 8}, {-8, 8}}; }
    u32 GroupMask() const override { return mMask; }
    bool IsExcluded(BodyId body) const override { return body == mOwn; }
};

using BodyCollectorTest = BodiesTest;
}

TEST_F(BodyCollectorTest, FindsWhatIsNearAndHowItMoves)
{
    const PhysicsComponent *own = AddBody(BodyKind::Free, {0, -1, 0});
    PhysicsComponent *ball = AddBody(BodyKind::Free, {3, -1, 0});
    PhysicsComponent *wall = AddBody(BodyKind::Fixed, {-7, -1, 0}, {2, 1, 1});
    AddBody(BodyKind::Free, {12, -1, 0});
    ball->SetPhysicsComponentVelocities({0, 0, 4}, {});
    wall->SetPhysicsBodyCollisionCategory(2);
    Neighbours neighbours;
    neighbours.mOwn = own->GetBodyId();
    neighbours.UpdateBodies();
    ASSERT_EQ(neighbours.GetBodies().mCount, 2u);
    neighbours.mMask = ~2u;
    neighbours.UpdateBodies();
    ASSERT_EQ(neighbours.GetBodies().mCount, 1u);
    const NearbyBody &found = neighbours.GetBodies().mData[0];
    EXPECT_EQ(found.mBody, ball->GetBodyId());
    EXPECT_NEAR(found.mVelocity.z, 4, 1e-3f);
    EXPECT_NEAR(found.mBounds.x.mMin, 2.75f, 1e-3f);
}
}
