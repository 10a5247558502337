#include "data/fort/assault.h"

#include "data/characters/character_names.h"
#include "data/fort/cart.h"
#include "data/fort/fort_music.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/fort/gate.h"
#include "data/fort/graves.h"
#include "data/fort/mission.h"
#include "data/fort/sap.h"
#include "data/level/level_sounds.h"
#include "data/level/link_sets.h"
#include "data/sounds/game_sounds.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/character_types.h"
#include "game/spawners/spawn_controller.h"

// Attackers come out of the mist on the road, through the old tunnel under the hall, through the breaches in the north,
// and in the end out of the yard's graves. The objective's clock starts all attacks. Each is announced before anybody
// can be seen, and leaves time to recover before the next one.
//
// No position overlooks every way in. Besides the attacks, stragglers come through each open way every few seconds,
// until players leave the lamp and close it. The gate can be lowered, but attackers who reach it raise it again. A
// satchel buries the tunnel for good. The bridge falls when the powder cart explodes on it. If the cart gets to the
// gate, the gate stays open, and a last column comes.

namespace Kovra
{
namespace
{
constexpr EntityId kFirstHeraldId = 2780;
constexpr EntityId kFirstControllerId = 2800, kTunnelShutId = 2815, kColumnId = 2816;
constexpr EntityId kFirstStragglersId = 2817; // by WayIn

constexpr f32 kSavedBefore = 3; // seconds from a checkpoint to its attack
constexpr f32 kShown = 12;      // seconds for which an attack is heard, with its echo, and marked

/// Where attackers come from.
struct Side
{
    EntityId mFirstPoint;
    Span<const Vector3> mPlaces;
    bool mIsBuried = false; // they come out of the earth, in full view
};
constexpr Vector3 kRoadPlaces[] = {At(0, -98, -7.4f), At(3, -98, -7.7f), At(6, -98, -8), At(2, -102, -9.3f)};
constexpr Vector3 kTunnelPlaces[] = {At(7.1f, 12.3f, -3.2f), At(7.3f, 11.2f, -3.2f)};
// Outside at the foot of the wall, beside the breaches. Some of these places are always out of a player's sight.
constexpr Vector3 kWallPlaces[] = {At(-12.6f, 21.4f, 0),
                                   At(-14.8f, 21.4f, 0),
                                   At(-19, 25, 0),
                                   At(13.8f, 21.8f, 0),
                                   At(16.6f, 21.8f, 0),
                                   At(20.4f, 21.4f, 0)};
constexpr Vector3 kCellarPlaces[] = {At(-9.5f, 9, -3.2f), At(-5.6f, 9.2f, -3.2f), At(-8.9f, 11.2f, -3.2f)};
constexpr Side kRoad = {2820, kRoadPlaces}, kTunnel = {2825, kTunnelPlaces}, kWalls = {2830, kWallPlaces},
               kYard = {2840, kGraves, true}, kCellar = {2880, kCellarPlaces};

struct Wave
{
    f32 mDelay; // seconds after the announcement
    const char *mWho;
    i32 mCount, mAtOnce;
    f32 mLeastPause, mMostPause; // seconds between two attackers
    const Side &mSide;
};

struct Attack
{
    f32 mTime;   // seconds after the lamp was lit
    u32 mHerald; // phonon that is heard from the attackers' side
    const char *mText;
    std::vector<Station> mStations;
    std::vector<Wave> mWaves;
    void (*mAddOpening)(EventLinkSet &links) = nullptr; // opens their way in, when the first of them set out
    MusicMood mMusic = {};                              // from then on; none: no change
};

constexpr EntityId GetHerald(u32 attack)
{
    return kFirstHeraldId + attack - FirstAttackObjective;
}

constexpr Wave kStragglers[] = {{0, "Drudge", SpawnPoint::kNoLimit, 2, 12, 18, kRoad},
                                {0, "Drudge", SpawnPoint::kNoLimit, 2, 12, 18, kTunnel}};
constexpr Wave kColumn = {0, "Climber", 6, 4, 1, 3, kRoad}; // the fastest attackers
}

static std::vector<Attack> MakeAttacks()
{
    return {{3,
             kHowlPhonon,
             "Attack.Road",
             {{At(0, -38, 2), {}}},
             {{2, "Drudge", 6, 4, 2, 5, kRoad}, {30, "Marksman", 2, 2, 4, 6, kRoad}, {50, "Fuse", 1, 1, 1, 1, kRoad}},
             AddGateRaisers,
             MusicMood::FirstHold},
            {85,
             kKnockPhonon,
             "Attack.Tunnel",
             MakeWayToCellar(At(0.3f, 10.1f, -2)),
             {{10, "Rifleman", 1, 1, 1, 1, kTunnel}},
             AddSapBurst,
             MusicMood::SecondHold},
            {140,
             kStonesPhonon,
             "Attack.Wall",
             {{At(-4, 18.5f, 6.5f), {}}},
             {{10, "Climber", 4, 3, 3, 6, kWalls},
              {15, "Rifleman", 1, 1, 1, 1, kRoad},
              {32, "Climber", 2, 2, 5, 9, kWalls}}},
            {190,
             kBellPhonon,
             "Attack.Captain",
             {{At(0, -38, 2), {}}},
             {{5, "Captain", 1, 1, 1, 1, kRoad},
              {5, "Drudge", 4, 3, 2, 5, kRoad},
              {30, "Rifleman", 2, 2, 3, 6, kRoad},
              {50, "Climber", 2, 2, 3, 6, kWalls},
              {78, "Climber", 2, 2, 5, 9, kWalls},
              {100, CharacterName::kBuried, 8, 3, 6, 10, kYard}},
             AddStartOfCart,
             MusicMood::ThirdHold}};
}

static void WritePoints(Stream &file, LinkSets &links, const Side &side)
{
    for (u32 i = 0; i < side.mPlaces.mCount; ++i)
    {
        const Vector3 &place = side.mPlaces[i];
        SpawnPoint point(side.mFirstPoint + i);
        point.mPosition = place;
        point.SetRotation(QuaternionFromMatrix3(BasisFromDirection(kWorldUp, kFortWell - place)));
        std::vector<EventLinkRef> events;
        if (side.mIsBuried)
        {
            constexpr f32 kRest = 8; // seconds
            point.mReuseDelay = kRest;
            EventLinkSet comes;
            AddStirring(comes, i);
            events.push_back(links.Add(SpawnerEvent::kSpawned, std::move(comes)));
        }
        else
        {
            point.mSpawnPointFlags |= SpawnPoint::IsHiddenFromPlayers;
        }
        if (point.SetEventLinks(events))
        {
            WriteEntityChunk(point, 0, file);
        }
    }
}

/// Closes a side. Attackers who are already inside stay.
static void AddClosedSide(EventLinkSet &links, const Side &side)
{
    for (u32 i = 0; i < side.mPlaces.mCount; ++i)
    {
        links.AddLink(MessageId::Destroy, side.mFirstPoint + i);
    }
}

/// Lets attackers come without waiting for others to fall, who may be cut off beyond the bridge. Points with a limit,
/// however high, spawn at once.
static void AddHurry(EventLinkSet &links, const Side &side)
{
    constexpr RelativeValuePayload kMost = {.mValue = 100};
    for (u32 i = 0; i < side.mPlaces.mCount; ++i)
    {
        links.AddLink(MessageId::SetMaxToSpawn, side.mFirstPoint + i, kMost);
    }
}

/// Counts kills for the objective that announced the wave, if there is one. The last count comes with the last death,
/// because there are more attackers if there are more players.
static void WriteWave(Stream &file, LinkSets &links, u32 objective, EntityId id, const Wave &wave)
{
    SpawnController controller(id);
    for (u32 players = 0; players < SpawnController::kMostPlayers; ++players)
    {
        const f32 more = 1 + 0.4f * static_cast<f32>(players);
        const auto grow = [more](i32 count) { return static_cast<i32>(static_cast<f32>(count) * more); };
        controller.mLimits[players] = {grow(wave.mAtOnce),
                                       wave.mCount == SpawnPoint::kNoLimit ? wave.mCount : grow(wave.mCount)};
    }
    controller.mMinimumDelay = wave.mLeastPause;
    controller.mMaximumDelay = wave.mMostPause;
    if (wave.mSide.mIsBuried)
    {
        // The arms emerge first, and would reach through a player who stands on the grave.
        controller.mControllerFlags |= SpawnController::ChecksDistance;
        controller.mMinimumDistance = 1.5f;
        controller.mMaximumDistance = 1000;
    }
    controller.mTemplates.GrowAndAppend({.mBlueprintName = HashNameContinue(HashName(wave.mWho), kAttackerEnding),
                                         .mBlueprintCategory = kActorCategory,
                                         .mStance = u32(Awareness::Fighting)});
    for (u32 i = 0; i < wave.mSide.mPlaces.mCount; ++i)
    {
        controller.mPoints.GrowAndAppend({wave.mSide.mFirstPoint + i});
    }
    controller.SetEntityEnabled(false);
    EventLinkSet killed, allDead;
    if (objective != kNoEntity)
    {
        killed.AddLink(MessageId::IncrementObjective, objective);
        allDead.AddLink(MessageId::IncrementObjective, objective);
    }
    if (id == kCellarAmbush)
    {
        AddMood(allDead, kFortMusicId, CellarMood, Mood::Calm);
    }
    std::vector<EventLinkRef> events = {links.Add(SpawnerEvent::kAllDead, std::move(allDead))};
    const u16 killedSet = links.Add(0, std::move(killed)).mLinkSet;
    for (i32 dead = 1; dead < wave.mCount; ++dead)
    {
        events.push_back({static_cast<u16>(SpawnerEvent::kKillCount + dead), killedSet});
    }
    if (controller.SetEventLinks(events))
    {
        WriteEntityChunk(controller, 0, file);
    }
}

namespace
{
/// The events of the objective's clock.
struct Schedule
{
    void Add(f32 time, EventLinkSet &&set)
    {
        mEvents.push_back({.mTime = time, .mLinkSet = mLinks.Add(0, std::move(set)).mLinkSet});
    }
    void Send(f32 time, MessageId message, u32 address)
    {
        EventLinkSet set;
        set.AddLink(message, address);
        Add(time, std::move(set));
    }

