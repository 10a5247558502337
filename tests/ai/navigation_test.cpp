#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/control/ai_controller.h"
#include "ai/navigation/nav_filter.h"
#include "ai/navigation/nav_store.h"
#include "ai/navigation/route_settings.h"
#include "ai/navigation/routes.h"
#include "ai/navigation/way_blocker.h"
#include "ai/tasks/detour.h"
#include "core/maths/random.h"
#include "core/maths/spline.h"
#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/ai/fake_host.h"
#include "tests/entity/record_checks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <queue>

namespace Kovra
{
namespace
{
constexpr u32 kSide = 20; // of a grid of nodes, a metre apart

/// A field of nodes with links to the four neighbours. Some links are left out at random. Nothing sees into its half
/// from x = 10 on.
class Navigation : public testing::Test
{
protected:
    void SetUp() override { StartNavigation(); }
    void TearDown() override { StopNavigation(); }

    static void MakeField(u32 missingPercent = 0, f32 radius = 0.6f)
    {
        RandomState random;
        NavGraph graph;
        std::vector<NavLink> links;
        ASSERT_TRUE(graph.mNodes.ReserveArray(kSide * kSide) && graph.mSight.ReserveArray(kSide * kSide));
        for (u32 i = 0; i < kSide * kSide; ++i)
        {
            const u32 x = i % kSide, z = i / kSide;
            NavNode node;
            node.mPosition = {f32(x), 0, f32(z)};
            node.mRadius = static_cast<u16>(radius * 100 + 0.5f);
            const auto add = [&](bool isThere, u32 target)
            {
                if (isThere && RandomIntInRange(random, 0, 99) >= i32(missingPercent))
                {
                    links.push_back({.mTarget = static_cast<u16>(target),
                                     .mCost = static_cast<u16>(RandomIntInRange(random, 100, 300))});
                    ++node.mLinkCount;
                }
            };
            add(x > 0, i - 1);
            add(x + 1 < kSide, i + 1);
            add(z > 0, i - kSide);
            add(z + 1 < kSide, i + kSide);
            graph.mNodes.AppendToArray(node);
            NavNodeSight sight;
            std::fill(std::begin(sight.mSight), std::end(sight.mSight), u8(x < kSide / 2 ? 255 : 0));
            graph.mSight.AppendToArray(sight);
        }
        ASSERT_TRUE(graph.mLinks.ReserveArray(static_cast<u32>(links.size())));
        for (const NavLink &link : links)
        {
            graph.mLinks.AppendToArray(link);
        }
        ASSERT_TRUE(FinishNavGraph(graph));
        ChunkFileWriter file;
        WriteNavigationGraph(file, graph);
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "field"));
        ASSERT_EQ(GetNavNodeCount(), kSide * kSide);
    }

    static u16 Find(f32 x, f32 z) { return FindNearestNavNode({x, 0, z}, {}); }

    static void Prepare(PathRoute &route, NavPath &path, const Vector3 &from, const Vector3 &to)
    {
        route.mPath = &path;
        route.mStart = from;
        route.mGoal = to;
        route.mStartNode = FindNearestNavNode(from, {});
        route.mGoalNode = FindNearestNavNode(to, {});
    }

    static f32 GetPathCost(const NavPath &path)
    {
        f32 cost = 0;
        for (const PathPoint &point : path)
        {
            const NavLink *link = GetPathLink(point);
            cost += link ? link->GetCost() : 0;
        }
        return cost;
    }

    /// Dijkstra's algorithm. Returns a negative number if there is no way.
    static f32 GetLeastCost(u16 from, u16 to)
    {
        std::vector<f32> costs(GetNavNodeCount(), 1e30f);
        std::priority_queue<std::pair<f32, u32>, std::vector<std::pair<f32, u32>>, std::greater<>> open;
        open.push({costs[from] = 0, from});
        while (!open.empty())
        {
            const auto [cost, node] = open.top();
            open.pop();
            for (const NavLink &link : GetNavNode(node)->GetLinks())
            {
                const f32 total = cost + link.GetCost();
                if (!(link.mTypes & NavLink::Blocked) && total < costs[link.mTarget])
                {
                    open.push({costs[link.mTarget] = total, link.mTarget});
                }
            }
        }
        return costs[to] < 1e30f ? costs[to] : -1;
    }
};
}

