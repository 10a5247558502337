/*
 * Loads a level's navigation graph from its chunk, in any of five format versions, and writes the
 * newest one. Reading goes strictly front to back: each helper consumes its block in the order in
 * which the blocks lie in the stream, and outdated or unneeded ones are parsed just far enough to
 * get past them. Stream errors are checked together after the last block. Until then everything
 * goes into a local graph, so a bad chunk leaves the current one alone. The writer keeps the same
 * order.
 */
#include "ai/navigation/nav_store.h"
#include "ai/navigation/route_search.h"
#include "core/maths/spline.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr u32 kOldestVersion = 17;
constexpr u32 kWithSight = 18;
constexpr u32 kWithEntities = 19;
constexpr u32 kWithBoxTree = 20;
constexpr u32 kNewestVersion = 21; // with our own tree
// 12 bytes of position, 4 of radius, 1 of link count, 2 of zone, 2 of flags and 1 of direction, as
// ReadNodes takes them.
constexpr u32 kStoredNodeSize = 22;
constexpr u32 kMostLinks = 2097152;

/// Optional blocks of a chunk.
enum Blocks : u32
{
    HasPlacedMarkers = 0x1,
    HasSixWordRecords = 0x2,
    HasTwoWordRecords = 0x4,
    HasMarkerLists = 0x8,
};
}

// Cuts to whole hundredths: 0.755 becomes 75. The clamp must come before the cast, as converting a
// float that doesn't fit into u16 is undefined: 700 becomes 65535.
static u16 ReadHundredths(Stream &stream)
{
    return static_cast<u16>(std::clamp(ReadStreamFiniteF32(stream) * 100, 0.0f, 65535.0f));
}

static void ReadNodes(Stream &stream, u32 count, NavGraph &graph)
{
    if (count > kMostNavNodes || !graph.mNodes.ReserveArray(CheckStreamCount(stream, count, kStoredNodeSize)))
    {
        stream.Fail("too many nodes");
        return;
    }
    u32 links = 0;
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        NavNode node;
        node.mPosition = ReadVector3(stream);
        node.mRadius = ReadHundredths(stream);
        node.mLinkCount = ReadStreamU8(stream);
        node.mZone = ReadStreamU16(stream);
        // The writer stores flags as they are, so a bit set at that moment is dropped here;
        // likewise Blocked in the links below.
        node.mFlags = static_cast<u16>(ReadStreamU16(stream) & ~NavNode::HasChanged);
        node.mDirection = ReadStreamU8(stream);
        links += node.mLinkCount;
        graph.mNodes.AppendToArray(node);
    }
    const u32 stored = ReadStreamCount(stream, 8);
    // Links lie in one run, in node order, without start indices. Spare ones at the end do no
    // harm, but too few would send the pointers that ReadNavigationGraph derives from the counts
    // past the array.
    if (stored >= kMostLinks || links > stored || !graph.mLinks.ReserveArray(stored))
    {
        stream.Fail("the nodes' links don't fit");
        return;
    }
    for (u32 i = 0; i < stored; ++i)
    {
        NavLink link;
        link.mTarget = ReadStreamU16(stream);
        link.mTypes = static_cast<u16>(ReadStreamU16(stream) & ~NavLink::Blocked);
        link.mCost = ReadHundredths(stream);
        graph.mLinks.AppendToArray(link);
    }
}

static void SkipOldRecords(Stream &stream, u32 nodes, u32 records)
{
    for (u32 i = 0; i < nodes && !stream.HasFailed(); ++i)
    {
        SkipStreamBytes(stream, 2);
        AlignStreamRead(stream);
    }
    const u32 count = ReadStreamU32(stream);
    AlignStreamRead(stream);
    SkipStreamBytes(stream, CheckStreamCount(stream, count, 2) * 2);
    SkipStreamBytes(stream, CheckStreamCount(stream, records, 16) * 16);
}

