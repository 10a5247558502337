#pragma once

// A vehicle's knowledge of its enemies, and the targets of its guns. It looks from up to three points on its model,
// each with a range and a cone of its own; the third also looks behind it. If it has none of them, it sees nobody. It
// is sure of an enemy once it has seen him for long enough, and forgets him some time after losing him. It notices
// attackers at once.
//
// Lorries and cars only need the nearest enemy: their riders get off because of him, and know where he is.

#include "ai/perception/perception_record.h"
#include "ai/perception/senses_settings.h"
#include "ai/perception/target_filter.h"

namespace Kovra
{
class BaseEntity;
class GamePhysicalObject;
class Vehicle;

/// Attributes of the vehicle's blueprint, and of the one in category "AI" that it names.
namespace VehicleSightAttribute
{
inline constexpr NameHash kEyes = 0x87FCEFD5;

// Attributes of each point. Angles are in degrees from the centre; the third always sees 89 to each side.
struct Place
{
    NameHash mLocator, mRange, mSide, mDown, mUp;
};
inline constexpr Place kPlaces[] = {{0x49877048, 0x7D039A7E, 0x1EC87C3E, 0x0AD211C0, 0x3217AB39},
                                    {0xECA47996, 0x2D016670, 0xA2BC250C, 0x6ABB0E32, 0x2C991C2B},
                                    {0xCBC68DCC, 0x6BCF5E7A, 0, 0x50492CBC, 0xDF515535}};
inline constexpr NameHash kReactionTime = 0x2666301A; // seconds; default: 2
inline constexpr NameHash kForgetAge = 0xF0665B39;    // seconds; default: 10
}

/// Event of a vehicle: it has noticed its first enemy. Vehicles with guns only send it for people.
inline constexpr u16 kVehicleSpotsEnemy = 10005;

class VehicleTargetMemory
{
public:
    explicit VehicleTargetMemory(const Vehicle &vehicle) : mVehicle(vehicle) {}

    void ApplyTuning(const Blueprint *vehicle);
    void Update(f32 step);
    void MergeAttackerRecord(const GamePhysicalObject &attacker);

    const DynamicArray<PerceptionRecord> &GetRecords() const { return mRecords; }
    /// Returns the seconds for which it must see somebody before it is sure of him.
    f32 GetReactionTime() const { return mReactionTime; }
    void TransferFields(RecordFields &fields) const;
    /// Returns true if something blocks its view of the other one.
    bool IsLineBlocked(const GamePhysicalObject &other) const;

private:
    struct Place
    {
        NameHash mLocator = 0; // 0: it has none
        VisionCone mCone;
    };

    Vector3 FindEye() const;
    bool IsHiddenFromSensors(const Vector3 &point) const;
    void Consider(const GamePhysicalObject &other);

    const Vehicle &mVehicle;
    Place mPlaces[3];
    f32 mReactionTime = 2, mForgetAge = 10; // seconds
    DynamicArray<PerceptionRecord> mRecords;
};

class VehiclePerceptionBrain
{
public:
    explicit VehiclePerceptionBrain(Vehicle &vehicle) : mVehicle(vehicle), mSeen(vehicle) {}

    void ApplyTuning(const Blueprint &vehicle) { mSeen.ApplyTuning(&vehicle); }
    /// Called twice a second. firstTarget, secondTarget: whom level logic orders it to shoot at; kNoEntity: it chooses.
    void Update(f32 step, EntityId firstTarget, EntityId secondTarget);
    void SetTargetFilter(const TargetFilterPayload &filter) { mFilter = filter; }
    /// Transfers whom it knows of and whom it deals with, so that a fight goes on from a checkpoint.
    void TransferFields(RecordFields &fields) const;

    VehicleTargetMemory &GetTargetMemory() { return mSeen; }
    const VehicleTargetMemory &GetTargetMemory() const { return mSeen; }
    // mEntity is kNoEntity if there is none.
    const PerceptionRecord &GetPrimaryRecord() const { return mPrimary; }
    const PerceptionRecord &GetSecondaryRecord() const { return mSecondary; }
    const PerceptionRecord &GetNearestRecord() const { return mNearest; }

private:
    enum class Wanted : u8
    {
        Anybody,
        People,
        Vehicles,
    };
    void FindNearest();
    PerceptionRecord Choose(Wanted wanted, bool isRemembered, bool &outIsPreferred) const;
    void ChooseTargets();
    void AnnounceFirst(const PerceptionRecord &enemy);
    bool FollowOrder(EntityId target, PerceptionRecord &outRecord) const;

    Vehicle &mVehicle;
    VehicleTargetMemory mSeen;
    TargetFilterPayload mFilter = kNoTargetFilter;
    PerceptionRecord mPrimary, mSecondary, mNearest;
    bool mHasSpotted = false; // an enemy, at least once
};
}
