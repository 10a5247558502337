#pragma once

// Walking and running. Feet aren't animated directly: they stay on the ground while the body moves over them, then
// swing to their next place. The legs follow.

#include "data/clips/clip.h"

namespace Kovra
{
struct Gait
{
    f32 mSpeed;           // metres per second: the same in the whole game
    f32 mCycle;           // seconds for two steps
    f32 mStands;          // fraction of the cycle during which a foot is on the ground
    f32 mStrike;          // where it touches down, in metres ahead
    f32 mToesUp, mHeelUp; // degrees, at touch-down and at lift-off
    f32 mLift, mKick;     // metres, in mid-swing and just after lift-off
    f32 mApart;
    f32 mDrop; // of the hips, at least, in metres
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

/// direction: degrees to the right of forwards. runsBack: also plays the legs backwards when moving sideways.
ClipPlan PlanGait(const BodyPlan &plan, GaitKind kind, f32 direction, const BodyStance &carriage,
                  bool runsBack = false);

/// Marks in the clip when each foot is on the ground, and where its steps are heard.
void MarkSteps(GaitKind kind, MadeClip &clip);

/// Returns the upper body's stance for a gait: the rifle's place, and how far the back is bent.
BodyStance GetCarriage(GaitKind kind);
}
