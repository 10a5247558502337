#pragma once

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
class Actor;
struct DamageEvent;
struct PlayerInfoRecord;

/// A player's score in a match. Sent to other machines: the layout can't change.
struct MemberScoreBlock
{
    i32 mScore = 0;
    i32 mTeamScores[2] = {}; // of both sides
    u32 mLongestShot = 0;    // tenths of a metre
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
/// Gives a player who joins late the scores that the teams have already.
void TakeTeamScores(PlayerInfoRecord &player);
/// Adds points for the player, and for his team if there are teams.
void AddMatchPoints(PlayerInfoRecord &player, i32 points);

/// A kill in a match, sent to the client halves of players on all machines.
struct MatchKillPayload
{
    EntityId mKiller = kNoEntity; // players; kNoEntity: suicide or accident
    EntityId mVictim = kNoEntity;
    NameHash mWeapon = 0; // of a weapon or an item
    f32 mDistance = 0;    // metres
    u8 mHitsHead = 0;
    u8 mIsExplosion = 0;
    u8 mUnused[2] = {};
};
/// Set by the HUD; may be null.
extern void (*gShowMatchKill)(const MatchKillPayload &kill);

/// Host: scores a kill in a match. Killer and victim may be null. Returns true if the victim was an enemy, so that the
/// kill counts.
bool ScoreMatchKill(const Actor *killer, const Actor *victim, const DamageEvent &event);
/// Rifles against machine guns: a player without a rifle who kills a rifleman changes sides with him.
void SwapRifleVsMGRoles(Actor &killer, const Actor *victim);
}
