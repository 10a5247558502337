#pragma once

// Blueprint attributes of things, used by the game and by the builder of its data.

#include "core/types.h"

namespace Kovra
{
/// For pickups. Ammunition: WeaponAttribute::kAmmoType.
namespace PickupAttribute
{
/// For tags: the effect that marks them, and its height above them in metres.
inline constexpr NameHash kTagMarker = 0x09793BA4;
inline constexpr NameHash kTagMarkerHeight = 0x417B221E;
/// For tags and flags: the models for the player's side and for the others.
inline constexpr NameHash kOwnLook = 0x160B112D;
inline constexpr NameHash kOthersLook = 0xC44C7ACE;
inline constexpr NameHash kKind = 0xC689FBB6; // PickupKind
inline constexpr NameHash kItem = 0x86DFF4E0, kWeapon = 0x9AB887F7;
inline constexpr NameHash kQuantity = 0xB368648B;
inline constexpr NameHash kRespawnInterval = 0x98A44BF5; // seconds; 0: never respawns
inline constexpr NameHash kTakenSound = 0x98322A24;
inline constexpr NameHash kIsAlwaysTaken = 0x15F3C80F; // goes even if the taker has no room for it; false
inline constexpr NameHash kMass = 0x3306F4;            // kilograms, 30
}

/// For single items that characters carry.
namespace ItemAttribute
{
inline constexpr NameHash kHealth = 0x7D2106EC, kHealingTime = 0xBB35737F;       // amount, and seconds that it takes
inline constexpr NameHash kShortestWire = 0xCC9B78CB, kLongestWire = 0xBF819EDD; // metres
inline constexpr NameHash kFacesItsWay = 0xCFBD765D;                             // false: it tumbles in flight
}
}
