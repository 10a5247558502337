#include "frontend/hud/match_notices.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/text/format.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/team_mates.h"
#include "game/characters/character_types.h"
#include "game/characters/player_info.h"
#include "game/match/match.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static constexpr u32 kNoTeamLeads = 2;

namespace
{
/// The best results so far. Drawing level doesn't take the lead.
struct MatchLeaders
{
    i32 mScore = 0;
    EntityId mPlayer = kNoEntity;
    u32 mTeam = kNoTeamLeads;
    u32 mLongestShot = 0;
    EntityId mMarksman = kNoEntity; // whose shot that was
};
}

static MatchNoticeQueue sQueue;
static MatchLeaders sLeaders;
static f32 sPlayTime;                                             // seconds that this player has been in the match
static bool sIsShown[static_cast<u32>(MatchNotice::Kind::Count)]; // by kind, for the pages

bool MatchNoticeQueue::Push(const MatchNotice &notice)
{
    if (mCount == kCapacity)
    {
        return false;
    }
    mNotices[mCount++] = notice;
    return true;
}

bool MatchNoticeQueue::PushFirst(const MatchNotice &notice)
{
    if (mCount == kCapacity)
    {
        return false;
    }
    MatchNotice *end = mNotices + mCount;
    MatchNotice *place =
        std::find_if(mNotices, end, [&](const MatchNotice &other) { return other.mKind != notice.mKind; });
    mTime = place == mNotices ? 0 : mTime;
    std::copy_backward(place, end, end + 1);
    *place = notice;
    ++mCount;
    return true;
}

void MatchNoticeQueue::Update(f32 seconds)
{
    constexpr f32 kShownAlone = 5, kShown = 3; // seconds
    if (mCount == 0)
    {
        return;
    }
    mTime += seconds;
    if (mTime > kPause + (mCount > 1 ? kShown : kShownAlone))
    {
        std::copy(mNotices + 1, mNotices + mCount, mNotices);
        --mCount;
        mTime = 0;
    }
}

void ResetMatchNotices()
{
    sQueue = {};
    sLeaders = {};
    sPlayTime = 0;
    std::fill(std::begin(sIsShown), std::end(sIsShown), false);
}

void PushMatchNotice(const MatchNotice &notice)
{
    notice.mKind == MatchNotice::Kind::Flag ? sQueue.PushFirst(notice) : sQueue.Push(notice);
}

/// Queues the notice, except for scores that already stood when the player joined late.
static void Announce(const MatchNotice &notice)
{
    constexpr f32 kFirstLook = 1, kLate = 5; // seconds
    if (sPlayTime > kFirstLook || GetMatchTimeElapsed() < kLate)
    {
        sQueue.Push(notice);
    }
}

static void CompareTeams(const MemberScoreBlock &score)
{
    const i32 first = score.mTeamScores[0], second = score.mTeamScores[1];
    if (first == second || std::max(first, second) <= sLeaders.mScore)
    {
        return;
    }
    const u32 team = second > first;
    sLeaders.mScore = score.mTeamScores[team];
    if (team != sLeaders.mTeam)
    {
        sLeaders.mTeam = team;
        Announce({team == 0 ? MatchNotice::Kind::FirstTeamLeads : MatchNotice::Kind::SecondTeamLeads});
    }
}

static void ComparePlayer(EntityId player, const MemberScoreBlock &score)
{
    if (score.mScore > sLeaders.mScore)
    {
        sLeaders.mScore = score.mScore;
        if (player != sLeaders.mPlayer)
        {
            sLeaders.mPlayer = player;
            Announce({MatchNotice::Kind::PlayerLeads, player});
        }
    }
}

