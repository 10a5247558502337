#pragma once

namespace Kovra
{
class Stream;
struct LevelPlan;

/// Writes the level's pickups.
void WritePickups(Stream &file, const LevelPlan &plan);
}
