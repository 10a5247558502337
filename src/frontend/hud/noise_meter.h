#pragma once

#include "core/types.h"

namespace Kovra
{
class ActorClient;

/// Registers variables for pages, under "DV2.HUD.": how loud the player is, and how loud he may be before an enemy who
/// knows nothing of him hears him. Both in metres that a sound carries.
void RegisterNoiseVariables();
void ResetNoiseMeter();
/// Call each frame.
void UpdateNoiseMeter(const ActorClient &player, f32 time);
}
