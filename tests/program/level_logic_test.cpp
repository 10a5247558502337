// Things that level designers connect, from the level's file to the console, in the real program.

#include "audio/dialogue/dialogue_data.h"
#include "core/console/registry.h"
#include "entity/classes/logic/console_var.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/classes/logic/dialogue_controller.h"
#include "entity/classes/nodes/node.h"
#include "entity/classes/places/start_point.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "platform/files/files.h"
#include "play/subtitle.h"
#include "render/core/passes.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/entity/flow_graph_records.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
namespace
{
constexpr EntityId kTimer = 2000, kCounter = 2001, kGate = 2002, kJudge = 2003, kVisitor = 2004, kSeconds = 2005,
                   kVerdict = 2006, kStart = 2007, kTalk = 2008, kFog = 2009;
constexpr Vector3 kInside = {1, 0, 48}, kOutside = {0, 0, 0};
constexpr i32 kOpeningTime = 8; // seconds
constexpr i32 kUndecided = 0, kTooEarly = 1, kWelcome = 2, kAllSaid = 3;

enum LinkSet : u16
{
    CountSecond,
    AskJudge,
    SayTooEarly,
    SayWelcome,
    EndTalk,
    LinkSetCount,
};
}

/// Writes the entity, and deletes it.
static void WriteEntity(Stream &file, BaseEntity *entity, u16 triggeredLinks = kNoLinkSet)
{
    ASSERT_NE(entity, nullptr);
    const EventLinkRef link = {EventTriggered, triggeredLinks};
    entity->SetEventLinks({&link, 1});
    WriteEntityChunk(*entity, 0, file);
    delete entity;
}

static void WriteVariable(Stream &file, EntityId id, const char *name, EntityId source)
{
    auto *variable = new ConsoleVar(id);
    variable->mName.AssignText(name);
    variable->mType = Var::Type::Int;
    variable->mSource = source;
    WriteEntity(file, variable);
}

/// Writes a flow graph that waits for a second, then checks the counter.
static void WriteJudge(Stream &file)
{
    constexpr NameHash kCount = 0x8B66641A;
    const Record isOpen = Operator(OpGreaterOrEqual, {Property(1, kCounter, kCount), Constant(f32{kOpeningTime})});
    const std::vector<u8> bytes = ToBytes(Block(Graph(
        {Wait(10, 1, 11), Branch(11, isOpen, {12, 13}), FireLinks(12, SayTooEarly, 1), FireLinks(13, SayWelcome, 1)},
        10)));
    MemoryStream record(bytes.data(), static_cast<u32>(bytes.size()));
    WriteEntity(file, CreateEntityFromStream(kFlowGraphBlock, kJudge, record));
}

/// Writes a talk of two of the game's lines. The second one follows automatically.
static void WriteTalk(Stream &file)
{
    DialogueEvent talk;
    talk.mSelection = DialogueEvent::Selection::All;
    auto *controller = new DialogueController(kTalk);
    controller->mEvent = HashName("Gate.Talk");
    for (const char *name : {"Opening.Dark", "Opening.Part"})
    {
        const bool isLast = talk.mEntries.GetCount() == 1;
        talk.mEntries.GrowAndAppend({.mLine = HashName(name)});
        controller->mLines.GrowAndAppend({.mLine = HashName(name),
                                          .mDelay = 0.5f,
                                          .mEndLinkSet = isLast ? u16(EndTalk) : kNoLinkSet,
                                          .mIsFollowed = !isLast});
    }
    WriteDialogueEvent(file, "Gate.Talk", talk);
    WriteEntity(file, controller);
}

/// A timer counts seconds. When the visitor steps into the gate, a flow graph decides whether it is open yet.
static void WriteLevel(const std::string &path)
{
    ChunkFileWriter file;
    EventLinkSet sets[LinkSetCount];
    sets[CountSecond].AddLink(MessageId::Trigger, kCounter);
    sets[AskJudge].AddLink(MessageId::Trigger, kJudge);
    sets[SayTooEarly].AddLink(MessageId::SetConsoleVariable, kVerdict, ConsoleValuePayload{0, {}, kTooEarly});
    sets[SayTooEarly].AddLink(MessageId::SetConsoleVariable, kFog, ConsoleValuePayload{});
    sets[SayWelcome].AddLink(MessageId::SetConsoleVariable, kVerdict, ConsoleValuePayload{0, {}, kWelcome}, 0.5f);
    sets[EndTalk].AddLink(MessageId::SetConsoleVariable, kVerdict, ConsoleValuePayload{0, {}, kAllSaid});
    WriteLinkSetsChunk(file, sets);

    auto *timer = new TimeTrigger(kTimer);
    timer->mPeriod = timer->mRemaining = 1;
    timer->mFlags = TimeTrigger::Repeats;
    WriteEntity(file, timer, CountSecond);
    WriteEntity(file, new CountedTrigger(kCounter));

    auto *gate = new VolumeTrigger(kGate);
    gate->mVolume.AddShape(new VolumeSphere({0, 0, 50}, 5));
    gate->mModes = VolumeTrigger::kNamedEntity;
    gate->mFilter = kVisitor;
    gate->mTriggerFlags = 0;
    WriteEntity(file, gate, AskJudge);
    WriteEntity(file, new Node(kVisitor));

    WriteEntity(file, new StartPoint(kStart));
    WriteJudge(file);
    WriteTalk(file);
    WriteVariable(file, kSeconds, "Level.Seconds", kCounter);
    WriteVariable(file, kVerdict, "Level.Verdict", kNoEntity);
    WriteVariable(file, kFog, "Render.Enable.Fog", kNoEntity);
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile(path.c_str(), data.mData, data.mCount));
}

