#pragma once

// What a player takes into a level: a rifle, a pistol, another weapon, and things by number. He chooses on the loading
// page, or while a match runs, and has it from his next character on. What there is to choose from stands in blueprints
// (data/characters/add_loadouts.cpp); the rules of a game may forbid some of it.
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

/// Those that the rules allow, and in missions only what he has found before; 0 behind the last. Nobody needs a second
/// one.
NameHash GetLoadoutWeapon(LoadoutPlace place, u32 index);
/// All kinds; 0 behind the last.
NameHash GetLoadoutThing(u32 index);
/// That somebody may carry of one kind: 0 when the rules forbid it.
u32 GetMostOfThing(NameHash thing);
/// For how many more things there is room.
u32 GetLoadoutRoom(const Loadout &loadout);

/// What his character has if he chooses nothing.
Loadout GetDefaultLoadout();
/// Without what the rules forbid and what there is no room for.
Loadout GetAllowedLoadout(const Loadout &loadout);
/// Of this machine's player.
Loadout GetOwnLoadout();
/// It goes into his profile, and to the host of his game.
void ChooseLoadout(const Loadout &loadout);

// Weapons that he has found: they are new until he has looked at them on the page.
void NoteFoundWeapon(NameHash weapon);
/// By a cheat: all that there are.
void FindAllWeapons();
bool IsNewWeapon(NameHash weapon);
void ForgetNewWeapons();

/// Host: the things of a new character, as its player has chosen them.
void GivePlayerItems(Actor &character);

/// A guest's machine: before he comes into the host's world.
void TellLoadout();
void ForgetLoadout(EntityId player);
/// Enters the handler of MessageId::AppearanceAndLoadout.
void StartLoadouts();
}
