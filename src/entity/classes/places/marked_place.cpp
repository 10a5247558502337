#include "entity/classes/places/marked_place.h"

#include "entity/core/entity_sync.h"

namespace Kovra
{
MarkedPlace::MarkedPlace(u16 classId, EntityId id) : BaseEntity(classId, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

bool MarkedPlaceClient::GetPosition(Vector3 &outPosition) const
{
    outPosition = mPosition;
    return true;
}

void MarkedPlaceClient::TakePlace(const MarkedPlace &entity)
{
    mPosition = entity.mPosition;
    mRotation = entity.mRotation;
    mBlueprintName = entity.mBlueprintName;
    mBlueprintCategory = entity.mBlueprintCategory;
}
}
