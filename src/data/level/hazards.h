#pragma once

#include "data/level/plan.h"

namespace Kovra
{
class Stream;

/// A damage type that kills without a last stand.
inline constexpr char kCrushing[] = "Crushing";

/// Burns characters who climb into a brazier, but not those beside it.
void WriteFlames(Stream &file, EntityId id, Span<const PlanLamp> lamps);

/// Kills everyone who falls into it, even if he slides down a slope and lands softly.
void WriteRavine(Stream &file, EntityId id, const PlanBox &depth);
}