TEST_F(Navigation, ReadsPastWhatOnlyToolsNeed)
{
    MemoryStream stream;
    const auto write = [&](std::initializer_list<u32> words)
    {
        for (const u32 word : words)
        {
            WriteStreamU32(stream, word);
        }
    };
    Spline way;
    const Vector3 points[] = {{}, {0, 0, 4}, {3, 0, 8}};
    ASSERT_TRUE(SetSplinePoints(way, points));
    write({1, 0, 2}); // no pairs, two splines
    for (u32 i = 0; i < 2; ++i)
    {
        write({0, 7 + i, 1, 2, 3});
        WriteSpline(way, stream);
    }
    write({0, 0});
    WriteStreamBool(stream, false); // nothing about sight
    write({1, 0});
    ASSERT_TRUE(stream.SetPosition(0));
    EXPECT_TRUE(ReadNavigationGraph({.mVersion = 21, .mFourth = 8}, stream));
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
}

TEST_F(Navigation, ReadsOldGraphsPastTheirTree)
{
    constexpr u32 kTreeNodes = 3, kTreeSize = 24 + 24; // bytes: its bounds, and two pairs of nodes
    MemoryStream stream;
    WriteStreamVector3(stream, {1, 2, 3});
    WriteStreamF32(stream, 0.5f);
    for (const u8 byte : {0, 0, 0, 0, 0, 0}) // links, zone, flags, direction
    {
        WriteStreamU8(stream, byte);
    }
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, kTreeNodes);
    for (u32 i = 0; i < kTreeSize; ++i)
    {
        WriteStreamU8(stream, 0xFF);
    }
    WriteStreamU32(stream, 0);
    WriteStreamBool(stream, false); // nothing about sight
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, 0);
    ASSERT_TRUE(stream.SetPosition(0));
    EXPECT_TRUE(ReadNavigationGraph({.mVersion = 20, .mMore = {1}}, stream));
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    EXPECT_EQ(GetNavNodeCount(), 1u);
}

TEST_F(Navigation, FindsTheNodeUnderAPlace)
{
    MakeField();
    const u16 node = Find(7.2f, 11.4f);
    EXPECT_EQ(GetNavNode(node)->mPosition, (Vector3{7, 0, 11}));
    u16 cached = Find(6, 11);
    UpdateNearestNavNode({7.2f, 0, 11.4f}, cached, {});
    EXPECT_EQ(cached, node) << "its neighbour is nearer now";
    EXPECT_TRUE(IsPositionOnNavGraph({7.3f, -0.2f, 11}, {}));
    EXPECT_FALSE(IsPositionOnNavGraph({7.3f, 0.2f, 11}, {})) << "below the ground";
    EXPECT_EQ(FindNearestNavNode({100, 0, 0}, {}), Find(19, 0)) << "the only ones are far away";
    NavQueryFilter near;
    near.mAllowsScan = false;
    EXPECT_EQ(FindNearestNavNode({100, 0, 0}, near), kNoNavNode);
    Vector3 beside{-3, 0, 0};
    EXPECT_TRUE(ClampToNavNode(beside, {}));
    EXPECT_NEAR(beside.x, -0.35f, 0.001f);
}

TEST_F(Navigation, WaysAreTheCheapestAlsoInSlicesAndAroundWhatIsBlocked)
{
    MakeField(25);
    RandomState random;
    u32 found = 0;
    for (u32 i = 0; i < 300; ++i)
    {
        const auto draw = [&] { return static_cast<u16>(RandomIntInRange(random, 0, kSide * kSide - 1)); };
        SetNavLinkBlocked(draw(), 0, true);
        const u16 from = draw(), to = draw();
        NavPath path;
        NavigationRoute *route = CreateRoute(RouteKind::ToNode);
        Prepare(static_cast<PathRoute &>(*route), path, GetNavNode(from)->mPosition, GetNavNode(to)->mPosition);
        ASSERT_TRUE(route->IsRouteValid());
        route->StartRoute();
        while (route->GetState() == RouteState::Running)
        {
            route->StepRoute(1 + i % 7);
        }
        const f32 least = GetLeastCost(from, to);
        ASSERT_EQ(route->GetState() == RouteState::Done, least >= 0) << i;
        if (least >= 0)
        {
            // Links cost more than they are long, so the estimate never misleads.
            EXPECT_NEAR(GetPathCost(path), least, 0.01f) << i;
            found += from != to;
        }
        ReleaseRoute(route);
    }
    EXPECT_GT(found, 100u);
}

