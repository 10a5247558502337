#pragma once

namespace Kovra
{
class Stream;
struct LevelPlan;

/// What one can take.
void WritePickups(Stream &file, const LevelPlan &plan);
}
