#pragma once

// Poses of characters whom a bullet kills, for machines that show its path a moment later, when their own poses have
// changed. The record holds what their animation plays, as that takes less room than the pose itself.

#include "core/text/name_hash.h"

namespace Kovra
{
class ActorClient;
class BitReader;
class BitWriter;

struct BulletCamAnimState
{
    static constexpr u32 kMostNodes = 48;

    /// A node of an animation tree. The children of a blend node follow it.
    struct Node
    {
        u32 mFlags = 0, mPriority = 0; // AnimationNode
        bool mIsBlend = false;
        u32 mChildCount = 0;

        NameHash mClip = 0;
        f32 mDuration = 1; // seconds
        f32 mPosition = 0; // 0 to 1
        bool mIsPlaying = false, mIsPaused = false, mIsLooping = false;

        // Blended over its earlier siblings.
        f32 mWeight = 1;
        u32 mLinkFlags = 0; // AnimationWeightModifier
    };

    u32 mStance = 0, mSpeed = 0, mAim = 0; // PoseStance, PoseSpeed, PoseAim
    u32 mNodeCount = 0;                    // 0: no pose
    Node mNodes[kMostNodes];
};

/// Stores no pose if it is made of too many nodes.
void CaptureBulletCamAnimState(BulletCamAnimState &outState, const ActorClient &character);
void WriteBulletCamAnimState(BitWriter &writer, const BulletCamAnimState &state);
/// Returns false if the data is damaged.
[[nodiscard]] bool ReadBulletCamAnimState(BitReader &reader, BulletCamAnimState &outState);

/// The character keeps this pose until it is released.
void ApplyBulletCamAnimState(const BulletCamAnimState &state, const ActorClient &character);
void ReleaseBulletCamAnimState(const ActorClient &character);
}
