#pragma once

// Clips of the undead, who fight with their bare hands.

#include "data/clips/clip.h"

namespace Kovra
{
std::vector<MadeClip> MakeUndeadClips();
std::vector<MadeClip> MakeHeavyClips();
}
