#pragma once

// All that somebody with a rifle can do.

#include "data/clips/clip.h"

namespace Kovra
{
/// At ease, ready, at the shoulder.
BodyStance GetReadyStance();
BodyStance GetAimedStance(f32 pitch, f32 yaw);
BodyStance GetCrouchStance();
BodyStance GetProneStance();

std::vector<MadeClip> MakeSoldierClips();
/// How he stands and goes with a pistol, under the same names but for "pistol" in front.
std::vector<MadeClip> MakePistolClips();
}
