#include "data/data_set.h"

#include "ai/navigation/nav_store.h"
#include "data/fort/advice.h"
#include "data/fort/air.h"
#include "data/fort/attack_trees.h"
#include "data/fort/cart.h"
#include "data/fort/currents.h"
#include "data/fort/enemies.h"
#include "data/fort/flanks.h"
#include "data/fort/fort_map.h"
#include "data/fort/fort_sounds.h"
#include "data/fort/graves.h"
#include "data/fort/hazards.h"
#include "data/fort/hoist.h"
#include "data/fort/land.h"
#include "data/fort/mission.h"
#include "data/fort/patrols.h"
#include "data/fort/sap.h"
#include "data/fort/sniper_points.h"
#include "data/level/breakables.h"
#include "data/level/found_things.h"
#include "data/level/level_kit.h"
#include "data/level/link_sets.h"
#include "data/level/props.h"
#include "data/level/shapes.h"
#include "data/vehicles/vehicles.h"
#include "entity/core/entity_record.h"
#include "flow/front_end_loading.h"
#include "game/cameras/places/view_point.h"
#include "game/objects/turret.h"
#include "physics/collision/surface.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
namespace
{
constexpr EntityId kFirstViewPointId = 2010;
constexpr EntityId kFirstTeamPlaceId = 2030;
constexpr EntityId kRampartGunId = 2098;
constexpr EntityId kFirstZoneId = 2170;
constexpr EntityId kFirstShaftId = 2180;

// The shed, the gun room, the hall, the top of the tower.
constexpr Vector3 kStores[] = {At(11.5f, -10.9f, 0.3f), At(0, -14.4f, 5.3f), At(-2, 10.4f, 1), At(13.5f, 14.6f, 17.3f)};

// On the table of the hall, under its roof, in the cellar, and over the hoist.
constexpr Vector3 kBottles[] = {
    At(-0.7f, 10.1f, 0.8f), At(-5, 8.4f, 7), At(-5.8f, 14.8f, -2.15f), At(15.35f, 10.4f, 7.62f)};
// Beside a crate in the cellar, at the end of the gallery, in the shed, on the wall, and beside the lamp.
constexpr Vector3 kGold[] = {
    At(-1.7f, 8, -3.2f), At(-11.6f, 7.4f, 3.4f), At(14.6f, -11.4f, 0), At(-16.5f, 18.2f, 5), At(16.2f, 13.7f, 17)};
}

/// One team starts outside the bridge, the other one in the hall. Neither sees where the other starts.
static void WriteTeams(Stream &file)
{
    const TeamPlaces teams[] = {{kFortStartsOutside, At(13, -51, 1), At(1.5f, -44.5f, 0)},
                                {kFortStartsInside, At(-5, 3, 1), At(-8, 9.5f, 0)}};
    // The outwork, the shed, the hall, its gallery and cellar, behind it, the western wall, the tower.
    constexpr Vector3 kAlone[] = {At(11, -44, 0),
                                  At(0, -44, 0),
                                  At(11.5f, -8, 0),
                                  At(-5, 11.5f, 0),
                                  At(-11.2f, 9, 3.4f),
                                  At(-5, 13.3f, -3.2f),
                                  At(4, 14, 0),
                                  At(-16.2f, -7.4f, 5),
                                  At(-16.1f, 10, 5),
                                  At(14.5f, 16.5f, 17)};
    constexpr Vector3 kYard = At(0, -4, 0);
    // Points that players face at each of them: the yard, or the way out.
    constexpr Vector3 kAheads[] = {At(11, -4, 0),
                                   kYard,
                                   kYard,
                                   At(-5, -4, 0),
                                   At(0, 10, 0),
                                   At(-12, 13.6f, 0),
                                   At(4, -4, 0),
                                   kYard,
                                   At(-16.1f, -4, 0),
                                   kYard};
    static_assert(std::size(kAheads) == std::size(kAlone));
    WriteTeamPlaces(file, kFirstTeamPlaceId, teams, kAlone, kAheads, kYard);
}

static void WriteRampartGun(Stream &file)
{
    Turret gun(kRampartGunId);
    gun.mBlueprintName = HashName("RampartGun");
    gun.SetTransform(kFortGunner, MatrixFromDirection(GetDirection(Heading::South)), false);
    WriteEntityChunk(gun, 0, file);
}

