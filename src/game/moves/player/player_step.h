#pragma once

// What the controls do in a frame, between input and the update of entities.

#include "game/moves/player/player_controller.h"

namespace Kovra
{
class ActorClient;
class Item;

/// Chooses the controls that count: those of the game, of a cutscene or of the bullet camera.
void SelectPlayerActionMaps();
/// The player looks, moves, aims.
void RunPlayerSteps();

// The parts of it, in their order.
void UpdatePlayerLook(PlayerController &controller, ActorClient &character);
void UpdatePlayerMovement(PlayerController &controller, ActorClient &character);
void UpdateStanceToggles(PlayerController &controller, ActorClient &character);
void UpdateViewMode(PlayerController &controller, ActorClient &character);
void UpdateWeaponSelection(PlayerController &controller, ActorClient &character);
void UpdateItemSelection(PlayerController &controller, ActorClient &character);
/// Whom he could help up, and whether he does.
void UpdatePlayerInteraction(PlayerController &controller, ActorClient &character);
void UpdateTriggerUse(PlayerController &controller, ActorClient &character);
bool IsReloadingWeapon(const ActorClient &character);
/// What he is about to throw or to lay. The key to aim does it, whether it is held or switches.
bool CanPutItemBack(const ActorClient &character);
/// The order in which one goes through weapons, and through items.
bool ComesBefore(const Item &a, const Item &b);
/// The camera leads over.
void SetPlayerControlMode(PlayerController &controller, ViewMode mode);

/// He wants to see as ever, and has nothing toggled any more.
void LowerSight(PlayerController &controller);

/// Whether there is room, and nothing else against it. They choose the locomotion's action.
bool CanToggleCrouch(ActorClient &character);
bool CanToggleProne(ActorClient &character);

/// "Player.UseRunAtWallTests"
extern bool gUseRunAtWallTests;
// "Player.FirstPersonTurnSpeedX" and Y: how fast the scope turns, 0 to 1; 0.5 is still.
extern f32 gFirstPersonTurnSpeedX, gFirstPersonTurnSpeedY;

/// "Player.ZoomScale", 0 to 1
extern f32 gZoomScale;

// Three stops, or any place between the ends. False: it stays.
bool StepZoom(ZoomState &zoom, bool zoomsIn, bool zoomsOut);
/// rate: a second
bool SlideZoom(ZoomState &zoom, f32 rate);
}
