#pragma once

#include "entity/core/base_entity.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
/// Passes every message on to each entity of certain classes that stands inside.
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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    /// False without memory.
    bool AddClass(u16 classId);

    VolumeShapeSet mVolume;
    Filter mFilter = Filter::AllButListed; // of another kind: all pass

private:
    bool TakesClass(u16 classId) const;
    bool Contains(BaseEntity &entity) const;
    void ReadClasses(Stream &stream);

    DynamicArray<u16> mClasses; // in ascending order
};
}
