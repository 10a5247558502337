/*
 * Checks a single entity and the client object that mirrors it: its states, its lists, its
 * properties, how it moves, and how links and messages act on both. An entity reports itself
 * through ReplicateState, whose message makes the client half under the same id; when the entity
 * is switched off or destroyed, its client half goes too. LoggingEntity records the order of the
 * state calls, and MirroredClient counts what it is told. Tests that set gFrameTimer by hand reset
 * it at the end, and those that load link sets clear them, because both are shared by the whole
 * process.
 */
#include "tests/entity/entity_fixture.h"

#include "core/streams/memory_stream.h"
#include "core/time/frame_timer.h"
#include "entity/core/transform_interpolator.h"
#include "entity/messages/event_links.h"
#include "entity/values/typed_value.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <algorithm>
#include <string>

namespace Kovra
{
using EntityCore = EntityTest;

namespace
{
/// Logs calls: Activate '+', OnActivated 'a', OnDeactivated 'd', Deactivate '-'.
class LoggingEntity : public BaseEntity
{
public:
    LoggingEntity() : BaseEntity(1, kNoEntity) {}

    void Activate() override
    {
        mLog += '+';
        BaseEntity::Activate();
    }
    void OnActivated() override
    {
        mLog += 'a';
        BaseEntity::OnActivated();
    }
    void OnDeactivated() override
    {
        mLog += 'd';
        BaseEntity::OnDeactivated();
        if (mReturns)
        {
            // Cleared before the entity is enabled again, so that it returns only once.
            mReturns = false;
            SetEntityEnabled(true);
        }
    }
    void Deactivate() override
    {
        mLog += '-';
        BaseEntity::Deactivate();
    }

    void SetFreezable(bool freezable) { mFreezable = freezable; }

