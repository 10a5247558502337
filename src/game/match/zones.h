#pragma once

// Domination: two teams fight over a few zones. A team that is alone in a zone for a while captures it and scores every
// second, until the zone is exhausted and becomes neutral again. A team that holds all zones long enough wins.
//
// Runs on the host. The other machines see who owns each zone (ControlledZoneClient::GetOwner).
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Seconds for which a team has to hold all zones to win.
inline constexpr f32 kTotalDominationTime = 20;

/// Call it when a match begins.
void OpenZones();
/// Call it each frame of a match. Does nothing in other modes.
void UpdateZones();
/// Returns true if a team has held all zones for long enough.
bool IsDominationTotal();
}
