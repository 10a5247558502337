#pragma once

// The weapons that the player can choose from, with their pictures. Shows for a moment whenever he chooses.

#include "core/types.h"

namespace Kovra
{
class ActorClient;

void RegisterWeaponWheel();

/// Call each frame. time: game time, in seconds.
void UpdateWeaponWheel(const ActorClient &character, f32 time);
/// Call for another character.
void ResetWeaponWheel();
}
