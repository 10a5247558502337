/*
 * Checks that a saved level goes on exactly as if it had never been interrupted. A listener entity
 * notes numbered messages with their frames, and a level of timers, a counter, a timeline and a
 * looping graph sends to it. A test saves, plays on and turns the notes into text, then loads and
 * expects the same text again. A save is carried out in a frame after it was asked for, so a frame
 * is played before the checkpoint is looked at. Other tests compare whole levels, restore damaged
 * states and check when saves are allowed.
 */
#include "tests/flow/flow_fixture.h"

#include "core/console/registry.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/classes/logic/flow_graph_nodes.h"
#include "entity/classes/logic/timeline_trigger.h"
#include "entity/classes/physics/physics_constraint.h"
#include "entity/classes/places/start_point.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/core/logic_block.h"
#include "entity/messages/event_links.h"
#include "flow/checkpoint.h"
#include "flow/flow_steps.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "play/save_requests.h"
#include "resources/chunks/buffer_streams.h"
#include "tests/entity/flow_graph_records.h"

#include <random>
#include <set>

namespace Kovra
{
namespace
{
// The 7 entities of the level "Logic". Tests compare the entity count with 7, so adding one here
// changes them too.
constexpr EntityId kListener = 2000, kTimer = 2001, kTwin = 2002, kLateTimer = 2003, kCounter = 2004, kTimeline = 2005,
                   kGraph = 2006;

/// Logs which messages arrive in which frame.
class Listener : public LogicBlock
{
public:
    static constexpr u16 kClass = 0x803E;
    explicit Listener(EntityId id) : LogicBlock(kClass, id) {}
    bool HandleMessage(const EntityMessage &message) override
    {
        // Messages without a number aren't logged, but the answer is true for them as well.
        if (const auto *word = message.GetPayload<WordPayload>())
        {
            sHeard.push_back({gFrameTimer.mFrameCounter, word->mValue});
        }
        return true;
    }
    void Write(Stream &stream) const override
    {
        // The base part comes first. The ballast behind it isn't read back, since there is no Read
        // here; it is meant for saves that have to fail.
        LogicBlock::Write(stream);
        if (sCannotBeSaved)
        {
            stream.Fail("on purpose");
        }
        for (u32 i = 0; i < sBallast; ++i)
        {
            WriteStreamU32(stream, i);
        }
    }

    struct Heard
    {
        u32 mFrame;
        u32 mNumber;
    };
    // Static, so that the log outlives any single listener when the level is loaded again.
    static inline std::vector<Heard> sHeard;
    static inline u32 sBallast; // words
    static inline bool sCannotBeSaved;
};

class Crate : public LogicBlock
{
public:
    static constexpr u16 kClass = 0x803C;
    // The crate creates its body and destroys it in its destructor. WholeLevelComesBack ties two
    // such bodies together with a joint.
    explicit Crate(EntityId id) : LogicBlock(kClass, id), mBody(CreatePhysicsComponent(BodyKind::Free))
    {
        mBody->SetPhysicsBodyOwner(id);
    }
    ~Crate() override { DestroyPhysicsBody(mBody); }

private:
    PhysicsComponent *mBody;
};

class GraphEntity : public LogicBlock
{
public:
    static constexpr u16 kClass = 0x803D;
    explicit GraphEntity(EntityId id) : LogicBlock(kClass, id) { mGraph.SetFlowGraphOwner(id); }
    void Update() override { mGraph.UpdateFlowGraph(); }
    void Read(Stream &stream) override
    {
        // The base part, then the graph, in the same order as in Write. Otherwise the graph would
        // be read from the wrong place.
        LogicBlock::Read(stream);
        ReadRecord(stream, mGraph);
    }
    void Write(Stream &stream) const override
    {
        LogicBlock::Write(stream);
        WriteRecord(stream, mGraph);
    }

