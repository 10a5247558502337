#pragma once

#include "core/maths/matrix.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
/// What is there only for its place, and for how one stands there. Each class has a form of its own in level data.
class MarkedPlace : public BaseEntity
{
public:
    bool IsSaved() const override { return true; }
    bool MirrorsStateToClient() const override { return false; }

    Vector3 mPosition;
    Matrix3 mRotation;

protected:
    MarkedPlace(u16 classId, EntityId id);

    void ReadPlace(Stream &stream);
    void WritePlace(Stream &stream) const;
};

/// The same on each machine.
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
