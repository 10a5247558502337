#pragma once

// The buildings in the valley, and the fort at its end. To change what stands where, edit column_plan.cpp.

#include "data/level/plan.h"

#include <vector>

namespace Kovra
{
class Stream;

/// The fort's pieces come last.
std::vector<Piece> GetColumnPieces();
std::vector<PlanLamp> GetColumnLamps();
/// Makes falls into the fort's ravine deadly, and burns players who climb into open fires.
void WriteColumnHazards(Stream &file);
Span<const PlanThing> GetColumnThings();
Span<const PlanPickup> GetColumnPickups();

/// Returns the number of pieces that belong to the valley.
u32 CountValleyPieces();
}
