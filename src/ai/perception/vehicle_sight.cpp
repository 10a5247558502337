#include "ai/perception/vehicle_sight.h"

#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/model_client_object.h"
#include "game/objects/vehicles/vehicle.h"
#include "physics/collision/ray_cast.h"
#include "resources/blueprints/blueprints.h"
#include "world/container_record.h"
#include "world/model_object.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr NameHash kLookout = 0x4753F8A6; // locator of a lorry's cab
}

static bool HasGuns(const Vehicle &vehicle)
{
    return vehicle.GetInventory() != nullptr;
}

// Sight memory

void VehicleTargetMemory::ApplyTuning(const Blueprint *vehicle)
{
    using namespace VehicleSightAttribute;
    constexpr f32 kAllAround = 89;
    const Blueprint *eyes = FindBlueprint(kAiCategory, GetBlueprintInt(vehicle, kEyes, 0));
    for (u32 i = 0; i < std::size(kPlaces); ++i)
    {
        const auto &place = VehicleSightAttribute::kPlaces[i];
        const f32 side = place.mSide ? GetBlueprintFloat(eyes, place.mSide, 0) : kAllAround;
        mPlaces[i].mLocator = GetBlueprintInt(eyes, place.mLocator, 0);
        mPlaces[i].mCone = {.mRange = GetBlueprintFloat(eyes, place.mRange, 0),
                            .mSideTangent = std::tan(side * kDegree),
                            .mUpTangent = std::tan(GetBlueprintFloat(eyes, place.mUp, 0) * kDegree),
                            .mDownTangent = std::tan(GetBlueprintFloat(eyes, place.mDown, 0) * kDegree)};
    }
    mReactionTime = GetBlueprintFloat(eyes, kReactionTime, 2);
    mForgetAge = GetBlueprintFloat(eyes, kForgetAge, 10);
}

Vector3 VehicleTargetMemory::FindEye() const
{
    constexpr f32 kHeight = 2; // metres, if there is no locator
    Vector3 eye;
    const NameHash locator = HasGuns(mVehicle) ? mPlaces[2].mLocator : kLookout;
    const bool isFound = locator != 0 && GetEntityLocatorTransform(mVehicle.GetId(), locator, &eye, nullptr);
    return isFound ? eye : mVehicle.GetPosition() + kWorldUp * kHeight;
}

bool VehicleTargetMemory::IsHiddenFromSensors(const Vector3 &point) const
{
    for (const Place &place : mPlaces)
    {
        Vector3 eye;
        Matrix3 view;
        if (place.mLocator == 0 || !GetEntityLocatorTransform(mVehicle.GetId(), place.mLocator, &eye, &view) ||
            Length3(point - eye) > place.mCone.mRange)
        {
            continue;
        }
        const Vector3 ahead = Normalised(view.GetForward()), way = point - eye;
        if (place.mCone.Contains(ToLocal(MatrixFromDirection(ahead), way)) ||
            (&place == &mPlaces[2] && place.mCone.Contains(ToLocal(MatrixFromDirection(-ahead), way))))
        {
            return false;
        }
    }
    return true;
}

/// Ignores the vehicle's own occupants and the partner whom the other one holds.
bool VehicleTargetMemory::IsLineBlocked(const GamePhysicalObject &other) const
{
    constexpr f32 kAlmost = 0.01f;       // metres
    constexpr u16 kSeesThrough = 0x8008; // surfaces
    const Actor *actor = FindActor(other.GetId());
    const bool isFlat = actor && actor->GetPosture() == Posture::Prone;
    const Vector3 point = isFlat  ? GetEntityUpperPoint(other)
                          : actor ? GetEntityMiddlePoint(other)
                                  : other.GetPosition();
    const Vector3 eye = FindEye();
    Vector3 direction = point - eye;
    const f32 distance = NormaliseVector3(direction);
    EntityId ignored[Vehicle::kSeats + 1];
    u32 count = 0;
    for (u32 seat = 0; seat < Vehicle::kSeats; ++seat)
    {
        ignored[count] = mVehicle.GetOccupant(seat);
        count += ignored[count] != kNoEntity;
    }
    if (actor && actor->mPartner != kNoEntity)
    {
        ignored[count++] = actor->mPartner;
    }
    const RayQuery query{.mStart = eye,
                         .mDirection = direction,
                         .mLength = distance,
                         .mIgnoredEntity = mVehicle.GetId(),
                         .mExcludeMask = kSeesThrough};
    RayHit hit;
    const SwitchScope scope(gIsSightTest);
    CastRay(query, hit, {.mExcludedEntities = {ignored, count}});
    return hit.mHitWorld || !(hit.mEntity == other.GetId() || distance - hit.mDistance < kAlmost);
}

