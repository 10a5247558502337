#include "ai/navigation/cover_builder.h"

#include "core/maths/heading_smoother.h"
#include "entity/classes/nodes/cover_point.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kBesideWall = 0.45f; // metres from the wall to the character's middle
static constexpr f32 kSittingEye = 0.85f, kStandingEye = 1.55f;

/// Distance in metres to the static world, `most` if nothing is nearer.
static f32 GetClearance(const Vector3 &from, const Vector3 &direction, f32 most, Vector3 *outNormal = nullptr)
{
    const RayQuery query{.mStart = from, .mDirection = direction, .mLength = most};
    RayHit hit;
    if (!RayTestStaticWorld(query, hit))
    {
        return most;
    }
    if (outNormal)
    {
        *outNormal = hit.mNormal;
    }
    return hit.mDistance;
}

/// True if the wall hides a crouching character, shoulders included, and leaves room to shoot over it.
static bool IsCover(const Vector3 &place, const Vector3 &toWall)
{
    constexpr f32 kHead = 1, kShoulder = 0.35f, kView = 6; // metres
    const Vector3 side = Vector3{toWall.z, 0, -toWall.x} * kShoulder;
    for (const f32 height : {0.35f, kHead})
    {
        for (const Vector3 &offset : {-side, Vector3(), side})
        {
            if (GetClearance(place + kWorldUp * height + offset, toWall, 1) == 1)
            {
                return false;
            }
        }
    }
    return GetClearance(place + kWorldUp * kStandingEye, toWall, kView) == kView;
}

DynamicArray<CoverSpot> FindCoverSpots(const NavGraph &graph, f32 spacing)
{
    constexpr f32 kNear = 1.2f, kKnee = 0.5f; // metres
    constexpr u32 kDirections = 8;
    DynamicArray<CoverSpot> spots;
    for (const NavNode &node : graph.mNodes)
    {
        for (u32 i = 0; i < kDirections; ++i)
        {
            const f32 angle = f32(i) * 2 * kPi / kDirections;
            const Vector3 direction = {std::sin(angle), 0, std::cos(angle)};
            const Vector3 knee = node.mPosition + kWorldUp * kKnee;
            Vector3 normal;
            const f32 distance = GetClearance(knee, direction, kNear, &normal);
            Vector3 toWall = {-normal.x, 0, -normal.z};
            if (distance == kNear || std::fabs(normal.y) > 0.3f || NormaliseVector3(toWall) == 0)
            {
                continue;
            }
            const Vector3 place = FindGroundBelow(knee + direction * distance - toWall * kBesideWall);
            const auto isNear = [&](const CoverSpot &other)
            { return Length3(other.mPlace - place) < spacing && Dot3(other.mToWall, toWall) > 0.5f; };
            if (std::fabs(place.y - node.mPosition.y) < kKnee && IsCover(place, toWall) &&
                std::none_of(spots.begin(), spots.end(), isNear))
            {
                spots.GrowAndAppend({place, toWall});
            }
        }
    }
    return spots;
}

/// Each cell stores the longest view within it: a cell that counts as covered is covered throughout.
static bool LookAround(SightTable &table, const Matrix3 &orientation, const Vector3 &eye, bool isLeaning)
{
    constexpr u32 kLooksPerCell = 3; // along each side
    if (!table.Resize(table.mWantedRows, table.mWantedColumns))
    {
        return false;
    }
    const u32 rows = table.mRows * kLooksPerCell, columns = table.mColumns * kLooksPerCell;
    const auto angle = [](u32 index, u32 count, f32 arc)
    { return ((f32(index) + 0.5f) / f32(count) - 0.5f) * arc * kPi / 180; };
    for (u32 look = 0; look < rows * columns; ++look)
    {
        constexpr f32 kLevel = 12; // degrees: no shots are expected from far above or below
        const f32 pitch = angle(look / columns, rows, kLevel);
        const f32 yaw = angle(look % columns, columns, table.mHorizontalArc);
        const Vector3 direction =
            ToWorld(orientation, {std::sin(yaw) * std::cos(pitch), std::sin(pitch), std::cos(yaw) * std::cos(pitch)});
        if (const SightTable::Cell *cell = table.FindCell(orientation, direction, isLeaning))
        {
            u8 &clear = table.mCells[u32(cell - table.mCells.GetData())].mClear;
            clear = std::max(clear, u8(GetClearance(eye, direction, SightTable::kFarthest)));
        }
    }
    return true;
}

bool FitCoverPoint(CoverpointNode &point, const CoverSpot &spot)
{
    const Matrix3 orientation = BasisFromDirection(kWorldUp, spot.mToWall);
    point.mPosition = spot.mPlace;
    point.SetRotation(QuaternionFromMatrix3(orientation));
    point.mIsLow = point.mHasTables = true;
    point.mLeanOutCount = 1;
    CoverpointNode::LeanOutPosition &over = point.mLeanOuts[0];
    over.mOffset = kWorldUp * (kStandingEye - kSittingEye);
    over.mDirection = {0, GetHeading(spot.mToWall), 0};
    const Vector3 eye = spot.mPlace + kWorldUp * kSittingEye;
    return LookAround(point.mSight, MatrixFromQuaternion(point.GetRotation()), eye, false) &&
           LookAround(over.mSight, MatrixFromEulerAngles(over.mDirection), eye + over.mOffset, true);
}
}