TEST_F(Navigation, RoutesBeginAnewWhenALinkThatTheySawIsBlocked)
{
    MakeField();
    NavPath path;
    NavigationRoute *route = CreateRoute(RouteKind::ToNode);
    Prepare(static_cast<PathRoute &>(*route), path, {0, 0, 0}, {19, 0, 19});
    ASSERT_EQ(SubmitRoute(*route), RouteState::Running);
    EXPECT_EQ(SubmitRoute(*route), RouteState::Failed) << "it is on its way already";
    const u16 start = Find(0, 0);
    for (u32 link = 0; link < GetNavNode(start)->mLinkCount; ++link)
    {
        SetNavLinkBlocked(start, link, true);
    }
    for (u32 frame = 0; frame < 10000 && route->GetState() == RouteState::Running; ++frame)
    {
        UpdateNavigation();
    }
    EXPECT_EQ(route->GetState(), RouteState::Failed) << "there is no way out any more";
    ReleaseRoute(route);
}

TEST_F(Navigation, BlockersCloseLinksWhileTheyAreActive)
{
    MakeField();
    const u16 start = Find(0, 0);
    const auto isClosed = [start] { return (GetNavNode(start)->GetLinks()[1].mTypes & NavLink::Blocked) != 0; };
    WaypointBlocker gate(kNoEntity);
    ASSERT_TRUE(gate.mLinks.GrowAndAppend({start, 1}) && gate.mLinks.GrowAndAppend({0xfff0, 3}));
    gate.ReapplyState();
    EXPECT_TRUE(isClosed());
    {
        WaypointBlocker other(kNoEntity);
        ASSERT_TRUE(other.mLinks.GrowAndAppend({start, 1}));
        other.ReapplyState();
        gate.SetEntityEnabled(false);
        gate.SetEntityEnabled(false);
        EXPECT_TRUE(isClosed()) << "the other one still stands there";
    }
    EXPECT_FALSE(isClosed());
    gate.SetEntityEnabled(true);
    EXPECT_TRUE(isClosed());
    CheckRecord(gate);
}

TEST_F(Navigation, SmoothPathsCutCornersWithinTheNodes)
{
    MakeField();
    NavPath path;
    NodeRoute way;
    Prepare(way, path, {0, 0, 0}, {5, 0, 5});
    ASSERT_EQ(way.RunRoute(), RouteState::Done);
    const auto measure = [&]
    {
        f32 length = 0;
        for (u32 i = 1; i < path.GetCount(); ++i)
        {
            length += Length3(path[i].mPosition - path[i - 1].mPosition);
        }
        return length;
    };
    const f32 before = measure();
    SmoothingRoute smoothing;
    smoothing.mPath = &path;
    ASSERT_EQ(smoothing.RunRoute(), RouteState::Done);
    EXPECT_LT(measure(), before * 0.95f);
    EXPECT_EQ(path[0].mPosition, (Vector3{0, 0, 0}));
    EXPECT_EQ(path[path.GetCount() - 1].mPosition, (Vector3{5, 0, 5}));
    for (const PathPoint &point : path)
    {
        EXPECT_TRUE(IsPositionOnNavGraph(point.mPosition, {}));
    }
}

