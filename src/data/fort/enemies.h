#pragma once

#include "core/types.h"

namespace Kovra
{
/// The riflemen at the gate.
inline constexpr EntityId kGuardSquad = 2390;

class LinkSets;
class Stream;
struct EventLinkSet;

/// Who waits in the fort when the player arrives.
void WriteEnemies(Stream &file, LinkSets &links);
/// Whoever of them is still there falls.
void AddEndOfGarrison(EventLinkSet &links);
}
