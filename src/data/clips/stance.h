#pragma once

// How somebody stands, in the words of an animator: where his feet are, how his trunk is turned, where he holds his
// rifle. FindPose finds the turns of all bones for it. A stance is made of numbers only, so the way from one to the
// next is their mix, and a foot that stands in both stays where it is.
//
// Angles are in degrees: pitch lifts what points ahead and leans the trunk back, yaw turns to the right, roll leans to
// the right. Places are metres to the right, up and forward.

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

/// On the ground, or above it. Pitched up it stands on the heel, pitched down on the ball.
struct FootStance
{
    f32 mRight = 0, mForward = 0; // of the ankle, while the foot is flat
    f32 mUp = 0;                  // above the ground
    f32 mPitch = 0;
    f32 mYaw = 0;
    f32 mKneeOut = 0.12f; // where the knee points: so much outwards for one ahead
};

struct ArmStance
{
    f32 mHold = 1;     // 1: the hand is on the rifle
    f32 mForward = 10; // of the upper arm; hanging down is 0
    f32 mOut = 12;
    f32 mBend = 25;    // of the elbow
    f32 mInwards = 20; // how far the forearm bends across the body instead of ahead
    f32 mReach = 0;    // 1: the wrist is at mSpot instead
    Spot mSpot;        // as if the chest stood upright; with mOnGround against the ground
    f32 mOnGround = 0;
    f32 mCurl = 35; // fingers
    f32 mWrist = 0; // bent towards its back
};

struct BodyStance
{
    Spot mHips = {0, 0.95f, 0};
    Turn mHipsTurn;
    Turn mBelly, mRibs, mChest;
    Turn mLook; // of the face, against the ground
    FootStance mFeet[2] = {{.mRight = -0.1f, .mYaw = -8}, {.mRight = 0.1f, .mYaw = 8}}; // left, right
    ArmStance mArms[2];
    Spot mRifle = {0.055f, 1.205f, 0.33f}; // its grip, as if the chest stood upright
    Turn mRifleTurn = {-34, -36, -10};
    f32 mAtShoulder = 0;             // 1: its butt is in the shoulder instead, and it points where mAim says
    Turn mAim;                       // against the ground
    Spot mRecoil;                    // of the rifle, along its own axes
    Spot mLeftGrip = {0, 0, 0.215f}; // on the rifle
    f32 mShoulders = 0;              // raised, in degrees
    f32 mShouldersForward = 0;
    f32 mJaw = 0;
    f32 mLooseNeck = 0; // 1: the head goes with the trunk
    f32 mLying = 0;     // 1: the coat lies along the body
    f32 mDepth = 0;     // metres that he and what he stands on are sunk in the ground
};

BodyStance MixStances(const BodyStance &a, const BodyStance &b, f32 share);

/// The same stance so many metres further up and forward.
BodyStance Shifted(BodyStance stance, f32 up, f32 forward);

/// What couldn't be had, for tests and for who looks for a better stance.
struct PoseFaults
{
    f32 mLegMissing = 0; // metres
    f32 mArmMissing = 0;
    f32 mWrist = 0; // degrees, the more bent one
};

/// The hand that carries it leads the rifle, which hangs on this place in the game.
struct RifleGrip
{
    Vector3 mPlace; // in the axes of the right hand's Hold bone
    Quaternion mTurn;
};
const RifleGrip &GetRifleGrip();

BodyPose FindPose(const BodyPlan &plan, const BodyStance &stance, PoseFaults *outFaults = nullptr);

/// Where the rifle is, when the right hand has it.
JointPlace FindRifle(const PosedBody &body);

/// What the long coat does while somebody moves so. A loop is run a few times, so that it closes.
void MoveCoat(const BodyPlan &plan, Span<BodyPose> poses, Span<const f32> lying, f32 seconds, const Vector3 &speed,
              bool isLoop);

Quaternion MakeTurn(const Turn &turn);
}
