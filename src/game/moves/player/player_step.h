#pragma once

// Steps of a frame in which the controls take effect, between input and the update of entities.

#include "game/moves/player/player_controller.h"

namespace Kovra
{
class ActorClient;
class Item;

/// Selects the controls that are read: those of the game, of a cutscene or of the bullet camera.
void SelectPlayerActionMaps();
/// Updates what the player does: he looks, moves, aims.
void RunPlayerSteps();

// Its parts, in their order.
void UpdatePlayerLook(PlayerController &controller, ActorClient &character);
void UpdatePlayerMovement(PlayerController &controller, ActorClient &character);
void UpdateStanceToggles(PlayerController &controller, ActorClient &character);
void UpdateViewMode(PlayerController &controller, ActorClient &character);
void UpdateWeaponSelection(PlayerController &controller, ActorClient &character);
void UpdateItemSelection(PlayerController &controller, ActorClient &character);
/// Finds the character whom he could revive, and starts or stops reviving him.
void UpdatePlayerInteraction(PlayerController &controller, ActorClient &character);
void UpdateTriggerUse(PlayerController &controller, ActorClient &character);
bool IsReloadingWeapon(const ActorClient &character);
/// Returns true if he is about to throw or place an item. The aim key puts it back, whether it is held or toggles.
bool CanPutItemBack(const ActorClient &character);
/// The order in which weapons and items are cycled through.
bool ComesBefore(const Item &a, const Item &b);
/// Changes the view mode, with a transition of the camera.
void SetPlayerControlMode(PlayerController &controller, ViewMode mode);

/// Returns to the normal view, and clears all toggles.
void LowerSight(PlayerController &controller);

/// Return true if there is room, and nothing else prevents it. They set the locomotion's action.
bool CanToggleCrouch(ActorClient &character);
bool CanToggleProne(ActorClient &character);

/// "Player.UseRunAtWallTests"
extern bool gUseRunAtWallTests;
// "Player.FirstPersonTurnSpeedX" and Y: how fast the scope turns, 0 to 1; 0.5 is still.
extern f32 gFirstPersonTurnSpeedX, gFirstPersonTurnSpeedY;

/// "Player.ZoomScale", 0 to 1
extern f32 gZoomScale;

// Zoom in three stops, or to any place between the ends. Return false if the zoom stays the same.
bool StepZoom(ZoomState &zoom, bool zoomsIn, bool zoomsOut);
/// rate: a second
bool SlideZoom(ZoomState &zoom, f32 rate);
}
