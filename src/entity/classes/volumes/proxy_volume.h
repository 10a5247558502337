#pragma once

#include "entity/core/base_entity.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// Forwards every message to the entities inside that are of certain classes.
class ProxyVolume : public BaseEntity
{
public:
    static constexpr u16 kClass = 96;
    enum class Filter : u32
    {
        AllButListed,
        Listed,
    };

    explicit ProxyVolume(EntityId id);

    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void TransferFields(RecordFields &fields) const override;

    /// Returns false if out of memory.
    bool AddClass(u16 classId);

    VolumeShapeSet mVolume;
    Filter mFilter = Filter::AllButListed; // any other value accepts all classes

private:
    bool TakesClass(u16 classId) const;
    bool Contains(BaseEntity &entity) const;

    DynamicArray<u16> mClasses; // in ascending order
};
}
