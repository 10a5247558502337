#pragma once

// Moves of who rides in a vehicle. The vehicle asks for the first one (game/objects/vehicles/vehicle.cpp). Those with
// which he gets off follow it in move_table.cpp, and begin by themselves when he is told to:
//
//     PassengerIdle ─┬─ Dismount                        by the door, down to the ground
//                    ├─ DismountStand ─ Walk ─ Jump ─ Land    over the tail of a bed
//                    └─ DismountJumpSide ─ LandSide           over its side
//
//     TankCommanderIdle ─ Emerge ─ EmergedIdle ─ Unemerge ─ and again    as his tank's hatch opens and shuts
//
// A clip that leads down moves its root. Where that ends he comes to stand on the ground that is there.

#include "game/moves/framework/game_move.h"

namespace Kovra
{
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
    // Of the vehicle. They look where he goes.
    NameHash mWalkLocator = 0, mJumpLocator = 0;
};

/// Sits there until another one takes over, or the vehicle ends it.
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
    void Tick(f32 time) override;

private:
    void Lean(f32 time);
    void StopLeaning();

    u32 mLeanNode = 0;
    f32 mLean = 0.5f; // VehicleAttribute::kLeanClip
};

/// False: it is none of the messages that tell a rider how to get off.
bool TakeDismountOrders(MoveManager &rider, const EntityMessage &message);

/// Killed in his seat, he dies there and stays. hasLongDied: he has done so before a checkpoint. False: he doesn't
/// ride, or his seat has no such clips.
bool DieInVehicle(ActorClient &rider, bool hasLongDied);
/// Each frame, on a guest: who sat down before he joined the game sits, or lies dead, there too.
void KeepSeat(ActorClient &rider);
/// It has exploded.
void LeaveWreck(ActorClient &rider);

/// In and out of the hatch: each of the four moves has its place among the tank's clips.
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

/// Follows it, or is asked for with its clip.
class VehicleDeathIdleMove final : public GameMove
{
public:
    VehicleDeathIdleMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;

    NameHash mClip = 0;
};

/// He falls out of it when his clip is over.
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
    /// He and the vehicle don't touch, or he would push it away while he climbs out of it.
    void PassThroughVehicle(bool isPassing);
    VehiclePassengerIdleMove &GetRide() const;
    /// False: he isn't told to go this way.
    bool IsTold(DismountOrders::Way way) const { return GetRide().mOrders.mWay == way; }
    void Play(NameHash clip, f32 blendTime, f32 blendOutTime);
    void TurnTo(const Vector3 &ahead, f32 seconds);
    /// As far as the clip leads. isToGround: and down to what is there.
    void GoAlongClip(const Vector3 &ahead, bool isToGround = true);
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
    /// He is there, whatever his clip has come to.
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

/// After either jump.
class VehicleDismountLandMove final : public DismountPartMove
{
public:
    VehicleDismountLandMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;

protected:
    bool HasMoveInput() const override { return true; }
};
}
