#include "world/container_record.h"

#include "core/containers/hash_table.h"
#include "world/model_object.h"

namespace Kovra
{
static constinit HashTable<ContainerRecord *> sRecords{8192}; // looked up for each body that moves
static u32 sLastId = ~0u;

WorldObjectSwitches gWorldObjectSwitches;

ContainerRecord::ContainerRecord()
{
    do
    {
        ++sLastId;
    } while (sLastId == ~0u || sRecords.FindHashEntry(sLastId));
    mId = sLastId;
    sRecords.InsertHashEntry(mId, this);
}

ContainerRecord::~ContainerRecord()
{
    sRecords.RemoveHashEntry(mId);
}

bool ContainerRecord::TestRay(const RayQuery &query, RayHit &hit)
{
    bool isHit = false;
    for (auto &entry : mDrawn)
    {
        isHit = entry.mValue->TestRay(query, hit) || isHit;
    }
    return isHit;
}

void SetDrawingLevel(ContainerRecord &record, u8 level)
{
    record.mDrawingLevel = level;
    for (auto &entry : record.mDrawn)
    {
        entry.mValue->SetDrawingLevel(level);
    }
}

ContainerRecord *FindContainerRecord(u32 id)
{
    ContainerRecord **record = sRecords.FindHashEntry(id);
    return record ? *record : nullptr;
}

WorldObject *ResolveObjectReference(const ObjectReference &reference)
{
    const ContainerRecord *record = reference.mPath != kNoPath ? FindContainerRecord(reference.mContainer) : nullptr;
    return record && record->mTop ? record->mTop->FindByPath(AlignPath(reference.mPath)) : nullptr;
}
}
