#pragma once

#include "core/maths/matrix.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
/// Base of entities that only mark a position and orientation. Each class has its own format in level data.
class MarkedPlace : public BaseEntity
{
public:
    bool IsSaved() const override { return true; }
    bool MirrorsStateToClient() const override { return false; }

    Vector3 mPosition;
    Matrix3 mRotation;

protected:
    MarkedPlace(u16 classId, EntityId id);
};

/// Holds the position and orientation on each machine.
class MarkedPlaceClient : public ClientObject
{
public:
    bool GetPosition(Vector3 &outPosition) const override;

    Vector3 mPosition;
    Matrix3 mRotation;

protected:
    MarkedPlaceClient(u16 classId, EntityId id) : ClientObject(classId, id) {}

    void TakePlace(const MarkedPlace &entity);
};
}