    FlowGraph mGraph;
};
}

class CheckpointTest : public FlowTest
{
protected:
    void SetUp() override
    {
        Start(false);
        StartEventLinks();
        // Levels name entity classes by number, so these must be registered before a level that
        // has them is loaded.
        static constexpr EntityClass kClasses[] = {
            {.mId = Listener::kClass, .mName = "Listener", .mCreate = CreateEntity<Listener>},
            {.mId = GraphEntity::kClass, .mName = "Graph", .mCreate = CreateEntity<GraphEntity>},
            {.mId = Crate::kClass, .mName = "Crate", .mCreate = CreateEntity<Crate>},
        };
        for (const EntityClass &entityClass : kClasses)
        {
            RegisterEntityClass(entityClass);
        }
        Listener::sHeard.clear();
        Listener::sBallast = 0;
        ASSERT_TRUE(ReachFrontEnd());
        WriteLogicLevel("Envs/Logic.pc");
    }

    void TearDown() override
    {
        Stop();
        ClearEventLinks();
        gMessageHooks = {};
        gEntityHooks = {};
        FlowTest::TearDown();
    }

    /// Set n sends n to the listener. Sets from 10 on do something else.
    static void WriteLinks(Stream &file)
    {
        std::vector<EventLinkSet> sets(12);
        for (u32 i = 0; i < 10; ++i)
        {
            sets[i].AddLink(MessageId::TriggerInput, kListener, WordPayload{i});
        }
        // Set 10 sends 10 at once and 11 after 0.53 seconds, and triggers the counter. Set 11
        // activates the late timer after 0.21 seconds. A save in between therefore has to keep
        // messages that are still on their way.
        sets[10].AddLink(MessageId::TriggerInput, kListener, WordPayload{10});
        sets[10].AddLink(MessageId::TriggerInput, kListener, WordPayload{11}, 0.53f);
        sets[10].AddLink(MessageId::Trigger, kCounter);
        sets[11].AddLink(MessageId::Activate, kLateTimer, 0.21f);
        WriteLinkSetsChunk(file, sets);
    }

    static void WriteTimer(Stream &file, EntityId id, f32 period, u16 linkSet, bool isActive)
    {
        auto *timer = new TimeTrigger(id);
        timer->mPeriod = timer->mRemaining = period;
        timer->mFlags = TimeTrigger::Repeats;
        const EventLinkRef link = {EventTriggered, linkSet};
        timer->SetEventLinks({&link, 1});
        timer->SetEntityEnabled(isActive);
        WriteEntityChunk(*timer, 0, file);
        delete timer;
    }

