#pragma once

// A stance describes a character in an animator's terms: where the feet are, how the trunk is turned, where the rifle
// is held. FindPose computes the rotations of all bones. A stance consists of numbers only, so it can be interpolated,
// and a foot that stands in both stances stays in place.
//
// Angles are in degrees: pitch lifts what points forwards and leans the trunk back, yaw turns right, roll leans right.
// Places are in metres to the right, up and forward.

#include "data/people/body_pose.h"

namespace Kovra
{
struct Turn
{
    f32 mPitch = 0, mYaw = 0, mRoll = 0;
};

struct Spot
{
    f32 mRight = 0, mUp = 0, mForward = 0;
};

/// A foot on the ground or above it. Positive pitch puts it on the heel, negative pitch on the ball.
struct FootStance
{
    f32 mRight = 0, mForward = 0; // of the ankle, while the foot is flat
    f32 mUp = 0;                  // above the ground
    f32 mPitch = 0;
    f32 mYaw = 0;
    f32 mKneeOut = 0.12f; // outward part of the knee's direction, for a forward part of 1
};

struct ArmStance
{
    f32 mHold = 1;     // 1: the hand is on the rifle
    f32 mForward = 10; // of the upper arm; 0: hanging down
    f32 mOut = 12;
    f32 mBend = 25;    // of the elbow
    f32 mInwards = 20; // how far the forearm bends across the body instead of forwards
    f32 mReach = 0;    // 1: the wrist is at mSpot
    Spot mSpot;        // relative to an upright chest; with mOnGround, to the ground
    f32 mOnGround = 0;
    f32 mCurl = 35; // fingers
    f32 mWrist = 0; // bent towards the back of the hand
};

struct BodyStance
{
    Spot mHips = {0, 0.95f, 0};
    Turn mHipsTurn;
    Turn mBelly, mRibs, mChest;
    Turn mLook; // of the face, relative to the ground
    FootStance mFeet[2] = {{.mRight = -0.1f, .mYaw = -8}, {.mRight = 0.1f, .mYaw = 8}}; // left, right
    ArmStance mArms[2];
    Spot mRifle = {0.055f, 1.205f, 0.33f}; // its grip, relative to an upright chest
    Turn mRifleTurn = {-34, -36, -10};
    f32 mAtShoulder = 0;             // 1: the butt is at the shoulder, and mAim gives the direction
    Turn mAim;                       // relative to the ground
    Spot mRecoil;                    // of the rifle, along its own axes
    Spot mLeftGrip = {0, 0, 0.215f}; // on the rifle
    f32 mShoulders = 0;              // raised, in degrees
    f32 mShouldersForward = 0;
    f32 mJaw = 0;
    f32 mLooseNeck = 0; // 1: the head turns with the trunk
    f32 mLying = 0;     // 1: the coat lies along the body
    f32 mDepth = 0;     // metres that he and the ground below him are sunk
};

BodyStance MixStances(const BodyStance &a, const BodyStance &b, f32 share);

/// Returns the stance moved up and forward by this many metres.
BodyStance Shifted(BodyStance stance, f32 up, f32 forward);

/// How far a pose misses its stance. For tests, and for improving stances.
struct PoseFaults
{
    f32 mLegMissing = 0; // metres
    f32 mArmMissing = 0;
    f32 mWrist = 0; // degrees, of the wrist that is bent more
};

/// Place of the rifle in the right hand, which carries it in the game.
struct RifleGrip
{
    Vector3 mPlace; // in the axes of the right hand's Hold bone
    Quaternion mTurn;
};
const RifleGrip &GetRifleGrip();

BodyPose FindPose(const BodyPlan &plan, const BodyStance &stance, PoseFaults *outFaults = nullptr);

/// Returns the place of the rifle when it is in the right hand.
JointPlace FindRifle(const PosedBody &body);

/// Computes the long coat's movement during a clip. Loops are run several times so that they close.
void MoveCoat(const BodyPlan &plan, Span<BodyPose> poses, Span<const f32> lying, f32 seconds, const Vector3 &speed,
              bool isLoop);

Quaternion MakeTurn(const Turn &turn);
}
