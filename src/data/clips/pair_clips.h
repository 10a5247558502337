#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// Changes a stance so that the character carries a body on the left shoulder.
BodyStance Burden(BodyStance stance);

/// Adds clips for two characters: killing from behind, and carrying. Also adds mounting and leaving a gun.
void AddPairMoves(const BodyPlan &plan, std::vector<MadeClip> &clips);
}
