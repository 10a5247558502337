#pragma once

#include "core/types.h"

namespace Kovra
{
/// The type that the data gives an item: WeaponAttribute::kItemType. Pages of the HUD know the numbers too.
namespace ItemType
{
inline constexpr i32 kMedicine = 0;
inline constexpr i32 kRifle = 1; // it has a scope
inline constexpr i32 kPistol = 2;
inline constexpr i32 kMachineGun = 3;
inline constexpr i32 kShotgun = 4;
inline constexpr i32 kHeavy = 5; // a launcher, or a keg on the shoulders: can't be used prone
inline constexpr i32 kGrenade = 7;
inline constexpr i32 kMine = 8;
inline constexpr i32 kTripMine = 9;
inline constexpr i32 kSatchel = 10;
inline constexpr i32 kBinoculars = 11;
inline constexpr i32 kOtherThrown = 12;
}

/// Slots for weapons: Item::mClassCode, and the entries of ActorClient::GetInventoryWeapon.
namespace WeaponPlace
{
inline constexpr i32 kRifle = 0;
inline constexpr i32 kPistol = 1;
inline constexpr i32 kThird = 2;
inline constexpr i32 kBinoculars = 3;
}
}
