#include "data/column/dead.h"

#include "core/text/name_hash.h"
#include "data/column/column_music.h"
#include "data/column/valley.h"
#include "data/data_set.h"
#include "data/level/groups.h"
#include "data/level/link_sets.h"
#include "data/trees/minds.h"
#include "entity/classes/logic/splitter_block.h"
#include "entity/core/entity_record.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/character_types.h"
#include "game/spawners/spawn_controller.h"
#include "resources/chunks/chunk_file_writer.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstGroupId = 4400, kIdsOfGroup = 16;               // of the groups in WriteGuards
constexpr EntityId kSleepersId = kFirstGroupId + 3 * kIdsOfGroup;        // in the sawmill
constexpr EntityId kFirstBystandersId = kFirstGroupId + 4 * kIdsOfGroup; // by bay
constexpr EntityId kFirstRaidId = 4100; // of the first wave, followed by its spawn points
constexpr EntityId kIdsOfWave = 8;      // the last one starts the wave

/// Name suffixes: the bay that a raider attacks. Those of the first one attack during the last ride.
constexpr const char *kBayNames[] = {".Road", ".Ford", ".Sawmill", ".Quarry", ".Pass"};
constexpr const char *kRaiders[] = {"Drudge", "Climber", "Fuse", "Rifleman", "Marksman"};
/// A rifleman who shoots at the lorries even if there are players.
constexpr char kWrecker[] = "Wrecker";

/// Where wreckers stand, and which lorry suicide attackers prefer. Metres north along the road, and beside it.
struct Target
{
    Vector2 mStand;
    u32 mLorry;
};
constexpr Target kTargets[] = {{}, {{404, 0}, 0}, {{644, 1}, 1}, {{876, 0}, 0}, {{876, 0}, 0}};

struct Wave
{
    ConvoyBay mBay;
    f32 mDelay; // seconds after the start of the raid
    const char *mWho;
    i32 mCount, mAtOnce;
    f32 mLeastPause, mMostPause;  // seconds between two raiders
    std::vector<Vector2> mPlaces; // metres north along the road, and beside it
};

/// Where the tank drives, raiders come from both sides of the road.
const std::vector<Wave> &GetWaves()
{
    using enum ConvoyBay;
    static const std::vector<Wave> sWaves = {
        {Ford, 1, "Drudge", 10, 6, 1, 2.5f, {{430, 17}, {433, 20}, {437, 15}, {452, -14}}},
        {Ford, 15, "Fuse", 2, 1, 4, 8, {{470, 0}, {474, -4}}},
        {Sawmill, 2, "Climber", 6, 4, 1.5f, 4, {{656, -22}, {672, -5}, {676, 4}, {668, -12}}},
        {Sawmill, 20, "Fuse", 2, 1, 5, 9, {{700, 0}, {704, 5}}},
        {Quarry, 8, "Rifleman", 5, 3, 2, 6, {{984, -14}, {988, 14}, {980, -12}}},
        {Quarry, 12, "Marksman", 2, 2, 3, 6, {{968, -14}, {980, 14}}},
        {Quarry, 30, "Drudge", 8, 5, 2, 4, {{936, -13}, {940, 13}, {932, 14}}},
        {Quarry, 50, "Fuse", 3, 1, 6, 10, {{942, -14}, {946, 13}}},
        // Few at a time: players who lay a satchel in the tank's path have no cover.
        {Fort, 2, "Rifleman", 3, 2, 0.5f, 1, {{1130, 6}, {1133, -6}, {1136, 7}, {1139, -7}}},
        {Fort, 60, "Drudge", 5, 3, 2, 5, {{1130, -15}, {1134, 15}}},
        {Ford, 8, "Rifleman", 4, 3, 2, 5, {{446, -12}, {450, 9}, {454, -4}}},
        {Ford, 5, kWrecker, 4, 2, 5, 9, {{440, -12}, {444, 9}, {448, -4}}},
        {Ford, 34, "Climber", 5, 3, 2, 4, {{430, 17}, {433, 20}, {452, -14}}},
        {Sawmill, 6, kWrecker, 3, 2, 5, 9, {{684, -8}, {688, 6}, {692, -3}}},
        {Sawmill, 38, "Drudge", 4, 3, 2, 4, {{634, 14}, {640, 15}, {628, 15}}}, // out of the woods across the road
        {Sawmill, 55, "Rifleman", 3, 2, 3, 6, {{690, -8}, {694, 6}}},
        {Sawmill, 70, "Fuse", 2, 1, 5, 9, {{700, 0}, {704, 5}}},
        {Quarry, 18, kWrecker, 4, 2, 6, 12, {{944, -13}, {948, 13}, {940, 14}}},
        {Quarry, 74, kWrecker, 2, 2, 4, 8, {{944, -13}, {948, 13}, {940, 14}}},
        {Quarry, 82, "Drudge", 4, 4, 2, 4, {{936, -13}, {940, 13}, {932, 14}}},
        {Quarry, 40, "Climber", 7, 4, 1.5f, 3, {{938, -14}, {942, 14}, {934, 13}}},
        // Out of the woods, while the lorries drive past.
        {Start, 0, "Drudge", 6, 6, 0.1f, 0.3f, {{1064, 15}, {1068, -16}, {1073, 14}, {1077, -15}, {1082, 16}}},
        {Start, 1, "Climber", 3, 3, 0.3f, 0.6f, {{1070, 19}, {1079, -19}, {1086, 18}}}};
    return sWaves;
}
}

