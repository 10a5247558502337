/*
 * A player's team lives in his PlayerInfoRecord, and the rest here reads or changes that slot.
 * GiveTeam fills it when he joins. Later changes come from his own request, which arrives as a
 * RequestTeam message, or from BalanceTeams, and both end in MoveToTeam. ChooseMatchStart then
 * uses the slot to find start points of his side, so the slot has to be right before he spawns.
 * StartTeams must run first, because it registers the handler for the requests.
 */
#include "game/match/teams.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "game/match/flags.h"
#include "game/match/match.h"
#include "game/match/tags.h"
#include "game/moves/player/player_object.h"
#include "game/objects/trap.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cstdlib>

namespace Kovra
{
static f32 sUnevenTime; // seconds for which one team has had too many

i32 GetPlayerTeam(EntityId player)
{
    const PlayerInfoRecord *record = FindPlayerRecord(player);
    return record ? record->mTeamSlot : kNoTeam;
}

u32 CountTeamMembers(i32 team)
{
    u32 count = 0;
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        count += GetPlayerTeam(player->GetId()) == team;
    }
    return count;
}

void GiveTeam(PlayerInfoRecord &record)
{
    if (!IsTeamGameType(gGameSettings.mMode))
    {
        record.mSide = 0;
        record.mTeamSlot = kNoTeam;
        return;
    }
    u32 members[kMatchTeams] = {};
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        // Leaves out the player himself, so a slot he already has doesn't weigh on the choice.
        const i32 team = player->GetId() != record.mPlayer ? GetPlayerTeam(player->GetId()) : kNoTeam;
        if (team >= 0 && team < i32(kMatchTeams))
        {
            ++members[team];
        }
    }
    // Team 1 holds the rifle. Once it has a member, the newcomer goes to team 0 even if he had
    // chosen otherwise.
    if (gGameSettings.mMode == GameMode::RifleVersusMachineGun && members[1] != 0)
    {
        record.mTeamSlot = 0; // there is only one rifle
    }
    else if (record.mTeamSlot < 0 || record.mTeamSlot >= i32(kMatchTeams))
    {
        // The comparison gives the team number: with 3 against 2 the result is 1, with 2 against 2
        // it is 0.
        record.mTeamSlot = members[1] < members[0];
    }
    record.mSide = record.mTeamSlot;
}

// Changing teams

bool CanChangeTeam(EntityId player)
{
    const PlayerInfoRecord *record = FindPlayerRecord(player);
    const bool isIn = record && record->mTeamSlot >= 0 && record->mTeamSlot < i32(kMatchTeams);
    // A negative time means that he hasn't changed yet. Moves made by BalanceTeams set the time
    // too, so they also start the pause.
    const bool hasJustChanged =
        record && record->mTeamChangeTime >= 0 && gFrameTimer.mGameClock - record->mTeamChangeTime <= kTeamChangePause;
    // isIn comes first, so 1 - mTeamSlot is worked out only for slots 0 and 1. The other team must
    // be strictly smaller: from 3 against 2 he may go, from 2 against 2 he may not.
    return isIn && IsAdversarialGame() && HasTeamScores() && !hasJustChanged &&
           CountTeamMembers(1 - record->mTeamSlot) < CountTeamMembers(record->mTeamSlot);
}

void AskForOtherTeam()
{
    constexpr u8 kNextTeam = 255;
    if (EntityMessage *message = CreateEntityMessage(MessageId::RequestTeam, FlagPayload{kNextTeam}))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = GetLocalPlayerEntityId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

/// Respawns the player on the other side. If he asked for the change he waits as long as the fallen do, or it would
/// save him from his rivals.
static void MoveToTeam(PlayerInfoRecord &record, i32 team, bool isOwnWish)
{
    Actor *character = FindActor(FindPlayerCharacter(record.mPlayer));
    const bool isAlive = character && character->GetHealth() > 0;
    // Flag and tags are dropped before the slot changes, while he still belongs to his old side.
    if (isAlive)
    {
        DropFlagOf(*character);
        DropTagsOf(*character);
    }
    RemoveTrapsOf(record.mPlayer); // his friends would walk into them
    record.mTeamSlot = record.mSide = team;
    record.mTeamChangeTime = gFrameTimer.mGameClock;
    if (isAlive && isOwnWish)
    {
        character->Kill();
    }
    else if (isAlive)
    {
        // The new character is spawned after the slot is written, because the team in the record
        // decides which start points fit. A dead player needs neither branch: he only gets the new
        // slot.
        RemovePlayerCharacter(*character);
        SpawnPlayer(record.mPlayer);
    }
}

static bool TakeTeamRequest(const EntityMessage &message)
{
    constexpr u8 kIsNext = 128;
    const auto *wish = message.GetPayload<FlagPayload>();
    PlayerInfoRecord *record = FindPlayerRecord(message.mSecondId);
    // The host tests CanChangeTeam itself, whatever the asking machine found, because the teams
    // may have changed while the message was on its way.
    if (!wish || !record || !MayActForPlayer(message, message.mSecondId) || !CanChangeTeam(message.mSecondId))
    {
        return false;
    }
    // A value with the top bit set means the other team, so the 255 from AskForOtherTeam turns
    // slot 0 into 1 and 1 into 0. Lower values name a team directly, and any but 0 and 1 are
    // refused below.
    const i32 team = wish->mValue & kIsNext ? 1 - record->mTeamSlot : wish->mValue;
    if (team == record->mTeamSlot || team >= i32(kMatchTeams))
    {
        return false;
    }
    MoveToTeam(*record, team, true);
    return true;
}

/// Chooses the player who joined last among the dead. If nobody is dead and it can't wait, chooses among all who carry
/// no flag.
static PlayerInfoRecord *ChooseWhoMoves(i32 team, bool canWait)
{
    PlayerInfoRecord *chosen = nullptr;
    bool isChosenDead = false;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        PlayerInfoRecord *record = FindPlayerRecord(player->GetId());
        if (!record || record->mTeamSlot != team)
        {
            continue;
        }
        const Actor *character = FindActor(FindPlayerCharacter(record->mPlayer));
        const bool isDead = !character || character->GetHealth() <= 0;
        if (!isDead && (canWait || character->mFlags.mCarriesFlag))
        {
            continue;
        }
        // A dead player beats a living one; between two alike the higher id wins. With 9 alive and
        // 4 and 6 dead, 6 is chosen.
        if (!chosen || (isDead != isChosenDead ? isDead : record->mPlayer > chosen->mPlayer))
        {
            chosen = record;
            isChosenDead = isDead;
        }
    }
    return chosen;
}

