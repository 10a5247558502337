#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
/// Blueprints of the game's characters.
namespace CharacterName
{
inline constexpr NameHash kSoldier = HashName("Soldier");                                   // the player's character
inline constexpr NameHash kOfTeams[] = {HashName("Soldier.Red"), HashName("Soldier.Blue")}; // for team matches
inline constexpr NameHash kAlone = HashName("Soldier.Alone");                               // for matches without teams
inline constexpr char kBuried[] = "Buried"; // a drudge that comes out of the earth; only used as an attacker
}

/// Items that players may take into a level, besides weapons.
inline constexpr const char *kThingsToTake[] = {"grenade", "mine", "tripmine", "satchel", "bandage"};

/// Suffix for an enemy's name and his tree: a variant that attacks the fort's lamp.
inline constexpr char kAttackerEnding[] = ".Attacker";
}
