#pragma once

// Waves of enemies, which a level announces to all players: what comes, how many of them are left, and when it is over.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class ActorClient;
struct EntityMessage;

void RegisterWaves();
void ResetWaves();
/// Call each frame.
void UpdateWaves(const ActorClient &player, f32 seconds);
/// Returns a negative number if unknown.
i32 GetEnemiesLeft();

// MessageId::WaveStarts and WaveEnds
void StartWaveHud(const EntityMessage &message);
void EndWaveHud();
}
