#include "entity/classes/nodes/cover_point.h"

#include "core/containers/resize_array.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kCoverVersion = 12, kZoneVersion = 2;

enum StoredFlags : u32
{
    IsLow = 0x1,
    HasTables = 0x8,
};
constexpr u32 kLeanOutShift = 1, kLeanOutMask = 3;

u32 RoundDistance(f32 distance)
{
    return u32(std::min(distance + 0.5f, 255.0f));
}
}

static constinit ClassInstanceTable<CoverpointNode> sCoverPoints{64};

const ClassInstanceTable<CoverpointNode> &GetCoverPoints()
{
    return sCoverPoints;
}

// Sight from cover points

bool SightTable::Resize(u32 rows, u32 columns)
{
    constexpr u32 kMost = 1024;
    if (rows > kMost || columns > kMost || !mCells.ReserveArray(rows * columns))
    {
        return false;
    }
    mRows = rows;
    mColumns = columns;
    mCells.TruncateArray(0);
    return ResizeArray(mCells, rows * columns);
}

const SightTable::Cell *SightTable::FindCell(const Matrix3 &orientation, const Vector3 &direction, bool isLeaning) const
{
    const Vector3 forward = orientation.GetForward();
    const f32 across = mHorizontalArc * kDegree, upright = mVerticalArc * kDegree;
    const auto angle = [](f32 cosine) { return std::acos(ClampValue(cosine, -1, 1)); };
    if (std::cos(across / 2) > forward.x * direction.x + forward.z * direction.z ||
        (!isLeaning && std::asin(ClampValue(std::fabs(direction.y) - forward.y, -1, 1)) > upright / 2))
    {
        return nullptr;
    }
    const auto edge = [&](const Vector3 &axis, f32 arc)
    { return RotateVector3ByQuaternion(QuaternionFromAxisAngle(axis, -arc / 2), forward); };
    const Vector3 top = edge(orientation.GetRight(), upright), side = edge(orientation.GetDown(), across);
    const auto row = u32(angle(Dot3(top, direction)) / (upright / f32(mRows)));
    const auto column = u32(angle(side.x * direction.x + side.z * direction.z) / (across / f32(mColumns)));
    const u32 cell = (row == mRows ? row - 1 : row) * mColumns + (column == mColumns ? column - 1 : column);
    return row <= mRows && column <= mColumns && cell < mCells.GetCount() ? &mCells[cell] : nullptr;
}

// Cover

CoverpointNode::CoverpointNode(u16 classId, EntityId id) : OrientedNode(classId, id) {}

CoverpointNode::~CoverpointNode()
{
    sCoverPoints.RemoveClassInstance(*this);
}

bool CoverpointNode::IsCoveredFrom(const Vector3 &threat) const
{
    Vector3 way = threat - mPosition;
    const Matrix3 orientation = MatrixFromQuaternion(GetRotation());
    const Vector3 forward = orientation.GetForward();
    const f32 arc = std::cos(mSight.mHorizontalArc * kDegree / 2);
    if (!mHasTables)
    {
        const f32 distance = std::hypot(way.x, way.z);
        return distance >= mLeastDistance && arc * distance <= way.x * forward.x + way.z * forward.z;
    }
    const f32 distance = NormaliseVector3(way);
    if (Dot3(way, forward) < arc)
    {
        return false;
    }
    const SightTable::Cell *cell = mSight.FindCell(orientation, way, false);
    return distance > SightTable::kFarthest || (cell ? cell->mClear : 0) < RoundDistance(distance);
}

bool CoverpointNode::IsGoodCoverAgainst(const Vector3 &target) const
{
    if (!mHasTables || !IsCoveredFrom(target))
    {
        return false;
    }
    Vector3 way = target - mPosition;
    const u32 distance = RoundDistance(NormaliseVector3(way));
    bool canHit = mLeanOutCount == 0 || distance > SightTable::kFarthest;
    for (u32 i = 0; i < mLeanOutCount && !canHit; ++i)
    {
        const LeanOutPosition &place = mLeanOuts[i];
        const SightTable::Cell *cell = place.mSight.FindCell(MatrixFromEulerAngles(place.mDirection), way, true);
        canHit = cell && cell->mClear > distance;
    }
    return canHit;
}

f32 CoverpointNode::GetSecondHeight() const
{
    constexpr NameHash kCoverSettings = 0x13D5F495, kLowEyeHeight = 0x982DA51A, kEyeHeight = 0xCFE2D0F3;
    const Blueprint *settings = FindBlueprint(HashName("AI"), kCoverSettings);
    return mIsLow ? GetBlueprintFloat(settings, kLowEyeHeight, 1.25f) : GetBlueprintFloat(settings, kEyeHeight, 2);
}

// Records

