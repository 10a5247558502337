#pragma once

// What the dead do with their bare hands.

#include "data/clips/clip.h"

namespace Kovra
{
std::vector<MadeClip> MakeUndeadClips();
std::vector<MadeClip> MakeHeavyClips();
}
