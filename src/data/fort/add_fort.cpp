#include "data/data_set.h"

#include "ai/navigation/nav_builder.h"
#include "data/characters/character_names.h"
#include "data/fort/advice.h"
#include "data/fort/cart.h"
#include "data/fort/currents.h"
#include "data/fort/enemies.h"
#include "data/fort/flanks.h"
#include "data/fort/graves.h"
#include "data/fort/hazards.h"
#include "data/fort/hoist.h"
#include "data/fort/mission.h"
#include "data/fort/patrols.h"
#include "data/fort/sap.h"
#include "data/fort/sniper_points.h"
#include "data/level/air.h"
#include "data/level/blocks.h"
#include "data/level/breakables.h"
#include "data/level/covers.h"
#include "data/level/glows.h"
#include "data/level/land.h"
#include "data/level/link_sets.h"
#include "data/level/pieces.h"
#include "data/level/props.h"
#include "data/level/shapes.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/places/start_point.h"
#include "entity/core/entity_record.h"
#include "game/cameras/places/view_point.h"
#include "game/characters/actor_attributes.h"
#include "game/objects/turret.h"
#include "physics/collision/static_world.h"
#include "render/sky/sky_presets.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <cmath>
#include <vector>

// The sun's light entity throws its direct light with all its shadows; baked is only what that light makes shine in
// turn. Most of the light of the lamps is baked. Each also has a light entity, which brings out the relief and shines
// on what moves.

namespace Kovra
{
namespace
{
constexpr f32 kSunHeading = -1.8f; // radians: a little south of west
constexpr f32 kSunHeight = 0.36f;

constexpr Vector3 kSkyLight = {0.13f, 0.195f, 0.35f};
constexpr Vector3 kGroundLight = {0.04f, 0.055f, 0.09f};
constexpr Vector3 kSunlight = {2.2f, 1.0f, 0.4f};
constexpr Vector3 kAfterglow = {0.22f, 0.15f, 0.13f}; // of the sky around the sun
constexpr Vector3 kLanternColour = {1, 0.54f, 0.22f};
constexpr Vector3 kFireColour = {1, 0.44f, 0.14f};
constexpr f32 kBakedLampStrength = 1.35f;
constexpr f32 kBakedLampRange = 12; // metres
constexpr f32 kLampStrength = 1.7f;
constexpr f32 kLampRange = 5;

constexpr EntityId kStartPointId = 2000;
constexpr EntityId kFirstViewPointId = 2010;
constexpr EntityId kRampartGunId = 2098;
constexpr EntityId kSunId = 2099;
constexpr EntityId kFirstLampId = 2100;
constexpr EntityId kFirstFireId = 2150;
constexpr EntityId kFirstZoneId = 2170;
constexpr EntityId kFirstShaftId = 2180;
}

/// The way that light travels from so high above the sunset.
static Vector3 GetSunDirection(f32 height)
{
    return -(GetLevelDirection(kSunHeading) * std::cos(height) + kWorldUp * std::sin(height));
}

static void WriteSky(Stream &file)
{
    const SkySettings sky = {.mIsOn = true,
                             .mColour = {0.018f, 0.04f, 0.12f},
                             .mHazes = {{.mColour = {0.06f, 0.12f, 0.26f}, .mPower = 2.5f, .mIsOn = true},
                                        {.mColour = {0.16f, 0.2f, 0.32f}, .mPower = 9, .mIsOn = true}},
                             .mSuns = {{{1.5f, 0.56f, 0.17f}, GetSunDirection(-0.2f), 14, true},
                                       {{9, 4.5f, 1.6f}, GetSunDirection(kSunHeight), 9000, true}}};
    WriteSkyChunk(file, sky);
    FogSettings fog = MakeHazeFog(sky, 10, 1500);
    fog.mMaxDensity = 0.72f;
    fog.mCurveShape = {0.3f, 0.42f};
    BuildFogCurve(fog);
    WriteFogChunk(file, fog);
}

static Vector3 GetColour(const FortLamp &lamp)
{
    return IsOpenFire(lamp.mKind) ? kFireColour : kLanternColour;
}

static void WriteLight(Stream &file, EntityId id, const LightDefinition &light)
{
    DynamicLight entity(id);
    entity.SetDefinition(light);
    WriteEntityChunk(entity, 0, file);
}

static void WriteSun(Stream &file)
{
    LightDefinition sun;
    sun.mKind = LightKind::Global;
    sun.mOrientation = MatrixFromDirection(GetSunDirection(kSunHeight));
    sun.mColour = kSunlight;
    WriteLight(file, kSunId, sun);
}

static void WriteLamps(Stream &file)
{
    constexpr f32 kFlicker = 0.12f;
    constexpr f32 kTorchGlow = 1, kBrazierGlow = 1.5f; // metres
    bool hasLanternParts = false;
    EntityId id = kFirstLampId;
    for (const FortLamp &lamp : GetFortLamps())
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
            if (!hasLanternParts)
            {
                WriteLanternParts(file, light);
                hasLanternParts = true;
            }
            WriteLantern(file, id++, lamp.mPlace);
            continue;
        }
        light.mFlags |= LightDefinition::Flickers;
        AddCorona(light, lamp.mKind == LampKind::Torch ? kTorchGlow : kBrazierGlow);
        InitCurveFromPoints(light.mFlickerCurve, 2, kFlicker, kFlicker, 0, 1);
        ResampleCurve(light.mFlickerCurve);
        WriteLight(file, id++, light);
    }
}

