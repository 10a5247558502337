#include "ai/navigation/nav_store.h"
#include "core/maths/scalar.h"
#include "data/data_set.h"
#include "data/fonts/painting.h"
#include "data/level/breakables.h"
#include "data/level/level_kit.h"
#include "data/level/level_map.h"
#include "data/level/link_sets.h"
#include "data/level/props.h"
#include "data/level/water.h"
#include "data/level/wind.h"
#include "data/sluice/bridge.h"
#include "data/sluice/flood.h"
#include "data/sluice/land.h"
#include "data/sluice/sluice_plan.h"
#include "data/sluice/sluice_sounds.h"
#include "data/textures/noise.h"
#include "entity/core/entity_record.h"
#include "game/cameras/places/view_point.h"
#include "game/objects/turret.h"
#include "resources/chunks/chunk_file_writer.h"

#include <cmath>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstViewPointId = 2010;
constexpr EntityId kFirstTeamPlaceId = 2030;
constexpr EntityId kWindId = 2096;
constexpr EntityId kFirstGunId = 2097;
}

template <class Row>
static Span<const Row> ToSpan(const std::vector<Row> &rows)
{
    return rows;
}

static void WriteTeams(Stream &file)
{
    constexpr Vector3 kAhead = At(-18.2f, -2.1f, 0); // the arch to the flag
    const std::vector<Vector3> starts = WithTwins(kSluiceStarts);
    constexpr u32 kStarts = std::size(kSluiceStarts);
    const TeamPlaces teams[] = {{{starts.data(), kStarts}, kAhead, kSluiceFlag},
                                {{starts.data() + kStarts, kStarts}, Turned(kAhead), Turned(kSluiceFlag)}};
    const std::vector<Vector3> loners = WithTwins(kSluiceLoners), aheads = WithTwins(kSluiceLonerAheads);
    WriteTeamPlaces(file, kFirstTeamPlaceId, teams, ToSpan(loners), ToSpan(aheads), {});
}

/// Writes cameras for players without a character.
static void WriteViewPoints(Stream &file)
{
    constexpr Vector3 kEyes[] = {At(4.6f, -16.6f, 8.4f), At(-24, -40, 22), At(-2, 9, -1)};
    EntityId id = kFirstViewPointId;
    for (const Vector3 &eye : kEyes)
    {
        ViewPoint point(id++);
        point.mPosition = eye;
        point.mRotation = MatrixFromDirection(Normalised(At(-3, 0, 0) - eye));
        point.mTracks = true;
        WriteEntityChunk(point, 0, file);
    }
}

/// One gun on each dam, overlooking the canal and the bridge.
static void WriteGuns(Stream &file)
{
    constexpr Vector3 kGunner = At(-3.6f, 13.45f, 4);
    EntityId id = kFirstGunId;
    for (const Heading heading : {Heading::South, Heading::North})
    {
        Turret gun(id++);
        gun.mBlueprintName = HashName("RampartGun");
        gun.SetTransform(
            heading == Heading::South ? kGunner : Turned(kGunner), MatrixFromDirection(GetDirection(heading)), false);
        WriteEntityChunk(gun, 0, file);
    }
}

static void AddMap(DataSet &data, ChunkFileWriter &file)
{
    constexpr LevelMap::Name kNames[] = {{"Map.Bridge", 0, 0},
                                         {"Map.Gatehouse", -19.5f, 0},
                                         {"Map.Gatehouse", 19.5f, 0},
                                         {"Map.Tower", -25, 14.6f},
                                         {"Map.Tower", 25, -14.6f},
                                         {"Map.Dam", 0, 15},
                                         {"Map.Dam", 0, -15}};
    const auto paintLand = [](f32 x, f32 z)
    {
        const f32 shore = std::fabs(x - FindSluiceCanal(z)) - 7.5f + 0.4f * std::sin(z * 0.6f);
        const f32 water = SmoothStep(0.7f, -0.7f, shore);
        return MakePaint(0x20302C) * (1 - water) + MakePaint(0x1C3550) * water;
    };
    const auto paintFloor = [](f32 x, f32) { return x < 0 ? MakePaint(0x6B4A4C) : MakePaint(0x3F5680); };
    AddLevelMap(data,
                file,
                {.mLevel = kSluiceName,
                 .mPieces = GetSluicePieces(),
                 .mTrees = GetSluiceTrees(),
                 .mLeft = -36,
                 .mRight = 36,
                 .mBottom = -30,
                 .mTop = 30,
                 .mPaintLand = paintLand,
                 .mNames = kNames,
                 .mPaintFloor = paintFloor});
}

void AddSluice(DataSet &data)
{
    constexpr Vector3 kStart = kSluiceStarts[0];
    constexpr Vector3 kStores[] = {At(-24.3f, 0, 0.3f), At(-27.4f, 12.2f, 8.3f), At(-4.4f, 11, 0.3f)};
    const std::vector<Vector3> stores = WithTwins(kStores);
    const LevelPlan plan = {.mPieces = GetSluicePieces(),
                            .mLamps = GetSluiceLamps(),
                            .mThings = GetSluiceThings(),
                            .mPickups = GetSluicePickups(),
                            .mStores = ToSpan(stores),
                            .mStart = kStart,
                            .mAhead = {0, kStart.y, kStart.z},
                            .mGround = kSluiceGround,
                            .mHasTwinHalves = true,
                            .mLight = GetSluiceLight()};
    ChunkFileWriter &file = data.File(kSluiceFile);
    WorldMesh mesh;
    std::vector<Tuft> tufts;
    GroundCover cover;
    LightProbeSet probes;
    NavGraph ways;
    AddPieces(mesh, plan);
    AddLand(mesh, GetSluiceLand(), tufts, cover);
    AddCanalWater(mesh);
    WriteMeadow(file, cover);
    WriteMirroredSky(file, plan.mLight);
    WriteWorld(file, mesh, plan, probes);
    if (!WritePlants(file, tufts, {}, probes))
    {
        file.Fail("there is too much grass");
    }
    AddBridgeDeck(mesh);
    WriteWays(file, mesh, plan, ways);
    WriteDusk(file, plan);
    WriteStartPoint(file, plan);
    WriteTeams(file);
    WriteViewPoints(file);
    WriteBreakables(file, plan);
    WritePickups(file, plan);
    LinkSets links;
    WriteGuns(file);
    WriteBridge(file, links, ways);
    WriteFlood(file, links);
    links.Write(file);
    WriteSluiceSounds(file);
    WriteWind(file, kWindId, {0.4f, 0, 1}); // along the canal, so that shots across it drift
    AddMap(data, file);
}
}