/// Raiders with nobody to fight go to the place `goal`: the lorries, or the hall where cans are taken. within: metres.
static std::string MakeRaiderTree(const std::string &name, u32 within)
{
    std::string text = GetMindText(name);
    text.insert(text.rfind("idle"),
                "then { not { by " + std::to_string(within) + " goal }  pace 0.7 { gather goal " +
                    std::to_string(3 * within / 4) + " } }  ");
    return text;
}

/// Wreckers only fight enemies who come near.
static constexpr char kWreckerTree[] = R"(first {
    dodge
    while { knows! 3  nearer! 10  alert { first {
        then { nearer 2.4  strike  limit 0.7 { idle } }
        limit 3 { shoot } } } }
    then { not { by 9 stand }  pace 0.8 { gather stand 7 } }
    then { limit 7 { either { shoot_at @2300  shoot_at @2301  shoot_at @2302 } }  limit 1 { idle } }
    idle })";

constexpr const char *kBumpers[kConvoyLorries] = {"bumper_0", "bumper_1", "bumper_2"};

/// Suicide attackers run to a lorry that isn't lost, and blow up there or beside an enemy in their way.
static std::string MakeBomberTree(u32 firstLorry)
{
    std::string text = "then { shoulder  first { then { knows 2  nearer 2.5  while { light target  explode } }  ";
    for (u32 i = 0; i < kConvoyLorries; ++i)
    {
        const u32 lorry = (firstLorry + i) % kConvoyLorries;
        const std::string bumper = kBumpers[lorry];
        text += "while { by! 2000 @" + std::to_string(kFirstLorryLeftId + lorry) + "  first { then { by 2.6 " + bumper +
                "  while { light self  explode } }  pace 0.9 { gather " + bumper + " 1 } } }  ";
    }
    return text + "idle } }";
}

static void AddRaider(DataSet &data, ChunkFileWriter &file, const std::string &name, const char *parent,
                      const std::string &tree, Span<const NamedPlace> places)
{
    WriteMind(file, name, "first { pace 1 { make_way } " + tree + " }", places);
    const NameHash hash = HashName(name.c_str());
    const BlueprintAttributeData ownTree = BlueprintAttributeData::Hash(ActorAttribute::kBehaviourTree, hash);
    data.AddBlueprint("Actor", {hash, HashName(parent), {&ownTree, 1}});
}

void AddRaiders(DataSet &data, ChunkFileWriter &file)
{
    static_assert(kFirstConvoyLorryId == 2300); // kWreckerTree contains these ids
    for (u32 number = 0; number < kConvoyBays; ++number)
    {
        // At the pass, raiders first wait for players who come on foot, and later for those who drive through.
        const auto bay = static_cast<ConvoyBay>(number);
        const bool isPass = bay == ConvoyBay::Fort || bay == ConvoyBay::Start;
        const std::string ending = kBayNames[number];
        const NamedPlace lorries = {
            "goal", isPass ? FindPlaceByRoad(1075) : FindPlaceByRoad(kBays[number].mNorth, kBays[number].mSide * 2.4f)};
        const NamedPlace hall = {"goal", At(-36, 641, 5.6f)}; // of the sawmill, where players take the cans
        for (const std::string name : kRaiders)
        {
            const bool isCurious = bay == ConvoyBay::Sawmill && name == "Climber";
            if (name != "Fuse")
            {
                const std::string tree = MakeRaiderTree(name, isCurious ? 5 : 12);
                AddRaider(data, file, name + ending, name.c_str(), tree, {isCurious ? &hall : &lorries, 1});
            }
        }
        const Target &target = kTargets[number];
        const ConvoyBay last = isPass ? ConvoyBay::Quarry : bay;
        const Bay &place = kBays[static_cast<u32>(last)];
        NamedPlace bumpers[kConvoyLorries]; // in front of the lorries, whose own places are blocked
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            const f32 north = place.mNorth - kLorrySpacing * static_cast<f32>(lorry) + 4.2f;
            bumpers[lorry] = {kBumpers[lorry], FindPlaceByRoad(north, place.mSide * kBayAside)};
        }
        AddRaider(data, file, "Fuse" + ending, "Fuse", MakeBomberTree(target.mLorry), bumpers);
        const NamedPlace stand = {"stand", FindPlaceByRoad(target.mStand.x, target.mStand.y)};
        AddRaider(data, file, kWrecker + ending, "Rifleman", kWreckerTree, {&stand, 1});
    }
}

