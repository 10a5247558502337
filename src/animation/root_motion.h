#pragma once

// What the clips of a model want its root to do in this frame. Whoever moves the model multiplies by its time step.

#include "animation/animation_tree.h"

namespace Kovra
{
class ModelInstance;

// As the tree has it now. False, and nothing is written, when no clip tells.
bool GetRootMotionTransform(AnimationTree &tree, BoneTransform &outTransform);
bool GetRootVelocity(AnimationTree &tree, Vector3 &outVelocity);                   // metres a second
bool GetRootAngularVelocity(AnimationTree &tree, Vector3 &outAxis, f32 &outSpeed); // radians a second

/// In the directions that the root has in its clip at the moment. 0 without any.
Vector3 GetRootVelocityInRootFrame(AnimationTree &tree);
/// Returns the speed.
f32 GetRootAngularVelocityInRootFrame(AnimationTree &tree, Vector3 &outAxis);

/// The same for a clip that nobody plays: at a part of its length. False without a root track.
bool GetClipRootRates(const AnimationClip &clip, const Skeleton *skeleton, f32 time, Vector3 &outVelocity,
                      Vector3 &outAxis, f32 &outSpeed);

/// How fast a place on the model moves through the world, clips and root together. False when there is none.
bool PredictLocatorVelocity(const ModelInstance &model, NameHash locator, Vector3 &outVelocity);
}