static void TakePlace(PerceptionRecord &record, const Vector3 &from, const Vector3 &point, const Vector3 &place)
{
    record.mPerceivedPosition = point;
    record.mSourcePosition = place;
    record.mDirection = point - from;
    record.mDistance = NormaliseVector3(record.mDirection);
}

static PerceptionRecord MakeRecord(const BaseEntity &other)
{
    PerceptionRecord record;
    record.mSerial = TakePerceptionSerial();
    record.mEntity = other.GetId();
    record.mClass = other.GetClassId();
    record.mOrigin = PerceptionOrigin::Seen;
    record.mKind = SeenKind::kAlive;
    record.mCountdown = 0;
    return record;
}

static PerceptionRecord *FindRecord(DynamicArray<PerceptionRecord> &records, EntityId entity)
{
    for (PerceptionRecord &record : records)
    {
        if (record.mEntity == entity)
        {
            return &record;
        }
    }
    return nullptr;
}

/// True if the vehicle should look for the other one. Enemies who ride on the vehicle count, too.
static bool IsEnemy(const Vehicle &vehicle, const GamePhysicalObject &other)
{
    const ModelClientObject *client = FindModelClientObject(other.GetId());
    return &other != &vehicle && other.GetHealth() > 0 && other.IsActive() && other.GetTeam() != vehicle.GetTeam() &&
           client && client->GetModel() && !client->IsHidden();
}

void VehicleTargetMemory::Consider(const GamePhysicalObject &other)
{
    if (!IsEnemy(mVehicle, other))
    {
        return;
    }
    const bool isActor = other.GetClassId() == kActorClass;
    const Vector3 point = isActor ? GetEntityMiddlePoint(other) : other.GetPosition();
    const bool isHidden = IsHiddenFromSensors(point) || IsLineBlocked(other);
    PerceptionRecord *known = FindRecord(mRecords, other.GetId());
    if (isHidden)
    {
        if (known && isActor && known->mState == PerceptionState::Noticed)
        {
            mRecords.RemoveArrayElements(static_cast<u32>(known - mRecords.GetData()));
        }
        else if (known)
        {
            known->mState = PerceptionState::Remembered;
            known->mCountdown = mReactionTime + 0.1f;
        }
        return;
    }
    if (!known)
    {
        PerceptionRecord record = MakeRecord(other);
        record.mCountdown = mReactionTime;
        TakePlace(record, mVehicle.GetPosition(), point, other.GetPosition());
        mRecords.GrowAndAppend(record);
    }
    else if (known->mCountdown <= 0)
    {
        known->mAge = 0;
        known->mState = PerceptionState::Perceived;
        TakePlace(*known, mVehicle.GetPosition(), point, other.GetPosition());
    }
}

void VehicleTargetMemory::Update(f32 step)
{
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        PerceptionRecord &record = mRecords[i - 1];
        const GamePhysicalObject *other = FindGamePhysicalObject(record.mEntity);
        record.mAge += step;
        record.mCountdown = std::max(record.mCountdown - step, 0.0f);
        if (!other || other->GetHealth() <= 0 || record.mAge >= mForgetAge)
        {
            mRecords.RemoveArrayElements(i - 1);
        }
    }
    if (std::none_of(mPlaces, std::end(mPlaces), [](const Place &place) { return place.mLocator != 0; }))
    {
        return;
    }
    for (const Actor *actor : GetActors())
    {
        Consider(*actor);
    }
    for (const Vehicle *vehicle : GetVehicles())
    {
        Consider(*vehicle);
    }
}

/// Remembers an attacker, so that the next look confirms him.
void VehicleTargetMemory::MergeAttackerRecord(const GamePhysicalObject &attacker)
{
    if (std::all_of(mPlaces, std::end(mPlaces), [](const Place &place) { return place.mCone.mRange == 0; }))
    {
        return;
    }
    PerceptionRecord *known = FindRecord(mRecords, attacker.GetId());
    if (!known)
    {
        PerceptionRecord record = MakeRecord(attacker);
        record.mState = PerceptionState::Remembered;
        mRecords.GrowAndAppend(record);
        known = &mRecords[mRecords.GetCount() - 1];
    }
    known->mAge = known->mScore = known->mCountdown = 0;
    TakePlace(*known, mVehicle.GetPosition(), attacker.GetPosition(), attacker.GetPosition());
}

void VehicleTargetMemory::TransferFields(RecordFields &fields) const
{
    fields(mRecords);
}

// Choice of targets

void VehiclePerceptionBrain::TransferFields(RecordFields &fields) const
{
    fields(mSeen, mPrimary, mSecondary, mNearest, mFilter.mMode, mFilter.mRule, mFilter.mTeam, mFilter.mTarget);
    fields.Set(mHasSpotted, fields.Value(u32(mHasSpotted)) != 0);
    if (fields.IsReading())
    {
        mVehicle.mNearestEnemy = mNearest.mEntity;
    }
}

