#pragma once

// Names for what a player does, for the game and for the builder of its data.

#include "core/types.h"

namespace Kovra
{
/// Level triggers can wait for one of these and fire when a player does it.
namespace PlayerDeed
{
inline constexpr NameHash kUsesScope = 0xE2F3A466;
inline constexpr NameHash kUsesBinoculars = 0x29A5E10A;
inline constexpr NameHash kTakesPistol = 0x9D4D7CC4;
inline constexpr NameHash kCrouches = 0x3D47DC1A;
}

/// Sounds that the game code plays by fixed names.
namespace ActionSound
{
inline constexpr NameHash kQuietKill = 0x97247082;
inline constexpr NameHash kBandage = 0x97A1D36E;
inline constexpr NameHash kSightRaised = 0xD4F61B1D, kSightLowered = 0xD4F61CCF; // of scope and binoculars
}

/// Locators on a character's body.
namespace BodyLocator
{
inline constexpr NameHash kHeart = 0x888689A5, kBelly = 0x888689A4;
inline constexpr NameHash kLastStandHeart = 0xA2707360; // of CharacterType::LastStand, if the model has it
inline constexpr NameHash kMagazine = 0x3B33BED5;       // in the hand that reloads
}
}
