#include "game/cameras/bulletcam/victim_view.h"

#include "core/maths/scalar.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "physics/collision/oriented_box.h"
#include "render/models/model_instance.h"
#include "render/models/xray_cutaway.h"
#include "resources/blueprints/blueprint_queries.h"
#include "world/placement_holder.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr NameHash kPartCategory = HashName("BulletCamVictim");
static constexpr NameHash kPartsOfCharacters = HashName("Actor");
static constexpr u32 kInnerPart = 2; // of a model

namespace
{
struct PartBox
{
    Vector3 mExtent;
    Vector3 mMiddle;
    Matrix3 mOrientation;
};
}

static bool FindPartBox(EntityId victim, const Blueprint &part, PartBox &outBox)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        outBox.mExtent[axis] = GetBlueprintFloat(&part, VictimPartAttribute::kExtent[axis], 0);
    }
    const NameHash bone = GetBlueprintInt(&part, VictimPartAttribute::kBone, 0);
    if (!GetEntityLocatorTransform(victim, bone, &outBox.mMiddle, &outBox.mOrientation))
    {
        return false;
    }
    outBox.mMiddle += ToWorld(outBox.mOrientation, outBox.mExtent);
    return true;
}

static bool IsCrossed(const PartBox &box, const Vector3 &start, const Vector3 &way)
{
    const Bounds bounds = {
        {-box.mExtent.x, box.mExtent.x}, {-box.mExtent.y, box.mExtent.y}, {-box.mExtent.z, box.mExtent.z}};
    Vector3 direction = way;
    const f32 length = NormaliseVector3(direction);
    RayBoxHit hit;
    return length > 0 &&
           IntersectRayBox(
               ToLocal(box.mOrientation, start - box.mMiddle), ToLocal(box.mOrientation, direction), bounds, hit);
}

/// Calls visit(blueprint, box) for each part that the victim's model has.
template <class Visit>
static void VisitParts(EntityId victim, Visit &&visit)
{
    for (u32 i = 0; const Blueprint *part = FindNthBlueprint(kPartCategory, kPartsOfCharacters, false, i); ++i)
    {
        PartBox box;
        const bool isGroup = CountMatchingBlueprints(kPartCategory, part->mName, true) > 0;
        if (!isGroup && FindPartBox(victim, *part, box))
        {
            visit(*part, box);
        }
    }
}

static f32 GetDistanceToLine(const Vector3 &point, const Vector3 &start, const Vector3 &way)
{
    const f32 length = Dot3(way, way);
    const f32 part = length > 0 ? std::clamp(Dot3(point - start, way) / length, 0.0f, 1.0f) : 0;
    return Length3(start + way * part - point);
}

void VictimView::AddPart(const VictimPart &part)
{
    if (mPartCount < kMostParts)
    {
        mParts[mPartCount++] = part;
        mHasPartCut = mHasPartCut || GetBlueprintBool(part.mBlueprint, VictimPartAttribute::kIsCutOpen, false);
    }
}

void VictimView::RemovePart(u32 index)
{
    std::copy(mParts + index + 1, mParts + mPartCount, mParts + index);
    --mPartCount;
}

namespace
{
/// Path of a bullet through a victim.
struct BulletWay
{
    Vector3 mEntry;
    Vector3 mWay;
    Vector3 mSide;   // direction of cameras that have no part to look at
    Matrix3 mFacing; // of the victim, upright
};
}

static BulletWay MakeBulletWay(const PhysicalObjectClient &victim, const Vector3 &entry, const Vector3 &exit,
                               const Vector3 &side)
{
    const Vector3 forward = victim.GetOrientation().GetForward();
    const bool isUpright = std::hypot(forward.x, forward.z) > 0.001f;
    return {entry,
            exit - entry,
            side,
            MatrixFromDirection(isUpright ? Vector3{forward.x, 0, forward.z} : Vector3{0, 0, 1})};
}

static VictimPart MakePart(const Blueprint &blueprint, const PartBox &box, const BulletWay &bullet)
{
    VictimPart part = {
        &blueprint, box.mMiddle, bullet.mSide, GetDistanceToLine(box.mMiddle, bullet.mEntry, bullet.mWay)};
    if (!GetBlueprintBool(&blueprint, VictimPartAttribute::kLooksAlongShot, false))
    {
        const f32 angle = GetBlueprintFloat(&blueprint, VictimPartAttribute::kAngle, 0) * kDegree;
        part.mDirection = ToWorld(bullet.mFacing, {std::sin(angle), 0, std::cos(angle)});
    }
    return part;
}

