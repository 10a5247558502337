#pragma once

// All clips of characters with a rifle.

#include "data/clips/clip.h"

namespace Kovra
{
/// Rifle at ease, ready, and at the shoulder.
BodyStance GetReadyStance();
BodyStance GetAimedStance(f32 pitch, f32 yaw);
BodyStance GetCrouchStance();
BodyStance GetProneStance();

/// Idle movement at a time from 0 to 1: two breaths, and one shift of weight from foot to foot. amount: strength of the
/// movement.
BodyStance Breathe(BodyStance stance, f32 time, f32 amount);

std::vector<MadeClip> MakeSoldierClips();
/// Standing and walking with a pistol. The names are the same with "pistol" in front.
std::vector<MadeClip> MakePistolClips();
}
