#pragma once

// Blueprints of things, for the game and for the builder of its data.

#include "core/types.h"

namespace Kovra
{
/// Of what lies there to be taken. Rounds: WeaponAttribute::kAmmoType.
namespace PickupAttribute
{
/// Of tags: the effect that leads to them, and how many metres above them it is.
inline constexpr NameHash kTagMarker = 0x09793BA4;
inline constexpr NameHash kTagMarkerHeight = 0x417B221E;
/// Of tags and flags, as the player's side and the others see them.
inline constexpr NameHash kOwnLook = 0x160B112D;
inline constexpr NameHash kOthersLook = 0xC44C7ACE;
inline constexpr NameHash kKind = 0xC689FBB6; // PickupKind
inline constexpr NameHash kItem = 0x86DFF4E0, kWeapon = 0x9AB887F7;
inline constexpr NameHash kQuantity = 0xB368648B;
inline constexpr NameHash kRespawnInterval = 0x98A44BF5; // seconds; 0: it is gone for good
inline constexpr NameHash kTakenSound = 0x98322A24;
inline constexpr NameHash kMass = 0x3306F4; // kilograms, 30
}

/// Of single items that somebody carries.
namespace ItemAttribute
{
inline constexpr NameHash kHealth = 0x7D2106EC, kHealingTime = 0xBB35737F;       // so much, in so many seconds
inline constexpr NameHash kShortestWire = 0xCC9B78CB, kLongestWire = 0xBF819EDD; // metres
inline constexpr NameHash kFacesItsWay = 0xCFBD765D;                             // false: it tumbles as it flies
}
}
