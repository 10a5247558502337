#pragma once

// All that somebody with a rifle can do.

#include "data/clips/clip.h"

namespace Kovra
{
/// At ease, ready, at the shoulder.
Stance GetReadyStance();
Stance GetAimedStance(f32 pitch, f32 yaw);
Stance GetCrouchStance();
Stance GetProneStance();

std::vector<MadeClip> MakeSoldierClips();
}
