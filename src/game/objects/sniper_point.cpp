#include "game/objects/sniper_point.h"

#include "core/maths/heading_smoother.h"
#include "core/maths/matrix.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/values/typed_value.h"
#include "game/characters/character_types.h"
#include "game/characters/property_names.h"
#include "game/characters/reference_points.h"
#include "game/objects/physical_object.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kVersion = 10;
static constexpr f32 kEyeHeights[SniperPoint::kStances] = {1.6f, 1.3f, 0.5f}; // metres
static constexpr f32 kView = 15;                                              // metres that must be free
static constexpr f32 kFarthestShot = 200;                                     // metres

static constinit ClassInstanceTable<SniperPoint> sSniperPoints{16};

const ClassInstanceTable<SniperPoint> &GetSniperPoints()
{
    return sSniperPoints;
}

FiringStance GetFiringStance(Posture posture)
{
    return posture == Posture::Crouch  ? FiringStance::Crouch
           : posture == Posture::Prone ? FiringStance::Prone
                                       : FiringStance::Stand;
}

Posture GetFiringPosture(FiringStance stance)
{
    return stance == FiringStance::Crouch  ? Posture::Crouch
           : stance == FiringStance::Prone ? Posture::Prone
                                           : Posture::Stand;
}

SniperPoint::SniperPoint(EntityId id) : OrientedNode(kClass, id)
{
    std::fill_n(mLinkedPoints, kLinks, kNoEntity);
    sSniperPoints.AddClassInstance(*this);
}

SniperPoint::~SniperPoint()
{
    sSniperPoints.RemoveClassInstance(*this);
}

// Sectors

static Vector3 GetLevelDirection(f32 degrees)
{
    return {std::sin(degrees * kDegree), 0, std::cos(degrees * kDegree)};
}

static bool IsViewBlocked(const Vector3 &eye, const Vector3 &direction)
{
    RayHit hit;
    return RayTestStaticWorld({.mStart = eye, .mDirection = direction, .mLength = kView}, hit);
}

/// Narrows a sector to its free part. Returns false if hardly anything is free.
bool SniperPoint::NarrowSector(const Vector3 &eye, Sector &sector) const
{
    constexpr f32 kStep = 2, kNarrowest = 10; // degrees
    const bool isFromBlocked = IsViewBlocked(eye, sector.mFrom);
    const bool isToBlocked = IsViewBlocked(eye, sector.mTo);
    if (isFromBlocked == isToBlocked)
    {
        return !isFromBlocked;
    }
    const f32 start = GetHeading(sector.mFrom) / kDegree;
    for (f32 angle = kStep; angle <= 45 - kNarrowest; angle += kStep)
    {
        const Vector3 edge = GetLevelDirection(start + (isFromBlocked ? angle : 45 - angle));
        if (!IsViewBlocked(eye, edge))
        {
            (isFromBlocked ? sector.mFrom : sector.mTo) = edge;
            return true;
        }
    }
    return false;
}

void SniperPoint::ComputeSectors(u32 stance)
{
    const Vector3 eye = mPosition + kWorldUp * kEyeHeights[stance];
    for (u32 i = 0; i < kSectors; ++i)
    {
        Sector &sector = mSectors[stance][i];
        sector.mKind = i;
        sector.mFrom = GetLevelDirection(45.0f * static_cast<f32>(i));
        sector.mTo = GetLevelDirection(45.0f * static_cast<f32>(i + 1));
        sector.mIsEnabled =
            !mIsStanceLeftOut[stance] && !(mLeavesOutSectors && mIsLeftOut[i]) && NarrowSector(eye, sector);
    }
}

Span<const SniperPoint::Sector> SniperPoint::GetSectors(FiringStance stance)
{
    if (!mIsComputed)
    {
        mIsComputed = true;
        for (u32 i = 0; i < kStances; ++i)
        {
            ComputeSectors(i);
        }
    }
    return stance < FiringStance::None ? Span<const Sector>(mSectors[u32(stance)]) : Span<const Sector>();
}

u32 SniperPoint::FindSectorFacing(FiringStance stance, const Vector3 &direction)
{
    const Vector3 level = Normalised(Vector3{direction.x, 0, direction.z});
    for (const Sector &sector : GetSectors(stance))
    {
        if (sector.Holds(level))
        {
            return sector.mKind;
        }
    }
    return kNoSector;
}

u32 SniperPoint::FindSectorTowards(FiringStance stance, const Vector3 &place)
{
    return FindSectorFacing(stance, place - mPosition);
}

