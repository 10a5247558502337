#include "entity/classes/volumes/proxy_volume.h"

#include "core/streams/record_fields.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/message_router.h"

#include <algorithm>

namespace Kovra
{
static constexpr u16 kContainerClass = 83;
static constexpr u16 kPhysicsObjectClass = 7;

ProxyVolume::ProxyVolume(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

bool ProxyVolume::AddClass(u16 classId)
{
    const u16 *place = std::lower_bound(mClasses.begin(), mClasses.end(), classId);
    const u32 index = static_cast<u32>(place - mClasses.begin());
    return mClasses.GrowArray() && mClasses.InsertArrayElement(index, classId);
}

bool ProxyVolume::TakesClass(u16 classId) const
{
    const bool isListed = std::binary_search(mClasses.begin(), mClasses.end(), classId);
    return mFilter == Filter::AllButListed ? !isListed : mFilter != Filter::Listed || isListed;
}

bool ProxyVolume::Contains(BaseEntity &entity) const
{
    bool isInside = false;
    if (entity.GetClassId() == kContainerClass && gLogicHooks.mTestContainerParts &&
        gLogicHooks.mTestContainerParts(entity, mVolume, isInside))
    {
        return isInside;
    }
    if (entity.GetClassId() == kPhysicsObjectClass && gLogicHooks.mIsObjectOutOfPlay &&
        gLogicHooks.mIsObjectOutOfPlay(entity))
    {
        return false;
    }
    Vector3 position;
    return GetEntityPosition(entity, position) && mVolume.ContainsPoint(position);
}

bool ProxyVolume::HandleMessage(const EntityMessage &message)
{
    for (BaseEntity *entity : WalkEntities())
    {
        if (entity != this && TakesClass(entity->GetClassId()) && Contains(*entity))
        {
            RepostEntityMessage(message, entity->GetId());
        }
    }
    return true;
}

void ProxyVolume::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(2u);
    if (version != 1 && version != 2)
    {
        return;
    }
    BaseEntity::TransferFields(fields);
    fields(mVolume);
    if (version == 2)
    {
        fields.Expect(1);
        fields(mClasses, mFilter);
    }
    if (fields.IsReading())
    {
        DynamicArray<u16> &classes = fields.Edit(mClasses);
        std::sort(classes.begin(), classes.end());
    }
}

extern const EntityClass KovraEntityClass_ProxyVolume = {
    ProxyVolume::kClass, "KovraEntityClass_ProxyVolume", CreateEntity<ProxyVolume>};
}
