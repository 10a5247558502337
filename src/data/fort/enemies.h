#pragma once

#include "core/types.h"

namespace Kovra
{
/// The riflemen at the gate.
inline constexpr EntityId kGuardSquad = 2390;

class LinkSets;
class Stream;
struct EventLinkSet;

/// Writes the enemies who are in the fort when the player arrives.
void WriteEnemies(Stream &file, LinkSets &links);
/// Kills those who are left.
void AddEndOfGarrison(EventLinkSet &links);
}
