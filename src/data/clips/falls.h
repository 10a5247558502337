#pragma once

// Flinches and deaths, for anybody.

#include "data/clips/clip.h"

namespace Kovra
{
/// Their names begin with that of the figure. `stance`: how he stands before.
void AddFalls(const BodyPlan &plan, const std::string &figure, const BodyStance &stance, std::vector<MadeClip> &clips);
}