static void WriteWave(Stream &file, LinkSets &links, EntityId id, const Wave &wave)
{
    SpawnController controller(id);
    for (u32 players = 0; players < SpawnController::kMostPlayers; ++players)
    {
        const f32 more = 1 + 0.4f * static_cast<f32>(players);
        const auto grow = [more](i32 count) { return static_cast<i32>(static_cast<f32>(count) * more); };
        controller.mLimits[players] = {grow(wave.mAtOnce), grow(wave.mCount)};
    }
    controller.mMinimumDelay = wave.mLeastPause;
    controller.mMaximumDelay = wave.mMostPause;
    const std::string name = std::string(wave.mWho) + kBayNames[static_cast<u32>(wave.mBay)];
    controller.mTemplates.GrowAndAppend({.mBlueprintName = HashName(name.c_str()),
                                         .mBlueprintCategory = kActorCategory,
                                         .mStance = u32(Awareness::Fighting)});
    // The quarry's ledge overlooks the whole road to the pass. There, woods and mist hide raiders who spawn.
    const bool isFarAway = wave.mBay != ConvoyBay::Ford && wave.mBay != ConvoyBay::Sawmill;
    if (isFarAway)
    {
        controller.mControllerFlags |= SpawnController::ChecksDistance;
        controller.mMinimumDistance = 45;
        controller.mMaximumDistance = 1000;
    }
    for (const Vector2 &place : wave.mPlaces)
    {
        SpawnPoint point(++id);
        point.mPosition = FindPlaceByRoad(place.x, place.y);
        point.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(-GetRoadHeading(place.x))));
        if (!isFarAway)
        {
            point.mSpawnPointFlags |= SpawnPoint::IsHiddenFromPlayers;
        }
        WriteEntityChunk(point, 0, file);
        controller.mPoints.GrowAndAppend({id});
    }
    controller.SetEntityEnabled(false);
    const u32 mood = GetWaveMood(static_cast<u32>(&wave - GetWaves().data()));
    EventLinkSet comes, allDead, ends;
    AddMood(comes, kColumnMusicId, mood, Mood::Fights);
    AddMood(allDead, kColumnMusicId, mood, Mood::Calm);
    AddMood(ends, kColumnMusicId, mood, Mood::Calm); // stopped spawners don't report that all are dead
    const EventLinkRef events[] = {links.Add(SpawnerEvent::kSpawned, std::move(comes)),
                                   links.Add(SpawnerEvent::kAllDead, std::move(allDead)),
                                   links.Add(EventDeactivated, std::move(ends))};
    if (controller.SetEventLinks(events))
    {
        WriteEntityChunk(controller, 0, file);
    }
}

static EntityId GetBeginning(EntityId wave)
{
    return wave + kIdsOfWave - 1;
}

/// The delayed messages that start waves may arrive after the raid has ended. They pass through a block that is
/// inactive by then.
static void WriteBeginning(Stream &file, LinkSets &links, EntityId wave)
{
    EventLinkSet begins;
    begins.AddLink(MessageId::Activate, wave);
    SplitterBlock beginning(GetBeginning(wave));
    beginning.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(begins)).mLinkSet});
    WriteEntityChunk(beginning, 0, file);
}

static Post StandByRoad(f32 north, f32 aside, f32 looksNorth, f32 looksAside)
{
    return {FindPlaceByRoad(north, aside), FindPlaceByRoad(looksNorth, looksAside)};
}

/// Returns a group that stands on the road, and notices the lorries late. appearsUnseen: for players on foot.
static EnemyGroup MakeBystanders(f32 north, bool appearsUnseen = false)
{
    const auto stand = [north](f32 ahead, f32 aside) { return StandByRoad(north + ahead, aside, north - 60, 0); };
    return {"Drudge", {stand(0, 4), stand(5, -5), stand(11, 6)}, kNoEntity, kNoEntity, false, nullptr, appearsUnseen};
}