    /// Timers, counter, timeline and a looping flow graph, all of which send to the listener.
    static void WriteLogicLevel(const char *path)
    {
        ChunkFileWriter file;
        WriteLinks(file);
        auto *listener = new Listener(kListener);
        WriteEntityChunk(*listener, 0, file);
        delete listener;
        WriteTimer(file, kTimer, 0.31f, 10, true);
        // Both timers have the same period and fall due together. The order of their messages ends
        // up in the log, so a restore that swaps the two is noticed.
        WriteTimer(file, kTwin, 0.31f, 1, true);
        WriteTimer(file, kLateTimer, 0.17f, 2, false);

        auto *counter = new CountedTrigger(kCounter);
        ASSERT_TRUE(counter->mThresholds.ReserveArray(2));
        // The third number is the link set: 3 reaches the listener directly, while 11 activates
        // the late timer, which starts inactive and sends 2.
        counter->mThresholds.AppendToArray({1, 12, 3, CountedTrigger::Threshold::Armed});
        counter->mThresholds.AppendToArray({2, 9, 11, CountedTrigger::Threshold::Armed});
        WriteEntityChunk(*counter, 0, file);
        delete counter;

        auto *timeline = new TimelineTrigger(kTimeline);
        ASSERT_TRUE(timeline->mKeys.ReserveArray(2));
        timeline->mKeys.AppendToArray({1, 0.13f, 4, TimelineTrigger::Key::Enabled});
        timeline->mKeys.AppendToArray({2, 1.09f, 5, TimelineTrigger::Key::Enabled});
        timeline->mFlags = TimelineTrigger::Loops;
        WriteEntityChunk(*timeline, 0, file);
        delete timeline;

        const auto wait = [](f32 seconds, bool gameTime)
        {
            // The returned writer is called after this function has ended, so it takes the
            // arguments by value. What it writes must match what the node reads.
            return [=](Stream &stream)
            {
                WriteStreamF32(stream, 0);
                WriteStreamF32(stream, seconds);
                WriteStreamBool(stream, gameTime);
                WriteStreamBool(stream, false);
            };
        };
        const auto send = [](u16 set) { return [=](Stream &stream) { WriteStreamU16(stream, set); }; };
        // The nodes form a ring: 10 sends 6, 11 waits 1.43 seconds of game time, 12 sends 7, and
        // 13 waits 0.77 seconds and leads back to 10. A save can thus fall into either wait.
        const std::vector<u8> graph = ToBytes(Graph(
            {
                {"sendmessage", 10, {11}, send(6), false, 2},
                {"pausenode", 11, {12}, wait(1.43f, true)},
                {"sendmessage", 12, {13}, send(7)},
                {"pausenode", 13, {10}, wait(0.77f, false)},
            },
            10));
        auto *entity = new GraphEntity(kGraph);
        MemoryStream record(graph.data(), static_cast<u32>(graph.size()));
        ReadRecord(record, entity->mGraph);
        ASSERT_FALSE(record.HasFailed());
        WriteEntityChunk(*entity, 0, file);
        delete entity;

        const Span<const u8> data = file.Finish();
        ASSERT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
    }

    // When this returns, one frame of the new level has been played, which is why callers subtract
    // 1 from the frame counter.
    void Play(const char16_t *line)
    {
        RunConsoleLine(line);
        Frame();
        ASSERT_TRUE(ReachPlay()) << TakeStates();
    }

    void RunFrames(u32 count)
    {
        for (u32 i = 0; i < count; ++i)
        {
            Frame();
        }
    }

