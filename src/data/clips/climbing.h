#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
/// Over and on to walls, falling and landing, going down and being helped up. For somebody with a rifle.
void AddGroundMoves(const BodyPlan &plan, std::vector<MadeClip> &clips);
}
