#pragma once

#include "core/types.h"

namespace Kovra
{
class Actor;
struct DamageEvent;

/// What a player has achieved in a match against others. Its layout can't change: the other machines get it so.
struct MemberScoreBlock
{
    i32 mScore = 0;
    i32 mTeamScores[2] = {}; // of both sides
    u32 mLongestShot = 0;    // tenths of a point of distance
    u8 mKills = 0;
    u8 mDeaths = 0;
    u8 mOfModes[6] = {}; // counters of single modes
};
static_assert(sizeof(MemberScoreBlock) == 24);

/// In a match, on the host. Either may be missing. True: it was an enemy, and the kill counts.
bool ScoreMatchKill(const Actor *killer, const Actor *victim, const DamageEvent &event);
/// Rifles against machine guns: who shoots a rifleman without a rifle of his own is the rifleman from then on.
void SwapRifleVsMGRoles(Actor &killer, const Actor *victim);
}
