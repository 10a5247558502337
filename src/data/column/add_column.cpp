#include "ai/navigation/nav_store.h"
#include "data/column/column_map.h"
#include "data/column/column_mission.h"
#include "data/column/column_plan.h"
#include "data/column/column_sounds.h"
#include "data/column/convoy.h"
#include "data/column/dead.h"
#include "data/column/old_tank.h"
#include "data/column/valley.h"
#include "data/data_set.h"
#include "data/fort/siege.h"
#include "data/level/breakables.h"
#include "data/level/found_things.h"
#include "data/level/level_kit.h"
#include "data/level/link_sets.h"
#include "data/level/props.h"
#include "data/level/water.h"
#include "data/vehicles/vehicles.h"
#include "resources/chunks/chunk_file_writer.h"

#include <cmath>

namespace Kovra
{
/// In the mill, on a crate beside it, in the sawmill, and on a block in the quarry.
static constexpr Vector3 kBottles[] = {
    At(15.3f, 410.6f, 1.05f), At(20.7f, 407.5f, 1.1f), At(-34.4f, 650.6f, 6.8f), At(41, 862.8f, 10.8f)};
// In corners of the mill, the sawmill, the quarry and its ledge, and behind a ruin below the pass.
static constexpr Vector3 kGold[] = {At(9.6f, 407.2f, 0.25f),
                                    At(-44.2f, 641, 5.6f),
                                    At(45, 872.6f, 9.7f),
                                    At(63, 868.6f, 15.1f),
                                    At(36.6f, 1023.6f, 23.5f)};

/// Returns true near the road and in clearings. The navigation graph has too few nodes for the whole valley.
static bool IsWalked(const Vector3 &place)
{
    constexpr f32 kBeside = 18; // metres
    if (place.z > kRoadEnd + 30)
    {
        return false;
    }
    if (GetDistanceToRoad(place.x, place.z) < kBeside)
    {
        return true;
    }
    for (const Clearing &clearing : GetClearings())
    {
        if (std::hypot(place.x - clearing.x, place.z - clearing.z) < clearing.mRadius)
        {
            return true;
        }
    }
    return false;
}

void AddColumn(DataSet &data)
{
    const std::vector<Piece> pieces = GetColumnPieces();
    const std::vector<PlanLamp> lamps = GetColumnLamps();
    const u32 inValley = CountValleyPieces(), all = static_cast<u32>(pieces.size());
    LevelPlan plan = {.mPieces = {pieces.data(), inValley},
                      .mLamps = lamps,
                      .mThings = GetColumnThings(),
                      .mPickups = GetColumnPickups(),
                      .mStart = FindPlaceByRoad(38, 4),
                      .mAhead = FindPlaceByRoad(60, 0),
                      .mGround = {{-100, 120}, {-60, 20}, {kRoadStart, kRoadEnd + 30}},
                      .mIsWalked = IsWalked,
                      .mStride = 1,
                      .mLight = GetValleyLand().mLight};
    ChunkFileWriter &file = data.File(kColumnFile);
    WriteVehicleFileNames(file, {kLorryFile, kTankFile});
    LinkSets links;
    WorldMesh mesh;
    std::vector<Tuft> tufts;
    std::vector<Spruce> trees;
    LightProbeSet probes;
    NavGraph ways;
    AddPieces(mesh, plan);
    plan.mPieces = {pieces.data() + inValley, all - inValley};
    AddPieces(mesh, plan);
    plan.mPieces = {pieces.data(), all};
    AddValley(mesh);
    GroundCover cover;
    GrowValley(mesh, tufts, trees, cover);
    WriteMeadow(file, cover);
    WriteMirroredSky(file, plan.mLight);
    WriteWorld(file, mesh, plan, probes);
    if (!WritePlants(file, tufts, trees, probes))
    {
        file.Fail("too much grows there");
    }
    WriteWays(file, mesh, plan, ways);
    WriteDusk(file, plan);
    WriteStartPoint(file, plan);
    WriteBreakables(file, plan);
    WriteColumnHazards(file);
    WritePickups(file, plan);
    WriteColumnSounds(file);
    WriteSiegeSounds(file);
    links.Write(file);

    // This file's links replace those of the first one, so they include them.
    ChunkFileWriter &mission = data.File(kColumnMissionFile);
    AddComrades(data, mission);
    AddRaiders(data, mission);
    AddOldTank(data);
    WriteColumnMission(mission, links, ways);
    WriteFoundThings(mission, links, 1, kBottles, kGold);
    AddColumnMap(data, file);
    links.Write(mission);
}
}
