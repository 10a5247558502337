#pragma once

// A place from which an AI character shoots. Around it lie eight sectors for each stance that he can take there: where
// walls leave him a view. From linked points he can go on when he has been noticed.
//
// On the host.

#include "entity/classes/nodes/node.h"

namespace Kovra
{
class PhysicalObject;
enum class Posture : i32;

/// How somebody shoots. Stored numbers.
enum class FiringStance : u32
{
    Stand = 0,
    Crouch = 1,
    Prone = 2,
    None = 3,
};
FiringStance GetFiringStance(Posture posture);
Posture GetFiringPosture(FiringStance stance);

class SniperPoint : public OrientedNode
{
public:
    static constexpr u16 kClass = 0x8009;
    static constexpr u32 kStances = 3, kSectors = 8, kLinks = 10;
    static constexpr u32 kNoSector = kSectors;

    explicit SniperPoint(EntityId id);
    ~SniperPoint() override;

    /// Whether somebody can shoot there. One who stays there has it in use.
    bool IsReady() const { return IsActive() && !IsMarkedForDestroy(); }
    bool IsFree() const { return IsReady() && (mNodeFlags & InUse) == 0; }

    // The first sector that a direction lies in; heights don't count. kNoSector: none.
    u32 FindSectorFacing(FiringStance stance, const Vector3 &direction);
    u32 FindSectorTowards(FiringStance stance, const Vector3 &place);
    /// One to look into next, near the direction.
    u32 ChooseSector(FiringStance stance, const Vector3 &direction);
    /// Any direction in it. False for one that has no view.
    bool PickSectorDirection(FiringStance stance, u32 sector, Vector3 &outDirection);
    /// A stance from which the target can be hit. FiringStance::None: there is none.
    FiringStance FindFirePosition(const PhysicalObject &target, EntityId shooter);
    /// The first free linked point from which it can be hit. Null: none.
    SniperPoint *FindLinkedFirePosition(const PhysicalObject &target, EntityId shooter) const;

    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    EntityId mLinkedPoints[kLinks];
    bool mLeavesOutSectors = false;
    bool mIsLeftOut[kSectors] = {};              // while mLeavesOutSectors
    bool mIsStanceLeftOut[kStances] = {0, 0, 1}; // nobody lies down to shoot
    f32 mRange = 20;                             // metres
    f32 mValue = 0;                              // for people

private:
    /// Between two level directions of length 1.
    struct Sector
    {
        u32 mKind = 0;
        bool mIsEnabled = false;
        Vector3 mFrom, mTo;

        bool Holds(const Vector3 &direction) const { return mIsEnabled && Dot3(mFrom, direction) > Dot3(mFrom, mTo); }
    };
    Span<const Sector> GetSectors(FiringStance stance);
    void ComputeSectors(u32 stance);
    bool NarrowSector(const Vector3 &eye, Sector &sector) const;

    Sector mSectors[kStances][kSectors];
    bool mIsComputed = false; // when somebody asks: the walls may come after it
};

const ClassInstanceTable<SniperPoint> &GetSniperPoints();
}
