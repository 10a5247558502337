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

/// Ends the fade. A step of start-up, of each load and of each reset of a level.
void ResetScreenFade();

/// Message handler. Ignores the message while another fade is running.
bool HandleTeleportMessage(const EntityMessage &message);
bool StartTeleportFade(const TeleportPayload &request);

/// Function that moves the players who belong to a destination, 0 or 1. Its owner sets it.
using FadePlacer = void (*)(u32 destination, const Vector3 &position, const Quaternion &rotation);
void SetFadePlacer(FadePlacer placer);

/// Call it once a frame, even if nothing is drawn.
void UpdateScreenFade();

/// Colour that covers the screen now, ARGB.
u32 GetTeleportColour();

/// A pass that draws all fades.
void DrawScreenFadePass();
}
