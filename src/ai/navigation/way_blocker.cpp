#include "ai/navigation/way_blocker.h"

#include "ai/navigation/nav_graph.h"
#include "core/streams/stored_arrays.h"
#include "entity/core/entity_class.h"

namespace Kovra
{
static constexpr u32 kNewestVersion = 2;

WaypointBlocker::WaypointBlocker(EntityId id) : VolumeBase(kClass, id)
{
    SetUpdateListExcluded(true);
}

WaypointBlocker::~WaypointBlocker()
{
    SetBlocking(false);
}

/// The graph counts the blockers of each link, so call it only on changes.
void WaypointBlocker::SetBlocking(bool isOn)
{
    if (isOn == mIsBlocking)
    {
        return;
    }
    mIsBlocking = isOn;
    for (const BlockedLink &link : mLinks)
    {
        SetNavLinkBlocked(link.mNode, link.mLink, isOn);
    }
}

void WaypointBlocker::ReapplyState()
{
    VolumeBase::ReapplyState();
    SetBlocking(IsActive());
}

void WaypointBlocker::Shutdown()
{
    SetBlocking(false);
    VolumeBase::Shutdown();
}

void WaypointBlocker::Read(Stream &stream)
{
    SetBlocking(false); // the record may name other links
    VolumeBase::Read(stream);
    SetUpdateListExcluded(true);
    const u32 version = ReadStreamU32(stream);
    if (version > kNewestVersion)
    {
        return;
    }
    mExtent = ReadStreamF32(stream);
    ReadStoredArray(stream, mBoxes, kStoredBoxSize, [&stream] { return ReadTurnedBox(stream); });
    const u32 count = version == 2 ? ReadStreamCount(stream, sizeof(BlockedLink))
                                   : CheckStreamCount(stream, ReadStreamU8(stream), sizeof(BlockedLink));
    mLinks.TruncateArray(0);
    for (u32 i = 0; i < count; ++i)
    {
        const u16 node = ReadStreamU16(stream);
        if (!mLinks.GrowAndAppend({node, ReadStreamU16(stream)}))
        {
            stream.Fail("no memory for the links that are closed");
            return;
        }
    }
    if (version < 2)
    {
        SkipStreamBytes(stream, 4);
    }
    if (version > 0)
    {
        AlignStreamRead(stream);
    }
}

void WaypointBlocker::Write(Stream &stream) const
{
    VolumeBase::Write(stream);
    WriteStreamU32(stream, kNewestVersion);
    WriteStreamF32(stream, mExtent);
    WriteStreamU32(stream, mBoxes.GetCount());
    for (const TurnedBox &box : mBoxes)
    {
        WriteTurnedBox(stream, box);
    }
    WriteStreamU32(stream, mLinks.GetCount());
    WriteStreamBytes(stream, mLinks.GetCount() * sizeof(BlockedLink), mLinks.GetData());
    AlignStreamWrite(stream);
}

extern const EntityClass KovraEntityClass_WaypointBlockerVolume = {
    WaypointBlocker::kClass, "KovraEntityClass_WaypointBlockerVolume", CreateEntity<WaypointBlocker>};
}
