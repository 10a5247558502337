#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// On the bench of a vehicle: sitting there, dying there, and getting off it. Places are those of the lorry.
void AddRidingMoves(const BodyPlan &plan, std::vector<MadeClip> &clips);
}