u32 SniperPoint::ChooseSector(FiringStance stance, const Vector3 &direction)
{
    constexpr u32 kNeighbours = 2;
    u32 first = kNoSector, count = 0, open[kSectors];
    for (const Sector &sector : GetSectors(stance))
    {
        first = first == kNoSector && sector.Holds(direction) ? sector.mKind : first;
        if (sector.mIsEnabled)
        {
            open[count++] = sector.mKind;
        }
    }
    if (count <= 1)
    {
        return count == 0 ? kNoSector : open[0];
    }
    const u32 drawn = open[RandomIntInRange(0, static_cast<i32>(count) - 1)];
    const u32 apart = drawn > first ? drawn - first : first - drawn;
    return first == kNoSector || apart <= kNeighbours ? drawn : first;
}

bool SniperPoint::PickSectorDirection(FiringStance stance, u32 sector, Vector3 &outDirection)
{
    const Span<const Sector> sectors = GetSectors(stance);
    if (sector >= sectors.mCount || !sectors[sector].mIsEnabled)
    {
        return false;
    }
    const Vector3 &from = sectors[sector].mFrom, &to = sectors[sector].mTo;
    const f32 share = RandomFloatInRange(0, 1);
    outDirection = Normalised(from * (1 - share) + to * share);
    return true;
}

// Targets

FiringStance SniperPoint::FindFirePosition(const PhysicalObject &target, EntityId shooter)
{
    const Vector3 point = GetEntityUpperPoint(target);
    if (Length3(point - mPosition) > kFarthestShot)
    {
        return FiringStance::None;
    }
    for (const FiringStance stance : {FiringStance::Prone, FiringStance::Crouch, FiringStance::Stand})
    {
        RayQuery query;
        query.mStart = mPosition + kWorldUp * kEyeHeights[u32(stance)];
        query.mDirection = point - query.mStart;
        query.mLength = NormaliseVector3(query.mDirection);
        query.mIgnoredEntity = shooter;
        RayHit hit;
        if (FindSectorTowards(stance, point) != kNoSector && (!CastRay(query, hit) || hit.mEntity == target.GetId()))
        {
            return stance;
        }
    }
    return FiringStance::None;
}

SniperPoint *SniperPoint::FindLinkedFirePosition(const PhysicalObject &target, EntityId shooter) const
{
    for (const EntityId id : mLinkedPoints)
    {
        SniperPoint *point = sSniperPoints.FindClassInstance(id);
        if (point && point->IsFree() && point->FindFirePosition(target, shooter) != FiringStance::None)
        {
            return point;
        }
    }
    return nullptr;
}

/// Gives the lowest posture from which one can look the way that the point faces.
bool SniperPoint::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    constexpr NameHash kPose = 0x333ABD65;
    if (key != kPose)
    {
        return OrientedNode::GetProperty(key, outValue, query);
    }
    const Vector3 forward = MatrixFromQuaternion(GetRotation()).GetForward();
    u32 pose = 2;
    for (const FiringStance stance : {FiringStance::Prone, FiringStance::Crouch, FiringStance::Stand})
    {
        if (FindSectorFacing(stance, forward) != kNoSector)
        {
            pose = stance == FiringStance::Crouch ? 0 : stance == FiringStance::Prone ? 1 : 2;
            break;
        }
    }
    outValue.AssignEnumValue({pose, PropertyType::kPosture});
    return true;
}

// Records

void SniperPoint::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kVersion);
    OrientedNode::TransferFields(fields);
    if (version > kVersion + 1)
    {
        return StopAtNewerRecord(fields.GetStream(), kClass);
    }
    fields.If(version >= 3, mValue);
    fields.If(version >= 8, mRange);
    fields.Set(mRange, version < 9 ? 20 : mRange);
    constexpr u32 kSectorSize = 29; // bytes; sectors are computed again
    fields.Unused((version < 4 ? 0 : version == 4 ? 1 : kStances) * kSectors * kSectorSize);
    fields.If(version >= 6, mLeavesOutSectors, mIsLeftOut);
    const u32 links = version >= 7 ? fields.Count(kLinks, sizeof(EntityId)) : 0;
    for (u32 i = 0, next = 0; i < links; ++i)
    {
        const EntityId id = fields.Value(i < kLinks ? mLinkedPoints[i] : kNoEntity);
        if (id != kNoEntity && next < kLinks)
        {
            fields.Set(mLinkedPoints[next++], id);
        }
    }
    fields.If(version >= 10, mIsStanceLeftOut);
    fields.Set(mIsStanceLeftOut[u32(FiringStance::Prone)], true);
    if (fields.IsReading())
    {
        fields.Edit(*this).SetInUse(false);
    }
}

extern const EntityClass DRAVIK2_ENTITYCLASS_SNIPERPOINT = {
    SniperPoint::kClass, "DRAVIK2_ENTITYCLASS_SNIPERPOINT", CreateEntity<SniperPoint>};
}
