#pragma once

#include "entity/classes/nodes/node.h"

namespace Kovra
{
/// How far one sees, by direction: a fan of cells around a forward direction, rows from top to bottom.
struct SightTable
{
    static constexpr u8 kFarthest = 250; // metres
    struct Cell
    {
        u8 mClear = 0; // metres without anything in the way
        u8 mOther = kFarthest;
    };

    /// Null when it has none for this direction of length 1. isLeaning: heights don't count.
    const Cell *FindCell(const Matrix3 &orientation, const Vector3 &direction, bool isLeaning) const;
    /// With cells as they begin. False without memory and for more than one could want.
    bool Resize(u32 rows, u32 columns);

    f32 mHorizontalArc = 90, mVerticalArc = 90; // degrees, from side to side
    u32 mRows = 4, mColumns = 16;               // of the cells, once there are any
    u32 mWantedRows = 4, mWantedColumns = 16;   // for whoever makes them
    DynamicArray<Cell> mCells;                  // row by row
};

/// A place where somebody is covered, from a part of all directions. He can lean out of it at up to two places.
class CoverpointNode : public OrientedNode
{
public:
    static constexpr u16 kClass = 56;
    static constexpr u32 kMaxLeanOuts = 2;

    struct LeanOutPosition
    {
        LeanOutPosition()
        {
            mSight.mVerticalArc = 60;
            mSight.mColumns = mSight.mWantedColumns = 8;
        }

        Vector3 mOffset, mDirection; // the direction as three angles
        u8 mSide = 0;
        SightTable mSight;
    };

    explicit CoverpointNode(EntityId id) : CoverpointNode(kClass, id) {}
    CoverpointNode(u16 classId, EntityId id);
    ~CoverpointNode() override;

    /// Whether somebody there can't be hit from a place.
    bool IsCoveredFrom(const Vector3 &threat) const;
    /// The same, and he can hit who stands there when he leans out.
    bool IsGoodCoverAgainst(const Vector3 &target) const;
    /// Of the eyes of who leans out of it. Metres.
    f32 GetSecondHeight() const;

    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    f32 mLeastDistance = 0; // metres, of a threat: nearer ones come round it
    f32 mReach = 40;        // metres
    bool mIsLow = false;
    bool mHasTables = false; // else the arc alone decides
    u32 mLeanOutCount = 0;
    SightTable mSight;
    LeanOutPosition mLeanOuts[kMaxLeanOuts];

private:
    bool ReadTables(Stream &stream, u32 version);

    u32 mOtherFlags = 0xFFFF0000; // of the record
};

/// A place to be guarded, by those who are listed.
class GuardZone : public Node
{
public:
    static constexpr u16 kClass = 57;

    struct Box
    {
        Vector3 mMin, mMax;
        Vector4 mValues;
    };

    explicit GuardZone(EntityId id) : GuardZone(kClass, id) {}
    GuardZone(u16 classId, EntityId id) : Node(classId, id) {}

    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    DynamicArray<EntityId> mEntities;
    f32 mZoneValue = 5; // metres
    bool mHasBoxes = false;
    DynamicArray<Box> mBoxes;
};

/// Those that can be used.
const ClassInstanceTable<CoverpointNode> &GetCoverPoints();
}
