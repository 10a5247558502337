#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// Adds clips for standing behind walls, and for leaning out of cover and back.
void AddCoverMoves(const BodyPlan &plan, std::vector<MadeClip> &clips);
}