void UpdateMatchNotices(f32 seconds)
{
    if (!IsAdversarialGame())
    {
        return;
    }
    sPlayTime += seconds;
    if (!GetPlayerInfoClients().FindClassInstance(sLeaders.mMarksman))
    {
        sLeaders.mLongestShot = 0; // he has left
    }
    const u32 longestShot = sLeaders.mLongestShot;
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const PlayerInfoRecord *record = FindPlayerRecord(player->GetId());
        if (!record)
        {
            continue;
        }
        const MemberScoreBlock &score = record->mScore;
        IsTeamGameType(gGameSettings.mMode) ? CompareTeams(score) : ComparePlayer(player->GetId(), score);
        if (score.mLongestShot > sLeaders.mLongestShot)
        {
            sLeaders.mLongestShot = score.mLongestShot;
            sLeaders.mMarksman = player->GetId();
        }
    }
    if (sLeaders.mLongestShot > longestShot)
    {
        Announce({MatchNotice::Kind::LongestShot, sLeaders.mMarksman});
    }
    sQueue.Update(seconds);
    const MatchNotice *shown = sQueue.GetShown();
    for (u32 kind = 0; kind < std::size(sIsShown); ++kind)
    {
        sIsShown[kind] = shown && static_cast<u32>(shown->mKind) == kind;
    }
}

// Console commands for the pages

static bool PrintName()
{
    const MatchNotice *notice = sQueue.GetShown();
    return ConsolePrintLine(notice ? GetPlayerName(notice->mPlayer) : u"");
}

/// Prints what has happened to a flag or a tag.
static bool PrintEvent()
{
    const MatchNotice *notice = sQueue.GetShown();
    const char16_t *format =
        notice && notice->mText ? FindText(HashName(Names::kMenuTexts), HashName(notice->mText)) : nullptr;
    char16_t text[128] = {};
    if (format)
    {
        FormatWideString(text, std::size(text), format, GetPlayerName(notice->mPlayer));
    }
    return ConsolePrintLine(text);
}

static bool PrintDistance()
{
    const MatchNotice *notice = sQueue.GetShown();
    const bool isShot = notice && notice->mKind == MatchNotice::Kind::LongestShot;
    return isShot ? ConsolePrint(u"%'3.1fm", static_cast<f32>(sLeaders.mLongestShot) * 0.1f) : ConsolePrintLine(u"");
}

static constexpr f32 kNearlyOver = 60; // seconds
static bool sIsNearlyOver;

static bool PrintClock()
{
    if (gGameSettings.mMatchTimeLimit == 0)
    {
        return true;
    }
    const f32 limit = static_cast<f32>(gGameSettings.mMatchTimeLimit) * 60;
    const f32 left = ClampValue(limit - GetMatchTimeElapsed(), 0, limit);
    const u32 seconds = static_cast<u32>(left);
    sIsNearlyOver = left < kNearlyOver;
    return ConsolePrint(u"%02u:%02u", seconds / 60, seconds % 60);
}

void RegisterMatchNotices()
{
    ResetMatchNotices();
    constexpr const char16_t *kNames[] = {u"DV2.HUD.DisplayDMLeaderChanged",
                                          u"DV2.HUD.AxisHaveTakenTheLead",
                                          u"DV2.HUD.AlliesHaveTakenTheLead",
                                          u"DV2.HUD.DisplayDMShotLeaderChanged",
                                          u"DV2.HUD.FlagStatusChanged",
                                          u"DV2.HUD.DogTagStatusChanged"};
    static_assert(std::size(kNames) == std::size(sIsShown));
    for (u32 kind = 0; kind < std::size(kNames); ++kind)
    {
        RegisterBoolVariable(kNames[kind], &sIsShown[kind]);
    }
    RegisterBoolVariable(u"Dravik2.Multiplayer.DeathMatchTimerNearlyComplete", &sIsNearlyOver);
    RegisterCommand(u"DV2.HUD.RenderDeathMatchTimer", PrintClock);
    RegisterCommand(u"DV2.HUD.IsAnyTeamWinning", [] { return ConsolePrint(u"%d", ComputeTeamResult() != kNoTeam); });
    RegisterCommand(u"DV2.HUD.RenderDMLeaderName", PrintName);
    RegisterCommand(u"DV2.HUD.RenderGameModesNotifications", PrintEvent);
    RegisterCommand(u"DV2.HUD.RenderDMShotLeaderDistance", PrintDistance);
}
}
