#include "data/level/level_kit.h"

#include "ai/navigation/nav_builder.h"
#include "data/characters/character_names.h"
#include "data/level/blocks.h"
#include "data/level/breakables.h"
#include "data/level/covers.h"
#include "data/level/glows.h"
#include "data/level/level_sounds.h"
#include "data/level/pieces.h"
#include "data/level/props.h"
#include "data/level/shapes.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/entity_record.h"
#include "game/characters/actor_attributes.h"
#include "game/objects/controlled_zone.h"
#include "game/spawners/spawn_point.h"
#include "physics/collision/static_world.h"
#include "render/sky/sky_presets.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <vector>

// The sun's light entity provides direct light with all its shadows; only its indirect light is baked. Most of the
// lamps' light is baked. Each lamp also has a light entity, which brings out the relief and lights moving things.

namespace Kovra
{
namespace
{
constexpr Vector3 kLanternColour = {1, 0.54f, 0.22f};
constexpr Vector3 kFireColour = {1, 0.44f, 0.14f};
constexpr f32 kBakedLampStrength = 1.35f;
constexpr f32 kBakedLampRange = 12; // metres
constexpr f32 kLampStrength = 1.7f;
constexpr f32 kLampRange = 5;

constexpr EntityId kSunId = 2099;
constexpr EntityId kFirstLampId = 2100;
constexpr EntityId kFirstFireId = 2150;
}

Vector3 GetSunset(const LevelLight &light)
{
    return GetLevelDirection(light.mSunHeading);
}

/// Returns the direction of light from this many radians above the sunset.
static Vector3 GetSunDirection(const LevelLight &light, f32 height)
{
    return -(GetSunset(light) * std::cos(height) + kWorldUp * std::sin(height));
}

static Vector3 GetSunDirection(const LevelLight &light)
{
    return GetSunDirection(light, light.mSunHeight);
}

static void WriteSky(Stream &file, const LevelLight &light)
{
    const SkySettings sky = {.mIsOn = true,
                             .mColour = light.mSky,
                             .mHazes = {{.mColour = light.mHaze, .mPower = 2.5f, .mIsOn = true},
                                        {.mColour = light.mHorizon, .mPower = 9, .mIsOn = true}},
                             .mSuns = {{light.mSunGlow, GetSunDirection(light, -0.2f), 14, true},
                                       {light.mSunDisc, GetSunDirection(light), 9000, true}}};
    WriteSkyChunk(file, sky);
    FogSettings fog = MakeHazeFog(sky, light.mHazeStart, light.mHazeEnd);
    const Vector3 haze = GetSkyHorizonColour(sky) * light.mHazeLight;
    fog.mColour = {haze.x, haze.y, haze.z, 1};
    fog.mMaxDensity = light.mHazeDensity;
    fog.mCurveShape = {0.3f, 0.42f};
    BuildFogCurve(fog);
    WriteFogChunk(file, fog);
}

static Vector3 GetColour(const PlanLamp &lamp)
{
    return lamp.mColour != Vector3() ? lamp.mColour : IsOpenFire(lamp.mKind) ? kFireColour : kLanternColour;
}

static void WriteLight(Stream &file, EntityId id, const LightDefinition &light)
{
    DynamicLight entity(id);
    entity.SetDefinition(light);
    WriteEntityChunk(entity, 0, file);
}

void WriteSun(ChunkFileWriter &file, const Vector3 &colour, const Vector3 &direction)
{
    LightDefinition sun;
    sun.mKind = LightKind::Global;
    sun.mOrientation = MatrixFromDirection(direction);
    sun.mColour = colour;
    WriteLight(file, kSunId, sun);
}

static void WriteLamps(Stream &file, Span<const PlanLamp> lamps)
{
    constexpr f32 kFlicker = 0.12f;
    constexpr f32 kTorchGlow = 0.7f, kBrazierGlow = 1; // metres
    std::vector<Vector3> lanternColours;
    EntityId id = kFirstLampId;
    for (const PlanLamp &lamp : lamps)
    {
        LightDefinition light;
        light.mPosition = lamp.mPlace;
        light.mColour = GetColour(lamp);
        light.mIntensity = kLampStrength;
        light.mShape.mRadius = kLampRange;
        light.mFalloffPower = 1.5f;
        light.mShadow.mFlags = LightShadow::AnyCasters;
        if (!IsOpenFire(lamp.mKind))
        {
            const auto known = std::find(lanternColours.begin(), lanternColours.end(), light.mColour);
            const auto kind = static_cast<u32>(known - lanternColours.begin());
            if (known == lanternColours.end())
            {
                lanternColours.push_back(light.mColour);
                WriteLanternParts(file, kind, light);
            }
            WriteLantern(file, id++, kind, lamp.mPlace);
            continue;
        }
        light.mFlags |= LightDefinition::Flickers;
        AddCorona(light, lamp.mKind == LampKind::Torch ? kTorchGlow : kBrazierGlow);
        InitCurveFromPoints(light.mFlickerCurve, 2, kFlicker, kFlicker, 0, 1);
        ResampleCurve(light.mFlickerCurve);
        WriteLight(file, id++, light);
    }
}

/// Writes the flames of open fires.
static void WriteFires(Stream &file, Span<const PlanLamp> lamps)
{
    constexpr f32 kEmbers = 0.2f, kTorchHead = 0.05f; // metres below the middle of the flames
    EntityId id = kFirstFireId;
    for (const PlanLamp &lamp : lamps)
    {
        if (IsOpenFire(lamp.mKind))
        {
            const bool isTorch = lamp.mKind == LampKind::Torch;
            PfxEffect fire(id++);
            fire.mPlace.mEffect = HashName(isTorch ? Names::kTorchEffect : Names::kBrazierEffect);
            fire.mPlace.mPosition = lamp.mPlace + kWorldDown * (isTorch ? kTorchHead : kEmbers);
            fire.mPlace.SetOrientation(MatrixFromDirection(kWorldUp));
            WriteEntityChunk(fire, 0, file);
        }
    }
}

void WriteLampsAndFires(ChunkFileWriter &file, Span<const PlanLamp> lamps)
{
    WriteLamps(file, lamps);
    WriteFires(file, lamps);
}

void AddPieces(WorldMesh &mesh, const LevelPlan &plan)
{
    AddBlocks(mesh, plan.mPieces);
    for (const Piece &piece : plan.mPieces)
    {
        AddPiece(mesh, piece);
    }
}

void WriteWorld(ChunkFileWriter &file, WorldMesh &mesh, const LevelPlan &plan, LightProbeSet &outProbes)
{
    constexpr f32 kScale = 1 / kBrightestBakedLight;
    std::vector<BakedLamp> lamps;
    for (const PlanLamp &lamp : plan.mLamps)
    {
        AddLamp(mesh, lamp);
        lamps.push_back({.mPlace = lamp.mPlace,
                         .mColour = GetColour(lamp) * (kBakedLampStrength * kScale),
                         .mRange = kBakedLampRange,
                         .mCanGoOut = !IsOpenFire(lamp.mKind)});
    }
    const LevelLight &light = plan.mLight;
    const BakedSun suns[] = {{light.mSunlight * kScale, GetSunDirection(light), 0.06f, 4, true},
                             {light.mAfterglow * kScale, GetSunDirection(light, 0.45f), 0.6f, 6}};
    const DynamicArray<MaterialRecord> materials = GetStuffMaterials();
    const bool isWritten = WriteWorldMesh(file,
                                          mesh,
                                          {materials.begin(), materials.GetCount()},
                                          {.mSky = light.mSkyLight * kScale,
                                           .mGround = light.mGroundLight * kScale,
                                           .mLeast = light.mSkyLight * (0.12f * kScale),
                                           .mReach = 20,
                                           .mRays = 24,
                                           .mSmoothing = 1,
                                           .mBounces = 2,
                                           .mTileSize = 0.6f,
                                           .mSuns = suns,
                                           .mLamps = lamps,
                                           .mProbeSpacing = 2.5f,
                                           .mProbeScale = kBrightestBakedLight,
                                           .mOutProbes = &outProbes});
    if (!isWritten)
    {
        file.Fail("the level is too large");
    }
}

/// Loads the collision that characters will stand on.
static bool LoadCollision(const WorldMesh &mesh)
{
    ChunkFileWriter written;
    if (!WriteWorldCollision(written, mesh))
    {
        return false;
    }
    MemoryStream file(written.GetData());
    file.Skip(8);
    ChunkHeader header;
    while (ReadChunkType(file, header) && ReadChunkHeader(file, header, 16))
    {
        if (header.mType == ChunkCode("PHEN"))
        {
            return ReadStaticCollisionQuads(file);
        }
        SkipToChunkEnd(file);
    }
    return false;
}

void WriteWays(ChunkFileWriter &file, const WorldMesh &mesh, const LevelPlan &plan, NavGraph &outWays)
{
    constexpr u32 kFewestNodes = 8;
    static constexpr char kNobodyWalks[] = "nobody can take a step where ways begin: are mGround and mStride right?";
    if (!LoadCollision(mesh))
    {
        file.Fail("the level's collision is too large");
        return;
    }
    if (!(plan.mStride > 0))
    {
        file.Fail(kNobodyWalks);
        return;
    }
    const char *failure = BuildNavGraph(outWays,
                                        {.mStart = plan.mStart,
                                         .mArea = plan.mGround,
                                         .mIsWanted = plan.mIsWalked,
                                         .mHasTwinHalves = plan.mHasTwinHalves,
                                         .mCellSize = plan.mStride});
    if (failure)
    {
        file.Fail(failure);
        return;
    }
    if (outWays.mNodes.GetCount() < kFewestNodes)
    {
        file.Fail(kNobodyWalks);
        return;
    }
    WriteNavigationGraph(file, outWays);
    WriteCovers(outWays, file);
}

void WriteDusk(ChunkFileWriter &file, const LevelPlan &plan, EntityId firstShaftId)
{
    const Vector3 sunlight = GetSunDirection(plan.mLight);
    WriteSunShafts(file, plan.mPieces, firstShaftId, sunlight);
    FreeStaticCollisionQuads();
    WriteOccluders(file, plan.mPieces);
    WriteSky(file, plan.mLight);
    WriteSun(file, plan.mLight.mSunlight, sunlight);
    WriteLampsAndFires(file, plan.mLamps);
}

void WriteStartPoint(Stream &file, const LevelPlan &plan)
{
    WriteStartPoint(file, kStartPointId, plan.mStart, plan.mAhead, true);
}

static void WriteStart(Stream &file, EntityId id, const Vector3 &place, const Vector3 &ahead, NameHash character,
                       bool isActive)
{
    StartPoint start(id);
    start.mPosition = place;
    start.mRotation = BasisFromDirection(kWorldUp, ahead - place);
    start.mBlueprintName = character;
    start.mBlueprintCategory = kActorCategory;
    start.SetEntityEnabled(isActive);
    WriteEntityChunk(start, 0, file);
}

void WriteStartPoint(Stream &file, EntityId id, const Vector3 &place, const Vector3 &ahead, bool isActive)
{
    WriteStart(file, id, place, ahead, CharacterName::kSoldier, isActive);
}

void WriteTeamPlaces(Stream &file, EntityId firstId, const TeamPlaces (&teams)[2], Span<const Vector3> alone,
                     Span<const Vector3> aheads, const Vector3 &middle)
{
    EntityId id = firstId;
    SpawnPoint first(id++);
    OrientedNode second(id++);
    first.mPosition = teams[0].mBase;
    second.mPosition = teams[1].mBase;
    const EntityId link = second.GetId();
    first.SetNodeLinks({&link, 1});
    first.mSpawnPointFlags = 0;
    WriteEntityChunk(first, 0, file);
    WriteEntityChunk(second, 0, file);
    for (u32 team = 0; team < std::size(teams); ++team)
    {
        for (const Vector3 &place : teams[team].mStarts)
        {
            WriteStart(file, id++, place, teams[team].mAhead, CharacterName::kOfTeams[team], true);
        }
    }
    for (u32 i = 0; i < alone.mCount; ++i)
    {
        const Vector3 &ahead = aheads[i];
        WriteStart(file, id++, alone[i], {ahead.x, alone[i].y, ahead.z}, CharacterName::kAlone, true);
    }
    for (const Vector3 &place : {teams[0].mBase, middle, teams[1].mBase})
    {
        ControlledZone zone(id++);
        zone.mData.mPosition = place - kWorldUp * 0.5f; // the ground may be uneven
        zone.mData.mRadius = 4;
        zone.mData.mHeight = 4;
        WriteEntityChunk(zone, 0, file);
    }
}

void WriteLevel(ChunkFileWriter &file, const LevelPlan &plan)
{
    WorldMesh world;
    LightProbeSet probes;
    NavGraph ways;
    AddPieces(world, plan);
    WriteWorld(file, world, plan, probes);
    WriteWays(file, world, plan, ways);
    WriteDusk(file, plan);
    WriteStartPoint(file, plan);
    WriteBreakables(file, plan);
    WritePickups(file, plan);
    WriteLevelSounds(file, plan);
}
}
