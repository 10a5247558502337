#pragma once

// Lorries, cars and tanks, on the host. The AI drives them; players never do.
//
//     GamePhysicalObject -> Vehicle -> Truck, Tank, PassengerCar, ArmouredCar
//
// In a frame
//   1. Update lets riders on and off, damages characters it touches, and blocks the paths under a standing vehicle;
//   2. its AI (ai/control/vehicle_controller.h) asks the body for a velocity and a heading, and writes its actions
//      into the public fields;
//   3. physics moves the body, a frame-moved box that settles on the ground;
//   4. the client half (vehicle_client.h) shows it on springs, with its rig (vehicle_rig.h).
//
// Its origin lies on the ground, between its axles. vehicle_attributes.h lists its data.
//
// A new kind of vehicle needs
//   - a class that derives from Vehicle, or from GunVehicle if it shoots, with its class id and its own record of
//     MessageId::ClassState, which begins with VehicleStateRecord (truck.cpp is the shortest);
//   - a row in net/replication/class_descriptors.cpp for that record. Without it all of it is sent in each frame;
//   - a client half and a rig, see those headers; its EntityClass with a line in game/objects/built_classes.inc;
//   - a model, a blueprint and sounds: data/vehicles/.

#include "entity/messages/message_router.h"
#include "game/objects/game_physical_object.h"
#include "game/objects/object_states.h"

namespace Kovra
{
class Actor;

/// Its current driving, set by its AI. Others see and hear the engine run unless it is Stopped.
enum class DriveState : i32
{
    Stopped = 0,
    TurningOnSpot = 1, // so are 2 and 3
    Driving = 4,
};

/// First part of each kind's state record. Layouts can't change.
struct VehicleStateRecord : BasicObjectStatePayload
{
    f32 mSpeed = 0; // horizontal, metres a second
    DriveState mDriveState{};
    f32 mTurn = 0; // -1 to 1, while turning on the spot
    u32 mIsDestroyed = 0;
    u32 mBrokenParts = 0; // one bit each: wheels, then the weak part that destroyed it
    u32 mOccupants = 0;   // their number
};
static_assert(sizeof(VehicleStateRecord) == 76);

/// Payload of MessageId::VehiclePartDestroyed.
struct VehiclePartDestroyedPayload
{
    u32 mPart = 0; // index in VehicleAttribute::kWeakParts
    EntityId mInstigator = kNoEntity, mSecondId = kNoEntity;
};

/// State of all vehicles with wheels. Passenger cars add nothing to it.
struct WheeledStateRecord : VehicleStateRecord
{
    f32 mSteering = 0; // angle of the front wheels to the right, in radians
    Vector3 mUnused;
    Vector3 mVelocity;
};
static_assert(sizeof(WheeledStateRecord) == 104);

class Vehicle : public GamePhysicalObject
{
public:
    static constexpr u32 kSeats = 8;

    Vehicle(u16 classId, EntityId id);
    ~Vehicle() override;

    // Written by its AI.
    DriveState mDriveState = DriveState::Stopped;
    f32 mSpeed = 0; // metres a second
    f32 mTurn = 0;
    f32 mSteering = 0;
    EntityId mNearestEnemy = kNoEntity; // the nearest one that it knows of

    /// Destroyed vehicles stay as their own wreck.
    bool IsDestroyed() const { return mIsDestroyed; }
    static constexpr u32 kWheels = 4;
    bool IsWheelBroken(u32 wheel) const { return (mBrokenParts >> wheel & 1) != 0; }
    /// Returns the fraction of its speed left with broken wheels, 0 to 1.
    virtual f32 GetSpeedOnRims() const;
    /// From its data, in metres a second.
    f32 GetTopSpeed() const;
    /// Returns true for a living ally of a careful vehicle: it stops for him, and doesn't hurt him if he runs into it.
    bool IsCarefulWith(const Actor &actor) const;

    // Riders. They remain separate entities, attached to the vehicle's model.
    EntityId GetOccupant(u32 seat) const { return mOccupants[seat]; }
    bool IsOccupant(EntityId character) const;
    u32 CountOccupants() const;
    /// Returns false if the seat doesn't exist or is taken, or if the vehicle has no client half yet.
    bool BoardSeat(EntityId character, u32 seat);
    static constexpr u32 kAllSeats = (1 << kSeats) - 1;
    /// seats: one bit each. Riders in these seats get off as soon as they can (dismount.h). Each seat is emptied once.
    void EjectOccupants(u32 seats);
    /// Detaches a rider. A separate message tells him which way to leave.
    void ReleaseRider(u32 seat);
    /// Detaches a rider who has died and fallen out. His seat stays taken, so the vehicle knows that its driver is
    /// dead.
    void DetachRider(EntityId rider) const;
    /// Opens the door of a seat for a rider who gets off. It stays open until the vehicle drives off.
    void OpenDoor(u32 seat);
    bool IsDoorOpen(u32 seat) const { return (mOpenDoors >> seat & 1) != 0; }

