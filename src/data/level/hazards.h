#pragma once

#include "data/level/plan.h"

namespace Kovra
{
class Stream;

/// A kind of damage after which nobody gets up again.
inline constexpr char kCrushing[] = "Crushing";

/// Only who climbs into a brazier is burnt, not who stands beside it.
void WriteFlames(Stream &file, EntityId id, Span<const PlanLamp> lamps);

/// Whoever falls into it is dead, even if he slides down a slope and lands softly.
void WriteRavine(Stream &file, EntityId id, const PlanBox &depth);
}
