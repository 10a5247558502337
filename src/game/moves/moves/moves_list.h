#pragma once

// The classes of all moves, for move_table.cpp. The source file of its family says what a move does.

#include "game/moves/framework/game_move.h"

namespace Kovra
{
class VehicleClient;

// Postures: stance_moves.cpp. The character has its new posture already; the move shows how it gets there, and leaves
// its way to the controls.

class StanceMove : public GameMove
{
public:
    StanceMove(GameMoveManager &manager, NameHash id, MoveKind kind);

    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    Move *Update() override;

protected:
    /// For moves that begin with a run: returns true if the dive goes on in that direction.
    bool IsRunningTowards(const Vector3 &direction) const;
};

class ToStandMove final : public StanceMove
{
public:
    using StanceMove::StanceMove;
    bool Begin(const MoveRequestView &view) override;
};

class ToCrouchMove final : public StanceMove
{
public:
    using StanceMove::StanceMove;
    bool Begin(const MoveRequestView &view) override;

protected:
    bool HasMoveInput() const override;
};

class ToProneMove final : public StanceMove
{
public:
    using StanceMove::StanceMove;
    bool Begin(const MoveRequestView &view) override;
    void ApplyOwnerStance(u32 tags) override;
};

/// Changes gait or direction with a clip of its own. He moves by himself and turns as he is steered, but not farther
/// than the clip is made for.
class MovementTransitionMove final : public GameMove
{
public:
    MovementTransitionMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;

protected:
    void Tick(f32 time) override;
    bool HasMoveInput() const override;

private:
    f32 mClipHeading = 0, mHeading = 0; // in the world, radians
    SpeedClass mWantedClass = SpeedClass::Idle;
};

/// Turns a lying character round, and away from what is in his way.
class ProneEdgeTurnMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

// Blows: melee_moves.cpp. The AI that requests one also deals the damage.

class MeleeAttackMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

/// Attacks from a distance: the clip takes the character there.
class MeleeLeapMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

// Over obstacles: traversal_moves.cpp. The request names the place, and which way the clip goes.

class TraversalMove : public GameMove
{
public:
    using GameMove::GameMove;

    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    void End() override;
    void Finish() override;

protected:
    /// Sets targets to where the clip ends, as the blueprint of the interaction says. Returns false without a
    /// blueprint.
    bool SetUpTraversalTargets(const LocomotionMoveRequest &request);
    EntityId FindCarrier() const override { return mVehicle; }

    f32 mStepDown = 0; // metres from the edge to where he ends up

private:
    Vector3 FindFooting(const Vector3 &place);
    void EndTraversal();

    EntityId mVehicle = kNoEntity; // on to which the move leads
    bool mHasWeaponBack = false;
};

class VaultMove final : public TraversalMove
{
public:
    VaultMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;

protected:
    bool GetPositionDelta(f32 time, Vector3 &outPosition) override;

private:
    f32 mLift = 0; // on his way over, metres
};

class ClimbUpMove final : public TraversalMove
{
public:
    using TraversalMove::TraversalMove;
    bool Begin(const MoveRequestView &view) override;

protected:
    bool GetPositionDelta(f32 time, Vector3 &outPosition) override;

private:
    f32 mMissing = 0; // metres by which the clip ends below the edge
};

// Behind walls: cover_moves.cpp. The stance of the character says what it does there; the moves lead from one to the
// next.

/// Leads to a wall, or back to it from where he has shot.
class EnterCoverMove final : public GameMove
{
public:
    using GameMove::GameMove;

    Stance GetStance() const override;
    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;

protected:
    bool HasMoveInput() const override;

private:
    bool mHasArrived = false;
    bool mIsCalledOff = false; // the key was pressed again on the way
};

class ExitCoverMove final : public GameMove
{
public:
    ExitCoverMove(GameMoveManager &manager, NameHash id, MoveKind kind);

    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    bool Begin(const MoveRequestView &view) override;
    void Finish() override;

protected:
    bool HasMoveInput() const override;

private:
    void TakeRequestedPosture();
};

/// Leads out of cover to shoot, over the wall or past its end.
class CoverEmergeMove final : public GameMove
{
public:
    using GameMove::GameMove;

    Stance GetStance() const override;
    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;

private:
    Stance mGoal = Stance::EmergedOver;
    bool mIsOut = false;
};

/// Leads from one wall to the next, round an inner corner.
class CoverCornerTurnMove final : public GameMove
{
public:
    using GameMove::GameMove;

    Stance GetStance() const override;
    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    bool IsFinished() override;

private:
    Vector3 mCorner;
    f32 mSpeed = 0; // metres a second
    bool mHasArrived = false;
};

class CoverStopAtEndMove final : public GameMove
{
public:
    using GameMove::GameMove;

    Stance GetStance() const override;
    bool Begin(const MoveRequestView &view) override;
};

// Where the AI wants a character: positioned_moves.cpp.

/// Leads to a place, facing a direction, with a clip: all as requested.
class PositionedMove : public GameMove
{
public:
    PositionedMove(GameMoveManager &manager, NameHash id, MoveKind kind);

    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    bool Begin(const MoveRequestView &view) override;
};

/// Stays in cover until another move is requested, or until the character is moved away.
class AiCoverMove final : public GameMove
{
public:
    AiCoverMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;

protected:
    void Tick(f32 time) override;

private:
    Vector3 mAnchor;
};

// In the air: fall_moves.cpp.

/// Jumps from one place to another, up to a limited distance.
class JumpMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;

protected:
    bool GetPositionDelta(f32 time, Vector3 &outPosition) override;
};

class FallMove final : public GameMove
{
public:
    using GameMove::GameMove;

    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    bool IsFinished() override;

protected:
    bool HasMoveInput() const override { return false; }

private:
    // On other machines.
    f32 mNotedHeight = 0;
    f32 mStillTime = 0; // seconds since he was last seen to come lower
};

/// Lands after a fall. The camera dips with him.
class ImpactMove final : public GameMove
{
public:
    ImpactMove(GameMoveManager &manager, NameHash id, MoveKind kind);

    bool CanAutoStart() override;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    void End() override;
    void Finish() override;

private:
    void LowerCamera(f32 dip) const;

    f32 mDip = 0; // metres
};
}
