#pragma once

#include "core/types.h"

namespace Kovra
{
inline constexpr NameHash kBlastCategory = 0xB45FD2E8;
namespace BlastAttribute
{
inline constexpr NameHash kDamageType = 0x2E590A59;
inline constexpr NameHash kInnerDamage = 0x6DD81B43;
inline constexpr NameHash kInnerDistance = 0x911AC639, kOuterDistance = 0xD321C6E6; // metres
inline constexpr NameHash kInnerImpulse = 0xEB311BC9;
}

/// Damage and impulse of an explosion by distance, from a blueprint.
struct BlastDefinition
{
    f32 GetDamage(f32 distance) const;
    f32 GetImpulse(f32 distance) const;

    f32 mInnerDamage = 0, mOuterDamage = 0;
    f32 mInnerDistance = 0, mOuterDistance = 0; // metres
    f32 mInnerImpulse = 0, mOuterImpulse = 0;
    NameHash mDamageType = 0;
    NameHash mWords[2] = {};
    NameHash mName = 0;
    bool mFlag = false;
};
/// Returns false if there is no such blueprint.
bool ReadBlastDefinition(NameHash name, BlastDefinition &outDefinition);
}
