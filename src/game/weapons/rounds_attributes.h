#pragma once

// Attributes of an ammunition type, besides WeaponAttribute::kMaximumCount. AmmoRecord holds them in the game.

#include "core/text/name_hash.h"

namespace Kovra::RoundsAttribute
{
inline constexpr NameHash kGravity = 0x5390C70C;    // metres a second squared; 10 without it
inline constexpr NameHash kWindFactor = 0xE089C9DF; // how far the wind takes them along
inline constexpr NameHash kTrailEffect = 0x4C0F397C;
inline constexpr NameHash kMatchTrailEffect = 0xAAE40871; // in matches
inline constexpr NameHash kImpactEffect = 0x627EED6C;
inline constexpr NameHash kRicochetEffect = 0x65254B95;
inline constexpr NameHash kCasing = 0x0D4A151A; // model
}