    /// Returns what the listener has received from frame `first` on, as "frame:number".
    static std::string TakeHeard(u32 first)
    {
        std::string text;
        for (const Listener::Heard &heard : Listener::sHeard)
        {
            // Frames count from `first`, so runs that start at different times give equal texts:
            // number 3 in frame 1005 becomes "5:3 " when `first` is 1000. Earlier messages are
            // left out, but the log is emptied of them too.
            text += heard.mFrame < first
                        ? ""
                        : std::to_string(heard.mFrame - first) + ":" + std::to_string(heard.mNumber) + " ";
        }
        Listener::sHeard.clear();
        return text;
    }
};

TEST_F(CheckpointTest, RunningLogicGoesOnAsIfNothingHadHappened)
{
    Play(u"Core.StartGame Logic");
    // By then delayed messages are under way, as the check below makes sure, so the save has
    // something to lose.
    RunFrames(133);
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    EXPECT_FALSE(HasCheckpoint());
    Frame();
    ASSERT_TRUE(HasCheckpoint());
    EXPECT_GT(GetDelayedLinkCount(), 0u);
    const u32 start = gFrameTimer.mFrameCounter;
    RunFrames(400);
    const std::string future = TakeHeard(start);
    // Each sender must have been heard, since two silent runs would be equal too. 0, 8 and 9 are
    // missing here because nothing in the level uses these sets.
    for (const char *number : {":1 ", ":2 ", ":3 ", ":4 ", ":5 ", ":6 ", ":7 ", ":10 ", ":11 "})
    {
        EXPECT_NE(future.find(number), std::string::npos) << number << "is never heard";
    }

    for (u32 restart = 0; restart < 3; ++restart)
    {
        // The load comes after 0, 70 and 140 more frames, so its result can't depend on where the
        // level happens to be.
        RunFrames(70 * restart);
        TakeStates();
        Play(u"Dravik2.Checkpoint.Load");
        EXPECT_EQ(TakeStates(), "9 10 4 6 7 8");
        const u32 newStart = gFrameTimer.mFrameCounter - 1; // the first frame has been played
        // With the frame already played that makes 400, as many as went into the expected text.
        RunFrames(399);
        EXPECT_EQ(TakeHeard(newStart), future) << "restart " << restart;
        EXPECT_EQ(GetEntityCount(), 7u);
    }
}

TEST_F(CheckpointTest, RestartBeginsTheLevelAgain)
{
    Play(u"Core.StartGame Logic");
    const u32 start = gFrameTimer.mFrameCounter - 1;
    RunFrames(200);
    const std::string beginning = TakeHeard(start);
    ASSERT_FALSE(beginning.empty());
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    Frame();
    ASSERT_TRUE(HasCheckpoint());

    // The last one asks for a checkpoint, but there is none any more.
    for (const char16_t *line : {u"Core.Restart", u"Core.Restart", u"Dravik2.Checkpoint.Load"})
    {
        TakeStates();
        Play(line);
        EXPECT_EQ(TakeStates(), "9 10 4 6 7 8");
        // A restart gives up the checkpoint, so from the first round on there is none.
        EXPECT_FALSE(HasCheckpoint());
        const u32 newStart = gFrameTimer.mFrameCounter - 1;
        RunFrames(200);
        EXPECT_EQ(TakeHeard(newStart), beginning);
    }
}

/// Returns all entities with everything they store, client halves and joints, one per line.
static std::string DescribeLevel()
{
    // The set sorts the lines, so the order in which entities are walked doesn't matter when two
    // descriptions are compared.
    std::set<std::string> lines;
    for (const BaseEntity *entity : WalkEntities())
    {
        MemoryStream stream;
        entity->Write(stream);
        std::string line = "entity " + std::to_string(entity->GetId()) + " of class " +
                           std::to_string(entity->GetClassId()) + (entity->IsActive() ? "" : ", inactive") + ":";
        // Physical objects have begun to fall, pickups have an age, and spawners wait. The others are as the level has
        // them.
        constexpr u16 kPhysicalObject = 2, kSpawnController = 89, kSpawnPoint = 90, kPickup = 92;
        const bool hasChanged = entity->IsKindOf(kPhysicalObject) || entity->IsKindOf(kPickup) ||
                                entity->IsKindOf(kSpawnController) || entity->IsKindOf(kSpawnPoint);
        line += " " + std::to_string(stream.GetData().mCount) + " bytes";
        // For the changing kinds the size is all that is compared; for the others each byte is.
        for (u32 i = 0; i < stream.GetData().mCount && !hasChanged; ++i)
        {
            line += " " + std::to_string(stream.GetData()[i]);
        }
        lines.insert(line);
    }
    for (const ClientObject *client : WalkClientObjects())
    {
        lines.insert("client " + std::to_string(client->GetId()) + " of class " + std::to_string(client->GetClassId()) +
                     (client->IsActive() ? "" : ", inactive"));
    }
    std::string text;
    for (const std::string &line : lines)
    {
        text += line + "\n";
    }
    for (const PhysicsConstraint *constraint : GetPhysicsConstraints())
    {
        text += constraint->IsJointReady() && constraint->FindJointRecord()->mIsActive ? "joint\n" : "loose joint\n";
    }
    return text;
}

TEST_F(CheckpointTest, WholeLevelComesBack)
{
    // One entity of every class, and things that only some levels have: joints, and records for only one half of an
    // entity.
    constexpr EntityId kLamp = 4000, kBeam = 4001, kHalf = 4100;
    ChunkFileWriter file;
    EntityId id = 3000;
    u32 classes = 0;
    // The counter has 32 bits, since one of 16 bits would wrap to 0 before it reached 0x10000 and
    // the loop would never end. Numbers without a registered class give null and use up no id.
    for (u32 classId = 1; classId < 0x10000; ++classId)
    {
        const bool isSaved = classId != CountingEntity::kClass;
        BaseEntity *entity = isSaved ? CreateEntityOfClass(static_cast<u16>(classId), id) : nullptr;
        if (entity)
        {
            WriteEntityChunk(*entity, 0, file);
            delete entity;
            ++id;
            ++classes;
        }
    }
    for (const EntityId object : {kLamp, kBeam})
    {
        auto *entity = new Crate(object);
        WriteEntityChunk(*entity, 0, file);
        delete entity;
    }
    auto *constraint = new TwoBodyConstraint(kBeam + 1);
    constraint->mObjects[0] = kLamp;
    constraint->mObjects[1] = kBeam;
    constraint->AttachJointAtTransform({1, 2, 3}, {});
    WriteEntityChunk(*constraint, 0, file);
    delete constraint;
    // Each flag leaves one half out of the record, and is added to the id so that the two points
    // stay apart.
    for (const u32 flags : {RecordHasNoEntity, RecordHasNoClient})
    {
        auto *point = new StartPoint(kHalf + flags);
        WriteEntityChunk(*point, flags, file);
        delete point;
    }
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile("Envs/Whole.pc", data.mData, data.mCount));