/// Places the undead who are there before the column comes. Those who lose track of an enemy return to their posts.
static void WriteGuards(Stream &file)
{
    constexpr EntityId kSquad = 8, kWay = 9; // offsets from the group's id
    EnemyGroup groups[] = {
        // In front of the bar, which they can't pass.
        {"Drudge", {StandByRoad(390, -4, 370, 0), StandByRoad(392, 3, 370, 0), StandByRoad(394, -1, 370, 0)}},
        {"Rifleman", {{OnValleyGround(12.8f, 403.6f), At(14, 370, 0)}}},
        {"Rifleman", {StandByRoad(424, 4, 380, 0)}},
        {"Sleeper",
         {{At(-42, 641, 5.6f), At(-38, 641, 5.6f)},
          {At(-40.4f, 636.4f, 5.6f), At(-38, 641, 5.6f)},
          {At(-35, 647.6f, 5.6f), At(-38, 645, 5.6f)},
          {At(-40.6f, 648.4f, 5.6f), At(-38, 645, 5.6f)}},
         kNoEntity,
         kNoEntity,
         false},
        MakeBystanders(205),
        MakeBystanders(495),
        MakeBystanders(745),
        MakeBystanders(955, true)};
    EntityId id = kFirstGroupId;
    for (EnemyGroup &group : groups)
    {
        group.mSquad = id + kSquad;
        group.mWay = id + kWay;
        WriteSquad(file, group.mSquad);
        WriteWayBack(file, group.mWay, group.mPosts[0]);
        WriteGroup(file, id, group);
        id += kIdsOfGroup;
    }
}

void WriteRaids(Stream &file, LinkSets &links)
{
    WriteGuards(file);
    EntityId id = kFirstRaidId;
    for (const Wave &wave : GetWaves())
    {
        WriteWave(file, links, id, wave);
        WriteBeginning(file, links, id);
        id += kIdsOfWave;
    }
}

bool IsWhereDeadCome(const Vector3 &place)
{
    constexpr f32 kAround = 7; // metres; trunks are long
    const auto isNear = [&](const Vector2 &post) { return Length3(FindPlaceByRoad(post.x, post.y) - place) < kAround; };
    return std::ranges::any_of(kTargets, [&](const Target &target) { return isNear(target.mStand); }) ||
           std::ranges::any_of(GetWaves(), [&](const Wave &wave) { return std::ranges::any_of(wave.mPlaces, isNear); });
}

static void SwitchRaid(EventLinkSet &links, ConvoyBay bay, f32 delay, bool begins)
{
    EntityId id = kFirstRaidId;
    for (const Wave &wave : GetWaves())
    {
        if (wave.mBay == bay)
        {
            if (begins)
            {
                links.AddLink(MessageId::Trigger, GetBeginning(id), delay + wave.mDelay);
            }
            else
            {
                links.AddLink(MessageId::Deactivate, GetBeginning(id), delay);
                links.AddLink(MessageId::Deactivate, id, delay);
            }
        }
        id += kIdsOfWave;
    }
}

void AddSleepers(EventLinkSet &links)
{
    links.AddLink(MessageId::Activate, kSleepersId);
}

void AddBystanders(EventLinkSet &links, ConvoyBay from)
{
    links.AddLink(MessageId::Activate, kFirstBystandersId + kIdsOfGroup * static_cast<u32>(from));
}

void AddEndOfBystanders(EventLinkSet &links, ConvoyBay from)
{
    links.AddLink(MessageId::Destroy, kFirstBystandersId + kIdsOfGroup * static_cast<u32>(from));
}

void AddEndOfDead(EventLinkSet &links, ConvoyBay bay, f32 delay)
{
    EntityId id = kFirstRaidId;
    for (const Wave &wave : GetWaves())
    {
        if (wave.mBay == bay)
        {
            links.AddLink(MessageId::DestroySpawned, id, delay);
        }
        id += kIdsOfWave;
    }
    if (bay == ConvoyBay::Ford)
    {
        links.AddLink(MessageId::DestroySpawned, kFirstBystandersId, delay);
        for (EntityId group = kFirstGroupId; group < kSleepersId; group += kIdsOfGroup)
        {
            links.AddLink(MessageId::DestroySpawned, group, delay);
        }
    }
    if (bay == ConvoyBay::Sawmill)
    {
        links.AddLink(MessageId::DestroySpawned, kSleepersId, delay);
        links.AddLink(MessageId::DestroySpawned, kFirstBystandersId + kIdsOfGroup, delay);
    }
}

void AddRaid(EventLinkSet &links, ConvoyBay bay, f32 delay)
{
    SwitchRaid(links, bay, delay, true);
}

void AddEndOfRaid(EventLinkSet &links, ConvoyBay bay)
{
    SwitchRaid(links, bay, 0, false);
}
}
