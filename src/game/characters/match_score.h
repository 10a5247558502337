#pragma once

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
class Actor;
struct DamageEvent;
struct PlayerInfoRecord;

/// What a player has achieved in a match against others. Its layout can't change: the other machines get it so.
struct MemberScoreBlock
{
    i32 mScore = 0;
    i32 mTeamScores[2] = {}; // of both sides
    u32 mLongestShot = 0;    // tenths of a point of distance
    u8 mKills = 0;
    u8 mDeaths = 0;
    u8 mOfModes[6] = {}; // by ModeCounter
};
static_assert(sizeof(MemberScoreBlock) == 24);

enum class ModeCounter : u8
{
    TagsInHand,
    TagsCollected,
    TagsLost,
    TagAssists,
    FlagsCaptured,
    FlagsReturned,
};
void CountForMode(PlayerInfoRecord &player, ModeCounter counter, u8 count = 1);

void AddTeamPoints(u32 team, i32 points);
/// Who comes late plays for what his team has already.
void TakeTeamScores(PlayerInfoRecord &player);
/// For him, and for his team where there are any.
void AddMatchPoints(PlayerInfoRecord &player, i32 points);

/// Who has fallen in a match, for all machines: to the client halves of players.
struct MatchKillPayload
{
    EntityId mKiller = kNoEntity; // players; kNoEntity: his own fault, or nobody's
    EntityId mVictim = kNoEntity;
    NameHash mWeapon = 0; // of a weapon or an item
    f32 mDistance = 0;    // metres
    u8 mHitsHead = 0;
    u8 mIsExplosion = 0;
    u8 mUnused[2] = {};
};
/// The display's function. Null: nobody reads it.
extern void (*gShowMatchKill)(const MatchKillPayload &kill);

/// In a match, on the host. Either may be missing. True: it was an enemy, and the kill counts.
bool ScoreMatchKill(const Actor *killer, const Actor *victim, const DamageEvent &event);
/// Rifles against machine guns: who shoots a rifleman without a rifle of his own is the rifleman from then on.
void SwapRifleVsMGRoles(Actor &killer, const Actor *victim);
}
