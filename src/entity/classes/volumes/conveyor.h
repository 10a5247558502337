#pragma once

#include "core/containers/dynamic_array.h"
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
    ~ConveyorForceField() override;

    void ReapplyState() override;
    void TransferFields(RecordFields &fields) const override;

    Vector3 mVelocity;              // metres per second
    Vector3 mAngles;                // direction of the velocity, for level designers
    DynamicArray<TurnedBox> mBoxes; // around the entity's position

private:
    void OnActivate() override { SetVolumesActive(true); }
    void OnDeactivate() override { SetVolumesActive(false); }
    void SetVolumesActive(bool isActive);
    void RemoveVolumes();

    DynamicArray<ConveyorForceVolume *> mVolumes; // owned by the physics world
};
}