TEST_F(Navigation, ShortCutsLeadStraightOverOpenGround)
{
    const auto walk = [](const Vector3 &from, const Vector3 &to)
    {
        NavPath path;
        NodeRoute way;
        Prepare(way, path, from, to);
        EXPECT_EQ(way.RunRoute(), RouteState::Done);
        SmoothingRoute smoothing(RouteKind::ShortCuts);
        smoothing.mPath = &path;
        EXPECT_EQ(smoothing.RunRoute(), RouteState::Done);
        return path.GetCount();
    };
    MakeField(0, 0.8f);
    EXPECT_EQ(walk({1, 0, 1}, {17, 0, 8}), 2u);
    // Somebody shuts the middle.
    for (u32 x = 0; x < 15; ++x)
    {
        const u16 node = Find(f32(x), 5);
        for (u32 link = 0; link < GetNavNode(node)->mLinkCount; ++link)
        {
            SetNavLinkBlocked(node, link, true);
        }
    }
    EXPECT_GT(walk({1, 0, 1}, {1, 0, 8}), 3u);
}

TEST_F(Navigation, FleesAndFindsPlaces)
{
    MakeField();
    NavPath path;
    FleeRoute flee;
    Prepare(flee, path, {10, 0, 10}, {});
    flee.mThreat = {11, 0, 10};
    flee.mDistance = 6;
    ASSERT_EQ(flee.RunRoute(), RouteState::Done);
    EXPECT_GT(Length3(path[path.GetCount() - 1].mPosition - flee.mThreat), 6);

    BestSpotsRoute spots(2000);
    spots.mStartNode = Find(0, 0);
    spots.mCostLimit = 1000;
    spots.mRate = [](const BestSpotsRoute &, u32 node) { return static_cast<u32>(GetNavNode(node)->mPosition.x); };
    ASSERT_EQ(spots.RunRoute(), RouteState::Done);
    EXPECT_EQ(spots.mBestRatings[0], 19u);
    EXPECT_EQ(spots.mBestRatings[1], 18u + 1);

    DistanceRoute away;
    away.mStartNode = Find(10, 10);
    away.mCentre = {10, 0, 10};
    away.mSquaredRadius = 100;
    away.mSquaredDistance = 16;
    away.mDirection = {1, 0, 0};
    ASSERT_EQ(away.RunRoute(), RouteState::Done);
    EXPECT_GT(GetNavNode(away.mResultNode)->mPosition.x, 13) << "where it was sent";
}

