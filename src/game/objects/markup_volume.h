#pragma once

#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// A region that changes rules for the characters inside it.
class MarkupVolume final : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x801B;
    static constexpr NameHash kHidesCharacters = 0xF8077D64; // attribute of its blueprint

    explicit MarkupVolume(EntityId id);
    ~MarkupVolume() override;

    bool IsKindOf(u16 classId) const override { return classId == kClass || BaseEntity::IsKindOf(classId); }
    bool IsSaved() const override { return true; }
    void ReapplyState() override;
    void TransferFields(RecordFields &fields) const override;

    VolumeShapeSet mShapes;
    Vector3 mPoint;
    u32 mValue = 0;

    // From its blueprint.
    bool mForbidsLastStand = false; // no last stand here
    bool mHidesCharacters = false;  // characters are hard to see
    bool mOthers[4] = {};

private:
    void ReadSwitches();
};

/// Returns the first volume that contains the position, or null. Tests the one with the id `hint` first.
MarkupVolume *FindMarkupVolumeAt(const Vector3 &position, EntityId hint);
}
