#include "entity/classes/nodes/cover_point.h"

#include "core/containers/resize_array.h"
#include "core/maths/scalar.h"
#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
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

bool CoverpointNode::ReadTables(Stream &stream, u32 version)
{
    mSight.mRows = ReadStreamU32(stream);
    mSight.mColumns = ReadStreamU32(stream);
    ReadCells(stream, mSight, version);
    for (u32 i = 0; i < mLeanOutCount; ++i)
    {
        if (mLeanOuts[i].mSight.mRows > 0)
        {
            ReadCells(stream, mLeanOuts[i].mSight, version);
        }
    }
    if (version == 8)
    {
        ReadStreamU32(stream);
    }
    if (version == 12)
    {
        mSight.mWantedRows = ReadStreamU32(stream);
        mSight.mWantedColumns = ReadStreamU32(stream);
    }
    return !stream.HasFailed();
}

void CoverpointNode::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    OrientedNode::Read(stream);
    if (version >= 7 && version <= kCoverVersion)
    {
        mSight.mHorizontalArc = ReadStreamF32(stream);
        mLeastDistance = ReadStreamF32(stream);
        mReach = ReadStreamF32(stream);
        const u32 flags = ReadStreamU32(stream);
        mIsLow = flags & IsLow;
        mHasTables = flags & HasTables;
        mLeanOutCount = flags >> kLeanOutShift & kLeanOutMask;
        mOtherFlags = flags & ~(IsLow | HasTables | kLeanOutMask << kLeanOutShift);
        if (mLeanOutCount > kMaxLeanOuts)
        {
            stream.Fail("a cover point has too many places to lean out");
            mLeanOutCount = 0;
            return;
        }
        for (u32 i = 0; i < mLeanOutCount; ++i)
        {
            mLeanOuts[i].mSide = version < 10 ? ReadStreamU8(stream) & 2 : ReadStreamU8(stream);
        }
        for (u32 i = 0; version < 10 && i < mLeanOutCount; ++i)
        {
            ReadStreamU8(stream);
        }
        for (u32 i = 0; i < mLeanOutCount; ++i)
        {
            LeanOutPosition &place = mLeanOuts[i];
            place.mOffset = ReadVector3(stream);
            place.mDirection = ReadVector3(stream);
            if (version >= 11)
            {
                place.mSight.mHorizontalArc = ReadStreamF32(stream);
                place.mSight.mVerticalArc = ReadStreamF32(stream);
                place.mSight.mRows = ReadStreamU32(stream);
                place.mSight.mColumns = ReadStreamU32(stream);
                place.mSight.mWantedRows = ReadStreamU32(stream);
                place.mSight.mWantedColumns = ReadStreamU32(stream);
            }
        }
        if (mHasTables && !ReadTables(stream, version))
        {
            return;
        }
    }
    else if (version > kCoverVersion)
    {
        StopAtNewerRecord(stream, kClass);
    }
    if (mNodeFlags & UsableByAi && !sCoverPoints.FindClassInstance(GetId()))
    {
        sCoverPoints.AddClassInstance(*this);
    }
}

void CoverpointNode::Write(Stream &stream) const
{
    WriteStreamU32(stream, kCoverVersion);
    OrientedNode::Write(stream);
    WriteStreamF32(stream, mSight.mHorizontalArc);
    WriteStreamF32(stream, mLeastDistance);
    WriteStreamF32(stream, mReach);
    WriteStreamU32(stream,
                   mOtherFlags | (mIsLow ? u32(IsLow) : 0) | (mHasTables ? u32(HasTables) : 0) |
                       mLeanOutCount << kLeanOutShift);
    for (u32 i = 0; i < mLeanOutCount; ++i)
    {
        WriteStreamU8(stream, mLeanOuts[i].mSide);
    }
    for (u32 i = 0; i < mLeanOutCount; ++i)
    {
        const LeanOutPosition &place = mLeanOuts[i];
        WriteStreamVector3(stream, place.mOffset);
        WriteStreamVector3(stream, place.mDirection);
        WriteStreamF32(stream, place.mSight.mHorizontalArc);
        WriteStreamF32(stream, place.mSight.mVerticalArc);
        for (const u32 size :
             {place.mSight.mRows, place.mSight.mColumns, place.mSight.mWantedRows, place.mSight.mWantedColumns})
        {
            WriteStreamU32(stream, size);
        }
    }
    if (!mHasTables)
    {
        return;
    }
    const auto writeCells = [&](const SightTable &table)
    { WriteStreamBytes(stream, table.mCells.GetCount() * sizeof(SightTable::Cell), table.mCells.GetData()); };
    WriteStreamU32(stream, mSight.mRows);
    WriteStreamU32(stream, mSight.mColumns);
    writeCells(mSight);
    for (u32 i = 0; i < mLeanOutCount; ++i)
    {
        writeCells(mLeanOuts[i].mSight);
    }
    WriteStreamU32(stream, mSight.mWantedRows);
    WriteStreamU32(stream, mSight.mWantedColumns);
}

void GuardZone::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    Node::Read(stream);
    if (version > kZoneVersion)
    {
        StopAtNewerRecord(stream, kClass);
        return;
    }
    ReadStoredArray(stream, mEntities);
    mZoneValue = ReadStreamF32(stream);
    if (version == 0)
    {
        return;
    }
    constexpr u32 kBoxSize = 40; // bytes
    mHasBoxes = version == 1 ? ReadStreamU8(stream) != 0 : ReadStreamU32(stream) != 0;
    ReadStoredArray(stream,
                    mBoxes,
                    kBoxSize,
                    [&]
                    {
                        Box box;
                        box.mMin = ReadVector3(stream);
                        box.mMax = ReadVector3(stream);
                        box.mValues = ReadStreamValue<Vector4>(stream);
                        return box;
                    });
}

void GuardZone::Write(Stream &stream) const
{
    WriteStreamU32(stream, kZoneVersion);
    Node::Write(stream);
    WriteStoredArray(stream, mEntities);
    WriteStreamF32(stream, mZoneValue);
    WriteStreamU32(stream, mHasBoxes);
    WriteStreamU32(stream, mHasBoxes ? mBoxes.GetCount() : 0);
    for (u32 i = 0; mHasBoxes && i < mBoxes.GetCount(); ++i)
    {
        WriteStreamVector3(stream, mBoxes[i].mMin);
        WriteStreamVector3(stream, mBoxes[i].mMax);
        WriteStreamBytes(stream, sizeof(Vector4), &mBoxes[i].mValues);
    }
}

extern const EntityClass KovraEntityClass_CoverpointNode = {
    CoverpointNode::kClass, "KovraEntityClass_CoverpointNode", CreateEntity<CoverpointNode>};
extern const EntityClass KovraEntityClass_GuardZone = {
    GuardZone::kClass, "KovraEntityClass_GuardZone", CreateEntity<GuardZone>};
}
