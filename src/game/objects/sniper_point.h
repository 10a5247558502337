#pragma once

// A place from which an AI character shoots. For each stance it has eight sectors around it, which tell where walls
// leave a view. If the character is noticed, he can move on to a linked point.
//
// Runs on the host.

#include "entity/classes/nodes/node.h"

namespace Kovra
{
class PhysicalObject;
enum class Posture : i32;

/// A shooter's stance. Stored numbers.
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

    /// Returns true if the point can be used. IsFree: and nobody else is using it.
    bool IsReady() const { return IsActive() && !IsMarkedForDestroy(); }
    bool IsFree() const { return IsReady() && (mNodeFlags & InUse) == 0; }

    // Return the first sector that contains the direction, ignoring heights, or kNoSector.
    u32 FindSectorFacing(FiringStance stance, const Vector3 &direction);
    u32 FindSectorTowards(FiringStance stance, const Vector3 &place);
    /// Picks a sector with a view to look into next, near the direction.
    u32 ChooseSector(FiringStance stance, const Vector3 &direction);
    /// Picks a random direction in the sector. Returns false if that has no view.
    bool PickSectorDirection(FiringStance stance, u32 sector, Vector3 &outDirection);
    /// Returns a stance from which the target can be hit, or FiringStance::None.
    FiringStance FindFirePosition(const PhysicalObject &target, EntityId shooter);
    /// Returns the first free linked point from which the target can be hit, or null.
    SniperPoint *FindLinkedFirePosition(const PhysicalObject &target, EntityId shooter) const;

    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    EntityId mLinkedPoints[kLinks];
    bool mLeavesOutSectors = false;
    bool mIsLeftOut[kSectors] = {};              // while mLeavesOutSectors
    bool mIsStanceLeftOut[kStances] = {0, 0, 1}; // prone is never used
    f32 mRange = 20;                             // metres
    f32 mValue = 0;                              // for level designers

private:
    /// Lies between two horizontal unit vectors.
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
    bool mIsComputed = false; // computed on first use: the walls may be loaded later
};

const ClassInstanceTable<SniperPoint> &GetSniperPoints();
}
