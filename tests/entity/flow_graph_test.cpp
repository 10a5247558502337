#include "core/time/frame_timer.h"
#include "entity/classes/logic/flow_graph_dialogue.h"
#include "entity/classes/logic/flow_graph_nodes.h"
#include "entity/core/entity_record.h"
#include "entity/messages/system_messages.h"
#include "entity/values/variable_set.h"
#include "tests/entity/flow_graph_records.h"
#include "tests/entity/logic_fixture.h"

namespace Kovra
{
static constexpr EntityId kBlock = 5'000'000;
static constexpr u16 kDialogueGraph = 93;

static NodeRecord Switch(u32 id, const std::vector<std::pair<Record, u32>> &cases, bool hasDefault)
{
    return {"switchnode",
            id,
            {},
            [=](Stream &stream)
            {
                WriteStreamU32(stream, static_cast<u32>(cases.size()));
                for (const auto &[condition, target] : cases)
                {
                    Slot(condition)(stream);
                    WriteStreamU32(stream, target);
                }
                WriteStreamBool(stream, hasDefault);
            }};
}

static NodeRecord Choose(u32 id, const std::vector<f32> &weights, std::vector<u32> links)
{
    return {"randomnode",
            id,
            links,
            [=](Stream &stream)
            {
                WriteStreamU32(stream, static_cast<u32>(weights.size()));
                for (const f32 weight : weights)
                {
                    WriteStreamF32(stream, weight);
                }
            }};
}

static NodeRecord Inner(u32 id, const Record &graph, u32 next)
{
    return {"flowgraphnode", id, {next}, graph};
}

static std::vector<u32> sFired; // link sets

namespace
{
class FlowGraphs : public LogicTest
{
protected:
    void SetUp() override
    {
        LogicTest::SetUp();
        sFired.clear();
        LoadNumberedLinks(256);
        sOnHeard = [](const EntityMessage &message)
        {
            EXPECT_EQ(message.mSecondId, kBlock);
            sFired.push_back(message.GetPayload<WordPayload>()->mValue);
        };
    }
    void TearDown() override
    {
        gFlowGraphHooks = {};
        SetEngineMessageHandler(MessageId::StartGameLine, nullptr);
        SetEngineMessageHandler(MessageId::StopGameLine, nullptr);
        LogicTest::TearDown();
    }

    static void Send(MessageId id, u32 word = 0)
    {
        EntityMessage *message = CreateEntityMessage(id, WordPayload{word});
        message->mAddress = kBlock;
        PostEntityMessage(message);
    }

    static void RunFrames(u32 count, f32 seconds = 0)
    {
        for (u32 i = 0; i < count; ++i)
        {
            gFrameTimer.mScaledTime += seconds / static_cast<f32>(count);
            UpdateEntities();
        }
    }

    /// Loads a block with this graph from its record.
    static BaseEntity *Load(const Record &record, u16 classId = kFlowGraphBlock, EntityId id = kBlock)
    {
        const std::vector<u8> bytes = ToBytes(record);
        EXPECT_TRUE(InstantiateLevelEntity(0, id, classId, bytes));
        ReapplyAllEntityStates();
        return FindEntity(id);
    }

