#pragma once

#include "data/level/plan.h"
#include "game/triggers/interaction_trigger.h"

#include <vector>

namespace Kovra
{
/// Somebody holds a key there for a while. text: the objective text that offers it; with ".Deed" what he does then.
void WriteSearch(Stream &file, EntityId id, const PlanBox &place, const char *text, const SearchSettings &search,
                 const std::vector<EventLinkRef> &events, bool isEnabled = true);
}
