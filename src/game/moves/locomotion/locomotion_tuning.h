#pragma once

#include "core/maths/bounds.h"

namespace Kovra
{
struct BlueprintAttributeData;
template <class T>
class DynamicArray;

/// How far characters look around for what they can climb, hide behind and lie on. Metres; angles as their cosines or
/// sines. The values here are the defaults. locomotion_tuning.cpp lists their attributes.
struct LocomotionTuning
{
    f32 mProbeSkin = 0.1f; // margin of every probe
    f32 mWallAheadHeight = 0.5f, mWallAheadWidth = 0.1f;
    f32 mWallReachExtra = 0.25f;
    f32 mWallProbeDistance = 0.75f; // where a wall ahead begins to count
    f32 mClimbHeightLow = 2, mClimbHeightHigh = 2.5f;

    f32 mVaultHeight = 1;
    f32 mVaultBackProbe = 0.3f;
    f32 mVaultDepth = 0.5f;                             // room behind the front of an obstacle
    f32 mLedgeDepth = 0.75f, mLedgeProbeOffset = 0.25f; // to his right, where the rifle is
    f32 mMantleDepth = 1, mMantleWidth = 1;

    f32 mCoverProbeLengthSide = 1.5f, mCoverProbeLengthFront = 1;
    f32 mPullAwayTime = 0.5f; // seconds
    f32 mCoverDepth = 0.56f;  // from the wall to the character
    f32 mEmergeStep = 0.34f, mEmergeSideStepRight = 0.3f, mEmergeSideStepLeft = 0.3f;
    f32 mCharacterHeight = 1; // crouched behind cover
    f32 mCoverSideReach = 1;
    f32 mFacingCosReprobe = 0.984808f;
    f32 mCoverSlopeSin = 0.0871557f;
    f32 mCornerNormalCos = -0.258819f;
    f32 mInputCos45 = 0.707107f; // of slopes
    f32 mCoverFanHalfAngleCos = -1;
    i32 mCoverFanCount = 8;
    f32 mInputForwardCos = 0.866025f;
    f32 mFacingLimitRight = 0.866025f, mFacingLimitLeft = 0.866025f;
    f32 mFacingLimitRightEmerging = 0.866025f, mFacingLimitLeftEmerging = 0.866025f;

    f32 mStandBoxHeight = 1.8f, mStandBoxTop = 1.4f;
    f32 mProneGroundReach = 1, mProneBoxLength = 2.1f;
    f32 mProneProbeFront = 0.9f, mProneProbeBack = 1; // from his middle: so far he needs ground
    f32 mSprintProbeDistance = 2.5f;

    f32 mMountReach = 2.5f, mMountAngleCos = 0.866025f, mMountFacingCos = 0.92388f;
    f32 mStealthKillReach = 1.5f;
    f32 mStealthKillConeCosA = 0.707107f, mStealthKillConeCosB = 0.707107f, mStealthKillConeCos = 0.707107f;
    f32 mCharacterBodyAngle = 0.33f * 1.5707963f; // radians

    Bounds mCrouchBox = {{-0.3f, 0.45f}, {-1, 0}, {-0.375f, 0.5f}};
};
extern LocomotionTuning gLocomotionTuning;

/// Call it when a level begins. Reads the data only once, unless `force`d.
void LoadLocomotionTuning(bool force);
/// Lists the values as attributes of the blueprint that LoadLocomotionTuning reads.
void DescribeLocomotionTuning(const LocomotionTuning &tuning, DynamicArray<BlueprintAttributeData> &outAttributes);
inline constexpr u32 kLocomotionTuningCategory = 0x43563E73;
inline constexpr u32 kLocomotionTuningName = 0x090A20D2;
}
