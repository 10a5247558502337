#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/turned_box.h"
#include "entity/core/volume_base.h"

namespace Kovra
{
class ConveyorForceVolume;

/// Boxes in which everything that can move is carried along, like on a belt.
class ConveyorForceField : public VolumeBase
{
public:
    static constexpr u16 kClass = 72;

    explicit ConveyorForceField(EntityId id) : VolumeBase(kClass, id) { SetUpdateListExcluded(true); }
    ~ConveyorForceField() override;

    void ReapplyState() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    Vector3 mVelocity;              // metres a second
    Vector3 mAngles;                // of the velocity's direction, for those who make levels
    DynamicArray<TurnedBox> mBoxes; // around the entity's position

private:
    void OnActivate() override { SetVolumesActive(true); }
    void OnDeactivate() override { SetVolumesActive(false); }
    void SetVolumesActive(bool isActive);
    void RemoveVolumes();

    DynamicArray<ConveyorForceVolume *> mVolumes; // the physics world deletes them
};
}
