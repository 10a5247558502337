#pragma once

#include "core/maths/quaternion.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
/// Properties of entities that have a position. Keys are hashes whose names are only known to the data.
enum PlaceProperty : NameHash
{
    PositionProperty = 0x02A6AF24,
    UpProperty = 0x288598AB,
    RotationProperty = 0x359CD9F5,
    RightProperty = 0x8EECF456,
    ForwardProperty = 0xEDF9833F,
};

/// Implements GetProperty for such entities. Returns false for any other key.
bool GetPlaceProperty(NameHash key, const Vector3 &position, const Matrix3 &rotation, TypedValue &outValue);

// Return false if the entity has no position or no rotation.
bool GetEntityPosition(EntityObject &entity, Vector3 &outPosition);
bool GetEntityRotation(EntityObject &entity, Quaternion &outRotation);

/// Base of logic entities that have a position in the world.
class VolumeBase : public LogicBlock
{
public:
    VolumeBase(u16 classId, EntityId id) : LogicBlock(classId, id) {}

    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    Vector3 mPosition;
    Matrix3 mRotation;
};
}
