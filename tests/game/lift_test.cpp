#include "tests/game/object_fixture.h"

#include "entity/classes/nodes/lift_path.h"
#include "game/objects/lift.h"

namespace Kovra
{
namespace
{
constexpr EntityId kGround = 100, kMiddle = 101, kTop = 102, kFirst = 110, kSecond = 111;
constexpr f32 kFloorHeight = 7; // metres, in 4 seconds

/// A lift goes up two floors beside the crates.
class Lifts : public ObjectTest
{
protected:
    void SetUp() override
    {
        ObjectTest::SetUp();
        LoadNumberedLinks(5);
        AddNode(kGround, 0);
        AddNode(kMiddle, 1);
        AddNode(kTop, 2);
        AddSegment(kFirst, kGround, kMiddle);
        AddSegment(kSecond, kMiddle, kTop);
        mLift = new Lift(kNoEntity);
        const EventLinkRef links[] = {{11, 0}, {115, 1}, {116, 2}, {117, 3}, {118, 4}};
        mLift->SetEventLinks(links);
        mLift->SetPath(kFirst);
        StartObject(*mLift);
        Play(kFrame);
    }

    static LiftNode &AddNode(EntityId id, u32 floor)
    {
        auto *node = new LiftNode(id);
        node->mPosition = {0, -0.5f - f32(floor) * kFloorHeight, 0};
        return *node;
    }

    static void AddSegment(EntityId id, EntityId from, EntityId to)
    {
        auto *segment = new LiftSpline(id);
        segment->mStartNode = from;
        segment->mEndNode = to;
        const Vector3 points[] = {GetLiftNodes().FindClassInstance(from)->mPosition,
                                  GetLiftNodes().FindClassInstance(to)->mPosition};
        ASSERT_TRUE(SetSplinePoints(segment->mSpline, points));
        segment->mDuration = 4;
    }

    f32 GetFloor() const { return (-0.5f - mLift->GetPosition().y) / kFloorHeight; }

    Lift *mLift = nullptr;
};
}

TEST_F(Lifts, GoesUpPastNodesToTheEndAndCarriesWhatStandsOnIt)
{
    const PhysicsObject &crate = AddCrate({0.2f, -1.6f, 0});
    Play(1);
    Send(mLift->GetId(), MessageId::StartLift);
    Send(mLift->GetId(), MessageId::StartLift);
    Play(2);
    EXPECT_NEAR(GetFloor(), 0.5f, 0.02f);
    EXPECT_NEAR(crate.GetPosition().y, mLift->GetPosition().y - 1, 0.05f);
    const PhysicalObjectClient *client = FindPhysicalObjectClient(mLift->GetId());
    ASSERT_NE(client, nullptr);
    EXPECT_NEAR(client->GetPosition().y, mLift->GetPosition().y, 0.1f);
    EXPECT_EQ(TakeHeard(), "2 1 ");
    Play(7);
    EXPECT_NEAR(GetFloor(), 2, 0.001f);
    EXPECT_NEAR(crate.GetPosition().y, mLift->GetPosition().y - 1, 0.05f);
    EXPECT_EQ(TakeHeard(), "0 1 0 3 ");
    Send(mLift->GetId(), MessageId::StopLift);
    EXPECT_EQ(TakeHeard(), "");
}

TEST_F(Lifts, StopsAtStopsAndIsSentToNodes)
{
    GetLiftNodes().FindClassInstance(kMiddle)->mLiftNodeFlags = LiftNode::StopsLift;
    const EntityId id = mLift->GetId();
    Send(id, MessageId::StartLift);
    Play(6);
    EXPECT_NEAR(GetFloor(), 1, 0.001f);
    Send(id, MessageId::StartLift); // it leaves the stop
    Play(2);
    EXPECT_NEAR(GetFloor(), 1.5f, 0.02f);
    Send(id, MessageId::SendLiftToNode, LiftNodePayload{0, kGround});
    Play(10);
    EXPECT_NEAR(GetFloor(), 1, 0.001f); // stops there too
    Send(id, MessageId::SendLiftToNode, LiftNodePayload{0, kGround});
    Play(5);
    EXPECT_NEAR(GetFloor(), 0, 0.001f);
    EXPECT_FALSE(mLift->GetLiftFlags() & Lift::Moving);
    Send(id, MessageId::SendLiftToNode, LiftNodePayload{1, kTop});
    EXPECT_NEAR(GetFloor(), 2, 0.001f);

    MemoryStream record;
    mLift->Write(record);
    MemoryStream input(record.GetData());
    Lift copy(kNoEntity);
    copy.Read(input);
    EXPECT_FALSE(input.HasFailed());
    EXPECT_EQ(copy.GetSegment(), mLift->GetSegment());
    EXPECT_NEAR(copy.GetPosition().y, mLift->GetPosition().y, 0.001f);
}

TEST_F(Lifts, TurnsWaitsOrStopsBeforeWhatStandsInItsWay)
{
    const EntityId id = mLift->GetId();
    PhysicsObject &crate = AddCrate({0, -4, 0}, BodyKind::Free); // hangs in its way
    crate.GetPhysicsComponent()->SetGravityFactor(0);
    Send(id, MessageId::SetLiftOptions, WordPayload{0x40 | 0x4});
    Send(id, MessageId::StartLift);
    Play(4);
    const f32 blocked = GetFloor();
    EXPECT_GT(blocked, 0.2f);
    EXPECT_LT(blocked, 0.45f);
    EXPECT_TRUE(mLift->GetLiftFlags() & Lift::Moving);
    Send(id, MessageId::SetLiftOptions, WordPayload{0x8 | 0x1}); // turns in place of waiting
    Play(1);
    EXPECT_LT(GetFloor(), blocked - 0.2f);
    crate.MarkForDestroy();
    Play(8);
    EXPECT_GT(GetFloor(), 1);
}

TEST_F(Lifts, NodesTellWhoLeavesThemPassesAndStays)
{
    constexpr u16 kLeft = 115, kArrived = 11, kStayed = 353;
    const EventLinkRef ground[] = {{kLeft, 0}}, middle[] = {{kArrived, 1}, {kLeft, 2}, {kStayed, 3}},
                       top[] = {{kArrived, 3}, {kStayed, 4}};
    GetLiftNodes().FindClassInstance(kGround)->SetEventLinks(ground);
    GetLiftNodes().FindClassInstance(kMiddle)->SetEventLinks(middle);
    GetLiftNodes().FindClassInstance(kTop)->SetEventLinks(top);
    mLift->SetEventLinks({});
    Send(mLift->GetId(), MessageId::StartLift);
    Play(9);
    EXPECT_EQ(TakeHeard(), "0 1 2 3 4 ");
}

TEST_F(Lifts, IsNeverLostToWhatLiesInItsWay)
{
    const EntityId id = mLift->GetId();
    Send(id, MessageId::SendLiftToNode, LiftNodePayload{1, kMiddle});
    PhysicsObject &crate = AddCrate({0, -0.5f, 0});
    Play(1);
    Send(id, MessageId::SetLiftOptions, WordPayload{0x40 | 0x4 | 0x1});
    Send(id, MessageId::SendLiftToNode, LiftNodePayload{0, kGround});
    Play(6);
    EXPECT_TRUE(mLift->GetLiftFlags() & Lift::Moving) << "it waits a while";
    const f32 blocked = GetFloor();
    EXPECT_GT(blocked, 0.05f);
    Play(6.5f);
    EXPECT_GT(GetFloor(), blocked + 0.1f) << "and then turns back";
    EXPECT_NEAR(crate.GetPosition().y, -0.5f, 0.05f);
}
}
