#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// On the spot, by 45, 90 and 180 degrees to each side. Their names begin with that of the figure.
void AddTurns(const BodyPlan &plan, const std::string &figure, const BodyStance &ready, std::vector<MadeClip> &clips);
}