/// Writes cameras for players without a character.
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

/// Keeps people from leaving the map, where nobody would find them. Invisible; bullets, cameras and loose things
/// pass, except for players' tags.
static void AddBorder(WorldMesh &mesh)
{
    constexpr f32 kBeyond = 7, kDepth = 30, kHeight = 60; // metres
    constexpr u16 kPassed = 0x8 | 0x40 | 0x200;           // by rays, cameras and loose things
    const WorldSurface surface = {.mIsSeen = false, .mTouchFlags = kPassed | SurfaceNoClimbing | SurfaceNoCover};
    const f32 west = kFortGround.x.mMin - kBeyond, east = kFortGround.x.mMax + kBeyond;
    const f32 south = kFortGround.z.mMin - kBeyond, north = kFortGround.z.mMax + kBeyond;
    const Vector3 corners[] = {
        At(west, south, -kDepth), At(west, north, -kDepth), At(east, north, -kDepth), At(east, south, -kDepth)};
    for (u32 i = 0; i < 4; ++i)
    {
        const Vector3 &from = corners[i], &to = corners[(i + 1) % 4], &opposite = corners[(i + 2) % 4];
        AddFacing(mesh, {from, to, to + kWorldUp * kHeight, from + kWorldUp * kHeight}, opposite - from, surface);
    }
}

/// world: receives what the menus show, too. file: receives the navigation graph.
static void WriteGround(ChunkFileWriter &world, ChunkFileWriter &file, const LevelPlan &plan)
{
    WorldMesh mesh;
    std::vector<Tuft> tufts;
    GroundCover cover;
    LightProbeSet probes;
    AddPieces(mesh, plan);
    AddGraves(mesh);
    AddLand(mesh, GetFortLand(), tufts, cover);
    AddBorder(mesh);
    WriteMeadow(world, cover);
    WriteWorld(world, mesh, plan, probes);
    if (!WritePlants(world, tufts, {}, probes))
    {
        world.Fail("there is too much grass");
    }
    AddSpan(mesh);
    NavGraph ways;
    WriteWays(file, mesh, plan, ways);
    WriteHoistShaft(ways, file);
}

/// Writes the enemies, and the objectives with their events.
static void WriteStory(DataSet &data, ChunkFileWriter &file, LinkSets &links)
{
    WriteAttackTrees(file);
    WriteEnemies(file, links);
    WriteSniperPoints(file);
    WritePatrols(file);
    WriteFlanks(file);
    WriteMission(file, links);
    WriteAdvice(file, links);
    WriteGraves(file);
    WriteFoundThings(file, links, 0, kBottles, kGold);
    AddCartBlasts(data);
}

void AddFort(DataSet &data)
{
    const FortView &view = GetFortViews()[0];
    const LevelPlan plan = {.mPieces = GetFortPieces(),
                            .mLamps = GetFortLamps(),
                            .mThings = GetFortThings(),
                            .mPickups = GetFortPickups(),
                            .mStores = kStores,
                            .mStart = kFortStart,
                            .mAhead = kFortStart + view.mTarget - view.mEye,
                            .mGround = kFortGround};
    ChunkFileWriter &file = data.File(kFortFile);
    LinkSets links;
    WriteGround(data.File(kFortWorldFile), file, plan);
    WriteDusk(file, plan, kFirstShaftId);
    WriteAir(file, kFirstZoneId);
    WriteCurrents(file);
    AddHazards(data, file);
    WriteStartPoint(file, plan);
    WriteTeams(file);
    WriteViewPoints(file);
    WriteRampartGun(file);
    WriteHoist(file, links);
    WriteSap(file, links);
    WriteSpan(file, links);
    WriteBreakables(file, plan);
    WritePickups(file, plan);
    links.Write(file);
    AddSapBlueprints(data);
    AddFortMap(data);
    AddFortSounds(data);

    // This file's links replace those of the first one, so they include them.
    ChunkFileWriter &mission = data.File(kFortMissionFile);
    WriteVehicleFileNames(mission, {kLorryFile});
    WriteStory(data, mission, links);
    links.Write(mission);
}
}
