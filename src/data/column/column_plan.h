#pragma once

// What has been built in the valley, and the fort at its end. Change what stands where in column_plan.cpp.

#include "data/level/plan.h"

#include <vector>

namespace Kovra
{
class Stream;

/// The fort's last.
std::vector<Piece> GetColumnPieces();
std::vector<PlanLamp> GetColumnLamps();
/// Falls into the fort's ravine are deadly, and open fires burn who climbs into them.
void WriteColumnHazards(Stream &file);
Span<const PlanThing> GetColumnThings();
Span<const PlanPickup> GetColumnPickups();

/// As many of the pieces stand in the valley.
u32 CountValleyPieces();
}