    gFrameTimer.mTimeScale = 0; // nothing moves
    Play(u"Core.StartGame Whole");
    const std::string level = DescribeLevel();
    EXPECT_TRUE(!FindEntity(kHalf + RecordHasNoEntity) && FindClientObject(kHalf + RecordHasNoEntity));
    EXPECT_TRUE(FindEntity(kHalf + RecordHasNoClient) && !FindClientObject(kHalf + RecordHasNoClient));
    // The line break in front keeps "loose joint" from matching.
    EXPECT_NE(level.find("\njoint"), std::string::npos);
    // The comparisons mean little for an empty level, so at least 21 classes must have been
    // created.
    EXPECT_GT(classes, 20u);
    Play(u"Core.Restart");
    EXPECT_EQ(DescribeLevel(), level);
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    Frame();
    ASSERT_TRUE(HasCheckpoint());
    Play(u"Dravik2.Checkpoint.Load");
    EXPECT_EQ(DescribeLevel(), level);
    gFrameTimer.mTimeScale = 1;
}

TEST_F(CheckpointTest, FailedSaveLeavesTheLastCheckpoint)
{
    Play(u"Core.StartGame Logic");
    RunFrames(100);
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    Frame();
    const u32 start = gFrameTimer.mFrameCounter;
    const Span<const u8> data = GetCheckpointBuffer().GetData();
    // Taken as a copy, because the span only points into the game's buffer.
    const std::vector<u8> saved(data.begin(), data.end());
    RunFrames(100);
    const std::string future = TakeHeard(start);

    // So many words of 4 bytes fill the limit alone, and together with the rest of the level the
    // state is too large.
    Listener::sBallast = kLargestCheckpoint / 4;
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    Frame();
    Listener::sBallast = 0;
    EXPECT_TRUE(ConsoleSays("The checkpoint can't be saved"));
    const Span<const u8> after = GetCheckpointBuffer().GetData();
    EXPECT_EQ(std::vector<u8>(after.begin(), after.end()), saved);
    Play(u"Dravik2.Checkpoint.Load");
    const u32 newStart = gFrameTimer.mFrameCounter - 1;
    RunFrames(99);
    EXPECT_EQ(TakeHeard(newStart), future);
}

