#pragma once

#include "entity/classes/nodes/node.h"

namespace Kovra
{
/// View distances by direction: a grid of cells around a forward direction, with rows from top to bottom.
struct SightTable
{
    static constexpr u8 kFarthest = 250; // metres
    struct Cell
    {
        u8 mClear = 0; // metres to the nearest obstacle
        u8 mOther = kFarthest;
    };

    /// Returns null if there is no cell for this direction, a unit vector. isLeaning: ignores the vertical angle.
    const Cell *FindCell(const Matrix3 &orientation, const Vector3 &direction, bool isLeaning) const;
    /// Resets all cells. Returns false if out of memory or if the size is too large.
    bool Resize(u32 rows, u32 columns);

    f32 mHorizontalArc = 90, mVerticalArc = 90; // degrees, from side to side
    u32 mRows = 4, mColumns = 16;               // size of mCells, once there are any
    u32 mWantedRows = 4, mWantedColumns = 16;   // requested size, for the tool that creates the cells
    DynamicArray<Cell> mCells;                  // row by row
};

/// A place that gives cover from a range of directions. A character there can lean out at up to two positions.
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

    /// Whether a character in cover is protected from a threat at this position.
    bool IsCoveredFrom(const Vector3 &threat) const;
    /// Whether a character in cover is protected from a target at this position, and can hit it when he leans out.
    bool IsGoodCoverAgainst(const Vector3 &target) const;
    /// Returns the eye height of a character who leans out, in metres.
    f32 GetSecondHeight() const;

    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    void TransferFields(RecordFields &fields) const override;

    f32 mLeastDistance = 0; // metres; threats closer than this get round the cover
    f32 mReach = 40;        // metres
    bool mIsLow = false;
    bool mHasTables = false; // otherwise only the arc counts
    u32 mLeanOutCount = 0;
    SightTable mSight;
    LeanOutPosition mLeanOuts[kMaxLeanOuts];

private:
    void TransferCover(RecordFields &fields, u32 version) const;

    u32 mOtherFlags = 0xFFFF0000; // unused flags of the record, preserved
};

/// An area that the listed entities guard.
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
    void TransferFields(RecordFields &fields) const override;

    DynamicArray<EntityId> mEntities;
    f32 mZoneValue = 5; // metres
    bool mHasBoxes = false;
    DynamicArray<Box> mBoxes;
};

/// Cover points that the AI may use.
const ClassInstanceTable<CoverpointNode> &GetCoverPoints();
}