/// Returns -1 if there is no such variable.
static i32 ReadVariable(const char16_t *name)
{
    const Var *variable = FindConsoleVariable(name);
    return variable ? *variable->mStorage.mInt : -1;
}

static void MoveVisitor(const Vector3 &position)
{
    static_cast<Node *>(FindEntity(kVisitor))->mPosition = position;
}

/// Removes the player, who would fall and die, because there is no ground.
static void RemovePlayer(GameDriver &game)
{
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Play && FindLocalPlayerActor(); }));
    DestroyEntityAndNotify(*FindActor(FindLocalPlayerActor()->GetId()));
}

TEST(LevelLogic, TimerVolumeAndFlowGraphEndInAConsoleVariable)
{
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    GameDriver game({.mWidth = 320, .mHeight = 180, .mDataFolder = folder.GetPath(), .mDrawsWorld = false});
    ASSERT_TRUE(game.ReachFrontEnd());
    WriteLevel(folder.GetPath() + "/Envs/Gate.pc");
    ASSERT_TRUE(game.StartLevel("Gate"));
    RemovePlayer(game);

    const i32 seconds = ReadVariable(u"Level.Seconds");
    game.Wait(2);
    EXPECT_NEAR(ReadVariable(u"Level.Seconds"), seconds + 2, 1);
    EXPECT_EQ(ReadVariable(u"Level.Verdict"), kUndecided);

    MoveVisitor(kInside);
    game.Wait(1.6f);
    EXPECT_EQ(ReadVariable(u"Level.Verdict"), kTooEarly);
    EXPECT_FALSE(IsRenderFeatureOn(RenderFeature::Fog));
    MoveVisitor(kOutside);
    ASSERT_TRUE(game.WaitUntil([] { return ReadVariable(u"Level.Seconds") == kOpeningTime; }));
    EXPECT_EQ(ReadVariable(u"Level.Verdict"), kTooEarly);

    // A checkpoint while the graph thinks
    MoveVisitor(kInside);
    game.Wait(0.4f);
    RequestCheckpointSave();
    game.Wait(2);
    EXPECT_EQ(ReadVariable(u"Level.Verdict"), kWelcome);
    game.Wait(3);

    ASSERT_TRUE(RestartFromCheckpoint(true));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() != LevelState::Play; }));
    ASSERT_TRUE(game.WaitUntil([] { return ReadVariable(u"Level.Seconds") == kOpeningTime; }));
    EXPECT_EQ(ReadVariable(u"Level.Verdict"), kTooEarly);
    EXPECT_TRUE(game.WaitUntil([] { return ReadVariable(u"Level.Verdict") == kWelcome; }));

    // A checkpoint in the middle of a talk.
    RemovePlayer(game);
    EntityMessage *start = CreateEntityMessage(MessageId::Trigger);
    start->mAddress = kTalk;
    PostEntityMessage(start);
    const auto isSaid = [](const char16_t *part)
    { return std::u16string(GetSubtitle()).find(part) != std::u16string::npos; };
    EXPECT_TRUE(game.WaitUntil([&] { return isSaid(u"Dark since Sunday"); }));
    EXPECT_TRUE(game.WaitUntil([&] { return isSaid(u"on the road"); }));
    ASSERT_TRUE(SaveCheckpoint() && RestartFromCheckpoint(true));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() != LevelState::Play; }));
    RemovePlayer(game);
    EXPECT_TRUE(game.WaitUntil([&] { return isSaid(u"on the road"); })) << "it begins anew";
    EXPECT_TRUE(game.WaitUntil([] { return ReadVariable(u"Level.Verdict") == kAllSaid; }));

    ASSERT_TRUE(game.Run("Core.Quit") && game.ReachFrontEnd());
    EXPECT_EQ(FindConsoleVariable(u"Level.Verdict"), nullptr);
    EXPECT_TRUE(IsRenderFeatureOn(RenderFeature::Fog)) << "what belongs to the program is as before";
    EXPECT_EQ(game.TakeOutput(), "");
}
}