    /// The link sets that a graph fires from start to end.
    static std::vector<u32> Run(const std::vector<NodeRecord> &nodes, u32 first)
    {
        BaseEntity *block = Load(Block(Graph(nodes, first)));
        sFired.clear();
        Send(MessageId::Trigger);
        RunFrames(10);
        block->MarkForDestroy();
        FlushDestroyQueue();
        return sFired;
    }
};
}

TEST_F(FlowGraphs, ARecordDecidesAndFiresLinks)
{
    const Record isOpen = Property(2, kNoEntity, kOpen);
    Load(Block(
        Graph({Wait(10, 2, 11), Branch(11, isOpen, {12, 13}), FireLinks(12, 100, 1), FireLinks(13, 200, 1)}, 10)));
    Send(MessageId::Trigger);
    RunFrames(1);
    RunFrames(10, 1.9f);
    EXPECT_TRUE(sFired.empty());
    RunFrames(10, 0.2f);
    EXPECT_EQ(sFired, std::vector<u32>{100});

    Send(MessageId::SetInputOn, kOpen);
    Send(MessageId::SetInputOn, 12345); // which it doesn't have
    Send(MessageId::Trigger);
    RunFrames(30, 2.5f);
    EXPECT_EQ(sFired, (std::vector<u32>{100, 200}));
}

TEST_F(FlowGraphs, NodesChooseTheirWay)
{
    const auto fire = [](std::vector<NodeRecord> nodes)
    {
        for (u32 i = 0; i < 3; ++i)
        {
            nodes.push_back(FireLinks(20 + i, static_cast<u16>(i), 1));
        }
        return Run(nodes, 10);
    };
    using Fired = std::vector<u32>;
    EXPECT_EQ(fire({Branch(10, Constant(true), {20, 21})}), Fired{1});
    EXPECT_EQ(fire({Branch(10, Constant(false), {20, 21})}), Fired{0});
    EXPECT_EQ(fire({Branch(10, Constant(1.0f), {20, 21})}), Fired{0});
    EXPECT_EQ(fire({Branch(10, nullptr, {20, 21})}), Fired{0});
    EXPECT_EQ(fire({Branch(10, Constant(true), {20, 21}, true)}), Fired{0});
    EXPECT_EQ(fire({Branch(10, Constant(false), {20, 21}, true)}), Fired{1});
    EXPECT_EQ(fire({Branch(10, Constant(true), {20})}), Fired{}) << "there is no second link";

    const Record yes = Constant(true), no = Constant(false);
    EXPECT_EQ(fire({Switch(10, {{no, 20}, {yes, 21}, {yes, 22}}, false)}), Fired{1});
    EXPECT_EQ(fire({Switch(10, {{no, 20}, {no, 21}, {no, 22}}, true)}), Fired{2});
    EXPECT_EQ(fire({Switch(10, {{no, 20}, {no, 21}, {no, 22}}, false)}), Fired{});

    // Nodes without a step of their own are passed through at once.
    EXPECT_EQ(fire({{"RelayNode", 10, {11}, nullptr, true}, {"RelayNode", 11, {21}, nullptr, true}}), Fired{1});

    u32 counts[3] = {};
    for (u32 i = 0; i < 2000; ++i)
    {
        const Fired fired = fire({Choose(10, {1, 0, 3}, {20, 21, 22})});
        ASSERT_EQ(fired.size(), 1u);
        ++counts[fired[0]];
    }
    EXPECT_EQ(counts[1], 0u);
    EXPECT_NEAR(counts[0], 500, 100);
    EXPECT_EQ(fire({Choose(10, {0, 0}, {21, 20})}), Fired{1}) << "without weights the first one";
}

TEST_F(FlowGraphs, VariablesAreSharedWithGraphsInside)
{
    VariableSet counter(5);
    counter.InsertVariable(6, MakeIntValue(0), "count");
    const auto saveCounter = [&](Stream &stream) { counter.SaveVariableSet(stream); };
    const Record increment =
        Operator(OpAssign, {Variable(5, 6), Operator(OpAdd, {Variable(5, 6), Constant(MakeIntValue(1))})});
    const NodeRecord step = {"EvaluateNode", 10, {1}, Slot(increment)};
    const Record isThree = Operator(OpEqual, {Variable(5, 6), Constant(MakeIntValue(3))});
    Load(Block(Graph(
        {Inner(20, Graph({step}, 10), 21), Branch(21, isThree, {20, 22}), FireLinks(22, 7, 1)}, 20, saveCounter)));
    Send(MessageId::Trigger);
    RunFrames(4);
    EXPECT_TRUE(sFired.empty());
    RunFrames(20);
    EXPECT_EQ(sFired, std::vector<u32>{7});
}

TEST_F(FlowGraphs, PausedGraphsGoOnWhereTheyWere)
{
    const Record inner = Graph({FireLinks(10, 1, 11), Wait(11, 0, 12, true), FireLinks(12, 2, 1)}, 10);
    Load(Block(Graph({Inner(20, inner, 21), FireLinks(21, 3, 1)}, 20)));
    using Fired = std::vector<u32>;
    Send(MessageId::PauseFlowGraph); // it doesn't run
    Send(MessageId::Trigger);
    RunFrames(10);
    EXPECT_EQ(sFired, Fired{1});
    Send(MessageId::Trigger);
    Send(MessageId::PauseFlowGraph);
    RunFrames(10);
    EXPECT_EQ(sFired, Fired{1});
    Send(MessageId::Trigger);
    RunFrames(10);
    EXPECT_EQ(sFired, (Fired{1, 2, 3}));

    Send(MessageId::Trigger);
    Send(MessageId::Untrigger);
    RunFrames(10);
    EXPECT_EQ(sFired, (Fired{1, 2, 3}));
}

TEST_F(FlowGraphs, ALinkMayStartTheGraphAnew)
{
    static u32 sRounds;
    sRounds = 0;
    sOnHeard = [](const EntityMessage &message)
    {
        sFired.push_back(message.GetPayload<WordPayload>()->mValue);
        if (++sRounds < 3)
        {
            Send(MessageId::Trigger);
        }
    };
    Load(Block(Graph({FireLinks(10, 1, 11), FireLinks(11, 2, 1)}, 10)));
    Send(MessageId::Trigger);
    RunFrames(20);
    EXPECT_EQ(sFired, (std::vector<u32>{1, 1, 1, 2}));
}

static std::vector<u8> Write(const BaseEntity &entity)
{
    return ToBytes([&](Stream &stream) { entity.Write(stream); });
}

TEST_F(FlowGraphs, ASavedGraphGoesOn)
{
    const Record inner = Graph({Wait(10, 1, 11), FireLinks(11, 1, 1)}, 10);
    const Record whole = Block(Graph({Inner(20, inner, 21),
                                      Switch(21, {{Constant(true), 22}, {nullptr, 1}}, true),
                                      Choose(22, {1}, {23}),
                                      Branch(23, Constant(true), {1, 24}),
                                      {"EvaluateNode", 24, {25}, Slot(nullptr)},
                                      {"RelayNode", 25, {26}, nullptr, true},
                                      FireLinks(26, 2, 1)},
                                     20));
    BaseEntity *block = Load(whole);
    EXPECT_EQ(Write(*block), ToBytes(whole));
    Send(MessageId::Trigger);
    RunFrames(5, 0.5f);
    const std::vector<u8> saved = Write(*block);
    EXPECT_NE(saved, ToBytes(whole));
    block->MarkForDestroy();
    FlushDestroyQueue();

    block = Load([&](Stream &stream) { WriteStreamBytes(stream, static_cast<u32>(saved.size()), saved.data()); });
    EXPECT_EQ(Write(*block), saved);
    EXPECT_TRUE(sFired.empty());
    RunFrames(30, 0.8f);
    EXPECT_EQ(sFired, (std::vector<u32>{1, 2}));
}

TEST_F(FlowGraphs, DamagedGraphsAreRefusedWhole)
{
    Record deep = Graph({}, 1);
    for (u32 i = 0; i < 200; ++i)
    {
        deep = Graph({Inner(10, deep, 1)}, 10);
    }
    const auto pass = [](u32 id, u32 next) { return NodeRecord{"RelayNode", id, {next}, nullptr, true}; };
    const struct
    {
        const char *mWhat;
        Record mGraph;
    } cases[] = {
        {"unknown node", Graph({{"coffeenode", 10, {1}}}, 10)},
        {"unknown operator", Graph({Branch(10, Operator(1234), {1})}, 10)},
        {"unknown operator in a graph inside", Graph({Inner(10, Graph({Branch(10, Operator(1234), {1})}, 10), 1)}, 10)},
        {"too deep", deep},
        {"a circle of one", Graph({pass(10, 10)}, 10)},
        {"a circle behind others", Graph({pass(10, 11), pass(11, 12), pass(12, 13), pass(13, 11)}, 10)},
        {"newer version", Words({1, 0, 0, 0, 0})},
        {"nodes that aren't there", Words({0, 0x00FFFF00, 0x00FFFFFF})},
    };
    for (const auto &test : cases)
    {
        const std::vector<u8> bytes = ToBytes(Block(test.mGraph));
        EXPECT_FALSE(InstantiateLevelEntity(0, kBlock, kFlowGraphBlock, bytes)) << test.mWhat;
        FlushDestroyQueue();

        const std::vector<u8> graphBytes = ToBytes(test.mGraph);
        MemoryStream stream(graphBytes.data(), static_cast<u32>(graphBytes.size()));
        FlowGraph graph;
        ReadRecord(stream, graph);
        EXPECT_TRUE(stream.HasFailed()) << test.mWhat;
        EXPECT_EQ(graph.GetNodeCount(), 2u) << test.mWhat;
        graph.StartFlowGraph();
        EXPECT_FALSE(graph.IsPaused());
    }

    // Cut off at any point.
    const std::vector<u8> whole =
        ToBytes(Block(Graph({Branch(10, Constant(true), {11}), Inner(11, Graph({}, 1), 1)}, 10)));
    for (u32 size = 4; size < whole.size(); ++size)
    {
        EXPECT_FALSE(InstantiateLevelEntity(0, kBlock, kFlowGraphBlock, {whole.data(), size})) << size;
        FlushDestroyQueue();
    }
}

TEST_F(FlowGraphs, InputsAreProperties)
{
    BaseEntity *block = Load(Block(Graph({}, 1)));
    TypedValue value = MakeVector3Value({});
    EXPECT_TRUE(block->GetProperty(kOpen, value));
    EXPECT_TRUE(value.Equals(MakeBoolValue(false)));
    EXPECT_FALSE(block->SetProperty(kOpen, MakeIntValue(1)));
    EXPECT_TRUE(block->SetProperty(kOpen, MakeBoolValue(true)));
    EXPECT_TRUE(block->GetProperty(kOpen, value));
    EXPECT_TRUE(value.Equals(MakeBoolValue(true)));

    // A newer record says nothing about the block.
    const std::vector<u8> before = Write(*block);
    const u32 newer[] = {2, 0, 0};
    MemoryStream stream(newer, sizeof(newer));
    block->Read(stream);
    EXPECT_EQ(Write(*block), before);
}

TEST(FlowGraphBuilding, NodesForgetTheirOldestLink)
{
    FlowGraph graph;
    FlowNode *relay = graph.AddNode(HashName("RelayNode"));
    FlowNode *choice = graph.AddNode(HashName("randomnode"));
    EXPECT_EQ(graph.AddNode(HashName("GameTimedNode")), nullptr) << "only conversations have lines";
    for (const u32 id : {7, 8, 8, 9})
    {
        relay->AddFlowNodeLink(id);
        choice->AddFlowNodeLink(id);
    }
    ASSERT_EQ(relay->GetLinks().mCount, 1u);
    EXPECT_EQ(relay->GetLinks()[0], 9u);
    ASSERT_EQ(choice->GetLinks().mCount, 3u);
    choice->AddFlowNodeLink(relay->GetId());
    const u32 id = relay->GetId();
    EXPECT_TRUE(graph.RemoveNode(id));
    EXPECT_FALSE(graph.RemoveNode(id));
    EXPECT_EQ(choice->GetLinks().mCount, 3u);
}

TEST(FlowGraphBuilding, GraphsInsideHaveTheNodesOfTheOutermost)
{
    DialogueFlowGraph conversation;
    FlowNode *inner = conversation.AddNode(HashName("flowgraphnode"));
    ASSERT_TRUE(inner && inner->GetSubGraph());
    EXPECT_TRUE(inner->GetSubGraph()->AddNode(HashName("GameTimedNode")));
}

TEST(FlowGraphBuilding, NewNodesTakeNoStoredId)
{
    constexpr NameHash kRelay = HashName("RelayNode");
    FlowGraph graph;
    const u32 first = graph.AddNode(kRelay)->GetId();
    std::vector<u8> bytes = ToBytes(Graph({{"RelayNode", first + 40, {1}}, {"RelayNode", first + 5, {1}}}, 1));
    bytes.erase(bytes.end() - 5, bytes.end()); // no labels, no variables
    const std::vector<u8> labels = ToBytes(
        [&](Stream &stream)
        {
            WriteStreamU32(stream, 2);
            for (const u32 id : {first + 90, ~0u})
            {
                Words({0, id})(stream);
                WriteStreamString(stream, "note");
                Words({0, 0})(stream);
                WriteStreamU8(stream, 0);
            }
            WriteStreamBool(stream, false);
        });
    bytes.insert(bytes.end(), labels.begin(), labels.end());
    MemoryStream stream(bytes.data(), u32(bytes.size()));
    ReadRecord(stream, graph);
    ASSERT_FALSE(stream.HasFailed()) << stream.GetFailure();
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    EXPECT_EQ(graph.AddNode(kRelay)->GetId(), first + 91);
}

// Conversations

static constexpr NameHash kLine = HashName("hello");

/// A conversation of one line, which then fires link set 1.
static Record Conversation(u32 whenRefused, u32 whenInterrupted)
{
    const Record nodes = [](Stream &stream)
    {
        Words({0})(stream);
        WriteStreamBool(stream, false);
        WriteStreamU32(stream, 4);
        const auto base = [&](u32 id, u32 next)
        {
            Words({0, id, 1, next, 0, 0})(stream);
            WriteStreamU8(stream, 1);
            WriteStreamU8(stream, 0);
            WriteStreamString(stream, nullptr);
            WriteStreamU32(stream, 0);
        };
        Words({HashName("startnode"), 0})(stream);
        base(0, 10);
        Words({HashName("endnode"), 0})(stream);
        base(1, 1);
        Words({HashName("GameTimedNode")})(stream);
        base(10, 11);
        Words({0, kLine})(stream);
        Words({HashName("sendmessage"), 0})(stream);
        base(11, 1);
        WriteStreamU16(stream, 1);
        WriteStreamU32(stream, 0);
        WriteStreamBool(stream, false);
    };
    return [=](Stream &stream)
    {
        Words({4, 6, 0, 0})(stream);
        WriteStreamU8(stream, 1);
        WriteStreamU8(stream, 1);
        WriteStreamU8(stream, 1);
        WriteStreamU32(stream, 0);
        Words({0, 1, 0, 1, 77, 5'000'009, HashName("shout")})(stream);
        WriteStreamU8(stream, 90);
        Words({whenRefused, whenInterrupted})(stream);
        nodes(stream);
    };
}

static std::vector<StartGameLinePayload> sLines;
static u32 sStoppedLines;

static void HearLines()
{
    sLines.clear();
    sStoppedLines = 0;
    gFlowGraphHooks.mFindLineSpeaker = [](NameHash line, u32 &outKey)
    {
        outKey = 77;
        return line == kLine;
    };
    const auto hear = [](const EntityMessage &message)
    {
        EXPECT_EQ(message.mSecondId, kBlock);
        if (message.mId == MessageId::StartGameLine)
        {
            sLines.push_back(*message.GetPayload<StartGameLinePayload>());
        }
        sStoppedLines += message.mId == MessageId::StopGameLine;
        return true;
    };
    SetEngineMessageHandler(MessageId::StartGameLine, hear);
    SetEngineMessageHandler(MessageId::StopGameLine, hear);
}

static void SendResult(u32 result)
{
    EntityMessage *message = CreateEntityMessage(MessageId::DialogueResult, DialogueResultPayload{10, result});
    message->mAddress = kBlock;
    PostEntityMessage(message);
}

TEST_F(FlowGraphs, AConversationWaitsForItsLines)
{
    HearLines();
    BaseEntity *conversation = Load(Conversation(1, 2), kDialogueGraph);
    Send(MessageId::Trigger);
    RunFrames(5);
    ASSERT_EQ(sLines.size(), 1u);
    EXPECT_EQ(sLines[0].mLine, kLine);
    EXPECT_EQ(sLines[0].mSpeaker, 5'000'009u);
    EXPECT_EQ(sLines[0].mPriority, 90u);
    EXPECT_EQ(sLines[0].mType, HashName("shout"));
    EXPECT_EQ(sLines[0].mToken, 10u);

    const std::vector<u8> saved = Write(*conversation);
    MemoryStream stream(saved.data(), static_cast<u32>(saved.size()));
    conversation->Read(stream);
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    EXPECT_EQ(Write(*conversation), saved);

    SendResult(2); // refused: it is tried again, after a moment
    Send(MessageId::PauseFlowGraph);
    RunFrames(5, 0.05f);
    Send(MessageId::Trigger);
    EXPECT_EQ(sLines.size(), 1u);
    RunFrames(2, 0.1f);
    EXPECT_EQ(sLines.size(), 2u);
    EXPECT_TRUE(sFired.empty());
    SendResult(0);
    RunFrames(3);
    EXPECT_EQ(sFired, std::vector<u32>{1});
    EXPECT_EQ(sStoppedLines, 0u);
}

TEST_F(FlowGraphs, AConversationHandlesInterruptionsAsItsDataSays)
{
    HearLines();
    const struct
    {
        u32 mPolicy;
        u32 mResult;
        bool mGoesOn;
    } cases[] = {{0, 1, false}, {2, 1, true}, {0, 2, false}, {2, 2, true}, {0, 3, true}};
    for (const auto &test : cases)
    {
        sFired.clear();
        BaseEntity *conversation = Load(Conversation(test.mPolicy, test.mPolicy), kDialogueGraph);
        Send(MessageId::Trigger);
        RunFrames(2);
        SendResult(test.mResult);
        RunFrames(5);
        EXPECT_EQ(sFired.size(), test.mGoesOn ? 1u : 0u) << test.mPolicy << ' ' << test.mResult;
        EXPECT_EQ(sStoppedLines, 0u);
        conversation->MarkForDestroy();
        FlushDestroyQueue();
    }

    Load(Conversation(0, 0), kDialogueGraph);
    Send(MessageId::Trigger);
    RunFrames(2);
    Send(MessageId::Untrigger);
    EXPECT_EQ(sStoppedLines, 1u);
}
}