TEST_F(Navigation, RoutesGoByWhatTheirNodesAsk)
{
    MakeField();
    FakeHost host;
    AiController controller(host);
    ASSERT_TRUE(controller.PushTask(1034, true));
    BehaviourTask &owner = *controller.GetTaskStackTop();
    const auto at = [](f32 x, f32 z) { return NodeParameter(MakeVector3Value({x, 0, z})); };
    TacticalSettings hidden;
    hidden.mTestsSight = true;
    hidden.mSightWeight = 50;
    hidden.mWantsVisible = false;
    hidden.mReference = at(2, 10);

    TacticalRouteSettings tactical, clear;
    tactical.mTactics = hidden;
    clear.mTactics.mAvoids = true;
    clear.mTactics.mAvoidRadius = NodeParameter(MakeFloatValue(5));
    clear.mTactics.mAvoidPosition = at(8, 10);
    RingRouteSettings ring;
    ring.mCentre = at(8, 10);
    ring.mRadius = 6;
    ring.mInsideWeight = ring.mOutsideWeight = 30;
    UnseenRouteSettings unseen;
    unseen.mWatched = at(2, 10);
    FleeRouteSettings flee, tacticalFlee(RouteSettingsKind::TacticalFlee), along(RouteSettingsKind::FleeAlong),
        within(RouteSettingsKind::FleeWithin);
    for (FleeRouteSettings *settings : {&flee, &tacticalFlee, &along, &within})
    {
        settings->mThreat = at(8, 4);
        settings->mDistance = 5;
    }
    tacticalFlee.mTactics = hidden;
    along.mDirection = at(0, 1);
    within.mAreaCentre = at(4, 4);
    within.mAreaRadius = 6;

    const auto isHidden = [](const Vector3 &place) { return place.x >= 10; };
    const auto isOnRing = [](const Vector3 &place) { return std::fabs(std::hypot(place.x - 8, place.z - 10) - 6) < 2; };
    const auto isOutside = [](const Vector3 &place) { return std::hypot(place.x - 8, place.z - 10) > 4; };
    const auto isAway = [](const Vector3 &place) { return std::hypot(place.x - 8, place.z - 4) > 5; };
    const auto isAhead = [](const Vector3 &place) { return place.z > 8; };
    const auto isWithin = [](const Vector3 &place) { return std::hypot(place.x - 4, place.z - 4) <= 6; };
    struct Case
    {
        RouteKind mKind;
        const RouteSettings &mSettings;
        bool (*mIsWanted)(const Vector3 &place);
        bool mIsAboutEnd; // false: it concerns the middle of the way
    };
    for (const Case &test : {Case{RouteKind::Tactical, tactical, isHidden, false},
                             Case{RouteKind::Tactical, clear, isOutside, false},
                             Case{RouteKind::AlongRing, ring, isOnRing, false},
                             Case{RouteKind::Unseen, unseen, isHidden, false},
                             Case{RouteKind::Flee, flee, isAway, true},
                             Case{RouteKind::TacticalFlee, tacticalFlee, isHidden, true},
                             Case{RouteKind::FleeAlong, along, isAhead, true},
                             Case{RouteKind::FleeWithin, within, isWithin, true},
                             Case{RouteKind::FleeWithin, within, isAway, true}})
    {
        SCOPED_TRACE(static_cast<u32>(test.mKind));
        NavPath path;
        auto *route = static_cast<PathRoute *>(CreateRoute(test.mKind));
        Prepare(*route, path, {8, 0, 4}, {8, 0, 16});
        route->ApplySettings(test.mSettings, owner);
        EXPECT_EQ(route->RunRoute(), RouteState::Done);
        ASSERT_FALSE(path.IsEmpty());
        EXPECT_TRUE(test.mIsWanted(path[test.mIsAboutEnd ? path.GetCount() - 1 : path.GetCount() / 2].mPosition));
        ReleaseRoute(route);
    }

    ReachRouteSettings reach(RouteSettingsKind::Spot), distance(RouteSettingsKind::ReachDistance);
    reach.mCostLimit = 30;
    reach.mWantsVisible = false;
    FarthestSpotRoute spot;
    spot.mStartNode = Find(2, 10);
    spot.ApplySettings(reach, owner);
    ASSERT_EQ(spot.RunRoute(), RouteState::Done);
    EXPECT_TRUE(spot.HasResult() && isHidden(spot.mResult));

    ReachRouteSettings ahead(RouteSettingsKind::SpotAlong);
    ahead.mCostLimit = 8;
    ahead.mFrom = at(5, 10);
    for (const f32 z : {9.0f, 11.0f})
    {
        ahead.mTo = at(5, z);
        DirectedSpotRoute far;
        far.mStartNode = Find(5, 10);
        far.ApplySettings(ahead, owner);
        ASSERT_EQ(far.RunRoute(), RouteState::Done);
        EXPECT_GT((far.mResult.z - 10) * (z - 10), 2);
    }

    distance.mDirection = at(0, -1);
    distance.mDistance = 4;
    DistanceRoute away;
    away.mStartNode = Find(10, 10);
    away.mCentre = {10, 0, 10};
    away.mSquaredRadius = 100;
    away.ApplySettings(distance, owner);
    ASSERT_EQ(away.RunRoute(), RouteState::Done);
    EXPECT_LT(GetNavNode(away.mResultNode)->mPosition.z, 7);
    controller.ClearTaskStack();
}

TEST_F(Navigation, ClaimedNodesAreDearer)
{
    MakeField();
    ClaimNavNode(5, 1000);
    ClaimNavNode(5, 1000);
    ClaimNavNode(5, 1001);
    EXPECT_EQ(GetNavNodeClaimCost(5, 1000), 0.5f);
    EXPECT_EQ(GetNavNodeClaimCost(5, kNoEntity), 1);
    ReleaseNavNodeClaim(5, 1001);
    EXPECT_EQ(GetNavNodeClaimCost(5, 1000), 0);
}

