#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// Adds clips for riders of a vehicle: sitting on the bench, dying there and getting off. Places are those of the
/// lorry.
void AddRidingMoves(const BodyPlan &plan, std::vector<MadeClip> &clips);
}
