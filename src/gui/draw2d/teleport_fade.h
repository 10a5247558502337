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

/// A step of start-up, of each load and of each reset of a level: no colour, no players.
void ResetScreenFade();

/// Ignored while another one goes on. Handler of the message.
bool HandleTeleportMessage(const EntityMessage &message);
bool StartTeleportFade(const TeleportPayload &request);

/// Who is moved: the first two players.
void SetFadeEntity(u32 player, EntityId entity);

/// How they are moved. Its owner sets it.
using FadePlacer = void (*)(EntityId entity, const Vector3 &position, const Quaternion &rotation);
void SetFadePlacer(FadePlacer placer);

/// Once a frame, also without a picture.
void UpdateScreenFade();

/// What covers the screen now, ARGB.
u32 GetTeleportColour();

/// A pass, of all fades.
void DrawScreenFadePass();
}
