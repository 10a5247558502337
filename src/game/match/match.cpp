#include "game/match/match.h"

#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/player_info.h"
#include "game/match/flags.h"
#include "game/match/tags.h"
#include "game/match/teams.h"
#include "game/match/zones.h"
#include "game/objects/sudden_death.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// State of the match. Host only.
struct MatchCourse
{
    bool mHadEnoughPlayers = false;
    bool mIsInSuddenDeath = false;
    bool mIsOver = false;
};
MatchCourse sCourse;
}

void StartMatches()
{
    StartTeams();
    sCourse = {};
}

void PlaceMatchThings()
{
    sCourse = {};
    if (IsAdversarialGame() && RunsEntities())
    {
        SpawnTurnObjectives();
        ForgetTags();
        OpenZones();
    }
}

bool IsMatchRunning()
{
    return IsAdversarialGame() && GetLevelState() == LevelState::Play && GetLevelTimer() != 0 &&
           GetMatchTimeElapsed() >= 0 && !IsLevelComplete();
}

// Ranking

i32 GetTeamScore(u32 team)
{
    i32 score = 0;
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const PlayerInfoRecord *record =
            FindPlayerRecord(player->GetId()); // all have the same, except for players who have just joined
        score = record && team < kMatchTeams ? std::max(score, record->mScore.mTeamScores[team]) : score;
    }
    return score;
}

bool HasTeamScores()
{
    return GetGameModeTraits(gGameSettings.mMode).mHasTeamScores;
}

i32 ComputeTeamResult()
{
    const i32 first = GetTeamScore(0), second = GetTeamScore(1);
    return !HasTeamScores() || first == second ? kNoTeam : second > first;
}

u32 GetMatchPlace(EntityId player)
{
    const PlayerInfoRecord *own = FindPlayerRecord(player);
    u32 place = 0;
    for (const PlayerInfoClient *other : GetPlayerInfoClients())
    {
        const PlayerInfoRecord *record = FindPlayerRecord(other->GetId());
        place += own && record && record->mScore.mScore > own->mScore.mScore;
    }
    return place;
}

// Duration

static f32 GetTimeLimit()
{
    return static_cast<f32>(gGameSettings.mMatchTimeLimit) * 60;
}

bool CanHaveSuddenDeath(GameMode mode)
{
    return GetGameModeTraits(mode).mHasTeamScores && mode != GameMode::KeepTheFlag;
}

f32 GetSuddenDeathEnd()
{
    constexpr f32 kLongest = 30; // seconds
    const bool isOn = gGameSettings.mOptions.mSuddenDeath && gGameSettings.mMatchTimeLimit != 0 && IsMatchRunning() &&
                      CanHaveSuddenDeath(gGameSettings.mMode);
    return isOn && GetMatchTimeElapsed() >= GetTimeLimit() && ComputeTeamResult() == kNoTeam
               ? GetLevelTimer() + GetTimeLimit() + kLongest
               : 0;
}

/// Tells the level, which may have a way to hurry the players.
static void AnnounceSuddenDeath(bool isOn)
{
    if (isOn != sCourse.mIsInSuddenDeath)
    {
        sCourse.mIsInSuddenDeath = isOn;
        SuddenDeath::Announce(isOn);
    }
}

static bool IsTimeUp()
{
    if (gGameSettings.mMatchTimeLimit == 0 || GetMatchTimeElapsed() < GetTimeLimit())
    {
        return false;
    }
    const f32 end = GetSuddenDeathEnd();
    const bool goesOn = end > gFrameTimer.mGameClock;
    AnnounceSuddenDeath(goesOn);
    return !goesOn;
}

static bool IsScoreReached()
{
    const i32 limit = gGameSettings.mOptions.mScoreLimit;
    if (limit <= 0)
    {
        return false;
    }
    if (HasTeamScores())
    {
        return std::max(GetTeamScore(0), GetTeamScore(1)) >= limit;
    }
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const PlayerInfoRecord *record = FindPlayerRecord(player->GetId());
        if (record && record->mScore.mScore >= limit)
        {
            return true;
        }
    }
    return false;
}

/// Returns true if so many players have left that too few remain for the mode.
static bool AreTooFew()
{
    const u32 least = GetGameModeTraits(gGameSettings.mMode).mFewestPlayers;
    u32 count = 0;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        count += player != nullptr;
    }
    sCourse.mHadEnoughPlayers |= count >= least;
    return sCourse.mHadEnoughPlayers && count < least;
}

GameOutcome EvaluateGameOutcome()
{
    return IsTimeUp()                                ? GameOutcome::TimeIsUp
           : AreTooFew()                             ? GameOutcome::TooFewPlayers
           : IsScoreReached() || IsDominationTotal() ? GameOutcome::ScoreReached
                                                     : GameOutcome::None;
}

/// reason: key of the text that says why the match is over; 0: the usual one of the outcome.
static void EndMatch(GameOutcome outcome, NameHash reason)
{
    EndGamePayload result;
    result.mKind = outcome < GameOutcome::TooFewPlayers;
    result.mWord = reason;
    result.mOutcome = static_cast<u32>(outcome);
    if (EntityMessage *message = CreateEntityMessage(MessageId::EndGame, result))
    {
        message->mAddress = ToGameSystem;
        message->mReliable = true;
        PostEntityMessage(message);
        sCourse.mIsOver = true;
    }
}

void UpdateMatch()
{
    if (!IsMatchRunning() || !RunsEntities() || sCourse.mIsOver)
    {
        return;
    }
    UpdateTurnObjectives();
    UpdateTags();
    UpdateZones();
    BalanceTeams();
    const bool isDecided = sCourse.mIsInSuddenDeath && ComputeTeamResult() != kNoTeam;
    if (const GameOutcome outcome = EvaluateGameOutcome(); outcome != GameOutcome::None)
    {
        EndMatch(outcome,
                 isDecided             ? HashName("Match.SuddenDeath")
                 : IsDominationTotal() ? HashName("Match.AllZones")
                                       : 0);
    }
}
}
