#pragma once

#include "entity/core/volume_trigger_base.h"

namespace Kovra
{
class GamePhysicalObject;

/// Damages everything inside at intervals: fire, poison, the bottom of a ravine.
class MultiDamageVolume : public LogicBlock
{
public:
    static constexpr u16 kClass = 32;

    enum DamageFlags : u32
    {
        DealsDamage = 2,
    };
    enum ShapeFlags : u32
    {
        IsLethal = 4, // kills in every frame
        FollowsRotation = 16,
    };

    explicit MultiDamageVolume(EntityId id) : LogicBlock(kClass, id) {}

    void Update() override;
    void TransferFields(RecordFields &fields) const override;

    VolumeShapeSet mVolume;
    u32 mDamageFlags = DealsDamage;
    u32 mShapeFlags = 0;
    f32 mDamage = 0;
    f32 mInterval = 1;        // seconds
    bool mIsInverted = false; // damages what is outside
    NameHash mDamageType = 0x002E06D1;
    FollowedObject mFollowed;

private:
    void UpdateDamageVolume();
    void Hurt(const GamePhysicalObject &object) const;

    f32 mCountdown = 0;
};
}
