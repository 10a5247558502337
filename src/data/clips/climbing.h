#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// Adds clips for vaulting and climbing walls, falling and landing, being downed and being helped up. For characters
/// with a rifle.
void AddGroundMoves(const BodyPlan &plan, std::vector<MadeClip> &clips);
}
