#pragma once

// Moves of characters who ride in a vehicle. The vehicle requests the first one (game/objects/vehicles/vehicle.cpp).
// The moves for getting off follow it in move_table.cpp, and begin by themselves when the rider is told to get off:
//
//     PassengerIdle ─┬─ Dismount                        by the door, down to the ground
//                    ├─ DismountStand ─ Walk ─ Jump ─ Land    over the tail of a bed
//                    └─ DismountJumpSide ─ LandSide           over its side
//
//     TankCommanderIdle ─ Emerge ─ EmergedIdle ─ Unemerge ─ and again    as his tank's hatch opens and shuts
//
// A clip that leads down moves its root. Where that ends, the rider comes to stand on the ground.

#include "game/moves/framework/game_move.h"

namespace Kovra
{
struct DamageRecord;

/// How he gets off. From MessageId::LeaveVehicle, LeaveTruckRear and LeaveTruckRearNext.
struct DismountOrders
{
    enum class Way : u8
    {
        None, // he stays
        Door,
        Tail,
        Side,
    };
    Way mWay = Way::None;
    NameHash mClip = 0; // the first: through the door, up from the bench, over the side
    NameHash mWalkClip = 0, mJumpClip = 0, mLandClip = 0;
    // Locators of the vehicle, which point where he goes.
    NameHash mWalkLocator = 0, mJumpLocator = 0;
};

/// Sits there until another move takes over, or the vehicle ends it.
class VehiclePassengerIdleMove final : public GameMove
{
public:
    VehiclePassengerIdleMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;
    void End() override;
    void Finish() override;

    EntityId mVehicle = kNoEntity;
    DismountOrders mOrders;

protected:
    bool StartAnimation() override;
    void Tick(f32 time) override;

private:
    void Lean(f32 time);
    void StopLeaning();

    u32 mLeanNode = 0;
    f32 mLean = 0.5f; // VehicleAttribute::kLeanClip
};

/// Returns false if the message doesn't tell a rider how to get off.
bool TakeDismountOrders(MoveManager &rider, const EntityMessage &message);

/// Lets a rider who was killed die in his seat, and stay there, or fall out of the front of a car. hit: what killed
/// him, if that is known. hasLongDied: he died before a checkpoint was saved. Returns false if he doesn't ride, or if
/// his seat has no such clips.
bool DieInVehicle(ActorClient &rider, const DamageRecord *hit, bool hasLongDied);
/// Each frame, on a guest: seats a character who sat down, or died in his seat, before this guest joined the game. Lets
/// one who has just died there fall out if the host has opened his door.
void KeepSeat(ActorClient &rider);
/// Call it when the vehicle has exploded.
void LeaveWreck(ActorClient &rider);

/// Moves of a tank's commander, in and out of the hatch: each of the four has its place among the tank's clips.
class TankCommanderMove final : public GameMove
{
public:
    TankCommanderMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool CanAutoStart() override;
    bool Begin(const MoveRequestView &view) override;

private:
    enum class Stage : u8
    {
        Inside,
        Emerges,
        LooksOut,
        Ducks,
    };

    Stage mStage;
};

class VehicleDeathMove final : public GameMove
{
public:
    VehicleDeathMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;
};

/// Follows VehicleDeathMove, or is requested with its clip.
class VehicleDeathIdleMove final : public GameMove
{
public:
    VehicleDeathIdleMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;

    NameHash mClip = 0;
};

/// Lets him fall out of the vehicle when his clip is over.
class VehicleDeathSpecialMove final : public GameMove
{
public:
    VehicleDeathSpecialMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;
    void Finish() override;
};

class DismountPartMove : public GameMove
{
public:
    DismountPartMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    Move *Update() override;
    void End() override;

protected:
    /// Stops collisions between him and the vehicle, or he would push it away while he climbs out of it.
    void PassThroughVehicle(bool isPassing);
    VehiclePassengerIdleMove &GetRide() const;
    /// Returns true if he was told to go this way.
    bool IsTold(DismountOrders::Way way) const { return GetRide().mOrders.mWay == way; }
    void Play(NameHash clip, f32 blendTime, f32 blendOutTime);
    void TurnTo(const Vector3 &ahead, f32 seconds);
    /// Moves him as far as the clip leads. isToGround: and down to the ground there.
    void GoAlongClip(const Vector3 &ahead, bool isToGround = true);

    bool mTakesWeapon = true; // when the clip says so; else once he is out
};

class VehicleDismountMove final : public DismountPartMove
{
public:
    using DismountPartMove::DismountPartMove;
    bool CanAutoStart() override { return IsTold(DismountOrders::Way::Door); }
    bool Begin(const MoveRequestView &view) override;
    void Finish() override;
};

class VehicleDismountStandMove final : public DismountPartMove
{
public:
    using DismountPartMove::DismountPartMove;
    bool CanAutoStart() override { return IsTold(DismountOrders::Way::Tail); }
    bool Begin(const MoveRequestView &view) override;
};

class VehicleDismountWalkMove final : public DismountPartMove
{
public:
    using DismountPartMove::DismountPartMove;
    bool Begin(const MoveRequestView &view) override;
    /// Returns true once he is there, whatever his clip has come to.
    bool IsFinished() override { return !mPosition.IsOpen() && !mOrientation.IsOpen(); }
};

class VehicleDismountJumpMove final : public DismountPartMove
{
public:
    using DismountPartMove::DismountPartMove;
    bool Begin(const MoveRequestView &view) override;
};

class VehicleDismountJumpSideMove final : public DismountPartMove
{
public:
    using DismountPartMove::DismountPartMove;
    bool CanAutoStart() override { return IsTold(DismountOrders::Way::Side); }
    bool Begin(const MoveRequestView &view) override;
};

/// Lands after either jump.
class VehicleDismountLandMove final : public DismountPartMove
{
public:
    VehicleDismountLandMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;

protected:
    bool HasMoveInput() const override { return true; }
};
}
