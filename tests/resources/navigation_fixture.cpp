#include "ai/navigation/nav_store.h"
#include "ai/navigation/routes.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
/// Three nodes in a row.
static void WriteGraph(ChunkFileWriter &file)
{
    NavGraph graph;
    for (u32 i = 0; i < 3; ++i)
    {
        NavNode node;
        node.mPosition = {static_cast<f32>(i), 0, 0};
        node.mRadius = 60;
        node.mLinkCount = i == 1 ? 2 : 1;
        graph.mNodes.GrowAndAppend(node);
        graph.mSight.GrowAndAppend({});
    }
    for (const u16 target : {1, 0, 2, 1})
    {
        graph.mLinks.GrowAndAppend({.mTarget = target, .mCost = 100});
    }
    if (!FinishNavGraph(graph))
    {
        file.Fail("there is no graph");
    }
    WriteNavigationGraph(file, graph);
}

/// Everything that was accepted must be safe to walk on.
static void WalkAndClear()
{
    NavPath path;
    NodeRoute route;
    route.mPath = &path;
    route.mStartNode = FindNearestNavNode({0, 0, 0}, {});
    route.mGoalNode = FindNearestNavNode({2, 0, 0}, {});
    route.RunRoute();
    IsNavSightBlocked(0, 2);
    StopNavigation();
}

ReaderFixture Fixture_Navigation()
{
    return {StartNavigation, WriteGraph, WalkAndClear};
}
}
