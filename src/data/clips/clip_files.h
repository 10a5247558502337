#pragma once

#include "data/clips/clip.h"

namespace Kovra
{
class Stream;

/// Writes a clip in the game's format. Bones that hardly move get a single key, and keys that interpolation can replace
/// are left out.
void WriteClip(Stream &file, const BodyPlan &plan, const MadeClip &clip);
}
