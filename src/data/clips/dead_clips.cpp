#include "data/clips/dead_clips.h"

#include "animation/clip_tags.h"
#include "core/maths/scalar.h"
#include "data/clips/falls.h"
#include "data/clips/gait.h"
#include "data/clips/turns.h"

#include <cmath>

namespace Kovra
{
static BodyStance GetHunchedStance(f32 height, f32 apart)
{
    BodyStance stance = GetCarriage(GaitKind::LurchWalk);
    stance.mHips = {0.015f, height, -0.02f};
    stance.mHipsTurn = {-4, 4, 3};
    stance.mRibs.mRoll = -3;
    stance.mFeet[0] = {.mRight = -apart, .mForward = 0.09f, .mYaw = -14, .mKneeOut = 0.16f};
    stance.mFeet[1] = {.mRight = apart * 0.95f, .mForward = -0.1f, .mYaw = 20, .mKneeOut = 0.2f};
    return stance;
}

/// Sways as if it had forgotten how to stand, and jerks its head now and then.
static MadeClip MakeIdle(const BodyPlan &plan, const char *name, const BodyStance &still, f32 seconds)
{
    MadeClip clip = MakeClip(plan,
                             {.mName = name,
                              .mSeconds = seconds,
                              .mKeys = 15,
                              .mIsLoop = true,
                              .mStance = [&](f32 time)
                              {
                                  const f32 angle = 2 * kPi * time;
                                  BodyStance stance = still;
                                  stance.mHips.mRight += 0.022f * std::sin(angle);
                                  stance.mHips.mForward += 0.01f * std::sin(2 * angle + 1);
                                  stance.mHipsTurn.mRoll += 2.5f * std::sin(angle);
                                  stance.mRibs.mRoll -= 3 * std::sin(angle - 0.4f);
                                  stance.mChest.mPitch += 2.5f * std::sin(2 * angle);
                                  const f32 jerk = Pulse(time, 0.42f, 0.5f) - 0.6f * Pulse(time, 0.5f, 0.62f);
                                  stance.mLook.mYaw += 12 * std::sin(angle + 1) + 16 * jerk;
                                  stance.mLook.mRoll += 10 * jerk;
                                  stance.mJaw = 7 + 6 * std::sin(2 * angle + 2);
                                  for (u32 side = 0; side < 2; ++side)
                                  {
                                      stance.mArms[side].mForward +=
                                          4 * std::sin(angle + 1.3f * static_cast<f32>(side) - 0.8f);
                                      stance.mArms[side].mBend += 5 * std::sin(2 * angle + static_cast<f32>(side));
                                  }
                                  return stance;
                              }});
    clip.mMarks.push_back({ClipTag::LeftFootStands | ClipTag::RightFootStands, 0, 1});
    clip.mSounds = {{0.35f, "moan", ""}};
    return clip;
}

static MadeClip MakeGaitClip(const BodyPlan &plan, const char *name, GaitKind kind, f32 direction,
                             const BodyStance &carriage)
{
    ClipPlan gait = PlanGait(plan, kind, direction, carriage);
    gait.mName = name;
    MadeClip clip = MakeClip(plan, gait);
    MarkSteps(kind, clip);
    return clip;
}

static MadeClip MakeMove(const BodyPlan &plan, const char *name, f32 seconds, std::vector<KeyStance> keys,
                         std::vector<ClipMarkRow> marks, const Vector3 &way = {}, std::function<f32(f32)> travel = {})
{
    MadeClip clip = MakeClip(plan,
                             {.mName = name,
                              .mSeconds = seconds,
                              .mSpeed = way / seconds,
                              .mStance = [&](f32 time) { return FindBetween(keys, time); },
                              .mTravel = std::move(travel)});
    clip.mMarks = std::move(marks);
    return clip;
}

/// Slow wind-up, sudden blow, slow return.
static void AddBlows(const BodyPlan &plan, const BodyStance &still, std::vector<MadeClip> &clips)
{
    BodyStance back = still;
    back.mHips.mForward -= 0.06f;
    back.mBelly.mPitch += 8;
    back.mRibs = {2, 12, 0};
    back.mChest = {6, 14, 0};
    back.mArms[1] = {.mHold = 0, .mForward = 140, .mOut = 24, .mBend = 74, .mInwards = 10, .mCurl = 44};
    back.mArms[0] = {.mHold = 0, .mForward = 62, .mOut = 14, .mBend = 40, .mInwards = 20, .mCurl = 34};
    back.mJaw = 22;
    BodyStance blow = still;
    blow.mHips.mForward += 0.15f;
    blow.mHips.mUp -= 0.05f;
    blow.mFeet[1].mForward += 0.32f;
    blow.mFeet[1].mYaw = 8;
    blow.mBelly.mPitch = -14;
    blow.mRibs = {-16, -12, 0};
    blow.mChest = {-16, -14, 0};
    blow.mArms[1] = {.mHold = 0, .mForward = 62, .mOut = 4, .mBend = 22, .mInwards = 30, .mCurl = 50};
    blow.mJaw = 12;
    BodyStance through = blow; // end of the swing
    through.mHips.mForward += 0.05f;
    through.mHips.mUp -= 0.03f;
    through.mBelly.mPitch = -20;
    through.mRibs = {-22, -22, 0};
    through.mChest = {-22, -26, 0};
    through.mArms[1] = {.mHold = 0, .mForward = 14, .mOut = -8, .mBend = 30, .mInwards = 50, .mCurl = 50};
    clips.push_back(MakeMove(plan,
                             "undead_claw",
                             1.7f, // the next blow may begin 0.1 s earlier
                             {{0, still}, {0.245f, back}, {0.34f, blow, 0.5f}, {0.44f, through, -1}, {1, still}},
                             {{ClipTag::Strikes, 0.3f, 0.35f}}));
    clips.back().mSounds = {{0.2f, "growl", ""}, {0.3f, "swing", ""}};

    // A leap with both arms ahead.
    BodyStance crouched = still;
    crouched.mHips.mUp -= 0.26f;
    crouched.mHipsTurn.mPitch = -24;
    for (ArmStance &arm : crouched.mArms)
    {
        arm = {.mHold = 0, .mForward = -24, .mOut = 22, .mBend = 44, .mInwards = 10, .mCurl = 40};
    }
    BodyStance flying = still;
    flying.mHips.mUp += 0.14f;
    flying.mHipsTurn.mPitch = -46;
    flying.mFeet[0] = {.mRight = -0.11f, .mForward = -0.42f, .mUp = 0.26f, .mPitch = -52};
    flying.mFeet[1] = {.mRight = 0.11f, .mForward = -0.2f, .mUp = 0.34f, .mPitch = -40};
    flying.mLook.mPitch = 8;
    flying.mJaw = 26;
    for (ArmStance &arm : flying.mArms)
    {
        arm = {.mHold = 0, .mForward = 128, .mOut = 16, .mBend = 24, .mInwards = 10, .mCurl = 50};
    }
    BodyStance landed = blow;
    landed.mHips.mUp -= 0.12f;
    landed.mArms[0] = landed.mArms[1];
    for (const auto &[name, metres] : {std::pair("undead_lunge", 1.6f), std::pair("undead_leap", 4.2f)})
    {
        clips.push_back(
            MakeMove(plan,
                     name,
                     1,
                     {{0, still}, {0.26f, crouched}, {0.46f, flying, -0.6f}, {0.66f, landed, 0.7f}, {1, still}},
                     {{ClipTag::Strikes, 0.56f, 0.68f}, {ClipTag::FeetFree, 0.26f, 0.66f}},
                     {0, 0, metres},
                     [](f32 time) { return SmoothShare((time - 0.24f) / 0.44f); }));
        clips.back().mSounds = {{0.22f, "growl", ""}, {0.66f, "land", ""}};
    }
}

static void AddRising(const BodyPlan &plan, const BodyStance &still, std::vector<MadeClip> &clips)
{
    BodyStance lying = still;
    lying.mLying = 1;
    lying.mHips = {0, 0.13f, 0};
    lying.mHipsTurn = {-88, 0, 0};
    lying.mBelly = lying.mRibs = lying.mChest = {3, 0, 0};
    lying.mLook = {-70, 30, 0};
    lying.mLooseNeck = 0.7f;
    lying.mFeet[0] = {.mRight = -0.18f, .mForward = -0.88f, .mPitch = -122, .mYaw = -20, .mKneeOut = 0.5f};
    lying.mFeet[1] = {.mRight = 0.16f, .mForward = -0.86f, .mPitch = -122, .mYaw = 20, .mKneeOut = 0.5f};
    for (ArmStance &arm : lying.mArms)
    {
        arm = {.mHold = 0, .mForward = 4, .mOut = 100, .mBend = 72, .mInwards = -88, .mCurl = 30};
    }
    const auto lean = [&](BodyStance stance, f32 ahead)
    {
        for (u32 side = 0; side < 2; ++side)
        {
            const f32 right = side == 1 ? 0.24f : -0.24f;
            stance.mArms[side] = {.mHold = 0,
                                  .mBend = 30,
                                  .mReach = 1,
                                  .mSpot = {right, 0.06f, ahead},
                                  .mOnGround = 1,
                                  .mCurl = 10,
                                  .mWrist = 66};
        }
        return stance;
    };
    BodyStance pushing = lean(lying, 0.52f);
    pushing.mBelly = pushing.mRibs = {12, 0, 0};
    pushing.mChest = {10, 0, 0};
    pushing.mLooseNeck = 0;
    pushing.mLook = {-20, 0, 10};
    BodyStance onKnees = pushing;
    onKnees.mLying = 0;
    onKnees.mHips = {0, 0.46f, -0.06f};
    onKnees.mHipsTurn = {-66, 0, 0};
    onKnees.mFeet[0] = {.mRight = -0.14f, .mForward = -0.5f, .mPitch = -80, .mYaw = -8};
    onKnees.mFeet[1] = {.mRight = 0.14f, .mForward = -0.48f, .mPitch = -80, .mYaw = 8};
    BodyStance oneFoot = still;
    oneFoot.mHips = {0, 0.56f, -0.12f};
    oneFoot.mHipsTurn = {-34, 0, 4};
    oneFoot.mFeet[0] = {.mRight = -0.14f, .mForward = 0.16f, .mYaw = -10};
    oneFoot.mFeet[1] = {.mRight = 0.13f, .mForward = -0.46f, .mPitch = -72, .mYaw = 10};
    clips.push_back(MakeMove(plan,
                             "undead_get_up",
                             2.4f,
                             {{0, lying}, {0.18f, pushing}, {0.4f, onKnees}, {0.66f, oneFoot}, {1, still}},
                             {{ClipTag::FeetFree, 0, 0.6f}, {ClipTag::MoveMayEnd, 0.92f, 1}}));
    clips.back().mSounds = {{0.05f, "growl", ""}, {0.3f, "cloth", ""}};
}

/// Comes straight up out of the ground: first the hands, then the head, then out over the edge.
static void AddUnearthing(const BodyPlan &plan, const BodyStance &still, std::vector<MadeClip> &clips)
{
    const auto stretch = [&](f32 depth, f32 left, f32 right)
    {
        BodyStance stance = still;
        stance.mDepth = depth;
        stance.mArms[0] = {.mHold = 0, .mForward = left, .mOut = 10, .mBend = 20, .mInwards = 20, .mCurl = 30};
        stance.mArms[1] = {.mHold = 0, .mForward = right, .mOut = 10, .mBend = 30, .mInwards = 20, .mCurl = 50};
        return stance;
    };
    const auto lean = [&](f32 depth, f32 ahead)
    {
        BodyStance stance = still;
        stance.mDepth = depth;
        for (u32 side = 0; side < 2; ++side)
        {
            stance.mArms[side] = {.mHold = 0,
                                  .mBend = 50,
                                  .mReach = 1,
                                  .mSpot = {side == 1 ? 0.34f : -0.34f, depth + 0.08f, ahead},
                                  .mOnGround = 1,
                                  .mCurl = 14,
                                  .mWrist = 60};
        }
        return stance;
    };
    BodyStance shoulders = lean(1.15f, 0.4f);
    shoulders.mLook = {24, 12, 6};
    shoulders.mJaw = 26;
    BodyStance waist = lean(0.55f, 0.5f);
    waist.mHipsTurn.mPitch = -34;
    waist.mLook = {10, -10, -4};
    BodyStance oneFoot = still;
    oneFoot.mHips = {0, 0.56f, -0.05f};
    oneFoot.mHipsTurn = {-38, 0, 4};
    oneFoot.mFeet[0] = {.mRight = -0.15f, .mForward = 0.26f, .mYaw = -10};
    oneFoot.mFeet[1] = {.mRight = 0.13f, .mForward = -0.4f, .mPitch = -72, .mYaw = 10};
    clips.push_back(MakeMove(plan,
                             "undead_unearth",
                             4.6f,
                             {{0, stretch(2.2f, 170, 160)},
                              {0.14f, stretch(1.66f, 140, 168), -0.6f},
                              {0.26f, stretch(1.56f, 160, 135)},
                              {0.46f, shoulders},
                              {0.66f, waist},
                              {0.84f, oneFoot},
                              {1, still}},
                             {{ClipTag::FeetFree, 0, 0.86f}, {ClipTag::MoveMayEnd, 0.95f, 1}}));
    clips.back().mSounds = {{0.3f, "growl", ""}, {0.62f, "cloth", ""}, {0.8f, "moan", ""}};
}

static void AddReactions(const BodyPlan &plan, const BodyStance &still, std::vector<MadeClip> &clips)
{
    BodyStance alert = still;
    alert.mChest.mPitch += 12;
    alert.mRibs.mPitch += 8;
    alert.mLook = {6, 0, 0};
    alert.mJaw = 28;
    alert.mArms[0].mOut += 20;
    alert.mArms[1].mOut += 20;
    BodyStance left = still;
    left.mLook = {2, -62, 8};
    left.mChest.mYaw -= 14;
    BodyStance right = still;
    right.mLook = {2, 62, -8};
    right.mChest.mYaw += 14;
    clips.push_back(
        MakeMove(plan, "undead_alert", 1.2f, {{0, still}, {0.3f, alert, -1}, {0.6f, alert}, {1, still}}, {}));
    clips.back().mSounds = {{0.15f, "scream", ""}};
    clips.push_back(MakeMove(plan, "undead_look_round", 2, {{0, still}, {0.3f, left}, {0.7f, right}, {1, still}}, {}));

    // A suicide attacker lifts the keg overhead and waits.
    BodyStance up = alert;
    for (ArmStance &arm : up.mArms)
    {
        arm = {.mHold = 0, .mForward = 162, .mOut = 4, .mBend = 50, .mInwards = 30, .mCurl = 20};
    }
    clips.push_back(
        MakeMove(plan, "undead_suicide", 3, {{0, still}, {0.25f, up}, {1, up}}, {{ClipTag::ChargeLit, 0.3f, 1}}));
    clips.back().mSounds = {{0.1f, "scream", ""}, {0.3f, "fuse", ""}};
}

/// Small endless movements on top of other clips. They loop.
static void AddMoods(const BodyPlan &plan, const BodyStance &still, std::vector<MadeClip> &clips)
{
    const auto add = [&](const char *name, f32 seconds, auto move)
    {
        const auto keys = static_cast<u32>(12 * seconds);
        MadeClip clip = {
            .mName = name, .mKind = ClipKind::Added, .mSeconds = seconds, .mBelow = {FindPose(plan, still)}};
        for (u32 i = 0; i <= keys; ++i)
        {
            BodyStance stance = still;
            move(static_cast<f32>(i) / static_cast<f32>(keys), stance);
            clip.mPoses.push_back(FindPose(plan, stance));
        }
        clips.push_back(std::move(clip));
    };
    add("undead_calm",
        5,
        [](f32 time, BodyStance &stance)
        {
            const f32 angle = 2 * kPi * time;
            stance.mLook.mRoll += 7 * std::sin(angle);
            stance.mLook.mPitch -= 5 + 5 * std::sin(2 * angle + 1);
            stance.mRibs.mRoll += 1.5f * std::sin(angle + 0.7f);
        });
    add("undead_suspicious",
        4,
        [](f32 time, BodyStance &stance)
        {
            // Listens to one side, then to the other.
            const f32 side = Pulse(time, 0.05f, 0.45f) - Pulse(time, 0.55f, 0.95f);
            stance.mLook.mYaw += 24 * side;
            stance.mLook.mRoll -= 9 * side;
            stance.mChest.mYaw += 5 * side;
        });
    add("undead_startled",
        0.7f,
        [](f32 time, BodyStance &stance)
        {
            const f32 jerk = Pulse(time, 0, 0.7f);
            stance.mLook.mPitch += 16 * jerk;
            stance.mChest.mPitch += 7 * jerk;
            stance.mShoulders += 12 * jerk;
            stance.mJaw += 14 * jerk;
        });
    add("undead_fighting",
        2.4f,
        [](f32 time, BodyStance &stance)
        {
            const f32 breath = std::sin(4 * kPi * time);
            stance.mChest.mPitch += 2.5f * breath;
            stance.mShoulders += 5 + 5 * breath;
            stance.mJaw += 7 + 7 * breath;
            stance.mLook.mYaw += 9 * Pulse(time, 0.3f, 0.42f) - 7 * Pulse(time, 0.42f, 0.56f);
            stance.mLook.mRoll += 6 * Pulse(time, 0.36f, 0.6f);
        });
}

/// Clips for a tank's commander, who stands in the hatch with the feet kRim metres below its rim. The tank lifts him.
static void AddHatch(const BodyPlan &plan, const BodyStance &still, std::vector<MadeClip> &clips)
{
    constexpr f32 kRim = 1.16f;
    BodyStance looks = still;
    looks.mHips = {0, 0.93f, -0.03f};
    looks.mHipsTurn = {-4, 0, 0};
    for (u32 side = 0; side < 2; ++side)
    {
        looks.mFeet[side] = {.mRight = side ? 0.12f : -0.12f};
        looks.mArms[side] = {.mHold = 0,
                             .mForward = 50,
                             .mBend = 50,
                             .mReach = 1,
                             .mSpot = {side ? 0.3f : -0.3f, kRim + 0.03f, 0.26f},
                             .mOnGround = 1,
                             .mCurl = 50,
                             .mWrist = 30};
    }
    BodyStance waits = looks;
    waits.mHips = {0, 0.82f, -0.05f};
    waits.mHipsTurn.mPitch = -14;
    waits.mLook = {-30, 0, 6};
    for (ArmStance &arm : waits.mArms)
    {
        arm = {.mHold = 0, .mForward = 30, .mOut = 4, .mBend = 70, .mCurl = 50};
    }
    BodyStance dead = looks; // slumped over the rim
    dead.mHips = {0.04f, 0.94f, 0.06f};
    dead.mHipsTurn = {-30, 0, 4};
    dead.mBelly = dead.mRibs = dead.mChest = {-19, 3, 3};
    dead.mLooseNeck = 1;
    dead.mArms[0] = {.mHold = 0, .mForward = 96, .mOut = 14, .mBend = 12, .mCurl = 30};
    dead.mArms[1] = {.mHold = 0, .mForward = 84, .mOut = 6, .mBend = 22, .mCurl = 30};
    BodyStance struck = looks;
    struck.mChest.mPitch = 18;
    struck.mLook.mPitch = 34;
    struck.mArms[0] = struck.mArms[1] = {.mHold = 0, .mForward = 60, .mOut = 50, .mBend = 50, .mCurl = 20};
    clips.push_back(MakeIdle(plan, "undead_hatch_waits", waits, 4));
    clips.push_back(MakeMove(plan, "undead_hatch_rises", 0.9f, {{0, waits}, {0.7f, looks, 0.4f}, {1, looks}}, {}));
    // Searches one side, then the other.
    clips.push_back(MakeClip(plan,
                             {.mName = "undead_hatch_looks",
                              .mSeconds = 7,
                              .mKeys = 21,
                              .mIsLoop = true,
                              .mStance = [&](f32 time)
                              {
                                  BodyStance stance = looks;
                                  const f32 side = Pulse(time, 0.05f, 0.42f) - Pulse(time, 0.5f, 0.92f);
                                  stance.mLook.mYaw += 58 * side;
                                  stance.mLook.mPitch -= 4 * std::fabs(side);
                                  stance.mChest.mYaw += 16 * side;
                                  stance.mRibs.mYaw += 8 * side;
                                  stance.mJaw = 6 + 5 * std::sin(4 * kPi * time);
                                  return stance;
                              }}));
    clips.push_back(MakeMove(plan, "undead_hatch_ducks", 0.45f, {{0, looks}, {1, waits}}, {}));
    clips.push_back(MakeMove(
        plan, "undead_hatch_dies", 0.8f, {{0, looks}, {0.18f, struck, -0.6f}, {0.85f, dead, 0.7f}, {1, dead}}, {}));
    clips.push_back(
        MakeClip(plan, {.mName = "undead_hatch_dead", .mIsLoop = true, .mStance = [&](f32) { return dead; }}));
    for (size_t i = clips.size() - 6; i < clips.size(); ++i)
    {
        clips[i].mMarks = {{ClipTag::FeetFree, 0, 1}}; // the feet move with the tank
    }
}

/// Clips for the fingers alone, on top of other clips.
static void AddFists(const BodyPlan &plan, const BodyStance &still, std::vector<MadeClip> &clips)
{
    constexpr f32 kClenched = 38; // extra degrees
    for (u32 side = 0; side < 2; ++side)
    {
        BodyStance stance = still;
        stance.mArms[side].mCurl += kClenched;
        clips.push_back({.mName = side == 0 ? "undead_fist_left" : "undead_fist_right",
                         .mKind = ClipKind::Added,
                         .mPoses = {2, FindPose(plan, stance)},
                         .mBelow = {FindPose(plan, still)}});
    }
}

/// Some of the undead hold a tool in the right hand. Lays it on the ground if its far end would be below.
static void LiftTool(const BodyPlan &plan, BodyPose &pose)
{
    constexpr f32 kLength = 0.8f, kThick = 0.03f;
    const u32 hold = GetMirroredBone(kHold);
    const JointPlace hand = PlaceJoints(plan, pose).mJoints[hold];
    const Vector3 handle = RotateVector3ByQuaternion(hand.mTurn, {0, 0, 1});
    const Vector3 blade = RotateVector3ByQuaternion(hand.mTurn, Normalised(plan.GetOffset(hold)));
    const f32 steepest = ClampToUnit((-hand.mPlace.y - kThick) / kLength);
    if (handle.y <= steepest)
    {
        return;
    }
    const Vector3 level = Normalised({handle.x + 0.1f * blade.x, 0, handle.z + 0.1f * blade.z});
    const Vector3 lifted = level * std::sqrt(1 - steepest * steepest) + kWorldDown * steepest;
    const Quaternion lift = QuaternionFromVectors(handle, lifted);
    // The lower the tool, the flatter its blade lies.
    const Vector3 turned = RotateVector3ByQuaternion(lift, blade);
    const Vector3 side = Normalised(Cross3(lifted, kWorldDown));
    const Quaternion flat = QuaternionFromVectors(turned, Dot3(turned, side) < 0 ? -side : side);
    const Quaternion turn = SlerpQuaternion({}, flat, ClampToUnit(3 * (handle.y - steepest))) * lift;
    pose.mTurns[hold] = ConjugateQuaternion(hand.mTurn) * turn * hand.mTurn;
}

std::vector<MadeClip> MakeUndeadClips()
{
    const BodyPlan &plan = GetBodyPlan(Build::Undead);
    const BodyStance still = GetHunchedStance(0.9f, 0.12f);
    BodyStance reaching = GetCarriage(GaitKind::LurchRun);
    reaching.mArms[0].mForward = 68;
    reaching.mArms[1].mForward = 78;
    reaching.mJaw = 16;
    std::vector<MadeClip> clips;
    clips.push_back(MakeIdle(plan, "undead_idle", still, 4));
    clips.push_back(MakeGaitClip(plan, "undead_walk", GaitKind::LurchWalk, 0, GetCarriage(GaitKind::LurchWalk)));
    clips.push_back(MakeGaitClip(plan, "undead_walk_back", GaitKind::LurchWalk, 180, GetCarriage(GaitKind::LurchWalk)));
    clips.push_back(MakeGaitClip(plan, "undead_run", GaitKind::LurchRun, 0, reaching));
    // Climbers also crouch low on the ground, hands in front.
    const BodyStance low = GetCarriage(GaitKind::CreepWalk);
    BodyStance crouched = low;
    crouched.mHips = {0.01f, 0.72f, -0.08f};
    crouched.mHipsTurn = {-22, 4, 2};
    crouched.mFeet[0] = {.mRight = -0.17f, .mForward = 0.12f, .mYaw = -20, .mKneeOut = 0.4f};
    crouched.mFeet[1] = {.mRight = 0.16f, .mForward = -0.1f, .mYaw = 24, .mKneeOut = 0.4f};
    clips.push_back(MakeIdle(plan, "undead_low_idle", crouched, 3));
    clips.push_back(MakeGaitClip(plan, "undead_low_walk", GaitKind::CreepWalk, 0, low));
    clips.push_back(MakeGaitClip(plan, "undead_low_run", GaitKind::CreepRun, 0, low));
    AddTurns(plan, "undead", still, clips);
    AddBlows(plan, still, clips);
    AddRising(plan, still, clips);
    AddUnearthing(plan, still, clips);
    AddReactions(plan, still, clips);
    AddMoods(plan, still, clips);
    AddFists(plan, still, clips);
    AddHatch(plan, still, clips);
    AddFalls(plan, "undead", still, clips);
    for (MadeClip &clip : clips)
    {
        for (BodyPose &pose : clip.mPoses)
        {
            if (clip.mKind == ClipKind::Full)
            {
                LiftTool(plan, pose);
            }
        }
    }
    return clips;
}

/// Holds the gun under the arm, pointing where the character looks.
static BodyStance HoldGun(BodyStance stance, f32 pitch, f32 yaw)
{
    stance.mArms[0] = stance.mArms[1] = {};
    stance.mShouldersForward = 4;
    stance.mAtShoulder = 1;
    stance.mAim = {pitch, yaw, 0};
    stance.mRecoil = {0.13f, -0.4f, -0.26f};
    stance.mLeftGrip = {0, 0, 0.28f};
    const f32 bent = ClampValue(pitch, -60, 60) * 0.2f;
    const f32 turned = ClampValue(yaw, -80, 80) * 0.27f;
    for (Turn *turn : {&stance.mBelly, &stance.mRibs, &stance.mChest})
    {
        turn->mPitch += bent;
        turn->mYaw += turned + 5;
    }
    stance.mLook = {pitch * 0.9f, yaw, 4};
    return stance;
}

/// Holds the gun in both hands and looks ahead.
static BodyStance LowerGun(const BodyStance &stance)
{
    BodyStance result = HoldGun(stance, 0, 0);
    result.mAim.mPitch = -30;
    return result;
}

static void AddGunner(const BodyPlan &plan, const BodyStance &still, const BodyStance &carriage,
                      std::vector<MadeClip> &clips)
{
    clips.push_back(MakeIdle(plan, "heavy_idle_armed", HoldGun(still, 0, 0), 5));
    clips.push_back(MakeGaitClip(plan, "heavy_walk_armed", GaitKind::HeavyWalk, 0, HoldGun(carriage, 0, 0)));
    const BodyPose ahead = FindPose(plan, HoldGun(still, 0, 0));
    for (const bool isPitch : {true, false})
    {
        constexpr u32 kPoses = 13;
        MadeClip clip = {
            .mName = isPitch ? "heavy_aim_pitch" : "heavy_aim_yaw", .mKind = ClipKind::Added, .mBelow = {ahead}};
        for (u32 i = 0; i < kPoses; ++i)
        {
            const f32 angle = 180 * static_cast<f32>(i) / (kPoses - 1) - 90;
            clip.mPoses.push_back(
                FindPose(plan, isPitch ? HoldGun(still, angle, 0) : HoldGun(still, 0, -angle), &clip.mFaults));
        }
        clips.push_back(std::move(clip));
    }
    constexpr u32 kPoses = 10;
    MadeClip fire = {.mName = "heavy_fire", .mKind = ClipKind::Added, .mSeconds = 0.3f, .mBelow = {ahead}};
    for (u32 i = 0; i < kPoses; ++i)
    {
        const f32 time = static_cast<f32>(i) / (kPoses - 1);
        const f32 kick = time < 0.12f ? time / 0.12f : std::exp(-5 * (time - 0.12f)) * (1 - time);
        BodyStance stance = HoldGun(still, 2.5f * kick, 0);
        stance.mRecoil.mForward -= 0.035f * kick;
        stance.mChest.mPitch += 2 * kick;
        fire.mPoses.push_back(FindPose(plan, stance));
    }
    clips.push_back(std::move(fire));
}

std::vector<MadeClip> MakeHeavyClips()
{
    const BodyPlan &plan = GetBodyPlan(Build::Heavy);
    BodyStance still = GetHunchedStance(1.03f, 0.17f);
    for (ArmStance &arm : still.mArms)
    {
        arm.mOut += 12;
    }
    BodyStance carriage = GetCarriage(GaitKind::HeavyWalk);
    carriage.mArms[0].mOut = carriage.mArms[1].mOut = 26;
    std::vector<MadeClip> clips;
    clips.push_back(MakeIdle(plan, "heavy_idle", LowerGun(still), 5));
    clips.push_back(MakeGaitClip(plan, "heavy_walk", GaitKind::HeavyWalk, 0, LowerGun(carriage)));
    clips.push_back(MakeGaitClip(plan, "heavy_walk_back", GaitKind::HeavyWalk, 180, carriage));
    AddTurns(plan, "heavy", still, clips);
    AddGunner(plan, still, carriage, clips);

    BodyStance up = still;
    up.mHips.mForward -= 0.08f;
    up.mBelly.mPitch += 14;
    up.mRibs.mPitch += 16;
    up.mChest.mPitch += 16;
    BodyStance down = still;
    down.mHips = {0, 0.84f, 0.18f};
    down.mHipsTurn.mPitch = -18;
    down.mFeet[0].mForward += 0.34f;
    down.mBelly.mPitch -= 8;
    for (u32 side = 0; side < 2; ++side)
    {
        up.mArms[side] = {.mHold = 0, .mForward = 172, .mOut = 10, .mBend = 46, .mInwards = 20, .mCurl = 70};
        down.mArms[side] = {.mHold = 0, .mForward = 52, .mOut = 6, .mBend = 16, .mInwards = 26, .mCurl = 70};
    }
    clips.push_back(MakeMove(plan,
                             "heavy_slam",
                             1.5f,
                             {{0, still}, {0.38f, up}, {0.52f, down, 1}, {0.64f, down}, {1, still}},
                             {{ClipTag::Strikes, 0.46f, 0.54f}}));
    clips.back().mSounds = {{0.2f, "growl", ""}, {0.46f, "swing", ""}, {0.52f, "slam", ""}};
    AddFalls(plan, "heavy", still, clips);
    return clips;
}
}
