#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// Adds clips for turning on the spot by 45, 90 and 180 degrees to each side. Clip names begin with that of the figure.
void AddTurns(const BodyPlan &plan, const std::string &figure, const BodyStance &ready, std::vector<MadeClip> &clips);
}
