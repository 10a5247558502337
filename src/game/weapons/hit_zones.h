#pragma once

#include "core/types.h"

namespace Kovra
{
enum class CharacterType : i32;

inline constexpr u32 kHeadZone = 8;

/// Of a bone, 0 to 13.
u32 GetHitZone(u32 bone);
/// What the rules make of a hit there. 0 without rules.
f32 GetHitZoneDamageMultiplier(u32 bone, NameHash damageType, CharacterType type);
}
