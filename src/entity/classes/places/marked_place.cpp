#include "entity/classes/places/marked_place.h"

#include "core/streams/maths_io.h"
#include "entity/core/entity_sync.h"

namespace Kovra
{
MarkedPlace::MarkedPlace(u16 classId, EntityId id) : BaseEntity(classId, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

void MarkedPlace::ReadPlace(Stream &stream)
{
    mPosition = ReadVector3(stream);
    mRotation = ReadMatrix3x3(stream);
}

void MarkedPlace::WritePlace(Stream &stream) const
{
    WriteStreamVector3(stream, mPosition);
    WriteMatrix3x3(stream, mRotation);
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
