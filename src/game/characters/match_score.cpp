#include "game/characters/match_score.h"

#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/player_info.h"
#include "game/match/match.h"
#include "game/match/tags.h"
#include "game/objects/trap.h"
#include "game/weapons/item_types.h"
#include "game/weapons/shot_score.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>

namespace Kovra
{
static PlayerInfoRecord *FindRecord(const Actor *character)
{
    return character ? FindPlayerRecord(character->mPlayer) : nullptr;
}

static bool AreFriends(const Actor &killer, const Actor &victim)
{
    return IsTeamGameType(gGameSettings.mMode) && killer.GetActorTeam() == victim.GetActorTeam();
}

static void CountDeath(PlayerInfoRecord *victim)
{
    if (victim)
    {
        victim->mScore.mDeaths += victim->mScore.mDeaths < 255;
    }
}

static void PunishTeamKill(PlayerInfoRecord &killer)
{
    const Blueprint *rules = FindBlueprint(kScoreCategory, GetGameModeTraits(gGameSettings.mMode).mScoreRules);
    const i32 penalty = std::abs(GetBlueprintInteger(rules, kTeamKillPenalty, 0));
    killer.mScore.mScore = std::max(killer.mScore.mScore - penalty, 0);
}

static i32 GetKillPoints(const PlayerInfoRecord &killer, const PlayerInfoRecord *victim, f32 distance)
{
    const GameMode mode = gGameSettings.mMode;
    if (mode == GameMode::RifleVersusMachineGun)
    {
        return victim && killer.mSide == 1 && victim->mSide == 0;
    }
    return IsDistanceKingGameType(mode) ? i32(std::ceil(distance)) : IsDeathMatchGameType(mode);
}

/// Stores the score in the records of all players.
static void SetTeamScore(u32 side, i32 score)
{
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        if (PlayerInfoRecord *record = FindPlayerRecord(player->GetId()))
        {
            record->mScore.mTeamScores[side] = score;
        }
    }
}

void CountForMode(PlayerInfoRecord &player, ModeCounter counter, u8 count)
{
    u8 &sum = player.mScore.mOfModes[static_cast<u32>(counter)];
    sum = static_cast<u8>(std::min(sum + count, 255));
}

void AddTeamPoints(u32 team, i32 points)
{
    SetTeamScore(team, GetTeamScore(team) + points);
}

void TakeTeamScores(PlayerInfoRecord &player)
{
    for (u32 team = 0; team < std::size(player.mScore.mTeamScores); ++team)
    {
        player.mScore.mTeamScores[team] = GetTeamScore(team);
    }
}

void AddMatchPoints(PlayerInfoRecord &player, i32 points)
{
    player.mScore.mScore += points;
    const GameMode mode = gGameSettings.mMode;
    if (const u32 side = u32(player.mSide); points != 0 && side < 2 && GetGameModeTraits(mode).mHasTeamScores)
    {
        AddTeamPoints(side, points);
    }
}

void (*gShowMatchKill)(const MatchKillPayload &kill);

static void TellKill(const Actor *killer, const Actor &victim, const DamageEvent &event)
{
    const PlayerInfo *info = GetPlayerInfos().FindClassInstance(victim.mPlayer);
    MatchKillPayload kill{.mVictim = victim.mPlayer, .mWeapon = event.mWeapon, .mDistance = event.mDistance};
    kill.mKiller = killer && killer != &victim ? killer->mPlayer : kNoEntity;
    kill.mHitsHead = event.mHitsHead;
    kill.mIsExplosion = event.mType == kBlastDamage;
    if (info)
    {
        SendReliably(*info, CreateEntityMessage(MessageId::MatchKill, kill, info->GetClassId()), ToClientObjects);
    }
}

/// Returns the metres that a scoped bullet has flown, as the killer's machine says, but no more than it can have: walls
/// may have deflected it, and both players may have run on. Else a modified program would win by a single shot.
static f32 GetShotDistance(const Actor &killer, const Actor &victim, const DamageEvent &event)
{
    constexpr f32 kDetour = 1.2f, kRun = 5; // of the straight way; metres
    const f32 most = Length3(killer.GetPosition() - victim.GetPosition()) * kDetour + kRun;
    return event.mIsScoped ? std::clamp(event.mDistance, 0.0f, most) : 0;
}

bool ScoreMatchKill(const Actor *killer, const Actor *victim, const DamageEvent &event)
{
    PlayerInfoRecord *own = FindRecord(killer);
    PlayerInfoRecord *other = FindRecord(victim);
    const bool isWarmup = GetLevelTimer() > gFrameTimer.mGameClock;
    if (!victim || isWarmup || IsLevelComplete())
    {
        return false;
    }
    TellKill(killer, *victim, event);
    LeaveTag(*victim, killer);
    if (!own)
    {
        CountDeath(other);
        return false;
    }
    if (killer == victim)
    {
        CountDeath(other);
        return false;
    }
    if (AreFriends(*killer, *victim))
    {
        PunishTeamKill(*own);
        return false;
    }
    const f32 distance = GetShotDistance(*killer, *victim, event);
    AddMatchPoints(*own, GetKillPoints(*own, other, GetDistancePoints(distance)));
    own->mScore.mKills += own->mScore.mKills < 255;
    own->mScore.mLongestShot = std::max(own->mScore.mLongestShot, u32(std::lround(distance * 10)));
    CountDeath(other);
    return true;
}

void SwapRifleVsMGRoles(Actor &killer, const Actor *victim)
{
    const ActorClient *own = killer.FindClient();
    const ActorClient *other = victim ? victim->FindClient() : nullptr;
    PlayerInfoRecord *records[] = {FindRecord(&killer), FindRecord(victim)};
    if (!IsAdversarialGame() || gGameSettings.mMode != GameMode::RifleVersusMachineGun || !own || !other ||
        !records[0] || !records[1] || own->GetInventoryWeapon(WeaponPlace::kRifle) ||
        !other->GetInventoryWeapon(WeaponPlace::kRifle))
    {
        return;
    }
    for (PlayerInfoRecord *record : records)
    {
        RemoveTrapsOf(record->mPlayer); // his new team would walk into them
        record->mSide = record->mTeamSlot = record->mSide == 0;
    }
    killer.Kill(); // he respawns with the other's weapons
}
}
