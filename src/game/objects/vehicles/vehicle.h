#pragma once

// Lorries, cars and tanks, on the host. They drive by themselves, whoever sits in them; players never drive.
//
//     GamePhysicalObject -> Vehicle -> Truck, Tank, PassengerCar, ArmouredCar
//
// In a frame
//   1. Update lets riders on and off, hurts whom it touches, and blocks the ways under a vehicle that stands;
//   2. its mind (ai/control/vehicle_controller.h) asks the body for a velocity and a heading, and writes what it does
//      into the public fields;
//   3. physics moves the body, a frame-moved box that settles on the ground;
//   4. the client half (vehicle_client.h) shows it on springs, with its rig (vehicle_rig.h).
//
// Its origin lies on the ground, between its axles. vehicle_attributes.h has what the data say of it.
//
// A new kind of vehicle needs
//   - a class that derives from Vehicle, or from GunVehicle if it shoots, with its class id and its own record of
//   MessageId::ClassState, which begins
//     with VehicleStateRecord (truck.cpp is the shortest). Its size must be that of net/replication/class_descriptors;
//   - a client half and a rig, see those headers; its EntityClass with a line in game/objects/built_classes.inc;
//   - a model, a blueprint and sounds: data/vehicles/.

#include "entity/messages/message_router.h"
#include "game/objects/game_physical_object.h"
#include "game/objects/object_states.h"

namespace Kovra
{
class Actor;

/// What it does, as its mind says. Others hear and see the engine run while it isn't Stopped.
enum class DriveState : i32
{
    Stopped = 0,
    TurningOnSpot = 1, // and the two behind it
    Driving = 4,
};

/// What each kind sends of itself first. Layouts can't change.
struct VehicleStateRecord : BasicObjectStatePayload
{
    f32 mSpeed = 0; // level, metres a second
    DriveState mDriveState{};
    f32 mTurn = 0; // -1 to 1, of what turns on the spot
    u32 mIsDestroyed = 0;
    u32 mBrokenParts = 0; // a bit each: wheels, then what it was destroyed by
    u32 mOccupants = 0;   // how many
};
static_assert(sizeof(VehicleStateRecord) == 76);

/// Of MessageId::VehiclePartDestroyed.
struct VehiclePartDestroyedPayload
{
    u32 mPart = 0; // of VehicleAttribute::kWeakParts
    EntityId mInstigator = kNoEntity, mSecondId = kNoEntity;
};

/// Of all that has wheels. A passenger car has no more.
struct WheeledStateRecord : VehicleStateRecord
{
    f32 mSteering = 0; // radians that its front wheels point to the right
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

    // Written by its mind.
    DriveState mDriveState = DriveState::Stopped;
    f32 mSpeed = 0; // metres a second
    f32 mTurn = 0;
    f32 mSteering = 0;
    EntityId mNearestEnemy = kNoEntity; // that it knows of

    /// For good: it stays as its own wreck.
    bool IsDestroyed() const { return mIsDestroyed; }
    static constexpr u32 kWheels = 4;
    bool IsWheelBroken(u32 wheel) const { return (mBrokenParts >> wheel & 1) != 0; }
    /// The share of its speed that broken wheels leave it with: 0 to 1.
    virtual f32 GetSpeedOnRims() const;
    /// From the data: metres a second.
    f32 GetTopSpeed() const;
    /// Somebody of its side who lives: the careful ones stop for him, and don't hurt him if he runs into them.
    bool IsCarefulWith(const Actor &actor) const;

    // Riders. They stay entities of their own, and hang on the vehicle's model.
    EntityId GetOccupant(u32 seat) const { return mOccupants[seat]; }
    bool IsOccupant(EntityId character) const;
    u32 CountOccupants() const;
    /// False when the data have no such seat, or nobody shows the vehicle yet.
    bool BoardSeat(EntityId character, u32 seat);
    static constexpr u32 kAllSeats = (1 << kSeats) - 1;
    /// seats: a bit for each. Who sits there gets off as soon as he can (dismount.h). Each seat is emptied once.
    void EjectOccupants(u32 seats);
    /// He goes his own way from now on: a message says which.
    void ReleaseRider(u32 seat);
    /// For who gets off there. It stands open until the vehicle drives off.
    void OpenDoor(u32 seat);
    bool IsDoorOpen(u32 seat) const { return (mOpenDoors >> seat & 1) != 0; }

    // What a kind answers differently.

    /// The bit that who sits there has in Actor::mRiding. 0: the kind has no such seat.
    virtual u32 GetRidingBit(u32 seat) const { return 2u << seat; }
    /// Outside, on a lorry's bed.
    virtual bool IsBedSeat(u32 /*seat*/) const { return false; }
    /// When it explodes who sits there stays in the wreck. All others are thrown off.
    virtual bool IsInside(u32 seat) const { return !IsBedSeat(seat); }
    /// He has gone for good.
    virtual void ForgetPassenger(EntityId /*character*/) {}
    virtual void KillOccupants(const DamageEvent &event);
    /// How who takes a seat sits there.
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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

protected:
    ObjectAi *CreateAiControllerObject() override;
    /// Each frame, as long as any are told to get off.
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
    /// As MessageId::ClassState.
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
    DynamicArray<Touch> mHurt; // whom its sides have hurt just now
    EntityId mOccupants[kSeats];
    u8 mEjectedSeats = 0; // a bit each: who sits there is to get off
    u8 mOpenDoors = 0;    // likewise, by their seats
    bool mIsDestroyed = false;
    bool mIsAtRest = false; // and so blocks the ways under it
    bool mReseats = false;  // its riders hang on it again as soon as it is shown
    bool mHasEjected = false;
    bool mEjectsWhenDriverDies = false; // stored; its mind has what it means: it may brake then
    u32 mBrokenParts = 0;               // a bit each
};

/// What it has made of each player, by GetFriendPlace: 0, it is sure of him; 1, it knows nothing of him.
struct VehicleAwareness
{
    static constexpr u32 kPlayers = 4;

    f32 mDoubts[kPlayers] = {1, 1, 1, 1};
};

/// What it asks of its mind. Owner: the AI; null: it has none.
struct VehicleHooks
{
    VehicleAwareness (*mGetAwareness)(const Vehicle &vehicle);
    /// Somebody of another side has hurt it.
    void (*mNoticeAttacker)(const Vehicle &vehicle, const GamePhysicalObject &attacker);
    /// Who gets off learns where its nearest enemy is. False: it knows of none.
    bool (*mTellOfEnemy)(const Vehicle &vehicle, EntityId rider);
};
extern VehicleHooks gVehicleHooks;

// For the bodies of both halves.
const EntityCollisionShape *FindVehicleShape(const Blueprint *vehicle);
/// After each change of its shape.
void UseMesh(PhysicsComponent *body);

/// All kinds.
const ClassInstanceTable<Vehicle> &GetVehicles();
/// Null when there is none.
Vehicle *FindVehicle(EntityId id);
}
