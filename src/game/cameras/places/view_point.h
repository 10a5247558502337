#pragma once

#include "core/maths/matrix.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
/// From where the level is shown to a player without a character.
class ViewPoint : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x800C;

    explicit ViewPoint(EntityId id);

    bool IsSaved() const override { return true; }
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    Vector3 mPosition;
    Matrix3 mOrientation;
    bool mTracks = false; // turns to whoever is near
};

/// The same on each machine.
class ViewPointClient : public ClientObject
{
public:
    explicit ViewPointClient(EntityId id);
    ~ViewPointClient() override;

    bool GetPosition(Vector3 &outPosition) const override;
    void Read(Stream &stream) override;

    Vector3 mPosition;
    Matrix3 mOrientation;
    bool mTracks = false;
};

const ClassInstanceTable<ViewPointClient> &GetViewPoints();
}
