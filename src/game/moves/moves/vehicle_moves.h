#pragma once

// Moves of who rides in a vehicle. The vehicle asks for them (game/objects/vehicles/vehicle.cpp). Those with which he
// gets off follow the idle one in move_table.cpp, and begin by themselves when he is told to.

#include "game/moves/framework/game_move.h"

namespace Kovra
{
/// Sits there until another one takes over, or the vehicle ends it.
class VehiclePassengerIdleMove final : public GameMove
{
public:
    VehiclePassengerIdleMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;
};
}
