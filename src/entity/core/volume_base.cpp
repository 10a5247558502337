#include "entity/core/volume_base.h"

#include "core/streams/record_fields.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
bool GetPlaceProperty(NameHash key, const Vector3 &position, const Matrix3 &rotation, TypedValue &outValue)
{
    switch (key)
    {
    case PositionProperty:
        outValue.AssignVector3Value(position);
        return true;
    case UpProperty:
        outValue.AssignVector3Value(-rotation.GetDown());
        return true;
    case RotationProperty:
    {
        const Quaternion q = QuaternionFromMatrix3(rotation);
        outValue.AssignFourWordValue({q.x, q.y, q.z, q.w});
        return true;
    }
    case RightProperty:
        outValue.AssignVector3Value(rotation.GetRight());
        return true;
    case ForwardProperty:
        outValue.AssignVector3Value(rotation.GetForward());
        return true;
    default:
        return false;
    }
}

bool GetEntityPosition(EntityObject &entity, Vector3 &outPosition)
{
    TypedValue value;
    return entity.GetProperty(PositionProperty, value) && value.GetVector3Value(outPosition);
}

bool GetEntityRotation(EntityObject &entity, Quaternion &outRotation)
{
    TypedValue value;
    Vector4 rotation;
    if (!entity.GetProperty(RotationProperty, value) || !value.GetFourWordValue(rotation))
    {
        return false;
    }
    outRotation = {rotation.x, rotation.y, rotation.z, rotation.w};
    return true;
}

bool VolumeBase::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    return GetPlaceProperty(key, mPosition, mRotation, outValue) || LogicBlock::GetProperty(key, outValue, query);
}

void VolumeBase::TransferFields(RecordFields &fields) const
{
    LogicBlock::TransferFields(fields);
    fields.Unused(4);
    fields(mPosition, mRotation);
}
}
