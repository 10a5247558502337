#pragma once

// Death clips. Each shows the hit and the fall up to where nothing supports the body any more. From there the ragdoll
// takes over, so the body fits the ground. The rest of the clip is for characters without a ragdoll.

#include "data/clips/clip.h"

namespace Kovra
{
/// Clip names begin with that of the figure. `still`: the stance before the hit.
void AddDeaths(const BodyPlan &plan, const std::string &figure, const BodyStance &still, std::vector<MadeClip> &clips);
}