TEST(RouteSettings, AreReadAsTheyWereWritten)
{
    for (const u32 kind : {10u, 11u, 50u, 51u, 52u, 53u, 100u, 101u, 102u, 1000u, 1001u, 1002u, 1004u})
    {
        RouteSettings *settings = CreateRouteSettings(static_cast<RouteSettingsKind>(kind));
        RouteSettings *copy = CreateRouteSettings(static_cast<RouteSettingsKind>(kind));
        if (settings->IsKindOf(RouteSettingsKind::Tactical))
        {
            static_cast<TacticalRouteSettings *>(settings)->mTactics.mTestsClearance = true;
            static_cast<TacticalRouteSettings *>(settings)->mTactics.mPreferredClearance = 7;
        }
        if (settings->IsKindOf(RouteSettingsKind::Reach))
        {
            static_cast<ReachRouteSettings *>(settings)->mCostLimit = 33;
        }
        MemoryStream first, second;
        WriteRecord(first, *settings);
        MemoryStream stream(first.GetData());
        ReadRecord(stream, *copy);
        EXPECT_EQ(stream.GetBytesLeft(), 0u) << kind;
        WriteRecord(second, *copy);
        ASSERT_EQ(first.GetData().mCount, second.GetData().mCount) << kind;
        EXPECT_EQ(std::memcmp(first.GetData().mData, second.GetData().mData, first.GetData().mCount), 0) << kind;
        delete settings;
        delete copy;
    }
    EXPECT_EQ(CreateRouteSettings(static_cast<RouteSettingsKind>(1003)), nullptr);
}

/// The game may be saved while a path is still being searched.
TEST_F(Navigation, WalksBeginAfterACheckpointToo)
{
    constexpr u32 kWalk = 107, kTree = 1;
    struct Goal final : FieldSource
    {
        void Set(NodeParameter &field) override
        {
            field = mIsSet ? field : NodeParameter(MakeVector3Value({19, 0, 19}));
            mIsSet = true;
        }
        void Set(f32 &) override {}
        void Set(u32 &) override {}
        void Set(bool &) override {}
        bool mIsSet = false;
    } goal;
    MemoryStream nothing, checkpoint;
    NodeFields fields(nothing, goal);
    auto *tree = new BehaviourTree;
    tree->mTreeId = kTree;
    tree->mRoot = CreateBehaviourNode(kWalk, kWalk);
    tree->mRoot->TransferFields(fields, tree->mRoot->GetBodyVersion());
    ASSERT_TRUE(RegisterBehaviourTree(tree));
    MakeField();
    FakeHost host;
    AiController controller(host);
    ASSERT_TRUE(controller.PushTreeById(kTree, true));
    ASSERT_EQ(GetWaitingRouteCount(), 1u);
    WriteRecord(checkpoint, controller);
    checkpoint.SetPosition(0);
    ReadRecord(checkpoint, controller);
    BehaviourTask *walk = controller.GetTaskStackTop();
    ASSERT_TRUE(walk);
    FrameTaskTree(*walk);
    for (u32 i = 0; i < 5; ++i)
    {
        UpdateNavigation();
        ThinkTaskTree(*walk, 0.1f);
    }
    EXPECT_FALSE(walk->HasFlag(BehaviourTask::Done));
    EXPECT_GT(Length3(host.mVelocity), 0);
    controller.ClearTaskStack();
    ClearBehaviourTrees();
}

/// Something large comes along, or down.
TEST_F(Navigation, PeopleGetOutOfTheWay)
{
    constexpr u32 kLeaveZone = 1034;
    struct Driver final : AiController
    {
        using AiController::AiController;
        Span<const NearbyBody> GetNearbyBodies() const override { return {&mBody, 1}; }
        NearbyBody mBody{};
    };
    MakeField();
    for (const Vector3 &velocity : {Vector3{0, 0, 3}, Vector3{0, 2, 0}, Vector3{0, 0, 0.1f}})
    {
        SCOPED_TRACE(velocity.y + velocity.z);
        FakeHost host;
        host.mPosition = {10.2f, 0, 10};
        Driver driver(host);
        const Vector3 place = velocity.y > 0 ? Vector3{10, -4, 10} : Vector3{10, -1, 6};
        driver.mBody = {7, 1, {{1.5f, 1, 1.5f}, place, {}}, velocity};
        ASSERT_TRUE(driver.PushTask(kLeaveZone, true));
        const bool isAlarmed = Length3(velocity) > 1;
        f32 time = 0;
        for (; driver.GetTaskStackTop() && time < 3; time += 0.05f)
        {
            BehaviourTask *top = driver.GetTaskStackTop();
            ThinkTaskTree(*top, 0.05f);
            host.mPosition += host.mVelocity * 0.2f; // 4 metres a second
            if (top->HasFlag(BehaviourTask::Done))
            {
                driver.PopTask();
            }
        }
        EXPECT_EQ(time < 3, isAlarmed) << "who isn't in danger watches on";
        EXPECT_EQ(std::fabs(host.mPosition.x - 10) > 1.5f, isAlarmed);
        driver.ClearTaskStack();
    }
}

