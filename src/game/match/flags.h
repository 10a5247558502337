#pragma once

// Each team has a flag at its base. Players score by taking the other team's flag to their own base while their own
// flag is there. A dropped flag returns to its base when its own team touches it, or after a while.
//
// In attack and defend, only the defenders have a flag. An attacker scores by taking it and holding it for a while; the
// defenders score if it stays at its base long enough. Then the teams swap roles.
//
// The bases are the level's spawn points that have links: the first team's is the point itself, the second team's the
// point that it is linked to. A level may have several such pairs.
//
// Runs on the host. The other machines see the flags and their carriers (ActorClient::SetCarriesFlag).

#include "core/maths/vector.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class Actor;
class PickupObject;

/// Blueprints of the pickups, by team.
inline constexpr NameHash kFlagPickups[] = {HashName("flag_red"), HashName("flag_blue")};

/// Chooses the bases and places the flags, if the mode has any. Call it when a match begins.
void SpawnTurnObjectives();
void UpdateTurnObjectives();
/// Call it when a character touches or shoots a flag.
void TouchFlag(const PickupObject &flag, Actor &character);
/// Call it when a character dies, leaves or changes teams.
void DropFlagOf(const Actor &character);

/// Returns false if the level has no bases.
bool GetTeamBase(u32 team, Vector3 &outPlace);
/// Returns true if the character stands at its team's base, or at any base if it has no team.
bool IsAtOwnBase(const Actor &character);
}
