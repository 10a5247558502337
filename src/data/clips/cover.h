#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// Behind walls, out of cover and back.
void AddCoverMoves(const BodyPlan &plan, std::vector<MadeClip> &clips);
}
