#pragma once

// Each team has a flag that stands at its base. Who takes the other one's, and brings it to his own while that stands
// there, scores. A flag that has been dropped goes home when its own team touches it, or after a while.
//
// Where one team attacks and the other defends, only the defenders' flag stands there. Who takes it and keeps it for a
// while scores; when it stood long enough, its own team does. Then it is the others' turn.
//
// Their places are spawn points of the level that have links: the first team's is the point itself, the second one's
// the point that it is linked to. A level may have several such pairs.
//
// On the host; all others see the flags, and who carries one (ActorClient::SetCarriesFlag).

#include "core/maths/vector.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class Actor;
class PickupObject;

/// Blueprints of the pickups, by team.
inline constexpr NameHash kFlagPickups[] = {HashName("flag_red"), HashName("flag_blue")};

/// Seconds. The console sets them.
struct FlagTuning
{
    f32 mRespawnTime = 5;   // that one lies somewhere, and between two turns
    i32 mDefenceTime = 180; // that a flag has to be defended
    i32 mCaptureTime = 10;  // that it has to be held
};
extern FlagTuning gFlagTuning;

/// When a match begins: stands them up, where it is played for them, and chooses the bases.
void SpawnTurnObjectives();
void UpdateTurnObjectives();
/// Somebody touches or shoots it.
void TouchFlag(const PickupObject &flag, Actor &character);
/// He dies, leaves or changes sides.
void DropFlagOf(const Actor &character);

/// False: the level has no bases.
bool GetTeamBase(u32 team, Vector3 &outPlace);
/// Both his feet are at a base: of his team, or any of them for who has none.
bool IsAtOwnBase(const Actor &character);
}
