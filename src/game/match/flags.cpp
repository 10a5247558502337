#include "game/match/flags.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/match_score.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "game/match/match.h"
#include "game/match/teams.h"
#include "game/objects/pickup.h"
#include "game/spawners/spawn_point.h"
#include "play/game_settings.h"

#include <cmath>
#include <utility>

namespace Kovra
{
namespace
{
constexpr f32 kReach = 1.3f; // metres

struct TeamFlag
{
    bool mHasBase = false;
    Vector3 mBase;
    Matrix3 mOrientation;
    EntityId mPickup = kNoEntity;  // while it stands or lies somewhere
    EntityId mStolen = kNoEntity;  // the pickup that was taken from its base; it marks that
    EntityId mCarrier = kNoEntity; // a character
    Vector3 mCarrierPlace;         // his last position
    f32 mLyingTime = 0;            // seconds away from its base without a carrier
};
TeamFlag sFlags[kMatchTeams];

/// State of AttackDefend.
struct Turn
{
    u32 mTeam = 0;  // team whose flag is defended
    f32 mTime = 0;  // seconds since it stood up
    f32 mHeld = 0;  // seconds that its carrier has had it
    f32 mPause = 0; // seconds until it stands up
};
Turn sTurn;
}

static bool TakesTurns()
{
    return gGameSettings.mMode == GameMode::AttackDefend;
}

static bool ArePlayedFor()
{
    return GetGameModeTraits(gGameSettings.mMode).mHasFlags;
}

/// Returns true if the bases are shown. In games with tags they mark where to bring those.
static bool AreShown()
{
    return ArePlayedFor() || GetGameModeTraits(gGameSettings.mMode).mHasTags;
}

static PickupObject *FindFlag(const TeamFlag &flag)
{
    PickupObject *pickup = GetPickups().FindClassInstance(flag.mPickup);
    return pickup && !pickup->IsTaken() ? pickup : nullptr;
}

static bool IsAtHome(const TeamFlag &flag)
{
    const PickupObject *pickup = FindFlag(flag);
    return pickup && pickup->GetContent().mIsAtHome;
}

/// Places a team's flag. owner: the character who dropped it; kNoEntity: the flag stands at its base.
static void StandUp(u32 team, const Vector3 &place, EntityId owner)
{
    TeamFlag &flag = sFlags[team];
    const PickupRequest request = {.mBlueprint = kFlagPickups[team],
                                   .mPosition = place,
                                   .mOrientation = flag.mOrientation,
                                   .mQuantity = 1,
                                   .mTeam = team,
                                   .mFalls = owner != kNoEntity,
                                   .mOwner = owner};
    gFlagTime = 0;
    const PickupObject *pickup = SpawnPickup(request);
    flag.mPickup = pickup ? pickup->GetId() : kNoEntity;
    flag.mCarrier = kNoEntity;
    flag.mLyingTime = 0;
}

// Bases

static const OrientedNode *FindSecondBase(const SpawnPoint &first)
{
    const Span<const EntityId> links = first.GetNodeLinks();
    const Node *second = links.mCount != 0 ? GetNodes().FindClassInstance(links.mData[0]) : nullptr;
    return second && second->IsKindOf(OrientedNode::kClass) ? static_cast<const OrientedNode *>(second) : nullptr;
}

static const SpawnPoint *PickRandomSpawnPoint()
{
    const SpawnPoint *picked = nullptr;
    i32 count = 0;
    for (const SpawnPoint *point : GetSpawnPoints())
    {
        if (!point->IsActive() || !FindSecondBase(*point))
        {
            continue;
        }
        const bool isBefore = picked && point->GetId() < picked->GetId();
        const bool isDrawn = RandomIntInRange(0, count++) == 0; // all are equally likely
        if (!picked || (gGameSettings.mOptions.mHasFixedFlags ? isBefore : isDrawn))
        {
            picked = point;
        }
    }
    return picked;
}

static void SetBase(TeamFlag &flag, const OrientedNode &node)
{
    flag.mHasBase = true;
    flag.mBase = node.mPosition;
    flag.mOrientation = MatrixFromQuaternion(node.GetRotation());
}

/// Returns false if the map has none.
static bool ChooseBases()
{
    const SpawnPoint *first = PickRandomSpawnPoint();
    if (first)
    {
        SetBase(sFlags[0], *first);
        SetBase(sFlags[1], *FindSecondBase(*first));
    }
    return first != nullptr;
}

void SpawnTurnObjectives()
{
    for (TeamFlag &flag : sFlags)
    {
        flag = {};
    }
    if (!ChooseBases())
    {
        return;
    }
    sTurn = {.mTeam = static_cast<u32>(RandomIntInRange(0, 1))};
    for (u32 team = 0; team < kMatchTeams && AreShown() && !TakesTurns(); ++team)
    {
        StandUp(team, sFlags[team].mBase, kNoEntity);
    }
}

bool GetTeamBase(u32 team, Vector3 &outPlace)
{
    const bool hasOne = team < kMatchTeams && sFlags[team].mHasBase;
    outPlace = hasOne ? sFlags[team].mBase : outPlace;
    return hasOne;
}

static bool IsInReach(const Actor &character, const Vector3 &place)
{
    constexpr f32 kLevel = 1.5f; // metres above and below
    const Vector3 way = place - character.GetPosition();
    return std::hypot(way.x, way.z) < kReach && std::fabs(way.y) < kLevel;
}

bool IsAtOwnBase(const Actor &character)
{
    const i32 own = character.GetActorTeam();
    for (u32 team = 0; team < kMatchTeams; ++team)
    {
        if (sFlags[team].mHasBase && (own == kNoTeam || own == i32(team)) && IsInReach(character, sFlags[team].mBase))
        {
            return true;
        }
    }
    return false;
}

// Carrying

static void Remove(TeamFlag &flag)
{
    for (EntityId *id : {&flag.mPickup, &flag.mStolen})
    {
        if (PickupObject *pickup = GetPickups().FindClassInstance(std::exchange(*id, kNoEntity)))
        {
            DestroyEntityAndNotify(*pickup);
        }
    }
}

static void BringHome(u32 team)
{
    Remove(sFlags[team]);
    StandUp(team, sFlags[team].mBase, kNoEntity);
}

static PlayerInfoRecord *FindRecordOf(const Actor &character)
{
    return FindPlayerRecord(character.mPlayer);
}

static void PickUp(u32 team, PickupObject &pickup, Actor &character)
{
    TeamFlag &flag = sFlags[team];
    pickup.Take();
    flag.mStolen = pickup.GetContent().mIsAtHome ? flag.mPickup : flag.mStolen;
    flag.mPickup = kNoEntity;
    flag.mCarrier = character.GetId();
    flag.mCarrierPlace = character.GetPosition();
    sTurn.mHeld = 0;
    character.mFlags.mCarriesFlag = true;
    character.SendState();
}

void TouchFlag(const PickupObject &touched, Actor &character)
{
    const u32 team = touched.GetContent().mTeam;
    PickupObject *pickup = team < kMatchTeams ? FindFlag(sFlags[team]) : nullptr;
    if (!ArePlayedFor() || pickup != &touched || character.GetHealth() <= 0 || character.mPlayer == kNoEntity ||
        !IsMatchRunning())
    {
        return;
    }
    if (character.GetActorTeam() != i32(team))
    {
        PickUp(team, *pickup, character);
    }
    else if (!pickup->GetContent().mIsAtHome && !TakesTurns())
    {
        BringHome(team);
        if (PlayerInfoRecord *record = FindRecordOf(character))
        {
            CountForMode(*record, ModeCounter::FlagsReturned);
        }
    }
}

static void Drop(u32 team)
{
    const TeamFlag &flag = sFlags[team];
    const EntityId carrier = flag.mCarrier;
    if (Actor *character = FindActor(carrier))
    {
        character->mFlags.mCarriesFlag = false;
        character->SendState();
    }
    StandUp(team, flag.mCarrierPlace, carrier);
}

void DropFlagOf(const Actor &character)
{
    for (u32 team = 0; team < kMatchTeams; ++team)
    {
        if (sFlags[team].mCarrier == character.GetId())
        {
            Drop(team);
        }
    }
}

static void EndTurn()
{
    TeamFlag &flag = sFlags[sTurn.mTeam];
    Remove(flag);
    flag.mCarrier = kNoEntity;
    sTurn = {.mTeam = 1 - sTurn.mTeam, .mPause = gGameSettings.mFlags.mRespawnTime};
}

static void Capture(u32 team, Actor &carrier)
{
    carrier.mFlags.mCarriesFlag = false;
    carrier.SendState();
    if (PlayerInfoRecord *record = FindRecordOf(carrier))
    {
        CountForMode(*record, ModeCounter::FlagsCaptured);
        AddMatchPoints(*record, 1);
    }
    TakesTurns() ? EndTurn() : BringHome(team);
}

static void FollowCarrier(u32 team)
{
    TeamFlag &flag = sFlags[team];
    Actor *carrier = FindActor(flag.mCarrier);
    if (!carrier || carrier->GetHealth() <= 0)
    {
        Drop(team);
        return;
    }
    flag.mCarrierPlace = carrier->GetPosition();
    sTurn.mHeld += gFrameTimer.mScaledFrameTime;
    if (TakesTurns() ? sTurn.mHeld >= static_cast<f32>(gGameSettings.mFlags.mCaptureTime)
                     : IsAtOwnBase(*carrier) && IsAtHome(sFlags[1 - team]))
    {
        Capture(team, *carrier);
    }
}

static void WatchFlag(u32 team, const PickupObject &pickup)
{
    TeamFlag &flag = sFlags[team];
    const EntityId id = pickup.GetId();
    for (Actor *character : GetActors())
    {
        if (character->mPlayer != kNoEntity && IsInReach(*character, pickup.GetPosition()))
        {
            TouchFlag(pickup, *character);
        }
        if (flag.mPickup != id || flag.mCarrier != kNoEntity)
        {
            return;
        }
    }
    flag.mLyingTime += pickup.GetContent().mIsAtHome ? 0 : gFrameTimer.mScaledFrameTime;
    if (flag.mLyingTime > gGameSettings.mFlags.mRespawnTime)
    {
        BringHome(team);
    }
}

/// Lets everybody begin the turn at his own start. Otherwise a rival who waits at the base would have the flag at once.
static void BringPlayersHome()
{
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        if (Actor *character = player ? FindActor(FindPlayerCharacter(player->GetId())) : nullptr)
        {
            RemovePlayerCharacter(*character);
            SpawnPlayer(player->GetId());
        }
    }
}

