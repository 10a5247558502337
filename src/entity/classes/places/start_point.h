#pragma once

#include "core/maths/matrix.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
/// Where players can begin.
class StartPoint : public BaseEntity
{
public:
    static constexpr u16 kClass = 41;

    explicit StartPoint(EntityId id);

    bool IsSaved() const override { return true; }
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    Vector3 mPosition;
    Matrix3 mRotation;
};

/// The same on each machine.
class StartPointClient : public ClientObject
{
public:
    explicit StartPointClient(EntityId id);
    ~StartPointClient() override;

    bool GetPosition(Vector3 &outPosition) const override;
    void Read(Stream &stream) override;

    Vector3 mPosition;
    Matrix3 mRotation;
};

const ClassInstanceTable<StartPointClient> &GetStartPoints();
}