    std::string mLog;
    bool mReturns = false;
};
}

// The message takes effect before this returns, and the checks right after a Send rely on that.
// Only the deletion of a destroyed entity waits for the queue.
static void Send(EntityId id, MessageId messageId)
{
    EntityMessage *message = CreateEntityMessage(messageId);
    message->mAddress = id;
    PostEntityMessage(message);
}

TEST_F(EntityCore, StatesAreReportedOnceAndInOrder)
{
    auto &entity = *new LoggingEntity;
    const EntityId id = entity.GetId();
    // Takes the log and leaves it empty, so each check sees only the calls since the one before.
    const auto takeLog = [&] { return std::exchange(entity.mLog, ""); };

    entity.ReapplyState();
    EXPECT_EQ(takeLog(), "+") << "nothing is announced for the first state";
    entity.SetEntityEnabled(true);
    EXPECT_EQ(takeLog(), "");
    Send(id, MessageId::Freeze);
    // OnDeactivated comes before Deactivate, and OnActivated after Activate, so both are called
    // while the entity is active.
    EXPECT_EQ(takeLog(), "d-");
    entity.SetEntityEnabled(false);
    EXPECT_EQ(takeLog(), "") << "one inactive state to another";
    // The entity was disabled while it was frozen, so without the freeze it still stays inactive
    // until Activate arrives.
    Send(id, MessageId::Unfreeze);
    EXPECT_EQ(takeLog(), "");
    Send(id, MessageId::Activate);
    EXPECT_EQ(takeLog(), "+a");

    entity.SetOuterEnabled(false);
    EXPECT_EQ(takeLog(), "d-");
    // The entity's own switch has no visible effect while the outer one is off. Both have to be
    // on, and neither the entity nor its surroundings may be frozen.
    entity.SetEntityEnabled(false);
    entity.SetEntityEnabled(true);
    EXPECT_FALSE(IsEntityLive(entity));
    entity.SetOuterEnabled(true);
    entity.SetOuterFrozen(true);
    entity.SetOuterFrozen(false);
    // One pair of calls for each change: "+a" for the outer switch, "d-" for the freeze and "+a"
    // for its end.
    EXPECT_EQ(takeLog(), "+ad-+a");

    entity.SetFreezable(false);
    Send(id, MessageId::Freeze);
    EXPECT_EQ(takeLog(), "");

    // OnDeactivated enables the entity again while it is being disabled. The outer change must
    // then not finish with Deactivate, or the entity would be enabled but switched off.
    entity.mReturns = true;
    entity.SetEntityEnabled(false);
    EXPECT_TRUE(IsEntityLive(entity));
    EXPECT_EQ(takeLog().back(), 'a') << "a state that was overruled meanwhile isn't applied";
}

TEST_F(EntityCore, InactiveEntityGoesBackToItsLists)
{
    EntityList &updated = GetEntityLists().mUpdatedEntities;
    auto &entity = *new LoggingEntity;
    entity.ReapplyState();
    entity.SetEntityEnabled(false);
    EXPECT_FALSE(updated.Has(entity) || IsInSyncTable(entity));
    entity.SetEntityEnabled(true);
    EXPECT_TRUE(updated.Has(entity) && IsInSyncTable(entity));
    // The mode has to come back as well, not just the entry in the table.
    EXPECT_EQ(entity.mSync.mMode, SyncMode::EveryPass);

    // Going inactive takes an entity out of its lists, and becoming active brings back only what
    // it was in before. Here it had left both, so it must stay out.
    entity.SetUpdateListExcluded(true);
    RemoveFromSyncTable(entity);
    entity.SetEntityEnabled(false);
    entity.SetEntityEnabled(true);
    EXPECT_FALSE(updated.Has(entity) || IsInSyncTable(entity)) << "it had left them itself";

    entity.SetUpdateListExcluded(false);
    AddToSyncTable(entity, true);
    entity.SetEntityEnabled(false);
    // Leaving a list while inactive has to cancel the return that was noted when the entity was
    // disabled.
    entity.SetUpdateListExcluded(true);
    RemoveFromSyncTable(entity);
    entity.SetEntityEnabled(true);
    EXPECT_FALSE(updated.Has(entity) || IsInSyncTable(entity)) << "it has left them while it was inactive";
}

TEST_F(EntityCore, AnswersForItsProperties)
{
    constexpr NameHash kBlueprint = 0x081975DD, kActive = 0xB346D520, kFrozen = 0xBCA068BA, kId = 0xC49CE204;
    auto &entity = *new BaseEntity(7, kNoEntity);
    entity.ReapplyState();
    TypedValue value;
    EntityId id = 0;
    bool on = false;
    EXPECT_TRUE(entity.GetProperty(kId, value) && value.GetEntityIdValue(id));
    EXPECT_EQ(id, entity.GetId());
    EXPECT_TRUE(entity.SetProperty(kFrozen, MakeBoolValue(true)));
    // kActive answers with the state that results from all switches: the entity is still enabled,
    // but freezing it makes the answer false.
    EXPECT_TRUE(entity.GetProperty(kActive, value) && value.GetBoolValue(on));
    EXPECT_FALSE(on);
    EXPECT_TRUE(entity.SetProperty(kBlueprint, MakeAttributeRefValue(5, 6)));
    // The first part of the value is the category, the second the name.
    EXPECT_TRUE(entity.mBlueprintCategory == 5 && entity.mBlueprintName == 6);
    // An integer isn't accepted for a switch, though 1 might pass for true.
    EXPECT_FALSE(entity.SetProperty(kActive, MakeIntValue(1)));
    EXPECT_FALSE(entity.GetProperty(12345, value));
}

namespace
{
class MirroredEntity : public BaseEntity
{
public:
    explicit MirroredEntity(EntityId id) : BaseEntity(0x8030, id) {}
    // The message carries the class in its argument and the entity's id as the second id. The
    // receiving machine needs both to make the right client half and to find it later.
    void ReplicateState(EntityId player, bool) override
    {
        EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, 0, GetClassId());
        message->mAddress = ToClientObjects;
        message->mSecondId = GetId();
        SendMessageToPlayerMachine(message, player);
    }
};

// The class id has to be that of MirroredEntity, since one EntityClass makes both halves.
class MirroredClient : public PlacedClientObject
{
public:
    explicit MirroredClient(EntityId id) : PlacedClientObject(0x8030, id) {}
    void UpdatePose() override {}
    void OnLevelStarted() override { ++mLevelStarts; }
    void OnVisibilityChanged() override { ++mVisibilityChanges; }
    u32 mLevelStarts = 0;
    u32 mVisibilityChanges = 0;
};

constexpr EntityClass kMirroredClass = {
    0x8030, "mirrored", CreateEntity<MirroredEntity>, nullptr, nullptr, CreateClientFromMessage<MirroredClient>};
}

