#pragma once

#include "entity/core/base_entity.h"
#include "entity/core/class_instance_table.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// A region with switches for who is in it.
class MarkupVolume final : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x801B;
    static constexpr NameHash kHidesCharacters = 0xF8077D64; // of its blueprint

    explicit MarkupVolume(EntityId id);
    ~MarkupVolume() override;

    bool IsKindOf(u16 classId) const override { return classId == kClass || BaseEntity::IsKindOf(classId); }
    bool IsSaved() const override { return true; }
    void ReapplyState() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    VolumeShapeSet mShapes;
    Vector3 mPoint;
    u32 mValue = 0;

    // From its blueprint.
    bool mForbidsLastStand = false; // nobody gets up again here
    bool mHidesCharacters = false;  // they are hard to see
    bool mOthers[4] = {};

private:
    void ReadSwitches();
};

/// The first that holds the place; the one with this id before all others. Null: none.
MarkupVolume *FindMarkupVolumeAt(const Vector3 &position, EntityId hint);
}
