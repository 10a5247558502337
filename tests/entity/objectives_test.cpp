#include "tests/entity/logic_fixture.h"
#include "tests/entity/record_checks.h"

#include "entity/classes/objectives/objective.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/class_instance_table.h"

namespace Kovra
{
namespace
{
class Objectives : public LogicTest
{
protected:
    void SetUp() override
    {
        LogicTest::SetUp();
        gFrameTimer.mTimeScale = 1;
        gObjectiveHooks = {};
        LoadNumberedLinks(6);
    }
    void TearDown() override
    {
        gObjectiveHooks = {};
        LogicTest::TearDown();
    }

    static Objective &Make(EntityId id, ObjectiveState state = ObjectiveState::Ready)
    {
        auto &objective = *new Objective(id);
        const EventLinkRef links[] = {{Objective::EventCompleted, 0}, {Objective::EventFailed, 1}};
        EXPECT_TRUE(objective.SetEventLinks(links));
        objective.mContent.mState = state;
        objective.mContent.mNumber = id;
        objective.ReapplyState();
        return objective;
    }

    static ObjectiveMarker &MakeMarker(EntityId id, const Vector3 &place, f32 reach)
    {
        auto &marker = *new ObjectiveMarker(id);
        marker.mPosition = place;
        marker.mHasVolume = reach > 0;
        if (reach > 0)
        {
            marker.mVolume.AddShape(new VolumeSphere(place, reach));
        }
        marker.ReapplyState();
        marker.ReplicateState(kNoEntity, true);
        return marker;
    }

