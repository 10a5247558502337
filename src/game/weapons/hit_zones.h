#pragma once

#include "core/types.h"

namespace Kovra
{
enum class CharacterType : i32;

inline constexpr u32 kHeadZone = 8;

/// Returns the zone of a bone, 0 to 13.
u32 GetHitZone(u32 bone);
/// Returns the rules' factor for damage there, or 0 without rules.
f32 GetHitZoneDamageMultiplier(u32 bone, NameHash damageType, CharacterType type);
}
