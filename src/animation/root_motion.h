#pragma once

// The root motion of a model's clips in this frame. The code that moves the model multiplies it by its time step.

#include "animation/animation_tree.h"

namespace Kovra
{
// Return false and write nothing if no clip has root motion.
bool GetRootVelocity(AnimationTree &tree, Vector3 &outVelocity);                   // metres a second
bool GetRootAngularVelocity(AnimationTree &tree, Vector3 &outAxis, f32 &outSpeed); // radians a second
}
