#pragma once

// Chains as data describes them: a named set holds those of one kind of skeleton.

#include "animation/ik_chain.h"

namespace Kovra
{
class Stream;

struct IkChainDefinition
{
    /// Stored numbers.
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
        HasFollowers = 0x8, // the writer sets it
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

/// Of a person. Those who build its data and its rig use the same names.
namespace IkChainName
{
inline constexpr const char *kPersonSet = "Person";
inline constexpr const char *kRightLeg = "RightLeg";
inline constexpr const char *kLeftLeg = "LeftLeg";
inline constexpr const char *kRightArm = "RightArm";
inline constexpr const char *kLeftArm = "LeftArm";
}

/// The "IKTM" chunk.
void WriteIkChainSet(Stream &stream, const IkChainSet &set);

/// A start-up step.
void RegisterIkChainSets();
/// A step of shut-down.
void DestroyAllIkChainSets();

/// Any thread. Null when there is none.
const IkChainSet *FindIkChainSet(NameHash name);

/// Null without bones, or for bones that the skeleton doesn't have.
IkChain *CreateIkChain(const IkChainDefinition &definition, const Skeleton &skeleton);
/// All chains of the set that fit.
void BuildIkRig(const IkChainSet &set, const Skeleton &skeleton, IkRig &rig);
}