static void SkipOldTree(Stream &stream, u32 version, u32 nodes)
{
    if (version == kWithBoxTree)
    {
        constexpr u32 kPair = 12; // bytes of two nodes, which are stored together
        const u32 count = ReadStreamU32(stream);
        SkipStreamBytes(stream, 6 * sizeof(f32));
        // An odd count still fills a whole pair: 5 nodes take 2 + 1 pairs, 36 bytes.
        SkipStreamBytes(stream, CheckStreamCount(stream, count / 2 + count % 2, kPair) * kPair);
        return;
    }
    SkipStreamBytes(stream, 6 * sizeof(f32));
    // There is one record fewer than there are nodes. Each has 11 bytes and is padded to an even
    // stream position: one that starts at 100 ends at 111, and the next starts at 112.
    for (u32 i = 1; i < nodes && !stream.HasFailed(); ++i)
    {
        SkipStreamBytes(stream, 11);
        SkipStreamBytes(stream, stream.GetPosition() & 1);
    }
}

// Only the tools use markers. Each begins with its version; an unknown version has no data.

static void SkipPlacedMarkers(Stream &stream)
{
    constexpr u32 kSize = 9 * 4;
    for (u32 left = ReadStreamU32(stream) <= 1 ? ReadStreamCount(stream, 4) : 0; left > 0; --left)
    {
        SkipStreamBytes(stream, ReadStreamU32(stream) == 0 ? kSize : 0);
    }
}

static void SkipMarkerLists(Stream &stream)
{
    if (ReadStreamU32(stream) != 1)
    {
        return;
    }
    for (u32 pairs = ReadStreamCount(stream, 4); pairs > 0; --pairs)
    {
        SkipStreamBytes(stream, ReadStreamU32(stream) == 0 ? 8 * 4 : 0);
    }
    for (u32 splines = ReadStreamCount(stream, 4); splines > 0; --splines)
    {
        if (ReadStreamU32(stream) == 0)
        {
            Spline way;
            SkipStreamBytes(stream, 4 * 4);
            ReadSpline(way, stream);
        }
    }
    for (u32 switches = ReadStreamCount(stream, 4); switches > 0; --switches)
    {
        const u32 version = ReadStreamU32(stream);
        SkipStreamBytes(stream, version == 1 ? 15 : version == 0 ? 10 : 0);
    }
}

static void ReadSight(Stream &stream, NavGraph &graph)
{
    SkipStreamBytes(stream, 4);
    if (!ReadStreamBool(stream))
    {
        return;
    }
    const u32 count = ReadStreamCount(stream, sizeof(NavNodeSight));
    if (!graph.mSight.ReserveArray(count))
    {
        stream.Fail("no memory for what nodes see");
        return;
    }
    for (u32 i = 0; i < count; ++i)
    {
        NavNodeSight sight;
        ReadStreamBytes(stream, sizeof(sight), &sight);
        graph.mSight.AppendToArray(sight);
    }
    // Sights belong to nodes by index, so entries beyond the last node have no owner.
    graph.mSight.TruncateArray(graph.mNodes.GetCount());
}

/// Skips the lists of guidance nodes on each node; the game finds them again by position.
static void SkipNodeEntities(Stream &stream)
{
    for (u32 left = ReadStreamU32(stream) == 1 ? ReadStreamCount(stream, 4) : 0; left > 0; --left)
    {
        SkipStreamBytes(stream, 2);
        SkipStreamBytes(stream, ReadStreamU16(stream) * 4u);
    }
}

