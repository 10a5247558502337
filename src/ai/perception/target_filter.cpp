#include "ai/perception/target_filter.h"

#include "ai/squads/squad.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"

namespace Kovra
{
static bool MatchesFilter(const TargetFilterPayload &filter, EntityId entity)
{
    enum Rule : u32
    {
        Team = 0,
        One = 1,
        NotPlayers = 4,
        FirstSide = 5,
        SecondSide = 6,
    };
    const GamePhysicalObject *object = FindGamePhysicalObject(entity);
    const Actor *actor = FindActor(entity);
    const EntityId player = actor ? actor->mPlayer : kNoEntity;
    const PlayerInfoRecord *record = FindPlayerRecord(player);
    switch (filter.mRule)
    {
    case Team:
        return object && object->GetTeam() == filter.mTeam;
    case One:
    {
        Squad *squad = GetSquads().FindClassInstance(filter.mTarget);
        return entity == filter.mTarget || (player != kNoEntity && player == filter.mTarget) ||
               (squad && squad->FindSquadMember(entity));
    }
    case NotPlayers:
        return player == kNoEntity;
    case FirstSide:
    case SecondSide:
        return record && record->mSide == i32(filter.mRule - FirstSide);
    default:
        return false;
    }
}

bool IsPreferredTarget(const TargetFilterPayload &filter, EntityId entity)
{
    return entity != kNoEntity && filter.mMode == 0 && MatchesFilter(filter, entity);
}

bool IsExcludedTarget(const TargetFilterPayload &filter, EntityId entity)
{
    return filter.mMode == 1 && MatchesFilter(filter, entity);
}
}
