/*
 * OpenZones collects the level's zones into sDomination, and UpdateZones then drives each one
 * through a cycle: neutral, captured, scoring, exhausted, resting, neutral again. Take decides who
 * owns a zone, and Count turns the time it is held into team points. Whatever the zones do singly,
 * mTotal measures how long one team has had all of them. In other modes the list stays empty, so
 * the update finds nothing to do.
 */
#include "game/match/zones.h"

#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/match_score.h"
#include "game/match/match.h"
#include "game/match/teams.h"
#include "game/objects/controlled_zone.h"
#include "play/game_settings.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u32 kMostZones = 8;

struct ZoneFight
{
    EntityId mZone = kNoEntity;
    i32 mOwner = kNoTeam;
    i32 mTaker = kNoTeam; // team that is about to take it
    f32 mTaken = 0;       // seconds that this team has stood there
    f32 mEmpty = 0;       // seconds that nobody has stood there
    f32 mHeld = 0;        // seconds that it belongs to its owner
    i32 mGiven = 0;       // points
    f32 mRest = 0;        // seconds until it can be taken again
};

struct Domination
{
    ZoneFight mZones[kMostZones];
    u32 mCount = 0;
    f32 mTotal = 0; // seconds for which one team has had all of them
};
Domination sDomination;
}

static ControlledZone *FindZone(EntityId id)
{
    BaseEntity *entity = FindEntity(id);
    return entity && entity->GetClassId() == ControlledZone::kClass ? static_cast<ControlledZone *>(entity) : nullptr;
}

void OpenZones()
{
    sDomination = {};
    const bool areWanted = gGameSettings.mMode == GameMode::Domination;
    for (BaseEntity *entity : WalkEntities())
    {
        // Zones beyond the eighth are passed over and keep the state they have. In other modes
        // mCount stays 0, so every zone is reached and switched off.
        if (entity->GetClassId() != ControlledZone::kClass || sDomination.mCount == kMostZones)
        {
            continue;
        }
        entity->SetEntityEnabled(areWanted); // this also tells the other machines
        if (areWanted)
        {
            sDomination.mZones[sDomination.mCount++].mZone = entity->GetId();
            static_cast<ControlledZone *>(entity)->SetOwner(kNoTeam);
        }
    }
}

/// Returns the team that is alone in the zone, or kNoTeam. outIsEmpty: nobody is there.
static i32 FindTaker(const ControlledZone &zone, bool &outIsEmpty)
{
    bool isThere[kMatchTeams] = {};
    for (const Actor *character : GetActors())
    {
        const i32 team = character->GetActorTeam();
        if (character->mPlayer != kNoEntity && character->GetHealth() > 0 && team >= 0 && team < i32(kMatchTeams))
        {
            isThere[team] |= zone.ContainsPoint(character->GetPosition());
        }
    }
    outIsEmpty = !isThere[0] && !isThere[1];
    // If both teams or neither are there, nobody takes it. Otherwise isThere[1] is itself the team
    // number: false, thus 0, when only team 0 is there, and 1 when only team 1 is.
    return isThere[0] == isThere[1] ? kNoTeam : isThere[1];
}

// Starts the zone afresh for its new owner or for none. The team comes by value, which matters
// because Take passes mTaker, and that is cleared here before the zone is told.
static void SetOwner(ZoneFight &fight, ControlledZone &zone, i32 team)
{
    fight.mOwner = team;
    fight.mTaker = kNoTeam;
    fight.mTaken = fight.mHeld = 0;
    fight.mGiven = 0;
    zone.SetOwner(team);
}

static void Take(ZoneFight &fight, ControlledZone &zone, f32 seconds)
{
    const DominationRules &rules = gGameSettings.mDomination;
    bool isEmpty;
    const i32 taker = FindTaker(zone, isEmpty);
    fight.mEmpty = isEmpty ? fight.mEmpty + seconds : 0;
    if (taker != kNoTeam && taker != fight.mOwner)
    {
        // A new taker starts at 0. In a zone held by the other team, his seconds are kept while a
        // defender stands there with him, but lost once a defender is there alone.
        fight.mTaken = taker == fight.mTaker ? fight.mTaken + seconds : 0;
        fight.mTaker = taker;
    }
    else if (taker == fight.mOwner || fight.mEmpty > static_cast<f32>(rules.mResetTime))
    {
        fight.mTaker = kNoTeam;
        fight.mTaken = 0;
    }
    if (fight.mTaker != kNoTeam && fight.mTaken >= static_cast<f32>(rules.mCaptureTime))
    {
        SetOwner(fight, zone, fight.mTaker);
    }
}

static void Count(ZoneFight &fight, ControlledZone &zone, f32 seconds)
{
    const DominationRules &rules = gGameSettings.mDomination;
    const i32 before = static_cast<i32>(fight.mHeld);
    fight.mHeld += seconds;
    // Gives a point when the held time passes a whole second: 4.98 + 0.03 = 5.01 goes from 4 to 5
    // and scores, 5.01 + 0.03 doesn't.
    if (static_cast<i32>(fight.mHeld) != before)
    {
        ++fight.mGiven;
        AddTeamPoints(static_cast<u32>(fight.mOwner), 1);
    }
    // A limit of 0 switches that test off, so with both at 0 the zone is never exhausted.
    const bool isEmptied = rules.mMaximumScore > 0 && fight.mGiven >= rules.mMaximumScore;
    if (isEmptied || (rules.mActiveTime > 0 && fight.mHeld >= static_cast<f32>(rules.mActiveTime)))
    {
        SetOwner(fight, zone, kNoTeam);
        fight.mRest = static_cast<f32>(rules.mRespawnDelay);
    }
}

static bool HasOneTeamAll()
{
    const i32 first = sDomination.mZones[0].mOwner;
    for (u32 i = 0; i < sDomination.mCount; ++i)
    {
        if (sDomination.mZones[i].mOwner != first)
        {
            return false;
        }
    }
    // A single zone is not enough. A resting zone has no owner, so it also breaks the hold on all
    // of them.
    return sDomination.mCount > 1 && first != kNoTeam;
}

void UpdateZones()
{
    const f32 seconds = gFrameTimer.mScaledFrameTime;
    for (u32 i = 0; i < sDomination.mCount; ++i)
    {
        ZoneFight &fight = sDomination.mZones[i];
        ControlledZone *zone = FindZone(fight.mZone);
        fight.mRest -= seconds;
        if (!zone || fight.mRest > 0)
        {
            continue;
        }
        Take(fight, *zone, seconds);
        if (fight.mOwner != kNoTeam)
        {
            Count(fight, *zone, seconds);
        }
    }
    // Starts again from 0 as soon as one zone is lost; separate spells don't add up.
    sDomination.mTotal = HasOneTeamAll() ? sDomination.mTotal + seconds : 0;
    if (IsDominationTotal()) // wins whatever the score is
    {
        const auto winner = static_cast<u32>(sDomination.mZones[0].mOwner);
        // Lifts the winner one point above his rivals: at 30 against 50 he gets 50 + 1 - 30 = 21.
        // If he leads already, the difference is negative and he gets 0, so repeating this each
        // frame adds nothing more.
        AddTeamPoints(winner, std::max(GetTeamScore(1 - winner) + 1 - GetTeamScore(winner), 0));
    }
}

bool IsDominationTotal()
{
    return gGameSettings.mMode == GameMode::Domination && gGameSettings.mDomination.mHasTotalDomination != 0 &&
           sDomination.mTotal > kTotalDominationTime;
}
}
