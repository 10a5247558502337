#include "data/clips/climbing.h"

#include "animation/clip_tags.h"
#include "core/maths/scalar.h"
#include "data/clips/soldier_clips.h"

#include <cmath>

// Walls begin 0.45 m ahead of a clip's start. Stances here are in world space; the root's movement is subtracted at the
// end.

namespace Kovra
{
namespace
{
constexpr f32 kWall = 0.45f;
constexpr u32 kLeft = 0;
constexpr u32 kRight = 1;

/// Puts a hand on something that doesn't move.
ArmStance HandOn(f32 right, f32 up, f32 forward)
{
    return {.mHold = 0,
            .mForward = 90,
            .mBend = 40,
            .mReach = 1,
            .mSpot = {right, up, forward},
            .mOnGround = 1,
            .mCurl = 26,
            .mWrist = 52};
}

ArmStance LooseArm(f32 forward, f32 out, f32 bend)
{
    return {.mHold = 0, .mForward = forward, .mOut = out, .mBend = bend, .mInwards = 20, .mCurl = 34};
}
}

static MadeClip MakeWorldClip(const BodyPlan &plan, const char *name, f32 seconds, const std::vector<KeyStance> &keys,
                              f32 up, f32 forward)
{
    // Up first: the edge must be cleared before the body can move over it.
    const auto rise = [](f32 time) { return SmoothShare((time - 0.1f) / 0.6f); };
    const auto go = [](f32 time) { return SmoothShare((time - 0.15f) / 0.75f); };
    MadeClip clip = MakeClip(plan, {.mName = name, .mSeconds = seconds, .mStance = [&](f32 time) {
                                        return Shifted(FindBetween(keys, time), -up * rise(time), -forward * go(time));
                                    }});
    for (size_t i = 0; i < clip.mPoses.size(); ++i)
    {
        const f32 time = static_cast<f32>(i) / static_cast<f32>(clip.mPoses.size() - 1);
        clip.mRoot.push_back({Measure(0, up * rise(time), forward * go(time)), {}});
    }
    clip.mMarks = {{ClipTag::FeetFree, 0, 0.9f}, {ClipTag::WeaponToHand, 0.8f, 0.8f}, {ClipTag::MoveMayEnd, 0.85f, 1}};
    return clip;
}

/// One hand on the wall, both legs past it on the right. first: the stance before and after the vault.
static void AddVault(const BodyPlan &plan, const char *name, const BodyStance &first, std::vector<MadeClip> &clips)
{
    constexpr f32 kWay = 1.75f;
    const BodyStance ready = GetReadyStance();
    const BodyStance home = Shifted(first, 0, kWay);
    const ArmStance hand = HandOn(-0.24f, 1.04f, kWall + 0.2f);
    BodyStance plant = Shifted(ready, 0, 0.2f);
    plant.mHips = {0, 0.9f, 0.26f};
    plant.mHipsTurn = {-20, 6, -6};
    plant.mFeet[kLeft] = {.mRight = -0.1f, .mForward = 0.22f, .mUp = 0.3f, .mPitch = -20};
    plant.mFeet[kRight] = {.mRight = 0.13f, .mForward = 0.2f, .mPitch = -14, .mYaw = 6};
    plant.mArms[kLeft] = hand;
    BodyStance over = plant;
    over.mHips = {0.1f, 1.4f, kWall + 0.3f};
    over.mHipsTurn = {-14, 10, -32};
    over.mRibs.mRoll = 8;
    over.mChest.mRoll = 10;
    over.mFeet[kLeft] = {.mRight = 0.34f, .mForward = kWall + 0.5f, .mUp = 1.06f, .mPitch = -28};
    over.mFeet[kRight] = {.mRight = 0.42f, .mForward = kWall + 0.2f, .mUp = 1.1f, .mPitch = -34};
    BodyStance past = over;
    past.mHips = {0.06f, 1.12f, 1.2f};
    past.mHipsTurn = {-8, 4, -10};
    past.mFeet[kLeft] = {.mRight = -0.02f, .mForward = 1.58f, .mUp = 0.3f, .mPitch = -24};
    past.mFeet[kRight] = {.mRight = 0.2f, .mForward = 1.34f, .mUp = 0.46f, .mPitch = -30};
    past.mArms[kLeft] = LooseArm(20, 40, 40);
    BodyStance landed = Shifted(ready, 0, kWay);
    landed.mHips.mUp = 0.72f;
    landed.mHips.mForward -= 0.06f;
    landed.mHipsTurn.mPitch = -20;
    clips.push_back(
        MakeWorldClip(plan,
                      name,
                      1,
                      {{0, first}, {0.2f, plant}, {0.45f, over}, {0.64f, past}, {0.78f, landed, 0.6f}, {1, home}},
                      0,
                      kWay));
    clips.back().mSounds = {{0.22f, "cloth", ""}, {0.78f, "land", ""}};
}

/// Puts the hands on the edge, then one knee, and stands up on top.
static void AddClimb(const BodyPlan &plan, const char *name, f32 height, f32 seconds, std::vector<MadeClip> &clips)
{
    constexpr f32 kWay = 0.95f;
    const BodyStance ready = GetReadyStance();
    const BodyStance home = Shifted(ready, height, kWay);
    const bool isHigh = height > 1.4f;
    BodyStance reach = ready;
    reach.mHips = {0, isHigh ? 1.02f : 0.92f, 0.12f};
    reach.mHipsTurn = {isHigh ? 6.0f : -16.0f, 0, 0};
    reach.mLook.mPitch = isHigh ? 40 : 10;
    reach.mArms[kLeft] = HandOn(-0.23f, height + 0.03f, kWall + 0.06f);
    reach.mArms[kRight] = HandOn(0.23f, height + 0.03f, kWall + 0.06f);
    reach.mFeet[kLeft] = {.mRight = -0.12f, .mForward = 0.1f, .mPitch = -30};
    reach.mFeet[kRight] = {.mRight = 0.12f, .mForward = 0.06f, .mPitch = -34};
    BodyStance hang = reach; // soles against the wall
    hang.mHips = {0, height - 0.72f, 0.1f};
    hang.mHipsTurn = {4, 0, 4};
    hang.mLook.mPitch = 30;
    hang.mFeet[kLeft] = {.mRight = -0.13f, .mForward = 0.3f, .mUp = height - 1.5f, .mPitch = 34};
    hang.mFeet[kRight] = {.mRight = 0.13f, .mForward = 0.28f, .mUp = height - 1.32f, .mPitch = 34};
    BodyStance push = reach;
    push.mHips = {0, height + 0.26f, 0.3f};
    push.mHipsTurn = {-34, 0, -4};
    push.mLook.mPitch = 0;
    push.mFeet[kLeft] = {.mRight = -0.12f, .mForward = 0.24f, .mUp = height - 0.62f, .mPitch = -44};
    push.mFeet[kRight] = {.mRight = 0.16f, .mForward = 0.3f, .mUp = height - 0.34f, .mPitch = -40};
    BodyStance knee = push;
    knee.mHips = {0, height + 0.5f, 0.58f};
    knee.mHipsTurn = {-40, 0, 4};
    knee.mFeet[kRight] = home.mFeet[kRight];
    knee.mFeet[kLeft] = {.mRight = -0.12f, .mForward = 0.44f, .mUp = height - 0.06f, .mPitch = -60};
    std::vector<KeyStance> keys = {{0, ready}, {0.16f, reach}};
    if (isHigh)
    {
        keys.push_back({0.34f, hang});
    }
    keys.push_back({isHigh ? 0.56f : 0.42f, push});
    keys.push_back({0.72f, knee});
    keys.push_back({1, home});
    clips.push_back(MakeWorldClip(plan, name, seconds, keys, height, kWay));
    clips.back().mSounds = {{0.16f, "cloth", ""}, {0.7f, "step", "RightFoot"}};
}

static void AddFalling(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    BodyStance falling = GetReadyStance();
    falling.mHipsTurn.mPitch = -6;
    falling.mFeet[kLeft] = {.mRight = -0.15f, .mForward = 0.16f, .mUp = 0.16f, .mPitch = -26, .mYaw = -8};
    falling.mFeet[kRight] = {.mRight = 0.14f, .mForward = -0.16f, .mUp = 0.24f, .mPitch = -38, .mYaw = 10};
    falling.mArms[kLeft] = LooseArm(34, 58, 36);
    falling.mLook.mPitch = -24;
    MadeClip loop = MakeClip(plan,
                             {.mName = "soldier_fall",
                              .mSeconds = 1,
                              .mKeys = 15,
                              .mIsLoop = true,
                              .mStance = [&](f32 time)
                              {
                                  const f32 angle = 2 * kPi * time;
                                  BodyStance stance = falling;
                                  stance.mFeet[kLeft].mForward += 0.05f * std::sin(angle);
                                  stance.mFeet[kRight].mForward -= 0.05f * std::sin(angle);
                                  stance.mArms[kLeft].mForward += 16 * std::sin(angle + 1);
                                  stance.mChest.mRoll += 3 * std::sin(angle);
                                  return stance;
                              }});
    loop.mMarks = {{ClipTag::FeetFree, 0, 1}};
    clips.push_back(std::move(loop));

    // The higher the fall, the deeper the crouch and the longer the clip.
    for (const bool isCrouched : {false, true})
    {
        const BodyStance after = isCrouched ? GetCrouchStance() : GetReadyStance();
        for (u32 band = 0; band < 5; ++band)
        {
            const f32 hard = static_cast<f32>(band) / 4;
            BodyStance deep = after;
            deep.mHips.mUp = BlendValue(after.mHips.mUp - 0.08f, 0.42f, hard);
            deep.mHips.mForward -= 0.08f * hard;
            deep.mHipsTurn.mPitch -= 10 + 26 * hard;
            deep.mChest.mPitch -= 8 * hard;
            deep.mLook.mPitch = -20 * hard;
            BodyStance first = after;
            first.mHips.mUp -= 0.02f;
            const std::vector<KeyStance> keys = {
                {0, first}, {0.3f, deep, -0.6f}, {0.3f + 0.25f * hard, deep}, {1, after}};
            MadeClip clip = MakeClip(
                plan,
                {.mName = std::string(isCrouched ? "soldier_land_crouched_" : "soldier_land_") + std::to_string(band),
                 .mSeconds = 0.4f + 0.2f * static_cast<f32>(band),
                 .mStance = [&](f32 time) { return FindBetween(keys, time); }});
            clip.mMarks = {{ClipTag::Strikes, 0, 0.05f},
                           {ClipTag::MoveMayEnd, 0.6f, 1},
                           {ClipTag::LeftFootStands | ClipTag::RightFootStands, 0, 1}};
            clip.mSounds = {{0, "land", ""}};
            clips.push_back(std::move(clip));
        }
    }
}

/// Lies on the back, propped on an elbow, the right hand free for a pistol.
static BodyStance GetDownStance()
{
    BodyStance stance;
    stance.mLying = 1;
    stance.mHips = {0, 0.13f, -0.3f};
    stance.mHipsTurn = {62, 8, -8};
    stance.mBelly = {-10, 4, 0};
    stance.mRibs = {-12, 4, 0};
    stance.mChest = {-10, 4, 4};
    stance.mLook = {4, 0, 6};
    stance.mFeet[kLeft] = {.mRight = -0.17f, .mForward = 0.28f, .mPitch = 8, .mYaw = -16, .mKneeOut = 0.4f};
    stance.mFeet[kRight] = {.mRight = 0.2f, .mForward = 0.44f, .mPitch = 36, .mYaw = 24, .mKneeOut = 0.6f};
    stance.mArms[kLeft] = HandOn(-0.34f, 0.06f, -0.62f);
    stance.mArms[kRight] = {.mHold = 0, .mForward = 56, .mOut = 6, .mBend = 12, .mInwards = 20, .mCurl = 62};
    return stance;
}

static MadeClip MakeStill(const BodyPlan &plan, const char *name, f32 seconds, const std::vector<KeyStance> &keys,
                          bool isLoop)
{
    MadeClip clip = MakeClip(
        plan,
        {.mName = name, .mSeconds = seconds, .mKeys = isLoop ? 15u : 30u, .mIsLoop = isLoop, .mStance = [&](f32 time) {
             return FindBetween(keys, time);
         }});
    clip.mSounds = {{0.2f, "cloth", ""}};
    return clip;
}

static void AddDownAndUp(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance down = GetDownStance();
    BodyStance breath = down;
    breath.mRibs.mPitch += 4;
    breath.mArms[kRight].mForward -= 5;
    clips.push_back(MakeStill(plan, "soldier_down", 2, {{0, down}, {0.5f, breath}, {1, down}}, true));
    clips.back().mMarks = {{ClipTag::FeetFree, 0, 1}, {ClipTag::ThingToHand, 0.1f, 0.1f}};

    BodyStance sitting = GetReadyStance();
    sitting.mHips = {0, 0.46f, -0.26f};
    sitting.mHipsTurn = {16, 6, -4};
    sitting.mFeet[kLeft] = down.mFeet[kLeft];
    sitting.mFeet[kRight] = down.mFeet[kRight];
    sitting.mArms[kLeft] = HandOn(-0.34f, 0.06f, -0.55f);
    sitting.mArms[kRight] = LooseArm(30, 20, 40);
    const auto addDown = [&](const char *name, const BodyStance &from)
    {
        clips.push_back(
            MakeStill(plan, name, 0.9f, {{0, from}, {0.45f, sitting, 0.6f}, {0.85f, down, 0.6f}, {1, down}}, false));
        clips.back().mMarks = {{ClipTag::FeetFree, 0, 1}, {ClipTag::ThingToHand, 0.8f, 0.8f}};
    };
    addDown("soldier_stand_to_down", GetReadyStance());
    addDown("soldier_crouch_to_down", GetCrouchStance());
    addDown("soldier_prone_to_down", GetProneStance());
    clips.push_back(
        MakeStill(plan, "soldier_down_to_crouch", 1, {{0, down}, {0.5f, sitting}, {1, GetCrouchStance()}}, false));
    clips.back().mMarks = {
        {ClipTag::FeetFree, 0, 0.6f}, {ClipTag::MoveMayEnd, 0.8f, 1}, {ClipTag::WeaponToHand, 0.6f, 0.6f}};

    // Kneels beside a downed character and treats the wounds.
    const BodyStance ready = GetReadyStance();
    BodyStance kneel = GetCrouchStance();
    kneel.mHips = {0, 0.47f, -0.04f};
    kneel.mHipsTurn = {-26, 0, 0};
    kneel.mLook = {-46, 0, 0};
    kneel.mFeet[kRight].mPitch = -74;
    kneel.mFeet[kRight].mForward = -0.34f;
    kneel.mArms[kLeft] = HandOn(-0.14f, 0.3f, 0.5f);
    kneel.mArms[kRight] = HandOn(0.1f, 0.3f, 0.54f);
    BodyStance press = kneel;
    press.mHips.mUp -= 0.03f;
    press.mChest.mPitch -= 7;
    press.mArms[kLeft].mSpot = {-0.05f, 0.24f, 0.5f};
    press.mArms[kRight].mSpot = {0.08f, 0.24f, 0.46f};
    clips.push_back(MakeStill(plan, "soldier_revive_start", 0.8f, {{0, ready}, {1, kneel}}, false));
    clips.push_back(MakeStill(
        plan, "soldier_revive", 2, {{0, kneel}, {0.25f, press}, {0.5f, kneel}, {0.75f, press}, {1, kneel}}, true));
    clips.push_back(MakeStill(plan, "soldier_revive_end", 0.8f, {{0, kneel}, {1, ready}}, false));
    clips.back().mMarks = {{ClipTag::WeaponToHand, 0.6f, 0.6f}};
    clips.push_back(MakeStill(
        plan, "soldier_search", 1.5f, {{0, ready}, {0.3f, kneel}, {0.5f, press}, {0.65f, kneel}, {1, ready}}, false));
    clips.back().mMarks = {{ClipTag::ActionCounts, 0.6f, 0.6f}};
    BodyStance open = ready;
    open.mHipsTurn.mPitch = -18;
    open.mLook.mPitch = -34;
    open.mArms[kLeft] = HandOn(-0.2f, 0.86f, 0.48f);
    open.mArms[kRight] = HandOn(0.2f, 0.86f, 0.48f);
    BodyStance take = open;
    take.mChest.mPitch -= 8;
    take.mArms[kRight].mSpot = {0.06f, 0.76f, 0.56f};
    clips.push_back(MakeStill(
        plan, "soldier_use_crate", 1.5f, {{0, ready}, {0.3f, open}, {0.55f, take}, {0.7f, open}, {1, ready}}, false));
    clips.back().mMarks = {{ClipTag::ActionCounts, 0.6f, 0.6f}};
}

void AddGroundMoves(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    AddVault(plan, "soldier_vault", GetReadyStance(), clips);
    AddVault(plan, "soldier_vault_low", GetCrouchStance(), clips);
    AddClimb(plan, "soldier_mantle", 1, 1.2f, clips);
    AddClimb(plan, "soldier_climb_low", 2, 1.5f, clips);
    AddClimb(plan, "soldier_climb_high", 2.5f, 2.2f, clips);
    AddFalling(plan, clips);
    AddDownAndUp(plan, clips);
}
}
