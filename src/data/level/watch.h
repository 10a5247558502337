#pragma once

#include "data/level/plan.h"

namespace Kovra
{
class LinkSets;
struct EventLinkSet;

/// Once it is activated it tells when one of the dead comes to these places, and when nobody is left there.
void WriteWatch(Stream &file, LinkSets &links, EntityId id, Span<const PlanBox> places, EventLinkSet &&comes,
                EventLinkSet &&goes);
}