bool ReadNavigationGraph(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    // The first chunk that brings nodes wins and later ones are skipped; a graph without nodes
    // doesn't count as loaded.
    if (!GetNavGraph().mNodes.IsEmpty())
    {
        return SkipChunk(stream);
    }
    if (version < kOldestVersion || version > kNewestVersion)
    {
        return false;
    }
    NavGraph graph;
    const u32 nodes = header.mMore[0];
    if (nodes != 0)
    {
        ReadNodes(stream, nodes, graph);
    }
    if (header.mMore[1] != 0)
    {
        SkipOldRecords(stream, graph.mNodes.GetCount(), header.mMore[1]);
    }
    if (nodes != 0 && version < kNewestVersion)
    {
        SkipOldTree(stream, version, nodes);
    }
    const bool hasTree =
        nodes != 0 && version == kNewestVersion && ReadWorldTreeNodes(graph.mTree, stream, graph.mNodes.GetCount());
    // The blocks lie in this order, which isn't that of their bits. Swapping two steps would take
    // one block's bytes for another's count.
    if (header.mFourth & HasPlacedMarkers)
    {
        SkipPlacedMarkers(stream);
    }
    if (header.mFourth & HasMarkerLists)
    {
        SkipMarkerLists(stream);
    }
    if (header.mFourth & HasTwoWordRecords)
    {
        SkipStreamBytes(stream, ReadStreamCount(stream, 8) * 8);
    }
    if (header.mFourth & HasSixWordRecords)
    {
        SkipStreamBytes(stream, ReadStreamCount(stream, 24) * 24);
    }
    if (version >= kWithSight)
    {
        ReadSight(stream, graph);
    }
    if (version >= kWithEntities)
    {
        SkipNodeEntities(stream);
    }
    if (stream.HasFailed())
    {
        return false;
    }
    if (!hasTree && !FinishNavGraph(graph))
    {
        return false;
    }
    // Deals out the link array in node order: counts of 3, 0 and 2 give offset 0, null and offset
    // 3. The pointers refer to the array's storage, so it must not be reallocated from here on.
    NavLink *next = graph.mLinks.GetData();
    for (NavNode &node : graph.mNodes)
    {
        node.mLinks = node.mLinkCount ? next : nullptr;
        next += node.mLinkCount;
    }
    SetNavGraph(std::move(graph));
    PrepareSearchRecords();
    return true;
}

void WriteNavigationGraph(Stream &stream, const NavGraph &graph)
{
    BeginChunk(stream, ChunkCode("NAV1"), kNewestVersion, 0);
    WriteStreamU32(stream, graph.mNodes.GetCount());
    WriteStreamU32(stream, 0);
    if (!graph.mNodes.IsEmpty())
    {
        for (const NavNode &node : graph.mNodes)
        {
            WriteStreamVector3(stream, node.mPosition);
            // A radius of 57 is stored as 0.575, read as about 57.5 and cut to 57, so small float
            // errors can't tip it to 56. Even 65535 survives, as reading clamps 65535.5.
            WriteStreamF32(stream, (node.mRadius + 0.5f) / 100); // reading truncates to whole hundredths
            WriteStreamU8(stream, node.mLinkCount);
            WriteStreamU16(stream, node.mZone);
            WriteStreamU16(stream, node.mFlags);
            WriteStreamU8(stream, node.mDirection);
        }
        WriteStreamU32(stream, graph.mLinks.GetCount());
        for (const NavLink &link : graph.mLinks)
        {
            WriteStreamU16(stream, link.mTarget);
            WriteStreamU16(stream, link.mTypes);
            WriteStreamF32(stream, (link.mCost + 0.5f) / 100);
        }
        WriteWorldTreeNodes(graph.mTree, stream);
    }
    WriteStreamU32(stream, 0);
    WriteStreamBool(stream, !graph.mSight.IsEmpty());
    if (!graph.mSight.IsEmpty())
    {
        WriteStreamU32(stream, graph.mSight.GetCount());
        // The records are written as they lie in memory, and ReadSight reads them the same way:
        // changing the layout of NavNodeSight changes the file format.
        WriteStreamBytes(stream, graph.mSight.GetCount() * u32{sizeof(NavNodeSight)}, graph.mSight.GetData());
    }
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, 0);
    EndChunk(stream);
}
}