TEST_F(CheckpointTest, CheckpointIsGoodWithoutTheLevelsStart)
{
    // While play begins, the listener makes its stream fail, so the state of the level's start
    // can't be kept. After that, saves work again.
    Listener::sCannotBeSaved = true;
    Play(u"Core.StartGame Logic");
    Listener::sCannotBeSaved = false;
    RunFrames(100);
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    Frame();
    const u32 start = gFrameTimer.mFrameCounter;
    RunFrames(100);
    const std::string future = TakeHeard(start);
    for (u32 restart = 0; restart < 2; ++restart)
    {
        TakeStates();
        Play(u"Dravik2.Checkpoint.Load");
        EXPECT_EQ(TakeStates(), "9 10 4 6 7 8");
        const u32 newStart = gFrameTimer.mFrameCounter - 1;
        RunFrames(99);
        EXPECT_EQ(TakeHeard(newStart), future);
    }
    TakeStates();
    Play(u"Core.Restart");
    EXPECT_EQ(TakeStates(), "12 Y 0 1 3 4 6 7 8") << "the beginning comes from the files";
    EXPECT_FALSE(HasCheckpoint());
}

TEST_F(CheckpointTest, SavesWhenTheGameAllowsIt)
{
    Play(u"Core.StartGame Logic");
    // The request isn't lost while the game is paused or the level is complete. It waits, and the
    // first frame without either carries it out.
    EntityMessage *request = CreateEntityMessage(MessageId::RequestCheckpoint);
    request->mAddress = ToGameSystem;
    gFrameTimer.mPaused = true;
    PostEntityMessage(request);
    RunFrames(3);
    EXPECT_FALSE(HasCheckpoint());
    gFrameTimer.mPaused = false;
    SetLevelComplete(true);
    RunFrames(3);
    EXPECT_FALSE(HasCheckpoint());
    SetLevelComplete(false);
    Frame();
    EXPECT_TRUE(HasCheckpoint());
    EXPECT_TRUE(*FindConsoleVariable(u"FrontEnd.InGame.Pause.DoesCheckpointSaveExist")->mStorage.mBool);
}

TEST_F(CheckpointTest, CampaignGoesOnFromItsCheckpoint)
{
    WriteLogicLevel("Envs/Other.pc");
    // A checkpoint is continued if it was saved in a campaign and the same level is started. The
    // second and third case each break one of these conditions.
    const struct
    {
        const char16_t *mLine;
        bool mIsMultiplayer;
        bool mGoesOn;
    } cases[] = {
        {u"Core.StartGame Logic", false, true},
        {u"Core.StartGame Other", false, false},
        {u"Core.StartGame Logic", true, false}, // is forgotten with the match
    };
    for (const auto &test : cases)
    {
        gGameSettings.mIsCampaign = !test.mIsMultiplayer;
        Play(u"Core.StartGame Logic");
        RunFrames(100);
        RunConsoleLine(u"Dravik2.Checkpoint.Save");
        Frame();
        ASSERT_TRUE(HasCheckpoint());
        const u32 start = gFrameTimer.mFrameCounter;
        RunFrames(100);
        const std::string future = TakeHeard(start);
        RunConsoleLine(u"Core.Quit");
        ASSERT_TRUE(ReachFrontEnd());

        gGameSettings.mIsCampaign = true;
        ContinueFromCheckpoint();
        Play(test.mLine);
        // The wish to continue is used up by one start, whether or not it could be met.
        EXPECT_FALSE(IsContinuingFromCheckpoint());
        EXPECT_EQ(HasCheckpoint(), test.mGoesOn);
        Frame();
        Frame();
        ASSERT_TRUE(ReachPlay());
        // With a restore, one frame of the restored level has been played by now. Without one,
        // three frames count: the one in Play and the two above.
        const u32 newStart = gFrameTimer.mFrameCounter - (test.mGoesOn ? 1 : 3);
        RunFrames(99);
        EXPECT_EQ(TakeHeard(newStart) == future, test.mGoesOn);
        RunConsoleLine(u"Core.Quit");
        ASSERT_TRUE(ReachFrontEnd());
    }
}

