#include "tests/program/test_road.h"

#include "ai/guidance/guidance_entities.h"
#include "ai/navigation/nav_store.h"
#include "core/maths/scalar.h"
#include "data/level/level_kit.h"
#include "data/level/level_sounds.h"
#include "data/level/shapes.h"
#include "data/textures/noise.h"
#include "data/vehicles/vehicles.h"
#include "entity/core/entity_record.h"
#include "game/objects/physical_object.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file_writer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace Kovra
{
namespace
{
constexpr f32 kStep = 0.5f;      // metres between two points of the middle
constexpr f32 kRow = 1;          // between two rows of faces
constexpr f32 kMargin = 40;      // of land before the road and behind it
constexpr f32 kRadius = 90;      // of the bends
constexpr f32 kHalfWidth = 2.4f; // of the road
constexpr f32 kWater = 0.17f;    // deep
constexpr f32 kBankEnd = 9;

struct RoadPoint
{
    f32 x, z, mAngle;
};
}

/// The road bends to the right, back to the left over a long distance, and to the right again.
static f32 GetCurvature(f32 along)
{
    const auto bend = [along](f32 from, f32 to)
    { return SmoothStep(from - 6, from + 6, along) * SmoothStep(to + 6, to - 6, along); };
    return (bend(70, 125) - bend(165, 245) + bend(275, 310)) / kRadius;
}

static const std::vector<RoadPoint> &GetMiddle()
{
    static const std::vector<RoadPoint> sPoints = []
    {
        std::vector<RoadPoint> points;
        RoadPoint point = {0, -kMargin, 0};
        for (f32 along = -kMargin; along <= TestRoad::kLength + kMargin; along += kStep)
        {
            points.push_back(point);
            point.mAngle += GetCurvature(along) * kStep;
            point.x += std::sin(point.mAngle) * kStep;
            point.z += std::cos(point.mAngle) * kStep;
        }
        return points;
    }();
    return sPoints;
}

static RoadPoint FindPoint(f32 along)
{
    const std::vector<RoadPoint> &points = GetMiddle();
    const f32 place = ClampValue((along + kMargin) / kStep, 0, static_cast<f32>(points.size()) - 1.001f);
    const auto index = static_cast<size_t>(place);
    const f32 share = place - static_cast<f32>(index);
    const RoadPoint &a = points[index], &b = points[index + 1];
    return {BlendValue(a.x, b.x, share), BlendValue(a.z, b.z, share), BlendValue(a.mAngle, b.mAngle, share)};
}

/// Beyond this distance the ford's bed is above the water.
static f32 GetFordDepth(f32 along)
{
    return 0.55f * SmoothStep(9, 2.5f, std::fabs(along - TestRoad::kFord));
}

static f32 GetHeight(f32 along, f32 aside)
{
    using namespace TestRoad;
    const f32 hills = 3 * (SmoothStep(kHill - 38, kHill, along) * SmoothStep(kHill + 38, kHill, along) +
                           SmoothStep(190, 222, along) * SmoothStep(254, 222, along));
    const f32 bumps = 0.05f * std::sin(2 * kPi * (along - kBumps) / 3.2f) * SmoothStep(0, 2, along - kBumps) *
                      SmoothStep(16, 14, along - kBumps);
    const f32 isRutted = SmoothStep(0, 4, along - kRuts) * SmoothStep(22, 18, along - kRuts);
    const f32 rut = SmoothStep(0.45f, 0.15f, std::fabs(std::fabs(aside) - 0.9f));
    const f32 rough = 0.018f * LandNoise(along, aside, 1.7f, 2, 3);
    const f32 far = std::fabs(aside);
    const f32 wild = SmoothStep(kHalfWidth, 9, far);
    const f32 land = wild * (0.35f + 0.5f * LandNoise(along, aside, 11, 3, 4)) + 5.5f * SmoothStep(12, 60, far) +
                     3 * SmoothStep(20, 60, far) * LandNoise(along, aside, 34, 2, 5);
    const f32 bank = 1.05f * SmoothStep(-1.35f, -1.65f, aside) * (along > TestRoad::kBank && along < kBankEnd ? 1 : 0);
    return hills + bank + bumps - 0.09f * isRutted * rut * (0.8f + 0.3f * LandNoise(along, 0, 2.3f, 1, 6)) + rough +
           land - GetFordDepth(along) * (1 - 0.4f * SmoothStep(14, 40, far));
}

Vector3 TestRoad::GetPlace(f32 along, f32 aside)
{
    const RoadPoint point = FindPoint(along);
    return At(
        point.x + std::cos(point.mAngle) * aside, point.z - std::sin(point.mAngle) * aside, GetHeight(along, aside));
}

Vector3 TestRoad::GetHeading(f32 along)
{
    return GetLevelDirection(FindPoint(along).mAngle);
}

f32 TestRoad::FindAlong(const Vector3 &place, f32 &outAside)
{
    const std::vector<RoadPoint> &points = GetMiddle();
    const auto getGap = [&](const RoadPoint &point) { return std::hypot(point.x - place.x, point.z - place.z); };
    const auto nearest = std::min_element(
        points.begin(), points.end(), [&](const RoadPoint &a, const RoadPoint &b) { return getGap(a) < getGap(b); });
    const Vector3 heading = GetLevelDirection(nearest->mAngle);
    const Vector3 way = {place.x - nearest->x, 0, place.z - nearest->z};
    outAside = Dot3(way, Cross3(kWorldDown, heading));
    return static_cast<f32>(nearest - points.begin()) * kStep - kMargin + Dot3(way, heading);
}

static void AddLand(WorldMesh &mesh)
{
    constexpr f32 kAcross[] = {-60,    -42,    -28,    -18,    -11, -7,    -4.6f, -3.2f, -2.4f, -1.7f,
                               -1.35f, -1.05f, -0.75f, -0.45f, 0,   0.45f, 0.75f, 1.05f, 1.35f, 1.7f,
                               2.4f,   3.2f,   4.6f,   7,      11,  18,    28,    42,    60};
    constexpr u32 kColumns = std::size(kAcross);
    const WorldSurface earth = GetSurface(Stuff::Earth);
    const auto makeCorner = [&](f32 along, f32 aside) -> WorldCorner
    {
        constexpr f32 kNear = 0.3f;
        const Vector3 place = TestRoad::GetPlace(along, aside);
        const Vector3 right = TestRoad::GetPlace(along, aside + kNear) - TestRoad::GetPlace(along, aside - kNear);
        const Vector3 ahead = TestRoad::GetPlace(along + kNear, aside) - TestRoad::GetPlace(along - kNear, aside);
        const f32 ragged = std::fabs(aside) + 0.7f * LandNoise(place.x, place.z, 1.9f, 3, 8);
        const f32 grass = SmoothStep(kHalfWidth - 0.9f, kHalfWidth + 0.5f, ragged);
        const f32 patches = LandNoise(place.x, place.z, 9, 3, 18);
        return {place,
                Normalised(Cross3(right, ahead)),
                Vector2{place.x, place.z} * (1 / GetSurface(Stuff::Grass).mTextureSize),
                Vector2{place.x, place.z} * (1 / earth.mTextureSize),
                Vector3{1 + 0.3f * patches, 1 + 0.22f * patches, 1 + 0.1f * patches} *
                    (1 - 0.35f * GetFordDepth(along) * 2 * (1 - grass)),
                grass};
    };
    for (f32 along = -kMargin; along < TestRoad::kLength + kMargin - kRow; along += kRow)
    {
        for (u32 column = 0; column + 1 < kColumns; ++column)
        {
            const f32 left = kAcross[column], right = kAcross[column + 1];
            WorldMesh::Face face = {{makeCorner(along, left),
                                     makeCorner(along, right),
                                     makeCorner(along + kRow, right),
                                     makeCorner(along + kRow, left)}};
            const Vector3 out = Cross3(face.mCorners[2].mPlace - face.mCorners[0].mPlace,
                                       face.mCorners[3].mPlace - face.mCorners[1].mPlace);
            if (out.y > 0)
            {
                std::swap(face.mCorners[1], face.mCorners[3]);
            }
            face.mSurface = GetSurface(Stuff::Grass);
            face.mSurface.mSecondMaterial = earth.mMaterial;
            face.mSurface.mHasOcclusion = std::fabs(left + right) / 2 < 12; // only there things find light
            face.mSurface.mTileSize = kUncut;
            face.mSurface.mCellSize = 60;
            if (std::fabs(left + right) / 2 < kHalfWidth)
            {
                std::swap(face.mSurface.mMaterial, face.mSurface.mSecondMaterial); // steps and hits go by the first
                for (WorldCorner &corner : face.mCorners)
                {
                    std::swap(corner.mUv, corner.mSecondUv);
                    corner.mOpacity = 1 - corner.mOpacity;
                }
            }
            mesh.AddFace(face);
        }
    }
}

/// The surface is only visible, while the bed has collision.
static void AddFord(WorldMesh &mesh)
{
    constexpr f32 kHalf = 9, kSide = 9;
    WorldSurface water = GetSurface(Stuff::Water);
    water.mIsTouched = false;
    water.mHasOcclusion = false;
    water.mTileSize = kUncut;
    const f32 level = -TestRoad::GetPlace(TestRoad::kFord).y + kWater;
    const auto getPlace = [&](f32 along, f32 aside)
    {
        const Vector3 place = TestRoad::GetPlace(TestRoad::kFord + along, aside);
        return Vector3{place.x, -level, place.z};
    };
    for (f32 along = -kHalf; along < kHalf; along += 1)
    {
        AddFacing(
            mesh,
            {getPlace(along, -kSide), getPlace(along, kSide), getPlace(along + 1, kSide), getPlace(along + 1, -kSide)},
            kWorldUp,
            water);
        WorldSurface bed = GetSurface(Stuff::Water);
        bed.mIsSeen = false;
        for (f32 aside = -3; aside < 3; aside += 0.5f)
        {
            const f32 middle = TestRoad::kFord + along;
            const Vector3 lift = kWorldUp * 0.01f;
            if (-TestRoad::GetPlace(middle + 0.5f, aside).y < level)
            {
                AddFacing(mesh,
                          {TestRoad::GetPlace(middle, aside) + lift,
                           TestRoad::GetPlace(middle, aside + 0.5f) + lift,
                           TestRoad::GetPlace(middle + 1, aside + 0.5f) + lift,
                           TestRoad::GetPlace(middle + 1, aside) + lift},
                          kWorldUp,
                          bed);
            }
        }
    }
}

void WriteWayWithBays(Stream &file, EntityId firstNode, EntityId firstWay, const std::vector<Vector2> &nodes)
{
    constexpr f32 kPoint = 5, kTurn = 25; // metres: between two points; on which it leaves the road, or joins it
    for (u32 i = 0; i < nodes.size(); ++i)
    {
        const Vector2 &node = nodes[i];
        GuidanceNode post(firstNode + i);
        post.mPosition = TestRoad::GetPlace(node.x, node.y);
        post.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(TestRoad::GetHeading(node.x))));
        const bool isLast = i + 1 == nodes.size();
        const EntityId wayOn = firstWay + i;
        post.SetNodeLinks({&wayOn, isLast ? 0u : 1u});
        WriteEntityChunk(post, 0, file);
        if (isLast)
        {
            break;
        }
        const Vector2 &next = nodes[i + 1];
        const u32 count = static_cast<u32>((next.x - node.x) / kPoint);
        std::vector<Vector3> places;
        for (u32 point = 0; point <= count; ++point)
        {
            const f32 along = BlendValue(node.x, next.x, static_cast<f32>(point) / static_cast<f32>(count));
            const f32 aside =
                node.y * SmoothStep(node.x + kTurn, node.x, along) + next.y * SmoothStep(next.x - kTurn, next.x, along);
            places.push_back(TestRoad::GetPlace(along, aside));
        }
        GuidanceSpline way(wayOn);
        ASSERT_TRUE(way.Connect(post.GetId(), post.GetId() + 1, places));
        WriteEntityChunk(way, 0, file);
    }
}

