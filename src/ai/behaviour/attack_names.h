#pragma once

// Attack attributes of enemies' blueprints, for the AI and for the builder of the game's data.

#include "core/types.h"

namespace Kovra
{
/// Blueprints of the category "damagetype".
namespace MeleeDamage
{
inline constexpr NameHash kBlow = 0xDBA61B9B, kLeap = 0x427921B8;
inline constexpr NameHash kAmount = 0xF6934229; // attribute of both: the damage
}

/// Attributes of enemies who call for help: lists in a blueprint, each name continued by two digits from 00.
namespace CallAttribute
{
inline constexpr NameHash kCounts = 0xB0F1EB39;
inline constexpr NameHash kNames = 0xACDEAF13;
inline constexpr NameHash kTrees = 0x14EEEC4B;
inline constexpr NameHash kAnimations = 0x2C2F9489; // of their arrival
inline constexpr NameHash kWorth = 0xB3051EC5;      // one value, no list. Above 1: each call lowers all kill scores
}
}