void BalanceTeams()
{
    constexpr f32 kPatience = 10, kLongPatience = 40; // seconds: nobody wants to be taken out of a fight
    constexpr f32 kLastMinute = 60;
    const GameMode mode = gGameSettings.mMode;
    const i32 more = static_cast<i32>(CountTeamMembers(0)) - static_cast<i32>(CountTeamMembers(1));
    // The comparison again gives a team number: 4 against 2 makes more = 2 and smaller = 1, while
    // 2 against 4 makes more = -2 and smaller = 0.
    const i32 smaller = more > 0;
    const f32 limit = static_cast<f32>(gGameSettings.mMatchTimeLimit) * 60;
    const bool isNearlyOver = limit > 0 && limit - GetMatchTimeElapsed() < kLastMinute;
    const bool hasOneRifle = mode == GameMode::RifleVersusMachineGun;
    // A difference of 1 is left alone, since a move would only turn 3 against 2 into 2 against 3.
    // A time limit of 0 means none, so the last minute never comes.
    const bool isWanted = hasOneRifle ? more > 1 && CountTeamMembers(1) == 0 // the player who had it has left
                                      : gGameSettings.mOptions.mBalancesTeams && IsTeamGameType(mode) &&
                                            !isNearlyOver && std::abs(more) > 1;
    if (!isWanted)
    {
        sUnevenTime = 0;
        return;
    }
    sUnevenTime += gFrameTimer.mScaledFrameTime;
    // Nobody moves in the first 10 seconds. Until 40 only the dead are considered, then the living
    // too. If the smaller team is empty, the living are considered as soon as the 10 seconds are
    // over. When no one fits, sUnevenTime runs on and the next frame tries again.
    const bool canWait = sUnevenTime <= kLongPatience && CountTeamMembers(smaller) != 0;
    PlayerInfoRecord *mover = sUnevenTime > kPatience ? ChooseWhoMoves(1 - smaller, canWait) : nullptr;
    if (mover)
    {
        sUnevenTime = 0;
        MoveToTeam(*mover, smaller, false);
    }
}

void StartTeams()
{
    sUnevenTime = 0;
    SetGameRule(MessageId::RequestTeam, TakeTeamRequest);
}

// Spawn places

static i32 GetStartTeam(const StartPoint &point)
{
    return GetBlueprintInteger(FindBlueprint(kActorCategory, point.mBlueprintName), kStartTeamAttribute, kNoTeam);
}

/// Returns the metres to the nearest living rival, at most kFar.
static f32 GetRivalDistance(const Vector3 &place, EntityId player)
{
    // Beyond this distance all places count as equally good, so that chance alone decides between
    // them.
    constexpr f32 kFar = 60;
    const i32 team = GetPlayerTeam(player);
    f32 nearest = kFar;
    for (const Actor *other : GetActors())
    {
        const bool isRival = other->mPlayer != kNoEntity && other->mPlayer != player &&
                             (team == kNoTeam || other->GetActorTeam() != team);
        if (isRival && other->GetHealth() > 0)
        {
            nearest = std::min(nearest, Length3(other->GetPosition() - place));
        }
    }
    return nearest;
}

const StartPoint *ChooseMatchStart(EntityId player)
{
    constexpr f32 kChance = 15; // metres of chance, else rivals could wait for him where he respawns
    const i32 team = GetPlayerTeam(player);
    const StartPoint *best = nullptr;
    f32 most = -1;
    for (const BaseEntity *entity : WalkEntities())
    {
        if (entity->GetClassId() != StartPoint::kClass || !entity->IsActive())
        {
            continue;
        }
        const auto &point = static_cast<const StartPoint &>(*entity);
        const i32 startTeam = GetStartTeam(point);
        // A player without a team looks for kStartAlone rather than kNoTeam, because kNoTeam is
        // also what GetStartTeam returns for points without the attribute, which must not match.
        if (startTeam != (team != kNoTeam ? team : kStartAlone))
        {
            continue;
        }
        // A place 50 m from the nearest rival is worth 50 to 65 and one at 40 m is worth 40 to 55,
        // so the nearer one wins now and then. A lead of more than 15 m can't be made up.
        const f32 worth = GetRivalDistance(point.mPosition, player) + RandomUnitFloat() * kChance;
        if (worth > most)
        {
            most = worth;
            best = &point;
        }
    }
    return best;
}
}
