#pragma once

// Friends in a game for several: where they are and what they are called, and who has gone down, has died or is up
// again. A friend who needs help is shown wherever he lies.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class ActorClient;

void RegisterTeamMates();
void ResetTeamMates();
/// What is heard while a friend lies there ends. It goes on with the next update.
void SilenceTeamMates();
/// Empty for whoever isn't there.
const char16_t *GetPlayerName(EntityId player);
/// Each frame. seconds: of the clock.
void UpdateTeamMates(const ActorClient &player, f32 seconds);
}