TEST_F(EntityCore, ClientHalfFollowsItsEntity)
{
    ASSERT_TRUE(RegisterEntityClass(kMirroredClass));
    BaseEntity &entity = *CreateEntityOfClass(0x8030, kNoEntity);
    const EntityId id = entity.GetId();
    entity.ReapplyState();
    EXPECT_EQ(FindClientObject(id), nullptr);
    // Applying the state alone makes no client half. It appears only once the live entities are
    // replicated.
    ReplicateLiveEntities(GetLocalMachineId());
    StartClientObjects();
    auto *client = static_cast<MirroredClient *>(FindClientObject(id));
    ASSERT_NE(client, nullptr);
    EXPECT_EQ(client->mLevelStarts, 1u);

    // Off and on within one frame: the old client half is removed, and a new one exists at once.
    entity.SetEntityEnabled(false);
    EXPECT_EQ(FindClientObject(id), nullptr);
    entity.SetEntityEnabled(true);
    auto *second = static_cast<MirroredClient *>(FindClientObject(id));
    ASSERT_NE(second, nullptr);
    // The old half is marked but not deleted yet, so its memory can't have been used for the new
    // one, and the addresses must differ.
    EXPECT_NE(second, client);
    EXPECT_EQ(second->mLevelStarts, 1u) << "made after the level had begun";
    // Deletes the old half. It has the same id as the new one, which must still be found
    // afterwards.
    UpdateEntities();
    EXPECT_EQ(GetClientObjectCount(), 1u);
    EXPECT_EQ(FindClientObject(id), second);

    Send(id, MessageId::Destroy);
    UpdateEntities();
    EXPECT_EQ(GetClientObjectCount() + GetEntityCount(), 0u);
}

TEST_F(EntityCore, MessagesMakeNothingThatHasNoId)
{
    ASSERT_TRUE(RegisterEntityClass(kMirroredClass));
    // The message without an id makes nothing, while id 70 gets its client half though no entity
    // has that id.
    for (const EntityId id : {kNoEntity, EntityId{70}})
    {
        EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, 0, 0x8030);
        message->mAddress = ToClientObjects;
        message->mSecondId = id;
        PostEntityMessage(message);
    }
    EXPECT_NE(FindClientObject(70), nullptr);
    EXPECT_EQ(GetClientObjectCount(), 1u);
}

TEST_F(EntityCore, MovesEvenlyBetweenTheTransformsThatAreSet)
{
    MirroredClient client(5000);
    ASSERT_TRUE(client.StartInterpolation());
    const f32 start = gFrameTimer.mGameClock;
    constexpr f32 kSpeed = 6, kFrame = 1 / 60.0f;
    f32 before = 0;
    for (u32 frame = 0; frame < 120; ++frame)
    {
        // There is no frame loop here, so the frame counter and the clock are moved on by hand.
        ++gFrameTimer.mFrameCounter;
        gFrameTimer.mGameClock = start + kFrame * f32(frame);
        if (frame % 6 == 0)
        {
            // A new place every sixth frame, ten times a second, 0.6 from the last one. Shown
            // evenly, that is 0.1 for each frame, and the check allows a tenth of this as error.
            client.SetTransform({kSpeed * kFrame * f32(frame), 0, 0}, {});
        }
        const f32 x = client.GetPosition().x;
        // By then three places have been set, in frames 0, 6 and 12, and the movement has become
        // steady.
        if (frame > 12)
        {
            ASSERT_NEAR(x - before, kSpeed * kFrame, 0.01f) << frame;
        }
        before = x;
    }
    gFrameTimer = {};
}

