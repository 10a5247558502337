#include "ai/control/vehicle_controller.h"
#include "ai/guidance/guidance_entities.h"
#include "ai/tasks/tank_drive.h"
#include "game/objects/vehicles/tank.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "tests/game/character_fixture.h"

namespace Kovra
{
namespace
{
/// A road to the north that forks at its end: to the right, and to the left.
class VehicleDrive : public CharacterTest
{
protected:
    static constexpr EntityId kStart = 2300, kFork = 2301, kRight = 2302, kLeft = 2303;
    static constexpr EntityId kRoad = 2310, kRightWay = 2311, kLeftWay = 2312;

    void SetUp() override
    {
        CharacterTest::SetUp();
        StartVehicleMinds();
        const EntityId fork[] = {kRightWay, kLeftWay};
        AddNode(kStart, {}, {&kRoad, 1});
        AddNode(kFork, {0, 0, 20}, {fork, 2});
        AddNode(kRight, {20, 0, 20}, {});
        AddNode(kLeft, {-20, 0, 20}, {});
        AddWay(kRoad, kStart, kFork);
        AddWay(kRightWay, kFork, kRight);
        AddWay(kLeftWay, kFork, kLeft);
        mTank = new Tank(kNoEntity);
        mTank->CreateAiController();
        StartObject(*mTank);
    }

    static void AddNode(EntityId id, const Vector3 &place, Span<const EntityId> links)
    {
        auto *node = new GuidanceNode(id);
        node->mPosition = place;
        node->SetNodeLinks(links);
        node->ReapplyState();
    }
    static void AddWay(EntityId id, EntityId from, EntityId to)
    {
        auto *way = new GuidanceSpline(id);
        const Vector3 places[] = {GetGuidanceNodes().FindClassInstance(from)->mPosition,
                                  GetGuidanceNodes().FindClassInstance(to)->mPosition};
        ASSERT_TRUE(way->Connect(from, to, places));
        way->ReapplyState();
    }
    VehicleAiController &GetMind() const
    {
        return static_cast<VehicleAiController &>(*FindAiControllerById(mTank->GetId()));
    }
    void Put(const Vector3 &place) { mTank->SetTransform(place, mTank->GetOrientation(), false); }
    template <class Payload>
    static void Tell(BehaviourTask &task, MessageId id, const Payload &payload)
    {
        EntityMessage *message = CreateEntityMessage(id, payload);
        EXPECT_TRUE(task.HandleMessage(*message));
        ReleaseEntityMessage(message);
    }
    static void Think(BehaviourTask &task)
    {
        for (u32 i = 0; i < 4; ++i)
        {
            task.Think(kFrame);
        }
    }

    Tank *mTank = nullptr;
};
}

TEST_F(VehicleDrive, TankThatWasSentSomewhereGoesOnBehindABend)
{
    constexpr u16 kLeavesNode = 115;
    const EventLinkRef link = {kLeavesNode, 0};
    LoadNumberedLinks(1);
    GetGuidanceNodes().FindClassInstance(kFork)->SetEventLinks({&link, 1});
    TankDriveTask task(GetMind());
    ASSERT_TRUE(task.Start());
    Tell(task, MessageId::DriveToNode, WordPayload{kRight});
    Put({0, 0, 16});
    Tell(task, MessageId::StartDriving, WordPayload{});
    Think(task); // by now it has chosen its way on
    Tell(task, MessageId::DriveToNode, WordPayload{kLeft});
    Put({0, 0, 19.9f}); // where it stops, to turn
    Think(task);
    EXPECT_EQ(GetMind().mLastNode, kFork);
    EXPECT_EQ(TakeHeard(), "0 ");
    EXPECT_NE(mTank->mDriveState, DriveState::Stopped);
    Put({-20, 0, 20});
    Think(task);
    EXPECT_EQ(GetMind().mLastNode, kLeft);
    EXPECT_EQ(mTank->mDriveState, DriveState::Stopped);
}

TEST_F(VehicleDrive, TankTurnsOnTheSpotOnASlope)
{
    TankDriveTask task(GetMind());
    ASSERT_TRUE(task.Start());
    Tell(task, MessageId::DriveToNode, WordPayload{kRight});
    // The ground falls to the north-east.
    const Vector3 up = Normalised(kWorldUp + Vector3{0.2f, 0, 0.2f});
    mTank->SetTransform({0, 0, 19.9f}, BasisFromDirection(up, {0, 0, 1}), false);
    Tell(task, MessageId::StartDriving, WordPayload{});
    constexpr f32 kPatience = 8; // seconds
    for (f32 time = 0; time < kPatience; time += kFrame)
    {
        task.Think(kFrame);
    }
    EXPECT_GT(mTank->GetOrientation().GetForward().x, 0.9f);
    EXPECT_NEAR(Dot3(-mTank->GetOrientation().GetDown(), up), 1, 0.01f);
}

TEST_F(VehicleDrive, DataSayHowLongItWaitsBetweenBursts)
{
    constexpr NameHash kSlow = HashName("SlowTank");
    const BlueprintAttributeData pause[] = {BlueprintAttributeData::Float(VehicleMindAttribute::kLongestPause, 5)};
    LoadBlueprints(kVehicleCategory, {{kSlow, 0, pause}});
    GetMind().ApplyBlueprint(*FindBlueprint(kVehicleCategory, kSlow));
    EXPECT_EQ(GetMind().GetBurstPause(kNoEntity).x, 1);
    EXPECT_EQ(GetMind().GetBurstPause(kNoEntity).y, 5);
}
}
