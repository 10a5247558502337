#include "data/clips/pair_clips.h"

#include "animation/clip_tags.h"
#include "data/clips/soldier_clips.h"

#include <cmath>

// Both stances of a pair are relative to the acting character, who stands at the origin and looks ahead. Only the
// victim of a kill has an origin of its own, kVictim ahead of that. people_pairs.png shows the pairs together.

namespace Kovra
{
namespace
{
constexpr f32 kVictim = 0.62f; // metres ahead of the killer
constexpr u32 kLeft = 0;
constexpr u32 kRight = 1;

ArmStance HandAt(f32 right, f32 up, f32 forward, f32 curl = 40)
{
    return {.mHold = 0,
            .mForward = 60,
            .mBend = 60,
            .mReach = 1,
            .mSpot = {right, up, forward},
            .mOnGround = 1,
            .mCurl = curl};
}

ArmStance Limp(f32 forward, f32 out, f32 bend)
{
    return {.mHold = 0, .mForward = forward, .mOut = out, .mBend = bend, .mInwards = 10, .mCurl = 30};
}

MadeClip MakePairClip(const BodyPlan &plan, const char *name, f32 seconds, const std::vector<KeyStance> &keys)
{
    MadeClip clip = MakeClip(
        plan, {.mName = name, .mSeconds = seconds, .mStance = [&](f32 time) { return FindBetween(keys, time); }});
    clip.mMarks = {{ClipTag::FeetFree, 0, 1}};
    return clip;
}

BodyStance Backwards(BodyStance stance, f32 forward)
{
    stance.mHips.mForward -= forward;
    for (u32 side = 0; side < 2; ++side)
    {
        stance.mFeet[side].mForward -= forward;
        stance.mArms[side].mSpot.mForward -= forward * stance.mArms[side].mOnGround;
    }
    return stance;
}
}

BodyStance Burden(BodyStance stance)
{
    stance.mAtShoulder = 0;
    stance.mChest.mRoll += 5;
    stance.mRibs.mRoll += 3;
    stance.mBelly.mPitch -= 4;
    stance.mLook.mRoll += 8;
    stance.mLook.mYaw += 6;
    // Around the thighs that hang down in front.
    stance.mArms[kLeft] = {.mHold = 0,
                           .mForward = 50,
                           .mBend = 80,
                           .mReach = 1,
                           .mSpot = {-0.05f, 1.18f, 0.36f},
                           .mCurl = 46,
                           .mWrist = -10};
    stance.mArms[kRight] = Limp(8, 16, 26);
    return stance;
}

/// A headlock, a jerk, and down to the ground.
static void AddKill(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    constexpr f32 kSeconds = 1.8f;
    const BodyStance ready = GetReadyStance();
    BodyStance near = ready;
    near.mHips = {0, 0.93f, 0.16f};
    near.mHipsTurn = {-4, 6, 0};
    near.mFeet[kLeft] = {.mRight = -0.13f, .mForward = 0.34f, .mYaw = -6};
    near.mFeet[kRight] = {.mRight = 0.16f, .mForward = -0.12f, .mPitch = -14, .mYaw = 24};
    near.mArms[kLeft] = HandAt(0.12f, 1.5f, 0.62f);
    near.mArms[kRight] = HandAt(0.13f, 1.68f, 0.52f, 20);
    BodyStance lock = near;
    lock.mHips = {0, 0.9f, 0.05f};
    lock.mHipsTurn = {8, 6, 0};
    lock.mArms[kLeft] = HandAt(0.14f, 1.44f, 0.46f, 60);
    lock.mArms[kRight] = HandAt(0.1f, 1.62f, 0.36f, 30);
    BodyStance jerk = lock;
    jerk.mChest.mYaw -= 16;
    jerk.mLook.mYaw -= 10;
    jerk.mArms[kRight] = HandAt(-0.06f, 1.6f, 0.44f, 30);
    BodyStance lower = near;
    lower.mHips = {0, 0.62f, 0.02f};
    lower.mHipsTurn = {-18, 4, 0};
    lower.mLook.mPitch = -34;
    lower.mFeet[kRight].mPitch = -40;
    lower.mArms[kLeft] = HandAt(-0.16f, 0.72f, 0.42f);
    lower.mArms[kRight] = HandAt(0.17f, 0.72f, 0.42f);
    MadeClip killer = MakePairClip(plan,
                                   "soldier_kill",
                                   kSeconds,
                                   {{0, ready},
                                    {0.15f, near, 0.4f},
                                    {0.28f, lock},
                                    {0.42f, lock},
                                    {0.47f, jerk, 0.8f},
                                    {0.72f, lower},
                                    {0.8f, lower},
                                    {1, ready}});
    killer.mMarks = {{ClipTag::Decided, 0.72f, 0.76f}, {ClipTag::NoFlinch, 0, 1}};
    killer.mSounds = {{0.14f, "cloth", ""}, {0.45f, "cloth", ""}};
    clips.push_back(std::move(killer));

    BodyStance seized = ready;
    seized.mHips = {0, 0.93f, kVictim - 0.06f};
    seized.mFeet[kLeft].mForward += kVictim;
    seized.mFeet[kRight].mForward += kVictim;
    seized.mRibs.mPitch += 5;
    seized.mChest.mPitch += 5;
    seized.mLook = {22, 0, 0};
    seized.mArms[kLeft] = HandAt(-0.1f, 1.46f, 0.76f);
    seized.mArms[kRight] = HandAt(0.12f, 1.42f, 0.8f);
    BodyStance standing = ready;
    standing.mHips.mForward += kVictim;
    standing.mFeet[kLeft].mForward += kVictim;
    standing.mFeet[kRight].mForward += kVictim;
    BodyStance struggling = seized;
    struggling.mHips = {0.02f, 0.88f, 0.44f};
    struggling.mHipsTurn = {12, 4, 4};
    struggling.mFeet[kLeft].mForward += 0.1f;
    struggling.mFeet[kLeft].mPitch = 16;
    struggling.mLook.mPitch = 34;
    struggling.mArms[kLeft] = HandAt(-0.02f, 1.42f, 0.62f, 60);
    struggling.mArms[kRight] = HandAt(0.16f, 1.42f, 0.64f, 60);
    BodyStance broken = struggling;
    broken.mLook = {10, -48, -20};
    broken.mArms[kLeft] = Limp(30, 24, 40);
    broken.mArms[kRight] = Limp(20, 24, 30);
    BodyStance sunk = broken;
    sunk.mLying = 1;
    sunk.mLooseNeck = 1;
    sunk.mHips = {0.02f, 0.2f, 0.62f};
    sunk.mHipsTurn = {38, 4, 4};
    sunk.mFeet[kLeft] = {.mRight = -0.16f, .mForward = 1.3f, .mPitch = 40, .mYaw = -20, .mKneeOut = 0.4f};
    sunk.mFeet[kRight] = {.mRight = 0.2f, .mForward = 1.1f, .mPitch = 24, .mYaw = 26, .mKneeOut = 0.6f};
    sunk.mArms[kLeft] = Limp(6, 30, 16);
    sunk.mArms[kRight] = Limp(2, 26, 12);
    std::vector<KeyStance> keys = {{0, standing},
                                   {0.15f, standing},
                                   {0.2f, seized, -0.6f},
                                   {0.28f, struggling},
                                   {0.42f, struggling},
                                   {0.48f, broken, -0.6f},
                                   {0.72f, sunk, 0.3f},
                                   {1, sunk}};
    for (KeyStance &key : keys)
    {
        key.mStance = Backwards(key.mStance, kVictim);
    }
    clips.push_back(MakePairClip(plan, "body_killed", kSeconds, keys));
    clips.back().mSounds = {{0.2f, "pain", ""}, {0.7f, "body_falls", ""}};
}

/// Hangs over the left shoulder, head behind.
static BodyStance GetCarriedStance()
{
    BodyStance stance;
    stance.mLying = 1;
    stance.mHips = {-0.23f, 1.48f, 0.2f};
    stance.mHipsTurn = {-104, 180, 0};
    stance.mBelly = {-16, 0, 0};
    stance.mRibs = {-18, 0, 0};
    stance.mChest = {-14, 0, 0};
    stance.mLooseNeck = 1;
    stance.mFeet[kLeft] = {
        .mRight = -0.11f, .mForward = 0.42f, .mUp = 0.64f, .mPitch = -70, .mYaw = 180, .mKneeOut = 0};
    stance.mFeet[kRight] = {
        .mRight = -0.25f, .mForward = 0.38f, .mUp = 0.68f, .mPitch = -74, .mYaw = 180, .mKneeOut = 0};
    stance.mArms[kLeft] = Limp(150, 10, 14);
    stance.mArms[kRight] = Limp(158, 14, 20);
    return stance;
}

static void AddCarrying(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    const BodyStance carries = Burden(ready);
    BodyStance kneels = GetCrouchStance();
    kneels.mHips = {0, 0.46f, -0.06f};
    kneels.mHipsTurn = {-28, 0, 0};
    kneels.mLook = {-34, 0, 0};
    kneels.mFeet[kLeft] = {.mRight = -0.24f, .mForward = 0.2f, .mYaw = -16, .mKneeOut = 0.5f};
    kneels.mFeet[kRight] = {.mRight = 0.22f, .mForward = -0.22f, .mPitch = -50, .mYaw = 18, .mKneeOut = 0.5f};
    kneels.mArms[kLeft] = HandAt(-0.18f, 0.52f, 0.52f);
    kneels.mArms[kRight] = HandAt(0.18f, 0.52f, 0.52f);
    BodyStance under = kneels; // shoulder against the body's belly
    under.mHips = {0.06f, 0.5f, 0};
    under.mHipsTurn = {-30, 4, 4};
    under.mArms[kLeft] = HandAt(-0.1f, 0.5f, 0.5f);
    under.mArms[kRight] = HandAt(0.1f, 0.86f, 0.5f);
    BodyStance rises = carries;
    rises.mHips.mUp = 0.74f;
    rises.mHipsTurn.mPitch -= 12;

    BodyStance lies; // feet towards the carrier
    lies.mLying = 1;
    lies.mHips = {0, 0.13f, 0.82f};
    lies.mHipsTurn = {86, 180, 0};
    lies.mLooseNeck = 0.9f;
    lies.mFeet[kLeft] = {.mRight = 0.17f, .mForward = 0.1f, .mPitch = 40, .mYaw = 200, .mKneeOut = 0.5f};
    lies.mFeet[kRight] = {.mRight = -0.17f, .mForward = 0.1f, .mPitch = 40, .mYaw = 160, .mKneeOut = 0.5f};
    lies.mArms[kLeft] = Limp(4, 34, 20);
    lies.mArms[kRight] = Limp(4, 34, 20);
    BodyStance sits = lies;
    sits.mHips = {0, 0.15f, 0.66f};
    sits.mHipsTurn = {14, 180, 0};
    sits.mBelly.mPitch = -8;
    sits.mRibs.mPitch = -10;
    sits.mChest.mPitch = -10;
    sits.mFeet[kLeft].mForward = 0.02f;
    sits.mFeet[kRight].mForward = 0.02f;
    BodyStance pulled = sits; // half up, leaning on the carrier
    pulled.mHips = {-0.08f, 0.68f, 0.52f};
    pulled.mHipsTurn = {-40, 180, 0};
    pulled.mFeet[kLeft] = {.mRight = 0.08f, .mForward = 0.62f, .mPitch = -30, .mYaw = 180};
    pulled.mFeet[kRight] = {.mRight = -0.2f, .mForward = 0.6f, .mPitch = -30, .mYaw = 180};
    const BodyStance carried = GetCarriedStance();
    BodyStance lifted = carried;
    lifted.mHips.mUp -= 0.3f;
    lifted.mHipsTurn.mPitch += 10;
    lifted.mFeet[kLeft].mUp -= 0.34f;
    lifted.mFeet[kRight].mUp -= 0.34f;

    clips.push_back(MakePairClip(plan, "soldier_grab", 1, {{0, ready}, {0.5f, kneels}, {1, kneels}}));
    clips.back().mSounds = {{0.3f, "cloth", ""}};
    clips.push_back(MakePairClip(plan, "body_grabbed", 1, {{0, lies}, {0.5f, lies}, {1, sits}}));
    clips.push_back(
        MakePairClip(plan, "soldier_lift", 1.3f, {{0, kneels}, {0.36f, under}, {0.68f, rises, 0.3f}, {1, carries}}));
    clips.back().mMarks.push_back({ClipTag::MoveMayEnd, 0.9f, 1});
    clips.back().mSounds = {{0.3f, "cloth", ""}, {0.7f, "step", "RightFoot"}};
    clips.push_back(
        MakePairClip(plan, "body_lifted", 1.3f, {{0, sits}, {0.36f, pulled}, {0.68f, lifted, 0.3f}, {1, carried}}));

    MadeClip hangs = MakeClip(plan,
                              {.mName = "body_carried",
                               .mSeconds = 2,
                               .mKeys = 15,
                               .mIsLoop = true,
                               .mStance = [&](f32 time)
                               {
                                   BodyStance stance = carried;
                                   const f32 swing = std::sin(2 * kPi * time);
                                   stance.mHips.mUp += 0.008f * swing;
                                   stance.mArms[kLeft].mForward += 4 * swing;
                                   stance.mArms[kRight].mForward -= 5 * swing;
                                   stance.mChest.mRoll += 2 * swing;
                                   return stance;
                               }});
    hangs.mMarks = {{ClipTag::FeetFree, 0, 1}};
    clips.push_back(std::move(hangs));

    // Lowers the body on to its back.
    BodyStance laid = lies;
    laid.mHipsTurn.mPitch = 66;
    clips.push_back(MakePairClip(
        plan, "soldier_drop", 1.2f, {{0, carries}, {0.3f, rises}, {0.62f, kneels, 0.3f}, {0.7f, kneels}, {1, ready}}));
    clips.back().mMarks.push_back({ClipTag::MoveMayEnd, 0.85f, 1});
    clips.push_back(MakePairClip(
        plan, "body_dropped", 1.2f, {{0, carried}, {0.3f, lifted}, {0.5f, pulled}, {0.72f, laid, 0.6f}, {1, lies}}));
    clips.back().mSounds = {{0.7f, "body_falls", ""}};
}

/// The gun is gripped like a shouldered rifle.
static void AddMounting(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    const BodyStance behind = GetAimedStance(0, 0);
    clips.push_back(MakePairClip(plan, "soldier_mount", 0.9f, {{0, ready}, {0.7f, behind}, {1, behind}}));
    clips.back().mMarks.push_back({ClipTag::NoFlinch, 0, 1});
    clips.push_back(MakePairClip(plan, "soldier_dismount", 0.8f, {{0, behind}, {0.8f, ready}, {1, ready}}));
    clips.back().mMarks.push_back({ClipTag::WeaponToHand, 0.7f, 0.7f});
}

/// Points ahead with an outstretched arm, to show enemies to somebody nearby.
static void AddPointing(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    BodyStance points = ready;
    points.mArms[kLeft] = {.mHold = 0, .mForward = 84, .mOut = 4, .mBend = 6, .mInwards = 0, .mCurl = 20};
    points.mRifle.mUp -= 0.06f;
    points.mRifleTurn.mPitch -= 10;
    points.mChest.mYaw += 8;
    points.mLook = {2, -4, 0};
    BodyStance insists = points;
    insists.mArms[kLeft].mForward = 76;
    clips.push_back(
        MakePairClip(plan,
                     "soldier_point",
                     1.7f,
                     {{0, ready}, {0.26f, points}, {0.4f, insists}, {0.52f, points}, {0.7f, points}, {1, ready}}));
}

void AddPairMoves(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    AddPointing(plan, clips);
    AddKill(plan, clips);
    AddCarrying(plan, clips);
    AddMounting(plan, clips);
}
}
