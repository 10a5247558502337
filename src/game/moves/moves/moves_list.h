#pragma once

// The classes of all moves, for move_table.cpp. What a move does stands in the file of its family.

#include "game/moves/framework/game_move.h"

namespace Kovra
{
// Postures: stance_moves.cpp. The character has its new posture already; the move shows how it gets there, and leaves
// its way to the controls.

class StanceMove : public GameMove
{
public:
    StanceMove(GameMoveManager &manager, NameHash id, MoveKind kind);

    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    Move *Update() override;
    void End() override;
    void Finish() override;

protected:
    /// Of the moves that begin with a run: the dive goes on that way.
    bool IsRunningTowards(const Vector3 &direction) const;
    void CommitPosture();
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
    void Finish() override;

protected:
    bool HasMoveInput() const override;
};

class ToProneMove final : public StanceMove
{
public:
    using StanceMove::StanceMove;
    bool Begin(const MoveRequestView &view) override;
};

// Blows: melee_moves.cpp. The mind that asks for one also deals the damage.

class MeleeAttackMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

/// From a distance: the clip takes it there.
class MeleeLeapMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

// Over obstacles: traversal_moves.cpp. Whoever asks has found the place, and says which way the clip goes.

class TraversalMove : public GameMove
{
public:
    using GameMove::GameMove;

    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    void End() override;
    void Finish() override;

protected:
    /// To where the clip ends, as the blueprint of the interaction says. False without one.
    bool SetUpTraversalTargets(const LocomotionMoveRequest &request);

private:
    void EndTraversal();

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

// In the air: fall_moves.cpp.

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
};

/// The landing after it. The camera dips with him.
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
