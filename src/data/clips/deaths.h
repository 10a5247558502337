#pragma once

// How people die. Each clip shows the hit and the way down to where nothing holds the body any more. From there it
// falls by itself, so everybody comes to lie as the ground has him. The rest of the clip is for who has no ragdoll.

#include "data/clips/clip.h"

namespace Kovra
{
/// Their names begin with that of the figure. `still`: how he stands before.
void AddDeaths(const BodyPlan &plan, const std::string &figure, const BodyStance &still, std::vector<MadeClip> &clips);
}
