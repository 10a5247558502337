#pragma once

// Moves models. A model has a tree of nodes (animation_tree.h) that play clips (animation_clip.h) into a pose (pose.h)
// of its skeleton (skeleton.h). Neither needs a renderer.
//
// character/ has what makes a person out of that: stances, actions, hits, aim.

namespace Kovra
{
/// A step of start-up: the chunk readers.
void StartAnimation();
/// A level's data is going, and with it what was chosen from it by tags.
void ResetAnimationForLevel();
/// Once a frame, when the camera has moved.
void UpdateAnimation();
/// A step of shut-down, when nothing is animated any more.
void StopAnimation();
}
