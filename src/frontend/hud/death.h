#pragma once

// What follows the death of a lone player: he sees himself fall, the picture fades, and a page offers to go back to the
// last checkpoint or to leave.

namespace Kovra
{
class ActorClient;

/// character: null when there is none, or none any more.
void UpdateDeath(const ActorClient *character);
void ResetDeath();

void RegisterDeathNames();
}