TEST_F(Navigation, PathsLeadRoundWhoStandsOnThem)
{
    MakeField();
    NavQueryFilter filter;
    filter.mAgentRadius = 0.4f;
    const Vector3 start{10, 0, 2}, goal{10, 0, 9};
    struct Case
    {
        const char *mWhat;
        Vector3 mPlace, mVelocity;
        bool mIsPassed;
    };
    const Case cases[] = {{"stands there", {10, -0.9f, 5}, {}, true},
                          {"a little to the side", {10.3f, -0.9f, 5}, {}, true},
                          {"comes the other way", {10, -0.9f, 5}, {0, 0, -1}, true},
                          {"goes the same way", {10, -0.9f, 5}, {0, 0, 1}, false},
                          {"beside the way", {11, -0.9f, 5}, {}, false},
                          {"at the goal", {10, -0.9f, 8.8f}, {}, false},
                          {"on the floor above", {10, -3.9f, 5}, {}, false},
                          {"too far ahead", {10, -0.9f, 7.5f}, {}, false}};
    for (const Case &test : cases)
    {
        SCOPED_TRACE(test.mWhat);
        NavPath path;
        ASSERT_TRUE(path.GrowAndAppend({.mPosition = start}) && path.GrowAndAppend({.mPosition = {10, 0, 5.1f}}) &&
                    path.GrowAndAppend({.mPosition = goal}));
        const NearbyBody body{7, 1, {{0.3f, 0.9f, 0.3f}, test.mPlace, {}}, test.mVelocity};
        PathDetour detour;
        u32 waypoint = 1;
        for (u32 tick = 0; tick < 3; ++tick) // it stays as it is
        {
            detour.Update(path, waypoint, start, {&body, 1}, filter);
        }
        f32 nearest = 1e30f;
        for (u32 i = 0; i + 1 < path.GetCount(); ++i)
        {
            for (f32 part = 0; part <= 1; part += 0.05f)
            {
                const Vector3 way = path[i].mPosition * (1 - part) + path[i + 1].mPosition * part - test.mPlace;
                nearest = std::min(nearest, std::hypot(way.x, way.z));
            }
        }
        EXPECT_EQ(path.GetCount() > 3 || path[1].mIsDetour, test.mIsPassed);
        EXPECT_EQ(path[path.GetCount() - 1].mPosition, goal);
        EXPECT_EQ(waypoint, 1u);
        if (test.mIsPassed)
        {
            EXPECT_GT(nearest, 0.7f);
            detour.Update(path, waypoint, start, {}, filter); // he has gone
            EXPECT_EQ(path.GetCount(), 3u) << "as it was";
        }
    }

    // Agents that have passed him don't turn back to where he stood.
    NavPath path;
    for (const f32 z : {2.0f, 4.6f, 5.1f, 9.0f})
    {
        ASSERT_TRUE(path.GrowAndAppend({.mPosition = {10, 0, z}}));
    }
    const NearbyBody body{7, 1, {{0.3f, 0.9f, 0.3f}, {10, -0.9f, 5}, {}}, {}};
    PathDetour detour;
    u32 waypoint = 1;
    detour.Update(path, waypoint, start, {&body, 1}, filter);
    ASSERT_TRUE(path.GetCount() == 4 && path[2].mIsDetour);
    waypoint = 2;
    detour.Update(path, waypoint, path[2].mPosition, {}, filter);
    EXPECT_EQ(path.GetCount(), 4u);
    EXPECT_EQ(waypoint, 3u);
}
}
