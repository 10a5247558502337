#pragma once

// Flinches and deaths for all figures.

#include "data/clips/clip.h"

namespace Kovra
{
/// Clip names begin with that of the figure. `stance`: the stance before the hit.
void AddFalls(const BodyPlan &plan, const std::string &figure, const BodyStance &stance, std::vector<MadeClip> &clips);
}
