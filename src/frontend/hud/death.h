#pragma once

// The death of a single player: he sees himself fall, the picture fades, and a page offers to go back to the last
// checkpoint or to leave.

namespace Kovra
{
class ActorClient;

/// character: null if there is none, or no longer.
void UpdateDeath(const ActorClient *character);
void ResetDeath();

void RegisterDeathNames();
}
