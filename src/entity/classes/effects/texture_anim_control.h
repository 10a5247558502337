#pragma once

// Controls a texture animation of the level on every machine: which track plays, and how fast. Event links change it
// with MessageId::SetAnimationClock.

#include "entity/core/base_entity.h"

namespace Kovra
{
class TextureAnimControl final : public BaseEntity
{
public:
    static constexpr u16 kClass = 43;

    explicit TextureAnimControl(EntityId id);

    void ReapplyState() override;
    bool HandleMessage(const EntityMessage &message) override;
    void TransferFields(RecordFields &fields) const override;
    bool IsSaved() const override { return true; }
    void SendState() override;

    NameHash mAnimation = 0; // 0: none
    u32 mTrack = 0;
    f32 mSpeed = 1;
};
}
