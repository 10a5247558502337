#pragma once

// When scripts move the players to another place, a colour covers the screen: it fades in, the players are moved while
// nothing can be seen, and it fades out. Other fades: play/screen_fade.h.
//
// Main thread.

#include "core/maths/quaternion.h"

namespace Kovra
{
struct EntityMessage;
struct TeleportPayload;

/// Clears colour and players. A step of start-up, of each load and of each reset of a level.
void ResetScreenFade();

/// Message handler. Ignores the message while another fade is running.
bool HandleTeleportMessage(const EntityMessage &message);
bool StartTeleportFade(const TeleportPayload &request);

/// Sets the entity of one of the first two players, who are moved.
void SetFadeEntity(u32 player, EntityId entity);

/// Function that moves a player. Its owner sets it.
using FadePlacer = void (*)(EntityId entity, const Vector3 &position, const Quaternion &rotation);
void SetFadePlacer(FadePlacer placer);

/// Call it once a frame, even if nothing is drawn.
void UpdateScreenFade();

/// Colour that covers the screen now, ARGB.
u32 GetTeleportColour();

/// A pass that draws all fades.
void DrawScreenFadePass();
}
