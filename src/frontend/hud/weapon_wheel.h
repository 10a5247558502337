#pragma once

// The weapons that the player can choose from, with their pictures, for a moment whenever he does so.

#include "core/types.h"

namespace Kovra
{
class ActorClient;

void RegisterWeaponWheel();

/// Each frame. time: of the game, in seconds.
void UpdateWeaponWheel(const ActorClient &character, f32 time);
/// For another character.
void ResetWeaponWheel();
}