void VictimView::TakeParts(EntityId victim, Span<const NameHash> names, const Vector3 &entry, const Vector3 &exit,
                           const Vector3 &side)
{
    ForgetParts();
    const PhysicalObjectClient *object = FindPhysicalObjectClient(victim);
    for (u32 i = 0; object && i < names.mCount; ++i)
    {
        const Blueprint *blueprint = FindBlueprint(kPartCategory, names.mData[i]);
        PartBox box = {.mMiddle = entry}; // a vehicle's part is where it was hit
        if (blueprint && (object->IsDrivenObject() || FindPartBox(victim, *blueprint, box)))
        {
            AddPart(MakePart(*blueprint, box, MakeBulletWay(*object, entry, exit, side)));
        }
    }
}

void VictimView::ChooseParts(EntityId victim, const Vector3 &entry, const Vector3 &exit, const Vector3 &side)
{
    constexpr u32 kMostChosen = 3;
    ForgetParts();
    const ActorClient *character = FindActorClient(victim);
    if (!character)
    {
        return;
    }
    const BulletWay bullet = MakeBulletWay(*character, entry, exit, side);
    const Vector3 &way = bullet.mWay;
    bool isExclusive = false;
    VisitParts(victim,
               [&](const Blueprint &blueprint, const PartBox &box)
               {
                   const bool excludes = GetBlueprintBool(&blueprint, VictimPartAttribute::kIsExclusive, false);
                   if (!IsCrossed(box, entry, way) || (isExclusive && !excludes))
                   {
                       return;
                   }
                   mPartCount = excludes && !isExclusive ? 0 : mPartCount;
                   isExclusive = excludes;
                   const VictimPart part = MakePart(blueprint, box, bullet);
                   if (mPartCount == kMostChosen)
                   {
                       // Replaces the nearest part if this one is even nearer to the bullet's path.
                       const VictimPart *nearest = std::min_element(mParts,
                                                                    mParts + mPartCount,
                                                                    [](const VictimPart &a, const VictimPart &b)
                                                                    { return a.mOffLine < b.mOffLine; });
                       if (part.mOffLine >= nearest->mOffLine)
                       {
                           return;
                       }
                       RemovePart(static_cast<u32>(nearest - mParts));
                   }
                   AddPart(part);
               });
    std::stable_sort(mParts,
                     mParts + mPartCount,
                     [&](const VictimPart &a, const VictimPart &b)
                     { return Dot3(way, a.mPosition) < Dot3(way, b.mPosition); });
}

void VictimView::TakePartsAround(EntityId victim, const Vector3 &place, f32 radius, u32 most)
{
    const Vector3 side = mPartCount > 0 ? mParts[0].mDirection : Vector3{0, 0, 1};
    ForgetParts();
    VisitParts(victim,
               [&](const Blueprint &blueprint, const PartBox &box)
               {
                   const f32 distance = Length3(box.mMiddle - place);
                   if (distance < radius)
                   {
                       AddPart({&blueprint, box.mMiddle, side, distance});
                   }
               });
    std::stable_sort(
        mParts, mParts + mPartCount, [](const VictimPart &a, const VictimPart &b) { return a.mOffLine < b.mOffLine; });
    mPartCount = std::min(mPartCount, most);
}

Vector3 VictimView::FindPartPlace(u32 index) const
{
    PartBox box;
    return FindPartBox(mVictim, *mParts[index].mBlueprint, box) ? box.mMiddle : mParts[index].mPosition;
}

void VictimView::ForgetParts()
{
    for (u32 i = 0; i < mPartCount; ++i)
    {
        if (ObjectAttachment *objects = mParts[i].mObjects)
        {
            objects->Detach();
            delete objects;
        }
        mParts[i] = {};
    }
    mPartCount = 0;
    mHasPartCut = false;
}

void VictimView::Mirror(const Matrix3 &flight)
{
    for (u32 i = 0; i < mPartCount; ++i)
    {
        Vector3 side = ToLocal(flight, mParts[i].mDirection);
        side.x = -side.x;
        mParts[i].mDirection = ToWorld(flight, side);
    }
}

/// Hides the part and shows its pieces.
static void BreakPart(ModelInstance &victim, const Blueprint &part)
{
    const auto show = [&](NameHash attribute, bool isShown)
    {
        if (const i32 slot = GetBlueprintInteger(&part, attribute, -1); slot >= 0)
        {
            victim.SetGroupShown(static_cast<u32>(slot), isShown);
        }
    };
    show(VictimPartAttribute::kHides[0], false);
    show(VictimPartAttribute::kHides[1], false);
    show(VictimPartAttribute::kShows, true);
}

