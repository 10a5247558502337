#pragma once

#include "core/maths/quaternion.h"
#include "entity/core/base_entity.h"

namespace Kovra
{
/// Destination of a teleporter.
class TeleportDestination : public BaseEntity
{
public:
    static constexpr u16 kClass = 69;

    explicit TeleportDestination(EntityId id);

    bool IsSaved() const override { return true; }
    void TransferFields(RecordFields &fields) const override;

    Vector3 mPosition;
    Quaternion mRotation;
};

/// Moves the first player to one destination and his friends to another, with a screen fade if Fades is set. Activate
/// and Deactivate only switch IsOn.
class Teleporter : public BaseEntity
{
public:
    static constexpr u16 kClass = 68;
    enum Flags : u32
    {
        IsOn = 1,
        Fades = 2,
    };

    explicit Teleporter(EntityId id);

    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void TransferFields(RecordFields &fields) const override;

    u32 mFlags = Fades;
    f32 mFirstFadeTime = 0.25f; // seconds
    f32 mSecondFadeTime = 0.25f;
    u32 mFadeColour = 0xFF000000; // alpha, red, green, blue
    EntityId mDestinations[2] = {kNoEntity, kNoEntity};

private:
    void TeleportPlayers();
};
}
