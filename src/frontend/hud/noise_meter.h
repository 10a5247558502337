#pragma once

#include "core/types.h"

namespace Kovra
{
class ActorClient;

/// For pages: how loud the player is, and how loud he may be before an enemy who knows nothing of him hears him. In
/// metres that a sound carries, under "DV2.HUD.".
void RegisterNoiseVariables();
void ResetNoiseMeter();
/// Each frame.
void UpdateNoiseMeter(const ActorClient &player, f32 time);
}