    LinkSets &mLinks;
    std::vector<Objective::TimerEvent> mEvents;
};
}

/// first: the attack's first spawn controller. Returns that of the next attack.
static EntityId WriteAttack(Stream &file, Schedule &schedule, const Attack &attack, u32 objective, EntityId first)
{
    const bool endsWithItsWay = objective == TunnelAttackObjective; // others end with the next attack
    const EntityId herald = GetHerald(objective);
    WriteSwitchedSound(file, herald, attack.mHerald);
    schedule.Send(attack.mTime, MessageId::ReadyObjective, objective);
    schedule.Send(attack.mTime, MessageId::Trigger, herald);
    schedule.Send(attack.mTime + kShown, MessageId::Deactivate, herald);
    if (!endsWithItsWay)
    {
        schedule.Send(attack.mTime + kShown, MessageId::Deactivate, GetMarkerId(objective));
    }
    if (attack.mAddOpening)
    {
        EventLinkSet opening;
        attack.mAddOpening(opening);
        if (endsWithItsWay)
        {
            opening.AddLink(MessageId::Trigger, kTunnelShutId);
        }
        schedule.Add(attack.mTime + attack.mWaves[0].mDelay, std::move(opening));
    }
    if (attack.mMusic != MusicMood{})
    {
        const EntityId music = kFirstAttackMusicId + objective - FirstAttackObjective;
        WriteMusicTrigger(file, music, attack.mMusic);
        schedule.Send(attack.mTime + attack.mWaves[0].mDelay, MessageId::Trigger, music);
    }
    const bool isCounted = !endsWithItsWay && objective != CaptainObjective; // the last one ends with the clock
    EntityId id = first;
    u32 count = 0;
    for (const Wave &wave : attack.mWaves)
    {
        schedule.Send(attack.mTime + wave.mDelay, MessageId::Activate, id);
        if (wave.mSide.mIsBuried)
        {
            constexpr f32 kWarning = 6.5f; // seconds
            EventLinkSet stirs;
            AddStirringOfAll(stirs);
            schedule.Add(attack.mTime + wave.mDelay - kWarning, std::move(stirs));
            // The last attack is long: players who die near its end don't repeat all of it.
            schedule.Send(attack.mTime + wave.mDelay - kWarning - kSavedBefore, MessageId::Activate, kCheckpointId);
        }
        WriteWave(file, schedule.mLinks, isCounted ? objective : kNoEntity, id++, wave);
        count += static_cast<u32>(wave.mCount);
    }
    WriteObjective(file, {objective, attack.mText, isCounted ? count : 0, attack.mStations}, {});
    return id;
}

/// Players who bury the tunnel quickly don't wait for the clock: the first climbers set out at once. The tunnel's
/// attack must have begun, because the tunnel can be buried at any time.
static void WriteEarlyClimbers(Stream &file, LinkSets &links, EntityId climbers)
{
    EventLinkSet come;
    come.AddLink(MessageId::ReadyObjective, WallAttackObjective);
    come.AddLink(MessageId::Trigger, GetHerald(WallAttackObjective));
    come.AddLink(MessageId::Deactivate, GetHerald(WallAttackObjective), kShown);
    come.AddLink(MessageId::Deactivate, GetMarkerId(WallAttackObjective), kShown);
    come.AddLink(MessageId::Activate, climbers, 5);
    CountedTrigger both(kTunnelShutId);
    both.mThresholds.GrowAndAppend({.mCount = 2, .mLinkSet = links.Add(0, std::move(come)).mLinkSet});
    WriteEntityChunk(both, 0, file);
}

std::vector<Objective::TimerEvent> WriteAssault(Stream &file, LinkSets &links)
{
    for (const Side *side : {&kRoad, &kTunnel, &kWalls, &kYard})
    {
        WritePoints(file, links, *side);
    }
    EntityId id = kFirstStragglersId;
    for (const Wave &wave : kStragglers)
    {
        WriteWave(file, links, kNoEntity, id++, wave);
    }
    WriteWave(file, links, ColumnObjective, kColumnId, kColumn);
    WriteObjective(file, {ColumnObjective, "Attack.Column", u32(kColumn.mCount), {{At(0, -15.5f, 2), {}}}}, {});

    Schedule schedule{.mLinks = links};
    id = kFirstControllerId;
    u32 objective = FirstAttackObjective;
    for (const Attack &attack : MakeAttacks())
    {
        if (objective != FirstAttackObjective)
        {
            schedule.Send(attack.mTime - kSavedBefore, MessageId::Activate, kCheckpointId);
        }
        if (objective != FirstAttackObjective && objective - 1 != TunnelAttackObjective)
        {
            schedule.Send(attack.mTime, MessageId::SkipObjective, objective - 1);
        }
        if (objective == WallAttackObjective)
        {
            WriteEarlyClimbers(file, links, id);
        }
        id = WriteAttack(file, schedule, attack, objective++, id);
    }
    return std::move(schedule.mEvents);
}

void WriteAmbush(Stream &file, LinkSets &links)
{
    WritePoints(file, links, kCellar);
    WriteWave(file, links, kNoEntity, kCellarAmbush, {0, "Drudge", 3, 3, 2.5f, 4, kCellar});
    WriteWave(file, links, kNoEntity, kWallAmbush, {0, "Climber", 2, 2, 6, 9, kWalls});
}

// Ways in

static EntityId GetStragglers(WayIn way)
{
    return kFirstStragglersId + static_cast<EntityId>(way);
}

void AddOpenWay(EventLinkSet &links, WayIn way)
{
    links.AddLink(MessageId::Activate, GetStragglers(way));
}

void AddShutWay(EventLinkSet &links, WayIn way)
{
    links.AddLink(MessageId::Deactivate, GetStragglers(way));
}

void AddBuriedTunnel(EventLinkSet &links)
{
    AddClosedSide(links, kTunnel);
    links.AddLink(MessageId::CompleteObjective, TunnelAttackObjective);
    links.AddLink(MessageId::Trigger, kTunnelShutId);
    links.AddLink(MessageId::Destroy, GetHerald(TunnelAttackObjective)); // nobody is left to knock
}

void AddCutRoad(EventLinkSet &links)
{
    AddClosedSide(links, kRoad);
    AddHurry(links, kWalls);
    AddHurry(links, kYard);
    links.AddLink(MessageId::SkipObjective, HoldGateObjective);
    links.AddLink(MessageId::SkipObjective, CaptainObjective); // not all of them will come
}

void AddLastColumn(EventLinkSet &links)
{
    links.AddLink(MessageId::SkipObjective, CaptainObjective);
    links.AddLink(MessageId::ReadyObjective, ColumnObjective);
    links.AddLink(MessageId::Activate, kColumnId);
    AddShutWay(links, WayIn::Gate); // the column comes in place of the stragglers
}

void AddEndOfAssault(EventLinkSet &links)
{
    const auto end = [&links](EntityId controller)
    {
        links.AddLink(MessageId::Deactivate, controller);
        links.AddLink(MessageId::KillSpawned, controller);
    };
    EntityId id = kFirstControllerId;
    u32 objective = FirstAttackObjective;
    for (const Attack &attack : MakeAttacks())
    {
        links.AddLink(MessageId::SkipObjective, objective++);
        for (u32 wave = 0; wave < attack.mWaves.size(); ++wave)
        {
            end(id++);
        }
    }
    links.AddLink(MessageId::SkipObjective, HoldGateObjective);
    links.AddLink(MessageId::SkipObjective, ColumnObjective);
    end(kColumnId);
    end(GetStragglers(WayIn::Gate));
    end(GetStragglers(WayIn::Tunnel));
    end(kCellarAmbush);
    end(kWallAmbush);
}
}
