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

/// A moment of standing about, time 0 to 1: breathing twice, and weight from foot to foot once. amount: how much he
/// moves.
BodyStance Breathe(BodyStance stance, f32 time, f32 amount);

std::vector<MadeClip> MakeSoldierClips();
/// How he stands and goes with a pistol, under the same names but for "pistol" in front.
std::vector<MadeClip> MakePistolClips();
}
