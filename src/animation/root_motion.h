#pragma once

// What the clips of a model want its root to do in this frame. Whoever moves the model multiplies by its time step.

#include "animation/animation_tree.h"

namespace Kovra
{
// As the tree has it now. False, and nothing is written, when no clip tells.
bool GetRootVelocity(AnimationTree &tree, Vector3 &outVelocity);                   // metres a second
bool GetRootAngularVelocity(AnimationTree &tree, Vector3 &outAxis, f32 &outSpeed); // radians a second
}