static void ReadCells(Stream &stream, SightTable &table, u32 version)
{
    const u32 cellSize = version == 12 ? 2 : 8;
    const u64 size = u64(table.mRows) * table.mColumns;
    if (size > 0xFFFF || size * cellSize > stream.GetReadableBytes() || !table.Resize(table.mRows, table.mColumns))
    {
        stream.Fail("a cover point's view can't be so large");
        return;
    }
    const auto readByte = [&]
    { return version == 12 ? ReadStreamU8(stream) : u8(ClampValue(ReadStreamF32(stream) + 0.5f, 0, 255)); };
    for (SightTable::Cell &cell : table.mCells)
    {
        cell.mClear = readByte();
        cell.mOther = readByte();
    }
}

static void TransferCells(RecordFields &fields, const SightTable &table, u32 version)
{
    fields.IsReading() ? ReadCells(fields.GetStream(), fields.Edit(table), version)
                       : WriteStreamBytes(fields.GetStream(),
                                          table.mCells.GetCount() * sizeof(SightTable::Cell),
                                          table.mCells.GetData());
}

void CoverpointNode::TransferCover(RecordFields &fields, u32 version) const
{
    fields(mSight.mHorizontalArc, mLeastDistance, mReach);
    const u32 flags = fields.Value(mOtherFlags | (mIsLow ? u32(IsLow) : 0) | (mHasTables ? u32(HasTables) : 0) |
                                   mLeanOutCount << kLeanOutShift);
    const u32 count = flags >> kLeanOutShift & kLeanOutMask;
    fields.Set(mIsLow, flags & IsLow);
    fields.Set(mHasTables, flags & HasTables);
    fields.Set(mOtherFlags, flags & ~(IsLow | HasTables | kLeanOutMask << kLeanOutShift));
    fields.Set(mLeanOutCount, count <= kMaxLeanOuts ? count : 0);
    if (count > kMaxLeanOuts)
    {
        return fields.Fail("a cover point has too many places to lean out");
    }
    for (u32 i = 0; i < count; ++i)
    {
        fields(mLeanOuts[i].mSide);
        fields.Set(mLeanOuts[i].mSide, version < 10 ? mLeanOuts[i].mSide & 2 : mLeanOuts[i].mSide);
    }
    fields.Unused(version < 10 ? count : 0);
    for (u32 i = 0; i < count; ++i)
    {
        const LeanOutPosition &place = mLeanOuts[i];
        const SightTable &sight = place.mSight;
        fields(place.mOffset, place.mDirection);
        fields.If(version >= 11, sight.mHorizontalArc, sight.mVerticalArc);
        fields.If(version >= 11, sight.mRows, sight.mColumns, sight.mWantedRows, sight.mWantedColumns);
    }
    if (!mHasTables)
    {
        return;
    }
    fields(mSight.mRows, mSight.mColumns);
    TransferCells(fields, mSight, version);
    for (u32 i = 0; i < count; ++i)
    {
        if (mLeanOuts[i].mSight.mRows > 0)
        {
            TransferCells(fields, mLeanOuts[i].mSight, version);
        }
    }
    fields.Unused(version == 8 ? 4 : 0);
    fields.If(version == 12, mSight.mWantedRows, mSight.mWantedColumns);
}

void CoverpointNode::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kCoverVersion);
    OrientedNode::TransferFields(fields);
    if (version > kCoverVersion)
    {
        StopAtNewerRecord(fields.GetStream(), kClass);
    }
    else if (version >= 7)
    {
        TransferCover(fields, version);
    }
    if (fields.IsReading() && !fields.HasFailed() && mNodeFlags & UsableByAi &&
        !sCoverPoints.FindClassInstance(GetId()))
    {
        sCoverPoints.AddClassInstance(fields.Edit(*this));
    }
}

void GuardZone::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kZoneVersion);
    Node::TransferFields(fields);
    if (version > kZoneVersion)
    {
        return StopAtNewerRecord(fields.GetStream(), kClass);
    }
    fields(mEntities, mZoneValue);
    if (version == 0)
    {
        return;
    }
    constexpr u32 kBoxSize = 40; // bytes
    fields.Set(mHasBoxes, version == 1 ? fields.Value(u8(0)) != 0 : fields.Value(u32(mHasBoxes)) != 0);
    const u32 count = fields.Count(mHasBoxes ? mBoxes.GetCount() : 0, kBoxSize);
    fields.Elements(count, mBoxes, [&](const Box &box) { fields(box.mMin, box.mMax, box.mValues); });
}

extern const EntityClass KovraEntityClass_CoverpointNode = {
    CoverpointNode::kClass, "KovraEntityClass_CoverpointNode", CreateEntity<CoverpointNode>};
extern const EntityClass KovraEntityClass_GuardZone = {
    GuardZone::kClass, "KovraEntityClass_GuardZone", CreateEntity<GuardZone>};
}