/// Samples arrive ten times a second and 50 ms late. The player runs, turns, reaches a wall or stops.
TEST_F(EntityCore, WhoRunsIsShownNearWhereHeIsByNow)
{
    static constexpr f32 kSpeed = 5, kFrame = 1 / 60.0f, kStop = 2;
    const auto findPlace = [](f32 time) -> Vector3
    {
        constexpr f32 kSlowingDown = 0.2f;
        const f32 slow = std::clamp(time - kStop, 0.0f, kSlowingDown);
        // Full speed for two seconds, which is 10 units, and then an even slowdown to zero within
        // 0.2 s, which adds 5 * (0.2 - 0.04 / 0.4) = 0.5. He rests at 10.5.
        return {kSpeed * (std::min(time, kStop) + slow - slow * slow / (2 * kSlowingDown)), 0, 0};
    };
    MirroredClient client(5000);
    ASSERT_TRUE(client.StartInterpolation());
    const f32 start = gFrameTimer.mGameClock;
    f32 last = 0, step = 0, farthest = 0;
    for (u32 frame = 0; frame < 180; ++frame)
    {
        const f32 time = kFrame * f32(frame);
        ++gFrameTimer.mFrameCounter;
        gFrameTimer.mGameClock = start + time;
        // The first sample arrives in frame 3, at 0.05 s, and tells the place at time 0.
        if (frame % 6 == 3)
        {
            const f32 then = time - 0.05f;
            // The function gets the way that is to be run ahead and returns how much of it is
            // free, here all of it. The flag says that the player had stopped when the sample was
            // taken.
            client.GetInterpolator()->RunAhead([](const Vector3 &, const Vector3 &way) { return way; }, then >= kStop);
            client.GetInterpolator()->AddSample(findPlace(then), {}, start + then);
        }
        const f32 x = client.GetPosition().x;
        if (frame > 30)
        {
            // The newest sample is 50 to 133 ms old, which at this speed is 0.25 to 0.67 behind
            // the true place. An object that merely waited for samples would miss this limit.
            ASSERT_NEAR(x, findPlace(time).x, 0.3f) << frame;
            // A normal step is 0.083 for each frame, so the speed may change by about a third of
            // that from one frame to the next.
            EXPECT_NEAR(x - last, step, 0.03f) << "a jerk after " << frame;
        }
        farthest = std::max(farthest, x);
        step = x - last;
        last = x;
    }
    EXPECT_NEAR(last, findPlace(3).x, 0.005f);
    EXPECT_LT(farthest, last + 0.1f) << "beyond the place where he stopped";

    // Nothing is shown behind a wall.
    client.GetInterpolator()->Reset();
    // No way is free at all, as directly in front of a wall, so the object may not pass the newest
    // sample, whose place is kept in last.
    client.GetInterpolator()->RunAhead([](const Vector3 &, const Vector3 &) { return Vector3(); }, false);
    for (u32 frame = 0; frame < 30; ++frame)
    {
        ++gFrameTimer.mFrameCounter;
        gFrameTimer.mGameClock += kFrame;
        if (frame % 6 == 0)
        {
            last = kSpeed * kFrame * f32(frame);
            client.GetInterpolator()->AddSample({last, 0, 0}, {}, gFrameTimer.mGameClock);
        }
        EXPECT_LE(client.GetPosition().x, last + 0.001f) << frame;
    }
    gFrameTimer = {};
}

// Goes through a chunk file, so the sets arrive the way a level brings them. The first one gets
// index 0, which the links and FireLinkSetByIndex use below.
static void LoadLinkSets(Span<const EventLinkSet> sets)
{
    StartEventLinks();
    ChunkFileWriter writer;
    WriteLinkSetsChunk(writer, sets);
    MemoryStream stream(writer.Finish());
    ASSERT_TRUE(ReadChunks(stream, "links"));
}

TEST_F(EntityCore, ClientHalfFollowsAnEntityThatItsOwnLinksSwitchBack)
{
    constexpr EntityId kId = 5000;
    const struct
    {
        u16 mEvent;
        MessageId mAnswer;
        bool mStays;
    } cases[] = {{EventActivated, MessageId::Deactivate, false},
                 {EventActivated, MessageId::Destroy, false},
                 {EventDeactivated, MessageId::Activate, true}};
    ASSERT_TRUE(RegisterEntityClass(kMirroredClass));
    for (const auto &test : cases)
    {
        EventLinkSet set;
        // The link is aimed at the entity that fires it, so its answer arrives while the entity is
        // still changing its state.
        set.AddLink(test.mAnswer, kId);
        LoadLinkSets({&set, 1});
        BaseEntity &entity = *CreateEntityOfClass(0x8030, kId);
        // Starts in the opposite state of the one it is switched to below, so that the switch
        // really fires the event.
        entity.SetEntityEnabled(test.mStays);
        ReplicateLiveEntities(GetLocalMachineId());
        const EventLinkRef link = {test.mEvent, 0};
        entity.SetEventLinks({&link, 1});

        entity.SetEntityEnabled(!test.mStays);
        UpdateEntities();
        // In the first two cases the entity is enabled and at once switched off or destroyed, so
        // no client half may remain. In the third it is disabled and at once enabled, so there
        // must be exactly one.
        EXPECT_EQ(GetClientObjectCount(), test.mStays ? 1u : 0u) << int(test.mAnswer);
        // Frees kId for the next case.
        TearDownWorld();
    }
    ClearEventLinks();
}

