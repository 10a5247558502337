#include "data/fort/enemies.h"

#include "data/fort/advice.h"
#include "data/fort/attack_trees.h"
#include "data/fort/fort_music.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/fort/patrols.h"
#include "data/level/groups.h"
#include "data/level/link_sets.h"
#include "game/spawners/spawn_controller.h"

#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstSpawnerId = 2300;
// Squads that fight on their own.
constexpr EntityId kSleeperSquad = 2391, kSentinelSquad = 2392;
}

/// The sleepers stand around the well and look into it. Half of them stay in the yard when something wakes them.
static EnemyGroup MakeSleepers()
{
    constexpr Vector2 kPlaces[] = {
        {0.2f, -4.1f}, {1.1f, -6}, {3.4f, -6.3f}, {5.6f, -5}, {6.1f, -2.6f}, {5, -0.4f}, {2.7f, 0.1f}, {0.6f, -1.2f}};
    EnemyGroup group = {"Sleeper", {}, kSleeperSquad, kWellPlace, true, kLurkingMind};
    for (const Vector2 &place : kPlaces)
    {
        group.mPosts.push_back({At(place.x, place.y, 0), kFortWell});
    }
    return group;
}

// In front of the gate. At first no guard looks towards the players' start, so players can choose how to begin.

/// One of two guards who talk to each other.
static EnemyGroup MakeTalker(u32 which)
{
    return {"Rifleman", {{kTalkers[which], kTalkers[1 - which]}}, kGuardSquad, kTalkerWays[which]};
}

static EnemyGroup MakePacer()
{
    return {"Rifleman", {{At(0, -25, 0), kFortWell}}, kGuardSquad, kBridgePatrol};
}

/// Stands at the slot with the gun, and looks into the yard now and then.
static EnemyGroup MakeLookout()
{
    return {"Rifleman", {{At(7, -14.6f, 5), kFortWell}}, kGuardSquad, kSlotPatrol};
}

/// Walks up and down behind the hall, above the back door.
static EnemyGroup MakeSentinel()
{
    return {"Rifleman", {{At(-13, 18.55f, 5), At(0, 18.55f, 5)}}, kSentinelSquad, kWallPatrol};
}

static std::vector<EnemyGroup> MakeGroups()
{
    return {MakeSleepers(), MakeTalker(0), MakeTalker(1), MakePacer(), MakeLookout(), MakeSentinel()};
}

/// Counts kills for the objective, which ends with the last one even if it hadn't begun yet.
static std::vector<EventLinkRef> CountSleepers(LinkSets &links)
{
    EventLinkSet killed, allDead;
    AddMood(allDead, kFortMusicId, YardMood, Mood::Calm);
    allDead.AddLink(MessageId::Destroy, kYardMoodId);
    killed.AddLink(MessageId::IncrementObjective, ClearYardObjective);
    AddFallenSleeper(killed);
    allDead.AddLink(MessageId::CompleteObjective, ClearYardObjective);
    return {links.Add(SpawnerEvent::kKilled, std::move(killed)), links.Add(SpawnerEvent::kAllDead, std::move(allDead))};
}

void AddEndOfGarrison(EventLinkSet &links)
{
    EntityId id = kFirstSpawnerId;
    for (const EnemyGroup &group : MakeGroups())
    {
        links.AddLink(MessageId::KillSpawned, id);
        id += 1 + static_cast<EntityId>(group.mPosts.size());
    }
}

void WriteEnemies(Stream &file, LinkSets &links)
{
    const std::vector<EventLinkRef> guards = LinkSquadToMusic(links, kFortMusicId, GuardsMood, AddWokenGuards);
    const std::vector<EventLinkRef> sleepers = LinkSquadToMusic(links, kFortMusicId, YardMood);
    WriteSquad(file, kGuardSquad, guards);
    WriteSquad(file, kSleeperSquad, sleepers);
    WriteSquad(file, kSentinelSquad);
    EntityId id = kFirstSpawnerId;
    for (const EnemyGroup &group : MakeGroups())
    {
        const std::vector<EventLinkRef> events =
            id == kFirstSpawnerId ? CountSleepers(links) : std::vector<EventLinkRef>();
        WriteGroup(file, id, group, events);
        id += 1 + static_cast<EntityId>(group.mPosts.size());
    }
}
}