/// Their flames, where those are open.
static void WriteFires(Stream &file)
{
    constexpr f32 kEmbers = 0.2f, kTorchHead = 0.05f; // metres below the middle of the flames
    EntityId id = kFirstFireId;
    for (const FortLamp &lamp : GetFortLamps())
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

static bool WriteWorld(Stream &file, WorldMesh &mesh, Span<const MaterialRecord> materials)
{
    constexpr f32 kScale = 1 / kBrightestBakedLight;
    AddBlocks(mesh, GetFortPieces());
    for (const Piece &piece : GetFortPieces())
    {
        AddPiece(mesh, piece);
    }
    std::vector<Tuft> tufts;
    AddGraves(mesh);
    LightProbeSet probes;
    GroundCover cover;
    AddLand(mesh, GetLevelDirection(kSunHeading), tufts, cover);
    WriteMeadow(file, cover);
    std::vector<BakedLamp> lamps;
    for (const FortLamp &lamp : GetFortLamps())
    {
        AddLamp(mesh, lamp);
        lamps.push_back({.mPlace = lamp.mPlace,
                         .mColour = GetColour(lamp) * (kBakedLampStrength * kScale),
                         .mRange = kBakedLampRange,
                         .mCanGoOut = !IsOpenFire(lamp.mKind)});
    }
    const BakedSun suns[] = {{kSunlight * kScale, GetSunDirection(kSunHeight), 0.06f, 4, true},
                             {kAfterglow * kScale, GetSunDirection(0.45f), 0.6f, 6}};
    const bool isWritten = WriteWorldMesh(file,
                                          mesh,
                                          materials,
                                          {.mSky = kSkyLight * kScale,
                                           .mGround = kGroundLight * kScale,
                                           .mLeast = kSkyLight * (0.12f * kScale),
                                           .mReach = 20,
                                           .mRays = 24,
                                           .mSmoothing = 1,
                                           .mBounces = 2,
                                           .mTileSize = 0.6f,
                                           .mSuns = suns,
                                           .mLamps = {lamps.data(), static_cast<u32>(lamps.size())},
                                           .mProbeSpacing = 2.5f,
                                           .mProbeScale = kBrightestBakedLight,
                                           .mOutProbes = &probes});
    return isWritten && WriteTufts(file, tufts, probes);
}

/// What bodies will stand on.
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

static bool WriteNavigation(ChunkFileWriter &file)
{
    NavGraph graph;
    const bool isMade = BuildNavGraph(graph, {.mStart = kFortStart, .mArea = kFortGround});
    if (isMade)
    {
        WriteNavigationGraph(file, graph);
        WriteCovers(graph, file);
        WriteHoistShaft(graph, file);
    }
    return isMade;
}

static void WriteRampartGun(Stream &file)
{
    Turret gun(kRampartGunId);
    gun.mBlueprintName = HashName("RampartGun");
    gun.SetTransform(kFortGunner, MatrixFromDirection(GetDirection(Heading::South)), false);
    WriteEntityChunk(gun, 0, file);
}

static void WriteStartPoint(Stream &file)
{
    const FortView &view = GetFortViews()[0];
    StartPoint start(kStartPointId);
    start.mPosition = kFortStart;
    start.mRotation = BasisFromDirection(kWorldUp, view.mTarget - view.mEye);
    start.mBlueprintName = CharacterName::kSoldier;
    start.mBlueprintCategory = kActorCategory;
    WriteEntityChunk(start, 0, file);
}

/// What a player without a character sees.
static void WriteViewPoints(Stream &file)
{
    constexpr const char *kShown[] = {"above", "courtyard", "bridge", "wall_walk"};
    EntityId id = kFirstViewPointId;
    for (const char *name : kShown)
    {
        const FortView *view = FindFortView(name);
        ViewPoint point(id++);
        point.mPosition = view->mEye;
        point.mRotation = view->GetOrientation();
        point.mTracks = true;
        WriteEntityChunk(point, 0, file);
    }
}

void AddFort(DataSet &data)
{
    ChunkFileWriter &file = data.File(kFortFile);
    const DynamicArray<MaterialRecord> materials = WriteStuff(file);
    WriteGlowPictures(file);
    WorldMesh world;
    if (!WriteWorld(file, world, {materials.begin(), materials.GetCount()}))
    {
        file.Fail("the fort is too large");
    }
    AddSpan(world);
    if (!LoadCollision(world) || !WriteNavigation(file))
    {
        file.Fail("nobody can walk in the fort");
    }
    WriteSunShafts(file, kFirstShaftId, GetSunDirection(kSunHeight));
    FreeStaticCollisionQuads();
    WriteOccluders(file, GetFortPieces());
    WriteSky(file);
    WriteSun(file);
    WriteLamps(file);
    WriteFires(file);
    WriteAir(file, kFirstZoneId);
    WriteCurrents(file);
    AddHazards(data, file);
    WriteStartPoint(file);
    WriteViewPoints(file);
    WriteRampartGun(file);
    LinkSets links;
    WriteEnemies(file, links);
    WriteSniperPoints(file);
    WritePatrols(file);
    WriteFlanks(file);
    WriteMission(file, links);
    WriteAdvice(file, links);
    WriteHoist(file, links);
    WriteSap(file, links);
    WriteGraves(file);
    links.Write(file);
    WriteBreakables(file);
    WritePickups(file);
    AddWindBlueprint(data);
    AddPropBlueprints(data);
    AddBreakableBlueprints(data);
    AddSapBlueprints(data);
    AddCartBlasts(data);
}
}
