#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
class Stream;

/// As the game reads it. Bones that hardly move have one key, and keys between which the way is even are left out.
void WriteClip(Stream &file, const BodyPlan &plan, const MadeClip &clip);
}
