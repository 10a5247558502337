#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/client_object.h"
#include "entity/core/turned_box.h"
#include "entity/core/volume_base.h"

namespace Kovra
{
class ConveyorForceVolume;

/// Boxes that carry along every movable object inside, like a conveyor belt.
class ConveyorForceField : public VolumeBase
{
public:
    static constexpr u16 kClass = 72;

    explicit ConveyorForceField(EntityId id) : VolumeBase(kClass, id) { SetUpdateListExcluded(true); }

    bool MirrorsStateToClient() const override { return true; }
    void TransferFields(RecordFields &fields) const override;

    Vector3 mVelocity;              // metres per second
    Vector3 mAngles;                // direction of the velocity, for level designers
    DynamicArray<TurnedBox> mBoxes; // around the entity's position

private:
    void OnDestroy() override { DestroyEntityAndNotify(*this); }
};

/// Carries what is inside on its own machine, because each machine moves its own player.
class ConveyorClient : public ClientObject
{
public:
    explicit ConveyorClient(EntityId id) : ClientObject(ConveyorForceField::kClass, id) {}
    ~ConveyorClient() override;

    void Read(Stream &stream) override;
    void Activate() override { SetVolumesActive(true); }
    void Deactivate() override { SetVolumesActive(false); }

private:
    void SetVolumesActive(bool isActive);

    DynamicArray<ConveyorForceVolume *> mVolumes; // owned by the physics world
};
}
