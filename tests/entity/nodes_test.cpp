#include "tests/entity/entity_fixture.h"

#include "core/maths/random.h"
#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/classes/nodes/cover_point.h"
#include "entity/classes/nodes/lift_path.h"
#include "entity/classes/nodes/node_tree.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/volume_base.h"
#include "entity/values/typed_value.h"
#include "tests/entity/record_checks.h"

#include <set>
#include <vector>

namespace Kovra
{
namespace
{
class Nodes : public EntityTest
{
protected:
    void TearDown() override
    {
        FreeNodePointTree();
        EntityTest::TearDown();
    }

    static void Send(EntityId to, MessageId id, u32 word)
    {
        EntityMessage *message = CreateEntityMessage(id, WordPayload{word});
        message->mAddress = to;
        PostEntityMessage(message);
    }
};
}

/// Returns false if the entity refuses the record or doesn't read all of it.
static bool ReadWhole(BaseEntity &entity, const MemoryStream &record)
{
    MemoryStream stream(record.GetData());
    entity.Read(stream);
    return !stream.HasFailed() && stream.GetBytesLeft() == 0;
}

/// Writes what every entity's record begins with, without links and with an active state.
static void WriteEntityPart(Stream &stream)
{
    BaseEntity(1, kNoEntity).Write(stream);
}

/// Writes a new node's flags and place, and two links.
static void WriteNodePart(Stream &stream, u32 version)
{
    WriteStreamU32(stream, version);
    if (version > 0)
    {
        WriteEntityPart(stream);
    }
    WriteStreamU32(stream, 0x2022);
    WriteStreamVector3(stream, {1, 2, 3});
    WriteStreamU32(stream, 70);
    WriteStreamU32(stream, 71);
    if (version >= 3)
    {
        WriteStreamU32(stream, 0);
    }
}

TEST_F(Nodes, OlderRecordsAreRead)
{
    for (u32 version = 0; version <= 3; ++version)
    {
        MemoryStream stream;
        WriteNodePart(stream, version);
        Node node(kNoEntity);
        EXPECT_TRUE(ReadWhole(node, stream)) << version;
        EXPECT_TRUE(node.mPosition == Vector3(1, 2, 3) && node.mNodeFlags == 0x2002u);
        ASSERT_EQ(node.GetNodeLinks().mCount, 2u);
        EXPECT_EQ(node.GetNodeLinks()[1], 71u);
        EXPECT_EQ(node.IsActive(), version >= 2) << "old records have the state among the node's flags";
    }
    MemoryStream stream;
    WriteStreamU32(stream, 0);
    WriteNodePart(stream, 3);
    const Vector3 angles{0.3f, -1.2f, 0.5f};
    WriteStreamVector3(stream, angles);
    OrientedNode node(kNoEntity);
    EXPECT_TRUE(ReadWhole(node, stream));
    const Vector3 read = QuaternionToEulerAngles(node.GetRotation());
    EXPECT_LT(Length3(read - angles), 0.01f);
}

TEST_F(Nodes, RecordInsideAnotherMustNotBeNewer)
{
    MemoryStream newer;
    WriteStreamU32(newer, 4);
    WriteEntityPart(newer);
    WriteStreamU32(newer, 0xFFFFFFFF);
    Node node(kNoEntity);
    MemoryStream alone(newer.GetData());
    node.Read(alone);
    EXPECT_FALSE(alone.HasFailed());
    EXPECT_TRUE(node.IsUsable() && node.mPosition == Vector3());

    MemoryStream outer;
    WriteStreamU32(outer, 1);
    WriteStreamBytes(outer, newer.GetData().mCount, newer.GetData().mData);
    MemoryStream inside(outer.GetData());
    OrientedNode(kNoEntity).Read(inside);
    EXPECT_TRUE(inside.HasFailed());
}

TEST_F(Nodes, OneUserClaimsANode)
{
    Node node(kNoEntity);
    ASSERT_TRUE(node.IsUsable());
    EXPECT_TRUE(node.SetInUse(true));
    EXPECT_FALSE(node.SetInUse(true));
    EXPECT_FALSE(node.IsUsable());
    MemoryStream checkpoint;
    node.Write(checkpoint);
    Node restored(kNoEntity);
    EXPECT_TRUE(ReadWhole(restored, checkpoint));
    EXPECT_FALSE(restored.IsUsable()) << "who has it is restored as well";
    EXPECT_TRUE(restored.SetInUse(false));
    EXPECT_TRUE(restored.IsUsable());

    restored.SetEntityFrozen(true);
    EXPECT_FALSE(restored.IsUsable());
    restored.SetEntityFrozen(false);
    restored.mNodeFlags &= ~Node::UsableByAi;
    EXPECT_FALSE(restored.IsUsable());
}

TEST_F(Nodes, LinksHaveTheirLimit)
{
    Node node(kNoEntity);
    std::vector<EntityId> links(Node::kMaxLinks + 1, 5);
    EXPECT_FALSE(node.SetNodeLinks({links.data(), Node::kMaxLinks + 1}));
    ASSERT_TRUE(node.SetNodeLinks({links.data(), Node::kMaxLinks}));
    MemoryStream stream;
    node.Write(stream);
    Node read(kNoEntity);
    EXPECT_TRUE(ReadWhole(read, stream));
    EXPECT_EQ(read.GetNodeLinks().mCount, Node::kMaxLinks);
    EXPECT_EQ(read.mNodeFlags, node.mNodeFlags);
}

TEST_F(Nodes, AnswerForTheirKindAndPlace)
{
    const auto &lift = *static_cast<LiftSpline *>(CreateEntityOfClass(LiftSpline::kClass, kNoEntity));
    EXPECT_TRUE(lift.IsKindOf(64) && lift.IsKindOf(59) && lift.IsKindOf(53));
    EXPECT_FALSE(lift.IsKindOf(54) || lift.IsKindOf(63));

    auto &node = *static_cast<OrientedNode *>(CreateEntityOfClass(OrientedNode::kClass, kNoEntity));
    node.SetRotation(QuaternionFromAxisAngle({0, 1, 0}, kPi / 2));
    node.mPosition = {4, 5, 6};
    const struct
    {
        NameHash mKey;
        Vector3 mValue;
    } cases[] = {{PositionProperty, {4, 5, 6}},
                 {ForwardProperty, {1, 0, 0}},
                 {RightProperty, {0, 0, -1}},
                 {UpProperty, {0, -1, 0}}};
    for (const auto &test : cases)
    {
        TypedValue value;
        Vector3 vector;
        ASSERT_TRUE(node.GetProperty(test.mKey, value, nullptr) && value.GetVector3Value(vector));
        EXPECT_LT(Length3(vector - test.mValue), 0.01f) << std::hex << test.mKey;
    }
    Quaternion rotation;
    ASSERT_TRUE(GetEntityRotation(node, rotation));
    EXPECT_TRUE(QuaternionsNearlyEqual(rotation, node.GetRotation(), 1e-6f));
}

TEST_F(Nodes, OlderPathsAreRead)
{
    for (u32 version = 2; version <= 7; ++version)
    {
        MemoryStream stream;
        WriteStreamU32(stream, version);
        WriteNodePart(stream, 3);
        if (version >= 3)
        {
            WriteStreamU32(stream, 10);
            WriteStreamU32(stream, 11);
            WriteSplineWithRotations(Spline(), stream);
        }
        if (version >= 5)
        {
            WriteStreamU32(stream, 1);
            WriteStreamU32(stream, 100);
            version == 7 ? WriteStreamU16(stream, 9) : WriteStreamU32(stream, 9);
            if (version >= 6)
            {
                WriteStreamU32(stream, 200);
            }
            WriteStreamString(stream, "name");
        }
        if (version >= 4)
        {
            AlignStreamWrite(stream);
        }
        SplineEntity path(kNoEntity);
        EXPECT_TRUE(ReadWhole(path, stream)) << version;
        EXPECT_EQ(path.mEndNode, version >= 3 ? 11u : kNoEntity);
        ASSERT_EQ(path.mMarkers.GetCount(), version >= 5 ? 1u : 0u);
        if (version >= 5)
        {
            EXPECT_EQ(path.mMarkers[0].mPlace, 100u);
            EXPECT_EQ(path.mMarkers[0].mLinkSet, version == 7 ? 9 : kNoLinkSet);
            EXPECT_EQ(path.mMarkers[0].mOptions, version >= 6 ? 200u : 0u);
        }
    }
}

TEST_F(Nodes, LiftTravelsItsPath)
{
    LiftSpline path(kNoEntity);
    const Vector3 points[] = {{0, 0, 0}, {0, -7, 0}};
    ASSERT_TRUE(SetSplinePoints(path.mSpline, points));
    path.mDuration = 4;
    path.mPathFlags = TimedPath::OtherDuration;
    path.mOtherDuration = 8;
    MemoryStream stream;
    path.Write(stream);
    LiftSpline read(kNoEntity);
    EXPECT_TRUE(ReadWhole(read, stream));
    EXPECT_NEAR(PathFractionAtTime(read.GetTimedPath(), 2), 0.25f, 1e-4f);

    // The first form had no other duration, and pairs of numbers behind it.
    MemoryStream old;
    WriteStreamU32(old, 0);
    RecordFields fields(old, false);
    path.SplineEntity::TransferFields(fields);
    WriteStreamU32(old, TimedPath::OtherDuration | 1);
    WriteCurve(path.mSpeed, old, true, false);
    WriteStreamF32(old, 4);
    for (const u32 word : {1, 8, 9})
    {
        WriteStreamU32(old, word);
    }
    LiftSpline oldPath(kNoEntity);
    EXPECT_TRUE(ReadWhole(oldPath, old));
    EXPECT_EQ(oldPath.mPathFlags, 1u);
    EXPECT_NEAR(PathFractionAtTime(oldPath.GetTimedPath(), 2), 0.5f, 1e-4f);
}

TEST_F(Nodes, MessagesSwitchLiftNodes)
{
    auto &node = *static_cast<LiftNode *>(CreateEntityOfClass(LiftNode::kClass, 300));
    const struct
    {
        u32 mBits;
        u32 mFlags;
    } steps[] = {{1, 1}, {4, 1}, {3, 0}, {0, 0}, {1, 1}, {2, 0}};
    for (const auto &step : steps)
    {
        Send(300, MessageId::SetLiftNodeFlags, step.mBits);
        EXPECT_EQ(node.mLiftNodeFlags, step.mFlags) << step.mBits;
    }
    EXPECT_EQ(GetLiftNodes().FindClassInstance(300), &node);
}

// On a grid, where many nodes have the same coordinates, and against a search of all nodes.
TEST_F(Nodes, TreeFindsThoseInRange)
{
    SeedRandom(5);
    for (const u32 count : {0, 1, 2, 3, 4, 5, 6, 7, 8, 31, 32, 33, 500})
    {
        for (u32 i = 0; i < count; ++i)
        {
            Node *node = new Node(kNoEntity);
            node->mPosition = {f32(RandomIntInRange(0, 8)), f32(RandomIntInRange(0, 2)), f32(RandomIntInRange(0, 8))};
        }
        BuildNodePointTree();
        ASSERT_EQ(GetNodePointTree().mCount, count);
        for (const f32 radius : {0.0f, 1.0f, 2.5f, 20.0f})
        {
            const Vector3 centre{f32(RandomIntInRange(0, 8)), 1, f32(RandomIntInRange(0, 8))};
            std::multiset<EntityId> found, expected;
            VisitNodesInRange(centre, radius, [&](Node &node) { found.insert(node.GetId()); });
            for (const Node *node : GetNodes())
            {
                if (Length3(node->mPosition - centre) <= radius)
                {
                    expected.insert(node->GetId());
                }
            }
            ASSERT_EQ(found, expected) << count << " nodes, radius " << radius;
        }
        for (Node *node : GetNodes())
        {
            node->MarkForDestroy();
        }
        FlushDestroyQueue();
        VisitNodesInRange({}, 100, [](Node &) { FAIL() << "found after its end"; });
    }
}

TEST_F(Nodes, TreeIsFilledFromTheLeft)
{
    for (u32 i = 0; i < 5; ++i)
    {
        (new Node(600 + i))->mPosition.x = f32(i);
    }
    (new Node(700))->mPosition.y = __builtin_nanf("");
    BuildNodePointTree();
    ASSERT_EQ(GetNodePointTree().mCount, 5u) << "a place that is no number can't be sorted";
    EXPECT_EQ(GetNodePointTree()[0].mNode, 603u);
    EXPECT_EQ(GetNodePointTree()[2].mNode, 604u);

    Send(603, MessageId::Destroy, 0);
    EXPECT_EQ(GetNodePointTree()[0].mNode, kNoEntity);
    std::set<EntityId> found;
    VisitNodesInRange({}, 10, [&](Node &node) { found.insert(node.GetId()); });
    EXPECT_EQ(found, (std::set<EntityId>{600, 601, 602, 604}));
}

/// The cover point looks along +z.
TEST_F(Nodes, CoverPointsKnowFromWhereTheyHide)
{
    CoverpointNode point(kNoEntity);
    point.mLeastDistance = 2;
    EXPECT_TRUE(point.IsCoveredFrom({0, 0, 5}));
    EXPECT_FALSE(point.IsCoveredFrom({0, 0, 1})) << "too near";
    EXPECT_FALSE(point.IsCoveredFrom({6, 0, 5})) << "from the side";
    EXPECT_FALSE(point.IsGoodCoverAgainst({0, 0, 5}));

    // A wall at 10 metres, over which he sees 30.
    point.mHasTables = true;
    point.mLeanOutCount = 1;
    const auto fill = [](SightTable &table, u8 clear)
    {
        ASSERT_TRUE(table.Resize(table.mWantedRows, table.mWantedColumns));
        for (SightTable::Cell &cell : table.mCells)
        {
            cell.mClear = clear;
        }
    };
    fill(point.mSight, 10);
    fill(point.mLeanOuts[0].mSight, 30);
    struct
    {
        Vector3 mThreat;
        bool mIsCovered, mIsGood;
    } cases[] = {{{0, 0, 12}, true, true},
                 {{0, 0, 8}, false, false},
                 {{5, 0, 11}, true, true},
                 {{0, 0, 40}, true, false},
                 {{0, 0, 300}, true, true},
                 {{0, 0, -12}, false, false}};
    for (const auto &each : cases)
    {
        EXPECT_EQ(point.IsCoveredFrom(each.mThreat), each.mIsCovered) << each.mThreat.z;
        EXPECT_EQ(point.IsGoodCoverAgainst(each.mThreat), each.mIsGood) << each.mThreat.z;
    }
    CheckRecord(point);
    GuardZone zone(kNoEntity);
    zone.mEntities.GrowAndAppend(7);
    zone.mHasBoxes = true;
    zone.mBoxes.GrowAndAppend({{1, 2, 3}, {4, 5, 6}, {}});
    CheckRecord(zone);
}
}