static void WriteDrivingWay(Stream &file)
{
    constexpr f32 kPart = 55;
    std::vector<Vector2> nodes;
    for (f32 along = 5; along < TestRoad::kLength - 10; along += kPart)
    {
        nodes.push_back({along, 0});
    }
    WriteWayWithBays(file, TestRoad::kFirstNode, TestRoad::kFirstWay, nodes);
}

void WriteTestRoad(const char *path, const std::function<void(Stream &file)> &write)
{
    ChunkFileWriter file;
    const LevelPlan plan = {.mStart = TestRoad::GetPlace(8, 5),
                            .mAhead = TestRoad::GetPlace(14),
                            .mGround = {{-25, 25}, {-12, 4}, {-10, 60}}};
    WorldMesh world;
    LightProbeSet probes;
    NavGraph ways;
    WriteVehicleFileNames(file, {kLorryFile, kStaffCarFile, kArmouredCarFile, kTankFile});
    AddLand(world);
    AddFord(world);
    WriteWorld(file, world, plan, probes);
    WriteWays(file, world, plan, ways);
    WriteDusk(file, plan);
    WriteStartPoint(file, plan);
    WriteLevelSounds(file, plan);
    WriteDrivingWay(file);
    write(file);
    ASSERT_STREQ(file.GetFailure(), nullptr);
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
}

void WriteOnRoad(Stream &file, PhysicalObject &object, f32 along, f32 aside)
{
    object.SetTransform(
        TestRoad::GetPlace(along, aside) + kWorldUp * 0.1f, MatrixFromDirection(TestRoad::GetHeading(along)), false);
    WriteEntityChunk(object, 0, file);
}
}
