#pragma once

#include "animation/animation_tree.h"

namespace Kovra
{
class CharacterAnimationController;
struct PoseClips;

/// Turns the upper body towards the character's aim, with clips held at the position of the right angle.
class AimRig
{
public:
    explicit AimRig(CharacterAnimationController &controller) : mController(controller) {}

    /// Adds the layers under the tree's root.
    void Init();
    void Shutdown();
    /// Once a frame, after the locomotion clips have been chosen. Without clips the character looks ahead.
    void UpdateAimRig(const PoseClips *clips, f32 dt);

private:
    struct Layer
    {
        u32 mNode = 0;
        u32 mPlayer = 0;
        NameHash mClip = 0;
    };

    void SetAimLayerClip(Layer &layer, NameHash clip);
    void SetAimLayer(const Layer &layer, f32 position, bool isActive, f32 dt);

    CharacterAnimationController &mController;
    Layer mYaw, mPitch, mSecondPitch;
    f32 mYawPosition = 0.5f, mPitchPosition = 0.5f; // 0 far right or down, 1 far left or up
};
}
