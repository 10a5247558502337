#pragma once

// Friends in a co-op game: where they are, their names, and who has gone down, has died or is up again. A friend who
// needs help is shown wherever he is.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class ActorClient;

void RegisterTeamMates();
void ResetTeamMates();
/// Stops the sound that loops while a friend is down. The next update starts it again.
void SilenceTeamMates();
/// Returns an empty text for a player who isn't there.
const char16_t *GetPlayerName(EntityId player);
/// Call each frame. seconds: real time.
void UpdateTeamMates(const ActorClient &player, f32 seconds);
}
