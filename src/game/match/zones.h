#pragma once

// Domination: two teams fight over a few zones. Who stands in one alone for a while takes it, and it counts for his
// team every second, until it has nothing more to give; then it belongs to nobody again. Whoever holds all of them long
// enough has won.
//
// On the host; all others see whose each zone is (ControlledZoneClient::GetOwner).
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Seconds for which a team has to hold all of them.
inline constexpr f32 kTotalDominationTime = 20;

/// When a match begins.
void OpenZones();
/// Each frame of a match. Nothing in other modes.
void UpdateZones();
/// A team has held all of them for long enough.
bool IsDominationTotal();
}
