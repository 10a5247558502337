#pragma once

// Animates models. A model has a tree of nodes (animation_tree.h) that play clips (animation_clip.h) into a pose
// (pose.h) of its skeleton (skeleton.h). None of this needs a renderer.
//
// character/ adds what people need: stances, actions, hits, aiming.

namespace Kovra
{
/// A step of start-up: registers the chunk readers.
void StartAnimation();
/// Clears the cached choices by tags. A step of unloading a level.
void ResetAnimationForLevel();
/// Once a frame, after the camera has moved.
void UpdateAnimation();
/// A step of shut-down. Nothing may be animated any more.
void StopAnimation();
}
