#pragma once

#include "data/level/plan.h"
#include "game/triggers/interaction_trigger.h"

#include <vector>

namespace Kovra
{
/// Writes a search trigger, where players hold a key for a while. text: the objective text of its prompt; with ".Deed"
/// appended, the text shown while he searches.
void WriteSearch(Stream &file, EntityId id, const PlanBox &place, const char *text, const SearchSettings &search,
                 const std::vector<EventLinkRef> &events, bool isEnabled = true);
}
