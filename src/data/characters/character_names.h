#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
/// Blueprints of the people in the game.
namespace CharacterName
{
inline constexpr NameHash kSoldier = HashName("Soldier");                                   // whom the player plays
inline constexpr NameHash kOfTeams[] = {HashName("Soldier.Red"), HashName("Soldier.Blue")}; // of a match
inline constexpr NameHash kAlone = HashName("Soldier.Alone");                               // who has no team there
inline constexpr char kBuried[] = "Buried"; // a drudge that comes out of the earth, as an attacker only
}

/// What a player may take into a level, besides weapons.
inline constexpr const char *kThingsToTake[] = {"grenade", "mine", "tripmine", "satchel", "bandage"};

/// Behind the name of an enemy, and of his tree: the same, but he comes for the fort's lamp.
inline constexpr char kAttackerEnding[] = ".Attacker";
}
