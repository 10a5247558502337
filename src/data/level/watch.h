#pragma once

#include "data/level/plan.h"

namespace Kovra
{
class LinkSets;
struct EventLinkSet;

/// Once activated, fires `comes` when the first of the undead enters these places, and `goes` when none is left there.
void WriteWatch(Stream &file, LinkSets &links, EntityId id, Span<const PlanBox> places, EventLinkSet &&comes,
                EventLinkSet &&goes);
}
