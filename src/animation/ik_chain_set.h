#pragma once

// Definitions of IK chains from data. A named set holds those of one kind of skeleton.

#include "animation/ik_chain.h"

namespace Kovra
{
class Stream;

struct IkChainDefinition
{
    /// Values are stored.
    enum class Type : u32
    {
        Ground,
        Locator,
        Dangling,
    };
    enum Flag : u32
    {
        MovesRoot = 0x1,
        LimitsSpeed = 0x2,
        LimitsTurn = 0x4,
        HasFollowers = 0x8, // set by the writer
    };

    static constexpr u32 kMostBones = IkChain::kMostBones;

    Type mType = Type::Ground;
    u32 mFlags = LimitsSpeed | LimitsTurn;
    NameHash mNameKey = 0; // of the chain in its rig
    u32 mBoneCount = 0;
    i32 mBones[kMostBones];
    i32 mFollowers[kMostBones]; // kNoBone: none

    f32 mMaxSpeed = 2;
    f32 mMaxTurnRate = kPi;
    f32 mFadeStart = 15, mFadeEnd = 30;
    f32 mReferenceFov = 46.7f; // degrees
    f32 mReachMargin = 0.05f;
    f32 mMaxTargetOffset = 0.5f;

    // Ground
    Vector3 mAxis{0, 1, 0};
    u32 mHoldBits = 0; // ClipTag

    // Locator
    NameHash mLocator = 0;
    bool mAlignsRotation = false;

    // Dangling
    f32 mInertia = 0.5f, mDamping = 0.65f, mSag = 0.01f, mStiffness = 0.2f, mParentFollow = 0.5f;
    f32 mCollisionRadius = 0.05f;
    bool mCollides = false;
};

struct IkChainSet
{
    DynamicString mName;
    u32 mKeptWord = 0;
    DynamicArray<IkChainDefinition> mDefinitions;
};

/// Names for a person's chains, shared by the data builder and the rig.
namespace IkChainName
{
inline constexpr const char *kPersonSet = "Person";
inline constexpr const char *kRightLeg = "RightLeg";
inline constexpr const char *kLeftLeg = "LeftLeg";
inline constexpr const char *kRightArm = "RightArm";
inline constexpr const char *kLeftArm = "LeftArm";
}

/// Writes the "IKTM" chunk.
void WriteIkChainSet(Stream &stream, const IkChainSet &set);

/// A step of start-up.
void RegisterIkChainSets();
/// A step of shut-down.
void DestroyAllIkChainSets();

/// Returns null if there is none. Thread-safe.
const IkChainSet *FindIkChainSet(NameHash name);

/// Returns null if the definition has no bones, or bones that the skeleton lacks.
IkChain *CreateIkChain(const IkChainDefinition &definition, const Skeleton &skeleton);
/// Creates all chains of the set that fit the skeleton.
void BuildIkRig(const IkChainSet &set, const Skeleton &skeleton, IkRig &rig);
}
