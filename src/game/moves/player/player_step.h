#pragma once

// What the controls do in a frame, between input and the update of entities.

#include "core/types.h"

namespace Kovra
{
class ActorClient;
class PlayerController;
enum class ViewMode : i32;

/// Chooses the controls that count: those of the game, of a cutscene or of the bullet camera.
void SelectPlayerActionMaps();
/// The player looks, moves, aims.
void RunPlayerSteps();

// The parts of it, in their order.
void UpdatePlayerLook(PlayerController &controller, ActorClient &character);
void UpdatePlayerMovement(PlayerController &controller, ActorClient &character);
void UpdateStanceToggles(PlayerController &controller, ActorClient &character);
void UpdateViewMode(PlayerController &controller, ActorClient &character);
/// At once. The camera leads over.
void SetPlayerControlMode(PlayerController &controller, ViewMode mode);
}
