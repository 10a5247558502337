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
}
