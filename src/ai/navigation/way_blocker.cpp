#include "ai/navigation/way_blocker.h"

#include "ai/navigation/nav_graph.h"
#include "core/streams/record_fields.h"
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

void WaypointBlocker::TransferFields(RecordFields &fields) const
{
    if (fields.IsReading())
    {
        fields.Edit(*this).SetBlocking(false); // the record may name other links
    }
    VolumeBase::TransferFields(fields);
    if (fields.IsReading())
    {
        fields.Edit(*this).SetUpdateListExcluded(true);
    }
    const u32 version = fields.Value(kNewestVersion);
    if (version > kNewestVersion)
    {
        return;
    }
    fields(mExtent, mBoxes);
    const u32 count = version == 2 ? fields.Count(mLinks.GetCount(), sizeof(BlockedLink)) : fields.Value(u8(0));
    fields.Elements(count, mLinks, [&](const BlockedLink &link) { fields(link.mNode, link.mLink); });
    fields.Unused(version < 2 ? 4 : 0);
    if (version > 0)
    {
        fields.Align();
    }
}

extern const EntityClass KovraEntityClass_WaypointBlockerVolume = {
    WaypointBlocker::kClass, "KovraEntityClass_WaypointBlockerVolume", CreateEntity<WaypointBlocker>};
}