void VehiclePerceptionBrain::FindNearest()
{
    mNearest = {};
    f32 nearest = 1e30f;
    for (const PerceptionRecord &record : mSeen.GetRecords())
    {
        const f32 distance = Length3(record.mPerceivedPosition - mVehicle.GetPosition());
        if (distance < nearest)
        {
            nearest = distance;
            mNearest = record;
        }
    }
    mVehicle.mNearestEnemy = mNearest.mEntity;
}

void VehiclePerceptionBrain::AnnounceFirst(const PerceptionRecord &enemy)
{
    if (enemy.mEntity != kNoEntity && !mHasSpotted)
    {
        mHasSpotted = true;
        FireEntityEvent(mVehicle, kVehicleSpotsEnemy);
    }
}

/// Chooses the nearest target that is certain, or remembered. Targets that level logic prefers come first. Other
/// vehicles count as soon as they are noticed.
PerceptionRecord VehiclePerceptionBrain::Choose(Wanted wanted, bool isRemembered, bool &outIsPreferred) const
{
    PerceptionRecord best;
    f32 nearest = 1e30f;
    outIsPreferred = false;
    for (const PerceptionRecord &record : mSeen.GetRecords())
    {
        const bool isActor = record.mClass == kActorClass;
        const bool isSure = record.mState == PerceptionState::Perceived ||
                            (isRemembered && record.mState == PerceptionState::Remembered);
        if ((isActor && !isSure) || IsExcludedTarget(mFilter, record.mEntity))
        {
            continue;
        }
        if (IsPreferredTarget(mFilter, record.mEntity))
        {
            outIsPreferred = true;
            return record;
        }
        const f32 distance = Length3(record.mPerceivedPosition - mVehicle.GetPosition());
        if (distance < nearest && (wanted == Wanted::Anybody || isActor == (wanted == Wanted::People)))
        {
            nearest = distance;
            best = record;
        }
    }
    return best;
}

/// The second gun targets people. The first one targets vehicles while there are any.
void VehiclePerceptionBrain::ChooseTargets()
{
    bool isPreferred = false;
    mSecondary = Choose(Wanted::People, true, isPreferred);
    mPrimary = isPreferred ? mSecondary : Choose(Wanted::Vehicles, true, isPreferred);
    if (mPrimary.mEntity == kNoEntity)
    {
        mPrimary = Choose(Wanted::Anybody, true, isPreferred);
    }
}

static const Actor *FindNearestPlayer(const Vector3 &place)
{
    const Actor *nearest = nullptr;
    for (const Actor *actor : GetActors())
    {
        if (actor->mPlayer != kNoEntity && actor->GetHealth() > 0 &&
            (!nearest || Length3(actor->GetPosition() - place) < Length3(nearest->GetPosition() - place)))
        {
            nearest = actor;
        }
    }
    return nearest;
}

/// Targets the place, or the character, that a ShootAtTarget names. Returns false if there is no such order.
bool VehiclePerceptionBrain::FollowOrder(EntityId target, PerceptionRecord &outRecord) const
{
    const BaseEntity *entity = target != kNoEntity ? FindEntity(target) : nullptr;
    if (!entity || entity->GetClassId() != ShootAtTarget::kClass)
    {
        return false;
    }
    const auto &order = static_cast<const ShootAtTarget &>(*entity);
    const bool followsOne = order.mOptions[0] != 0, followsPlayer = order.mOptions[1] != 0;
    const Vector3 here = mVehicle.GetPosition();
    if (!followsOne && !followsPlayer)
    {
        outRecord = MakeRecord(order);
        TakePlace(outRecord, here, order.mPosition, order.mPosition);
        return true;
    }
    const Actor *actor = followsPlayer ? FindNearestPlayer(here) : FindActor(order.mEntity);
    outRecord = {};
    if (actor)
    {
        outRecord = MakeRecord(*actor);
        TakePlace(outRecord, here, GetEntityMiddlePoint(*actor), actor->GetPosition());
        outRecord.mState = mSeen.IsLineBlocked(*actor) ? PerceptionState::Remembered : PerceptionState::Perceived;
    }
    return true;
}

void VehiclePerceptionBrain::Update(f32 step, EntityId firstTarget, EntityId secondTarget)
{
    mSeen.Update(step);
    if (!HasGuns(mVehicle))
    {
        FindNearest();
        AnnounceFirst(mNearest);
        return;
    }
    if (firstTarget == kNoEntity && secondTarget == kNoEntity)
    {
        ChooseTargets();
        AnnounceFirst(mSecondary);
        return;
    }
    bool isPreferred = false;
    if (!FollowOrder(firstTarget, mPrimary))
    {
        mPrimary = Choose(Wanted::Anybody, true, isPreferred);
    }
    if (!FollowOrder(secondTarget, mSecondary))
    {
        mSecondary = Choose(Wanted::People, false, isPreferred);
        AnnounceFirst(mSecondary);
    }
}
}
