#pragma once

// Walking and running. Feet are never animated: they stand on the ground while the body goes on over them, then swing
// to their next place. The legs follow.

#include "data/clips/clip.h"

namespace Kovra
{
struct Gait
{
    f32 mSpeed;           // metres per second: the same in the whole game
    f32 mCycle;           // seconds for two steps
    f32 mStands;          // share of the cycle that a foot stands
    f32 mStrike;          // metres ahead where it comes down
    f32 mToesUp, mHeelUp; // degrees, when it comes down and when it leaves
    f32 mLift, mKick;     // metres, in the middle of its way and right after the ground
    f32 mApart;
    f32 mDrop; // of the hips, at least
    f32 mBounce, mBounceShift;
    f32 mSway;
    f32 mHipYaw, mHipRoll;
    f32 mLean, mChestYaw;
    f32 mLimp = 0; // how much worse the right leg is
};

enum class GaitKind : u8
{
    Walk,
    Run,
    Sprint,
    CrouchWalk,
    LurchWalk,
    LurchRun,
    HeavyWalk,
    CreepWalk,
    CreepRun,
};
const Gait &GetGait(GaitKind kind);

/// direction: degrees to the right of ahead. runsBack: to the sides the legs go backwards, too.
ClipPlan PlanGait(const BodyPlan &plan, GaitKind kind, f32 direction, const BodyStance &carriage,
                  bool runsBack = false);

/// Says in the clip which foot stands when, and where it is heard.
void MarkSteps(GaitKind kind, MadeClip &clip);

/// How the body is held in a gait: where the rifle is, how far a back is bent.
BodyStance GetCarriage(GaitKind kind);
}