    // Differences between the kinds.

    /// Returns the rider's bit in Actor::mRiding for this seat, or 0 if the kind has no such seat.
    virtual u32 GetRidingBit(u32 seat) const { return 2u << seat; }
    /// Returns true for seats outside, on a lorry's bed.
    virtual bool IsBedSeat(u32 /*seat*/) const { return false; }
    /// Returns true if the rider stays in the wreck after an explosion. All others are thrown off.
    virtual bool IsInside(u32 seat) const { return !IsBedSeat(seat); }
    /// Called when a passenger is gone for good.
    virtual void ForgetPassenger(EntityId /*character*/) {}
    virtual void KillOccupants(const DamageEvent &event);
    /// Returns the move of riders in its seats.
    virtual NameHash GetSeatMove() const;

    void TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal) override;
    void Kill() override;
    const EntityCollisionShape *FindCollisionShape() const override;
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void ReapplyState() override;
    void Activate() override;
    void Deactivate() override;
    void Update() override;
    void Shutdown() override;
    bool HandleMessage(const EntityMessage &message) override;
    void WriteReplicatedState(Stream &stream) const override;
    void TransferFields(RecordFields &fields) const override;

protected:
    ObjectAi *CreateAiControllerObject() override;
    /// Called each frame while riders are told to get off.
    virtual void LetRidersOff(u32 seats);

    /// Seats the passengers, by their seats, once all of them are there. Returns false until then. A level that keeps a
    /// vehicle for later keeps its passengers with it, so this wakes them.
    bool BoardTogether(Span<const EntityId> passengers);
    /// Each frame afterwards: forgets those who have got off or no longer exist. A passenger who is still getting off
    /// counts as aboard: from a checkpoint he begins again.
    void ForgetWhoIsOff(Span<const EntityId> passengers);

    void BreakWheel(u32 wheel);
    void FillState(VehicleStateRecord &state) const;
    void FillWheeledState(WheeledStateRecord &state) const;
    /// Sends it as MessageId::ClassState.
    template <class Record>
    void SendRecord(const Record &record)
    {
        SendEntityMessage(*this, CreateEntityMessage(MessageId::ClassState, record, GetClassId()), ToClientObjects);
    }

private:
    void UpdateRest();
    bool HurtsAgain(EntityId touched);
    void HurtTouched();
    void BurstTyre(const DamageEvent &event);
    void Destroy(const DamageEvent &event);
    void SeatOccupant(EntityId character, u32 seat);

    struct Touch
    {
        EntityId mEntity;
        f32 mTime; // game time
    };
    DynamicArray<Touch> mHurt; // characters recently hurt by its sides
    EntityId mOccupants[kSeats];
    u8 mEjectedSeats = 0; // one bit each: the riders there have to get off
    u8 mOpenDoors = 0;    // one bit for each seat
    bool mIsDestroyed = false;
    bool mIsAtRest = false; // and therefore blocks the paths under it
    bool mReseats = false;  // attaches its riders again once it has a client half
    bool mHasEjected = false;
    bool mEjectsWhenDriverDies = false; // stored only; its AI acts on it, and may brake then
    u32 mBrokenParts = 0;               // one bit each
};

/// How much it doubts that it knows each player, by GetFriendPlace: 0 is certainty, 1 is no knowledge.
struct VehicleAwareness
{
    static constexpr u32 kPlayers = 4;

    f32 mDoubts[kPlayers] = {1, 1, 1, 1};
};

/// Queries to its AI. Entered by the AI; null: no AI.
struct VehicleHooks
{
    VehicleAwareness (*mGetAwareness)(const Vehicle &vehicle);
    /// Reports an attacker of another side.
    void (*mNoticeAttacker)(const Vehicle &vehicle, const GamePhysicalObject &attacker);
    /// Tells a rider who gets off where the nearest enemy is. Returns false if the vehicle knows of none.
    bool (*mTellOfEnemy)(const Vehicle &vehicle, EntityId rider);
};
extern VehicleHooks gVehicleHooks;

// For the bodies of both halves.
const EntityCollisionShape *FindVehicleShape(const Blueprint *vehicle);
/// Call it after each change of the body's shape.
void UseMesh(PhysicsComponent *body);

/// Vehicles of all kinds.
const ClassInstanceTable<Vehicle> &GetVehicles();
/// Returns null if there is none.
Vehicle *FindVehicle(EntityId id);
}
