#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// As somebody stands or goes, but with a body on his left shoulder.
BodyStance Burden(BodyStance stance);

/// What two do together: one kills the other from behind, or carries him. Also getting to a mounted gun, and off it.
void AddPairMoves(const BodyPlan &plan, std::vector<MadeClip> &clips);
}