TEST_F(CheckpointTest, DamagedStatesAreRefused)
{
    Play(u"Core.StartGame Logic");
    RunFrames(133);
    RunConsoleLine(u"Dravik2.Checkpoint.Save");
    Frame();
    FixedBufferStream &buffer = GetCheckpointBuffer();
    const Span<const u8> data = buffer.GetData();
    const std::vector<u8> saved(data.begin(), data.end());
    const auto set = [&buffer](const std::vector<u8> &bytes, u32 size)
    {
        buffer.Reset(false);
        ASSERT_TRUE(buffer.Write(bytes.data(), size));
    };

    // Missing data is noticed before the world is changed.
    const u32 entities = GetEntityCount();
    // Tries each length from 1 byte to 17 less than the whole; of 1000 bytes the last try would
    // have 983.
    for (u32 size = 1; size + 16 < saved.size(); ++size)
    {
        set(saved, size);
        ASSERT_FALSE(RestoreLevel(true)) << size;
        ASSERT_EQ(GetEntityCount(), entities);
    }
    // Wrong bytes can create other entities, but must do no harm.
    std::mt19937 random(7);
    u32 restored = 0;
    for (u32 run = 0; run < 3000; ++run)
    {
        std::vector<u8> bytes = saved;
        // Run 0 changes up to 1 byte, run 3 up to 4, and run 4 starts again with 1. Each third run
        // writes 0xFF, the others random values. The seed is fixed, so a failure can be repeated.
        for (u32 i = 0; i <= run % 4; ++i)
        {
            bytes[random() % bytes.size()] = static_cast<u8>(run % 3 == 0 ? 0xFF : random());
        }
        set(bytes, static_cast<u32>(bytes.size()));
        // An accepted state is also started and updated twice, so that wrong contents are really
        // used.
        if (RestoreLevel(true))
        {
            ++restored;
            StartWorld();
            UpdateEntities();
            UpdateEntities();
        }
    }
    // Both outcomes must occur, or the loop would test just one of them.
    EXPECT_GT(restored, 500u);
    EXPECT_LT(restored, 3000u);

    set(saved, 100);
    // 100 bytes are too few, so the game gives up the level and goes back to the menus without
    // entities. A new game must still start from there.
    RunConsoleLine(u"Dravik2.Checkpoint.Load");
    ASSERT_TRUE(ReachFrontEnd());
    EXPECT_TRUE(ConsoleSays("The saved state of the level is damaged"));
    EXPECT_TRUE(TakeLevelFailure()) << "the menus tell it";
    EXPECT_EQ(GetEntityCount(), 0u);
    Play(u"Core.StartGame Logic");
    EXPECT_EQ(GetEntityCount(), 7u);
}

TEST(SaveRequests, OneIsDoneInEachFrame)
{
    static std::string sDone;
    sDone.clear();
    gGameSettings = {};
    SetSaveRequestHandler(SaveRequest::LoadCheckpoint, [] { sDone += "load "; });
    SetSaveRequestHandler(SaveRequest::ReadCheckpoint, [] { sDone += "read "; });
    EXPECT_TRUE(PostSaveRequest(SaveRequest::LoadCheckpoint));
    // One request is still waiting, so a second one is refused.
    EXPECT_FALSE(PostSaveRequest(SaveRequest::StoreProfile));
    gGameSettings.mIsBenchmark = true;
    UpdateProfileSaves();
    EXPECT_EQ(sDone, "");
    gGameSettings.mIsBenchmark = false;
    // The benchmark held the request back but didn't drop it.
    UpdateProfileSaves();
    EXPECT_EQ(sDone, "load ");
    // Loading is followed by reading without another post. After that nothing is left to do.
    UpdateProfileSaves();
    EXPECT_EQ(sDone, "load read ");
    UpdateProfileSaves();
    EXPECT_EQ(sDone, "load read ");
    EXPECT_TRUE(PostSaveRequest(SaveRequest::StoreProfile));
    UpdateProfileSaves(); // nobody does it
    // A request without a handler is dropped, so it can't block later ones.
    EXPECT_EQ(GetSaveRequest(), SaveRequest::None);
    // The handlers are global and would otherwise stay set after this test.
    SetSaveRequestHandler(SaveRequest::LoadCheckpoint, nullptr);
    SetSaveRequestHandler(SaveRequest::ReadCheckpoint, nullptr);
}
}
