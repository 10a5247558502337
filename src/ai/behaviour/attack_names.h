#pragma once

// What enemies read of their attacks, for them and for the builder of the game's data.

#include "core/types.h"

namespace Kovra
{
/// Blueprints of the category "damagetype".
namespace MeleeDamage
{
inline constexpr NameHash kBlow = 0xDBA61B9B, kLeap = 0x427921B8;
inline constexpr NameHash kAmount = 0xF6934229; // their attribute
}

/// Whom somebody calls for help: lists of a blueprint, each continued by two digits from 00.
namespace CallAttribute
{
inline constexpr NameHash kCounts = 0xB0F1EB39;
inline constexpr NameHash kNames = 0xACDEAF13;
inline constexpr NameHash kTrees = 0x14EEEC4B;
inline constexpr NameHash kAnimations = 0x2C2F9489; // with which they appear
inline constexpr NameHash kWorth = 0xB3051EC5;      // a single one. Above 1: each call makes all enemies worth less
}
}