    static void Play(f32 seconds)
    {
        RunFrames(1, seconds);
        UpdateEntitySync(true);
    }
};
}

TEST_F(Objectives, AreOverOnce)
{
    using enum ObjectiveState;
    using enum MessageId;
    const struct
    {
        ObjectiveState mBefore;
        MessageId mMessage;
        ObjectiveState mAfter;
        const char *mHeard;
    } cases[] = {{NotReady, ReadyObjective, Ready, ""},
                 {Ready, CompleteObjective, Completed, "0 "},
                 {NotReady, CompleteObjective, Completed, "0 "},
                 {Ready, FailObjective, Failed, "1 "},
                 {Ready, SkipObjective, Skipped, ""},
                 {Failed, CompleteObjective, Failed, ""},
                 {Completed, ReadyObjective, Completed, ""},
                 {Ready, IncrementObjective, Completed, "0 "}, // without a target the first is enough
                 {NotReady, IncrementObjective, NotReady, ""}};
    EntityId id = 100;
    for (const auto &row : cases)
    {
        Objective &objective = Make(id, row.mBefore);
        Send(id++, row.mMessage);
        EXPECT_EQ(objective.mContent.mState, row.mAfter) << id;
        EXPECT_EQ(TakeHeard(), row.mHeard) << id;
    }

    Objective &counting = Make(id);
    counting.mContent.mTarget = 3;
    Send(id, MessageId::IncrementObjective);
    Send(id, MessageId::IncrementObjective);
    EXPECT_EQ(counting.mContent.mState, Ready);
    // Listeners may respond to the end of the objective.
    sOnHeard = [&](const EntityMessage &) { Send(id, MessageId::FailObjective); };
    Send(id, MessageId::IncrementObjective);
    EXPECT_EQ(counting.mContent.mState, Completed);
    EXPECT_EQ(TakeHeard(), "0 ");
}

TEST_F(Objectives, HaveAClock)
{
    Objective &objective = Make(100, ObjectiveState::NotReady);
    objective.mContent.mTimeLimit = 10;
    for (const Objective::TimerEvent &event : {Objective::TimerEvent{0, 3, 2, 1},  // after 3 seconds
                                               Objective::TimerEvent{0, 3, 3, 3},  // 3 seconds before the end
                                               Objective::TimerEvent{0, 0, 4, 1}}) // never
    {
        objective.mTimerEvents.GrowAndAppend(event);
    }
    Send(100, MessageId::BeginObjectiveTimer);
    EXPECT_EQ(objective.mContent.mState, ObjectiveState::Ready);
    Play(2.5f);
    EXPECT_EQ(TakeHeard(), "");
    Play(1);
    EXPECT_EQ(TakeHeard(), "2 ");
    objective.ReplicateState(kNoEntity, true);
    Play(0);
    const ObjectiveClient *client = GetObjectiveClients().FindClassInstance(100);
    ASSERT_TRUE(client && client->IsTimerRunning());
    EXPECT_NEAR(client->GetTimeLeft(), 6.5f, 1e-4f);

    gFrameTimer.mGameClock += 3; // a frame that took long, of which the game counts a fifth of a second
    Play(0);
    EXPECT_NEAR(client->GetTimeLeft(), objective.GetTimeLeft(), 0.1f) << "players see another time";

    Send(100, MessageId::SetObjectiveRate, FloatPayload{0});
    Play(5);
    EXPECT_NEAR(client->GetTimeLeft(), 6.5f, 1e-4f) << "it stands still";
    Send(100, MessageId::SetObjectiveRate, FloatPayload{1});
    Send(100, MessageId::AddToObjectiveTime, FloatPayload{-2});

    // A checkpoint keeps it running.
    CheckRecord(objective);
    {
        const std::vector<u8> bytes = WriteRecord(objective);
        MemoryStream saved(bytes.data(), static_cast<u32>(bytes.size()));
        Objective copy(101);
        copy.Read(saved);
        EXPECT_TRUE(copy.IsTimerRunning());
        EXPECT_NEAR(copy.GetTimeLeft(), 4.5f, 1e-4f);
    }

    Play(2);
    EXPECT_EQ(TakeHeard(), "3 ");
    Play(3);
    EXPECT_EQ(objective.mContent.mState, ObjectiveState::Failed);
    EXPECT_EQ(TakeHeard(), "1 ");
    EXPECT_FALSE(objective.IsTimerRunning());
}

TEST_F(Objectives, AreListedAndPointTheWay)
{
    static std::string sChanges;
    static Vector3 sPlayer;
    sChanges.clear();
    gObjectiveHooks.mChanged = [](const ObjectiveClient &objective, bool isNew, ObjectiveState, u32)
    { sChanges += std::to_string(objective.GetId()) + (isNew ? "+ " : " "); };
    gObjectiveHooks.mGetPlayerPosition = [](Vector3 &outPosition)
    {
        outPosition = sPlayer;
        return true;
    };
    MakeMarker(200, {0, 0, 0}, 5);
    MakeMarker(201, {8, 0, 0}, 20);
    MakeMarker(202, {50, 0, 0}, 0);
    Objective &later = Make(102), &first = Make(101);
    Make(103).mContent.mIsUnlisted = true;
    for (const EntityId marker : {200, 201, 202, 999})
    {
        first.mContent.mMarkers.GrowAndAppend(marker);
    }
    for (const EntityId id : {102, 101, 103})
    {
        FindEntity(id)->ReplicateState(kNoEntity, true);
    }
    EXPECT_EQ(std::exchange(sChanges, {}), "102+ 101+ 103+ ");
    ASSERT_EQ(GetObjectiveList().mCount, 2u);
    EXPECT_EQ(GetObjectiveList()[0]->GetId(), 101u);

    const ObjectiveClient &client = *GetObjectiveList()[0];
    for (const auto &[x, marker] : {std::pair{2.0f, 201u}, {7.0f, 201u}, {-13.0f, kNoEntity}, {-4.5f, 201u}})
    {
        sPlayer = {x, 0, 0};
        Play(0.1f);
        EXPECT_EQ(client.GetChosenMarker(), marker) << x;
    }

    first.SetObjectiveState(ObjectiveState::Completed);
    later.SetEntityEnabled(false);
    Play(0.1f);
    EXPECT_EQ(client.GetContent().mState, ObjectiveState::Completed);
    EXPECT_EQ(std::exchange(sChanges, {}), "101 ");
    EXPECT_EQ(GetObjectiveList().mCount, 1u);
    later.SetEntityEnabled(true);
    EXPECT_EQ(GetObjectiveList().mCount, 2u) << "it comes back";
}

TEST_F(Objectives, CutDataChangesNothing)
{
    Make(100).ReplicateState(kNoEntity, true);
    const ObjectiveMarker &marker = MakeMarker(200, {1, 2, 3}, 4);
    for (const EntityId id : {100u, 200u})
    {
        ASSERT_TRUE(FindClientObject(id));
        EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, 14);
        __builtin_memset(message->mPayload, 0, message->mPayloadSize);
        FindClientObject(id)->HandleMessage(*message);
        ReleaseEntityMessage(message);
    }
    EXPECT_EQ(GetObjectiveClients().FindClassInstance(100)->GetContent().mNumber, 100u);
    const ObjectiveMarkerClient &shown = *GetObjectiveMarkerClients().FindClassInstance(200);
    EXPECT_EQ(shown.GetPosition(), marker.mPosition);
    EXPECT_TRUE(shown.mHasVolume && shown.mVolume.ContainsPoint(marker.mPosition));
}

TEST_F(Objectives, ReadDamagedData)
{
    Objective &objective = Make(100);
    objective.mContent.mMarkers.GrowAndAppend(200);
    objective.mTimerEvents.GrowAndAppend({});
    CheckRecord(objective);
    CheckMessages(objective, {MessageId::ClassState, MessageId::AddToObjectiveTime, MessageId::SetObjectiveRate});
    ObjectiveMarker &marker = MakeMarker(200, {1, 2, 3}, 4);
    marker.mNumber = 7;
    CheckRecord(marker);
    CheckMessages(marker, {MessageId::FollowEntity});
}
}