void VictimView::ShowPart(u32 index)
{
    constexpr NameHash kWhole = 1986762265;
    VictimPart &part = mParts[index];
    const NameHash objects = GetBlueprintInt(part.mBlueprint, VictimPartAttribute::kObjects, 0);
    const PhysicalObjectClient *victim = FindPhysicalObjectClient(mVictim);
    if (!victim || !victim->GetModel())
    {
        return;
    }
    BreakPart(*victim->GetModel(), *part.mBlueprint);
    if (objects == 0 || part.mObjects)
    {
        return;
    }
    part.mObjects = new ObjectAttachment(objects, {1, {kWhole}}, mVictim);
    const NameHash bone = GetBlueprintInt(part.mBlueprint, VictimPartAttribute::kBone, 0);
    if (!part.mObjects->AttachToLocator(*victim->GetModel(), bone, false))
    {
        delete part.mObjects;
        part.mObjects = nullptr;
    }
}

// The body

/// Returns 0 if there is nothing to see inside.
static NameHash FindInnerModel(const PhysicalObjectClient &victim)
{
    return GetBlueprintInt(FindObjectBlueprint(victim), ActorAttribute::kInnerModel, 0);
}

void VictimView::Show(EntityId id)
{
    Hide();
    const PhysicalObjectClient *victim = FindPhysicalObjectClient(id);
    if (!victim || !victim->GetModel())
    {
        return;
    }
    mVictim = id;
    mXRay = FindInnerModel(*victim) ? CreateEffectHandleObject(EffectHandleObject::kXRay) : nullptr;
    const auto show = [victim](u32, NameHash, const AttributeValue &slot)
    {
        if (slot.mKind == AttributeKind::Integer && slot.mInteger >= 0)
        {
            victim->GetModel()->SetGroupShown(static_cast<u32>(slot.mInteger), true);
        }
        return true;
    };
    for (u32 i = 0; i < mPartCount; ++i)
    {
        EnumerateIndexedAttributes(mParts[i].mBlueprint, VictimPartAttribute::kShowsInside, 2, show);
    }
}

/// Opens the body for the x-ray view. While it is closed, it is drawn as usual.
void VictimView::SetOpen(bool isOpen)
{
    const PhysicalObjectClient *victim = FindPhysicalObjectClient(mVictim);
    if (mXRay && mXRay->mIsActive != isOpen && victim && victim->GetModel())
    {
        victim->GetModel()->SetModelPart(isOpen ? FindInnerModel(*victim) : 0, kInnerPart);
        mXRay->mIsActive = isOpen;
    }
}

void VictimView::Hide()
{
    SetOpen(false);
    mVictim = kNoEntity;
    mTaken = nullptr;
    delete mXRay;
    mXRay = nullptr;
}

void VictimView::SetCuts(const VictimCut &way, const VictimCut &part)
{
    if (!mXRay)
    {
        return;
    }
    auto &xray = static_cast<XRayCutaway &>(*mXRay);
    xray.mFirstStart = way.mStart;
    xray.mFirstEnd = way.mEnd;
    xray.mFirstRadius = way.mRadius;
    xray.mSecondStart = part.mStart;
    xray.mSecondEnd = part.mEnd;
    xray.SetSecondCutRadius(mHasPartCut ? part.mRadius : 0);
    SetOpen(way.mRadius > 0 || xray.mHasSecondCut);
}

void VictimView::BeginDrawing()
{
    mTaken = nullptr;
    if (mXRay)
    {
        PushDrawHook(*this);
    }
}

void VictimView::EndDrawing(ModelInstance *bullet)
{
    if (mXRay)
    {
        static_cast<XRayCutaway &>(*mXRay).mInnerModel = bullet;
        PopDrawHook();
    }
}

bool VictimView::TakeInstance(ModelInstance &instance)
{
    const PhysicalObjectClient *victim = mXRay->mIsActive ? FindPhysicalObjectClient(mVictim) : nullptr;
    mTaken = victim && victim->GetModel() == &instance ? &instance : mTaken;
    return mTaken == &instance;
}

void VictimView::OnOpaqueDrawn()
{
    if (mTaken && mXRay)
    {
        mXRay->DrawHandledModel(*mTaken);
    }
}

void VictimView::OnTranslucentDrawn()
{
    if (mTaken && mXRay)
    {
        mXRay->DrawHandledModel(*mTaken);
    }
    mTaken = nullptr;
}
}
