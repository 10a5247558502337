#pragma once

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"

namespace Kovra
{
template <class T>
class ClassInstanceTable;

/// Marks a place with ammunition.
class AmmoMarker final : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x801F;

    explicit AmmoMarker(EntityId id);

    bool IsSaved() const override { return true; }
    bool HasClientClass() const override { return true; }
    bool GetPosition(Vector3 &outPosition) const override;
    void ReplicateState(EntityId player, bool reliable) override;
    void TransferFields(RecordFields &fields) const override;

    Vector3 mPosition;
};

/// Client half: hidden until the HUD shows it.
class AmmoMarkerClient final : public PlacedClientObject
{
public:
    explicit AmmoMarkerClient(EntityId id);
    ~AmmoMarkerClient() override;

    bool HandleMessage(const EntityMessage &message) override;
    void UpdatePose() override {}
};

const ClassInstanceTable<AmmoMarkerClient> &GetAmmoMarkers();
}