static void UpdateTurn()
{
    TeamFlag &flag = sFlags[sTurn.mTeam];
    const PickupObject *pickup = FindFlag(flag);
    if (!pickup && flag.mCarrier == kNoEntity)
    {
        const bool isFirst = sTurn.mPause <= 0;
        sTurn.mPause -= gFrameTimer.mScaledFrameTime;
        if (sTurn.mPause <= 0 && flag.mHasBase)
        {
            if (!isFirst)
            {
                ChooseBases();
                BringPlayersHome();
            }
            StandUp(sTurn.mTeam, flag.mBase, kNoEntity);
        }
        return;
    }
    sTurn.mTime += gFrameTimer.mScaledFrameTime;
    flag.mCarrier != kNoEntity ? FollowCarrier(sTurn.mTeam) : WatchFlag(sTurn.mTeam, *pickup);
    gFlagTime = flag.mCarrier != kNoEntity ? sTurn.mHeld : flag.mLyingTime;
    if (IsAtHome(flag) && sTurn.mTime >= static_cast<f32>(gGameSettings.mFlags.mDefenceTime))
    {
        AddTeamPoints(sTurn.mTeam, 1);
        EndTurn();
    }
}

void UpdateTurnObjectives()
{
    if (TakesTurns())
    {
        return UpdateTurn();
    }
    for (u32 team = 0; team < kMatchTeams && ArePlayedFor(); ++team)
    {
        const TeamFlag &flag = sFlags[team];
        const PickupObject *pickup = FindFlag(flag);
        if (flag.mCarrier != kNoEntity)
        {
            FollowCarrier(team);
        }
        else if (pickup)
        {
            WatchFlag(team, *pickup);
        }
        else if (flag.mHasBase)
        {
            BringHome(team);
        }
    }
}
}