TEST_F(EntityCore, OnlyObjectsWithAPlaceAreMoved)
{
    const Quaternion quarterTurn = QuaternionFromAxisAngle({0, 1, 0}, 1.5707964f);
    MirroredClient placed(5000);
    ClientObject placeless(0x8030, 5001);
    // An object with a place, one without, and an id that nobody has. The call has to put up with
    // the last two and change only the first.
    for (const EntityId id : {5000, 5001, 5002})
    {
        EXPECT_EQ(FindPlacedObject(id), id == 5000 ? &placed : nullptr);
        PlaceObjectWithQuaternion(id, {1, 2, 3}, quarterTurn);
    }
    EXPECT_TRUE((placed.GetPosition() == Vector3{1, 2, 3}));
    // A quarter turn about the y axis makes forward point along x.
    EXPECT_NEAR(placed.GetOrientation().GetForward().x, 1, 1e-5f);
}

TEST_F(EntityCore, EntitiesDestroyedByMessagesLeaveNoTrace)
{
    constexpr EntityId kFirst = 5000;
    constexpr u32 kCount = 40;
    ASSERT_TRUE(RegisterEntityClass(kMirroredClass));
    EventLinkSet set;
    for (EntityId id = kFirst; id < kFirst + kCount; ++id)
    {
        // Firing this set from any of the objects destroys all 40, and each also gets a delayed
        // message that is still waiting when its receiver is gone.
        set.AddLink(MessageId::Destroy, id);
        set.AddLink(MessageId::Activate, id, 0.1f); // comes too late
        CreateEntityOfClass(0x8030, id)->ReapplyState();
    }
    LoadLinkSets({&set, 1});
    ReplicateLiveEntities(GetLocalMachineId());
    ASSERT_EQ(GetClientObjectCount(), kCount);

    u32 walked = 0;
    for (PlacedClientObject *client : WalkShownObjects())
    {
        ++walked;
        // Puts the object into one more list, which its destruction has to clean up too.
        client->JoinClientUpdateList();
        FireLinkSetByIndex(0, client->GetId());
        // Deletes the object that the walk is standing on, along with those it has yet to visit.
        // The walk must notice that and end, so only one step is counted.
        FlushDestroyQueue();
    }
    EXPECT_EQ(walked, 1u);
    // Longer than the delay of 0.1 s, so the waiting links fall due in this update and find
    // nobody.
    gFrameTimer.mScaledFrameTime = 0.2f;
    UpdateEntities();
    gFrameTimer = {};

    const EntityLists &lists = GetEntityLists();
    for (const EntityList *list : {&lists.mEntities,
                                   &lists.mUpdatedEntities,
                                   &lists.mClientObjects,
                                   &lists.mUpdatedClientObjects,
                                   &lists.mPlacedObjects,
                                   &lists.mShownObjects})
    {
        EXPECT_EQ(list->GetCount(), 0u);
    }
    // The delayed links and their messages have to be given back even though they reached no one.
    EXPECT_EQ(GetSyncTableCount() + GetDelayedLinkCount() + GetMessagesInUse(), 0u);
    ClearEventLinks();
}

TEST_F(EntityCore, ClientObjectIsShownWithoutReasonToHide)
{
    auto &client = *new MirroredClient(5000);
    const EntityList &shown = GetEntityLists().mShownObjects;
    EXPECT_TRUE(shown.Has(client));
    client.SetHiddenBit0(true);
    client.SetHiddenBit1(true);
    client.SetHiddenBit0(false);
    // Clearing one bit isn't enough while the other is set. Of the three calls only the first
    // changed what is seen, so one change is reported.
    EXPECT_FALSE(shown.Has(client));
    EXPECT_EQ(client.mVisibilityChanges, 1u);
    client.SetEntityEnabled(false);
    client.SetHiddenBit1(false);
    // Neither bit is set now, but a disabled object stays hidden. Enabling it removes the last
    // reason, which is the second change.
    EXPECT_FALSE(shown.Has(client));
    client.SetEntityEnabled(true);
    EXPECT_TRUE(shown.Has(client));
    EXPECT_EQ(client.mVisibilityChanges, 2u);
}
}
