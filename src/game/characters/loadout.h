#pragma once

// A player's loadout: a rifle, a pistol, another weapon, and items by number. He chooses it on the loading page, or
// during a match, and has it from his next character on. The choices are blueprints (data/characters/add_loadouts.cpp);
// the rules of a game may forbid some of them.
//
// Main thread.

#include "saves/profile/player_profile.h"

namespace Kovra
{
class Actor;

/// Blueprint of kLoadoutCategory, with lists that are continued by two digits, from 00.
namespace LoadoutAttribute
{
inline constexpr NameHash kWeapons[Loadout::kWeaponCount] = {HashName("Rifle"), HashName("Pistol"), HashName("Second")};
inline constexpr NameHash kThings = HashName("Thing");
inline constexpr NameHash kRoom = HashName("Room"); // integer: for so many things
}

enum class LoadoutPlace : u8
{
    Rifle,
    Pistol,
    Second,
};

/// Returns a weapon that the rules allow, or 0 after the last. Missions offer only second weapons that the player has
/// found. A loadout may have no second weapon.
NameHash GetLoadoutWeapon(LoadoutPlace place, u32 index);
/// Returns an item of any kind, or 0 after the last.
NameHash GetLoadoutThing(u32 index);
/// Returns how many of one kind a player may carry, 0 if the rules forbid it.
u32 GetMostOfThing(NameHash thing);
/// Returns for how many more items there is room.
u32 GetLoadoutRoom(const Loadout &loadout);

/// Returns the loadout of a player who chooses nothing.
Loadout GetDefaultLoadout();
/// Returns the loadout without what the rules forbid and what there is no room for.
Loadout GetAllowedLoadout(const Loadout &loadout);
/// Returns the loadout of this machine's player.
Loadout GetOwnLoadout();
/// Returns the same loadout, including what the rules forbid.
Loadout GetPreferredLoadout();
/// Stores the loadout in the player's profile, unless the level has brought one, and sends it to the host of his game.
void ChooseLoadout(const Loadout &loadout);
/// Replaces the player's loadout until the next level by what these blueprints list. If there are none, he has his own.
void ApplyLevelLoadouts(Span<const NameHash> records);

// Weapons that the player has found. They are new until he has looked at them on the page.
void NoteFoundWeapon(NameHash weapon);
/// Cheat: finds all weapons.
void FindAllWeapons();
bool IsNewWeapon(NameHash weapon);
void ForgetNewWeapons();

/// Host: gives a new character the items of its player's loadout.
void GivePlayerItems(Actor &character);

/// Guest: sends the loadout, before the player enters the host's world.
void TellLoadout();
void ForgetLoadout(EntityId player);
/// Registers the handler of MessageId::AppearanceAndLoadout.
void StartLoadouts();
}
