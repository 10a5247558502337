#include "world/physics_blocks.h"

#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "entity/core/machine_table.h"
#include "world/container_record.h"
#include "world/object_events.h"
#include "world/world_objects.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct BlockRecord
{
    EntityId mContainer;
    u32 mPath;
    u32 mPriority;
    bool mMustRelease;
};

constexpr u32 kMostRecords = 1024;
constexpr i32 kUsualBlocks = 64;

i32 sMostBlocks = kUsualBlocks;
DynamicArray<BlockRecord> sRecords;
PhysicsBlockQuery *sQuery;
}

void InitWorldObjects()
{
    gWorldObjectSwitches = {};
    sQuery = nullptr;
    sMostBlocks = kUsualBlocks;
    RegisterIntVariable(u"Containers.MaxPhysicsBlocks", &sMostBlocks, 1, 65535);
}

void SetPhysicsBlockQuery(PhysicsBlockQuery *query)
{
    sQuery = query;
}

static void QueryBlockHolder(EntityId container, u32 path, void *)
{
    BlockRecord record{container, path, 0, false};
    if (sQuery->QueryBlock(container, path, record.mPriority, record.mMustRelease) &&
        sRecords.GetCount() < kMostRecords)
    {
        sRecords.GrowAndAppend(record);
    }
}

void AssignPhysicsBlocks()
{
    if (!sQuery || !RunsEntities() || !gContainerHooks.mVisitBlockHolders)
    {
        return;
    }
    sRecords.TruncateArray(0);
    sQuery->BeginBlockQuery();
    gContainerHooks.mVisitBlockHolders(QueryBlockHolder, nullptr);
    sQuery->EndBlockQuery();
    const auto comesFirst = [](const BlockRecord &a, const BlockRecord &b)
    { return a.mMustRelease != b.mMustRelease ? b.mMustRelease : a.mPriority < b.mPriority; };
    std::sort(sRecords.begin(), sRecords.end(), comesFirst);
    for (u32 left = sRecords.GetCount(); left > 0; --left)
    {
        const BlockRecord &last = sRecords[left - 1];
        if (!last.mMustRelease && left < u32(sMostBlocks))
        {
            return;
        }
        gContainerHooks.mReleaseBlock(last.mContainer, last.mPath);
    }
}
}
