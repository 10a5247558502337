#pragma once

// Says how one texture animation of the level runs, on every machine: which of its tracks, and how fast. Links change
// it by MessageId::SetAnimationClock.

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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    bool IsSaved() const override { return true; }
    void SendState() override;

    NameHash mAnimation = 0; // 0: none
    u32 mTrack = 0;
    f32 mSpeed = 1;
};
}
