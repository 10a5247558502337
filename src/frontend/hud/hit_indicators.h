#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// An attacker who has hit the player a moment ago.
struct HitIndicator
{
    EntityId mAttacker = kNoEntity;
    Vector3 mPlace; // where he stood then
    f32 mTimeLeft = 0;
};

/// Returns the attacker's direction as seen by a victim who looks along `facing`: 0 ahead, clockwise to kPi behind, and
/// from there on from -kPi.
f32 GetHitDirectionAngle(const Vector3 &attacker, const Vector3 &victim, const Vector3 &facing);

class HitIndicatorList
{
public:
    static constexpr u32 kCapacity = 16;

    /// Adds an attacker, or restarts his time. Returns false if there is no room for another.
    bool AddHitIndicator(EntityId attacker, const Vector3 &place, f32 seconds);
    void UpdateHitIndicators(f32 seconds);
    void Clear() { mCount = 0; }
    Span<const HitIndicator> Get() const { return {mItems, mCount}; }

private:
    HitIndicator mItems[kCapacity];
    u32 mCount = 0;
};
}
