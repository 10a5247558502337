#include "data/clips/soldier_clips.h"

#include "animation/clip_tags.h"
#include "core/maths/scalar.h"
#include "data/clips/climbing.h"
#include "data/clips/cover.h"
#include "data/clips/falls.h"
#include "data/clips/gait.h"
#include "data/clips/pair_clips.h"
#include "data/clips/riding.h"
#include "data/clips/steps.h"
#include "data/clips/turns.h"

#include <cmath>

namespace Kovra
{
using Tag = ClipTag;
constexpr u32 kBothFeetStand = Tag::LeftFootStands | Tag::RightFootStands;

BodyStance GetReadyStance()
{
    BodyStance stance;
    stance.mFeet[0] = {.mRight = -0.13f, .mForward = 0.1f, .mYaw = -12};
    stance.mFeet[1] = {.mRight = 0.12f, .mForward = -0.1f, .mYaw = 22};
    stance.mHips = {0, 0.945f, 0};
    stance.mHipsTurn.mYaw = 14;
    stance.mBelly = {-1, -4, 0};
    stance.mRibs = {-2, -4, 0};
    stance.mChest = {-2, -4, 0};
    return stance;
}

BodyStance GetAimedStance(f32 pitch, f32 yaw)
{
    BodyStance stance;
    stance.mFeet[0] = {.mRight = -0.1f, .mForward = 0.2f, .mYaw = -4};
    stance.mFeet[1] = {.mRight = 0.13f, .mForward = -0.2f, .mYaw = 38};
    stance.mHips = {0.01f, 0.915f, 0.015f};
    stance.mHipsTurn = {-2, 32, 0};
    // The trunk takes most of the turn, or the arms would have to.
    const f32 bent = ClampValue(pitch, -62, 62) * 0.72f / 3;
    const f32 turned = (ClampValue(yaw, -80, 80) * 0.8f + 4) / 3;
    stance.mBelly = {bent - 1, turned, 1};
    stance.mRibs = {bent - 3, turned, 3};
    stance.mChest = {bent - 4, turned, 4};
    stance.mAtShoulder = 1;
    stance.mAim = {pitch, yaw, 0};
    stance.mLook = {pitch * 0.95f, yaw, 13};
    stance.mShoulders = 5;
    stance.mLeftGrip = {0, 0, 0.27f - 0.0014f * std::max(pitch, 0.0f)};
    // Aiming far down, the left arm can't reach the fore-end: that shoulder comes forward, and the hand slides back.
    const f32 down = std::max(-pitch - 30, 0.0f);
    stance.mRibs.mYaw += 0.2f * down;
    stance.mChest.mYaw += 0.2f * down;
    stance.mLeftGrip.mForward -= 0.0016f * down;
    return stance;
}

BodyStance GetCrouchStance()
{
    BodyStance stance;
    stance.mFeet[0] = {.mRight = -0.12f, .mForward = 0.24f, .mYaw = -6, .mKneeOut = 0.2f};
    stance.mFeet[1] = {.mRight = 0.13f, .mForward = -0.2f, .mPitch = -38, .mYaw = 18, .mKneeOut = 0.35f};
    stance.mHips = {0.01f, 0.56f, -0.05f};
    stance.mHipsTurn = {-8, 12, 0};
    stance.mBelly = {-6, -4, 0};
    stance.mRibs = {-7, -4, 0};
    stance.mChest = {-7, -4, 0};
    stance.mRifle = {0.08f, 1.24f, 0.31f};
    stance.mRifleTurn = {-12, -26, -8};
    return stance;
}

static BodyStance GetCrouchedAim()
{
    BodyStance stance = GetAimedStance(0, 0);
    const BodyStance crouch = GetCrouchStance();
    stance.mFeet[0] = crouch.mFeet[0];
    stance.mFeet[1] = crouch.mFeet[1];
    stance.mFeet[1].mYaw = 30;
    stance.mHips = {0.01f, 0.57f, -0.03f};
    stance.mHipsTurn.mPitch = -6;
    return stance;
}

BodyStance GetProneStance()
{
    BodyStance stance;
    stance.mLying = 1;
    stance.mHips = {0, 0.13f, -0.45f};
    stance.mHipsTurn = {-88, 0, 0};
    stance.mBelly = {8, 0, 0};
    stance.mRibs = {12, 0, 0};
    stance.mChest = {12, 0, 0};
    stance.mLook = {4, 0, 6};
    stance.mFeet[0] = {.mRight = -0.2f, .mForward = -1.33f, .mPitch = -118, .mYaw = -28, .mKneeOut = 0.6f};
    stance.mFeet[1] = {.mRight = 0.17f, .mForward = -1.35f, .mPitch = -118, .mYaw = 24, .mKneeOut = 0.6f};
    stance.mAtShoulder = 1;
    stance.mShouldersForward = 10;
    stance.mLeftGrip = {0, 0, 0.19f};
    return stance;
}

/// Aims up by propping the trunk up on the elbows, and sideways by bending it. The legs stay.
static BodyStance GetProneAim(f32 pitch, f32 yaw)
{
    BodyStance stance = GetProneStance();
    const f32 raised = ClampValue(pitch, -22, 62); // any lower, the muzzle would be in the ground
    const f32 turned = ClampValue(yaw, -72, 72);
    const f32 arched = raised > 0 ? 0.55f * raised : -0.25f * raised;
    stance.mHipsTurn.mYaw += 0.2f * turned;
    stance.mBelly.mPitch += 0.25f * arched;
    for (Turn *part : {&stance.mRibs, &stance.mChest})
    {
        part->mPitch += 0.375f * arched;
    }
    for (Turn *part : {&stance.mBelly, &stance.mRibs, &stance.mChest})
    {
        part->mRoll += 0.2f * turned;
    }
    stance.mAim = {raised, turned, 0};
    stance.mLook.mPitch += 0.95f * raised;
    stance.mLook.mYaw += turned;
    return stance;
}

/// Lowers the rifle, for characters that know of no enemy.
static BodyStance Relax(BodyStance stance)
{
    stance.mRifle = {0.04f, 1.11f, 0.29f};
    stance.mRifleTurn = {-46, -34, -8};
    stance.mLeftGrip = {0, 0, 0.16f};
    stance.mAtShoulder = 0;
    return stance;
}

/// Brings the rifle to the shoulder, in any gait.
static BodyStance Raise(BodyStance stance)
{
    const BodyStance aimed = GetAimedStance(0, 0);
    stance.mAtShoulder = 1;
    stance.mAim = {};
    stance.mLeftGrip = aimed.mLeftGrip;
    stance.mLook = aimed.mLook;
    stance.mShoulders = aimed.mShoulders;
    for (Turn *turn : {&stance.mBelly, &stance.mRibs, &stance.mChest})
    {
        turn->mYaw += 11;
    }
    stance.mChest.mRoll += 3;
    return stance;
}

namespace
{
struct WayOfStanding
{
    const char *mName;
    BodyStance mStance;
    f32 mBreath; // strength of the idle movement
};
}

BodyStance Breathe(BodyStance stance, f32 time, f32 amount)
{
    const f32 angle = 2 * kPi * time;
    stance.mRibs.mPitch += 1.2f * amount * std::sin(2 * angle);
    stance.mShoulders += 1.4f * amount * std::sin(2 * angle - 0.4f);
    stance.mHips.mRight += 0.012f * amount * std::sin(angle);
    stance.mHips.mUp -= 0.003f * amount * (1 - std::cos(2 * angle));
    stance.mHipsTurn.mRoll += 1.2f * amount * std::sin(angle);
    stance.mBelly.mRoll -= 1.2f * amount * std::sin(angle);
    stance.mLook.mYaw += 6 * amount * std::sin(angle + 0.9f) * (1 - stance.mAtShoulder);
    stance.mLook.mPitch += 2 * amount * std::sin(2 * angle + 0.5f) * (1 - stance.mAtShoulder);
    stance.mRifle.mUp += 0.004f * amount * std::sin(2 * angle - 0.6f);
    return stance;
}

static void AddIdles(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const WayOfStanding ways[] = {{"soldier_idle", GetReadyStance(), 1},
                                  {"soldier_idle_aimed", GetAimedStance(0, 0), 0.4f},
                                  {"soldier_idle_low", Relax(GetReadyStance()), 1},
                                  {"soldier_crouch", GetCrouchStance(), 0.8f},
                                  {"soldier_crouch_aimed", GetCrouchedAim(), 0.35f},
                                  {"soldier_carry", Burden(GetReadyStance()), 0.8f},
                                  {"soldier_prone", GetProneStance(), 0.3f}};
    for (const WayOfStanding &way : ways)
    {
        MadeClip clip =
            MakeClip(plan, {.mName = way.mName, .mSeconds = 4, .mKeys = 15, .mIsLoop = true, .mStance = [&](f32 time) {
                                return Breathe(way.mStance, time, way.mBreath);
                            }});
        clip.mMarks.push_back({way.mStance.mLying > 0 ? Tag::FeetFree : kBothFeetStand, 0, 1});
        clips.push_back(std::move(clip));
    }
}

static void AddGaits(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    struct Row
    {
        const char *mName;
        GaitKind mKind;
        BodyStance mCarriage;
        u32 mDirections;
    };
    const BodyStance walk = GetCarriage(GaitKind::Walk);
    const BodyStance run = GetCarriage(GaitKind::Run);
    const BodyStance crouch = GetCarriage(GaitKind::CrouchWalk);
    const Row rows[] = {{"soldier_walk_", GaitKind::Walk, walk, 10},
                        {"soldier_run_", GaitKind::Run, run, 10},
                        {"soldier_sprint_", GaitKind::Sprint, GetCarriage(GaitKind::Sprint), 1},
                        {"soldier_walk_aimed_", GaitKind::Walk, Raise(walk), 10},
                        {"soldier_run_aimed_", GaitKind::Run, Raise(run), 10},
                        {"soldier_walk_low_", GaitKind::Walk, Relax(walk), 1},
                        {"soldier_carry_walk_", GaitKind::Walk, Burden(walk), 10},
                        {"soldier_crouch_walk_", GaitKind::CrouchWalk, crouch, 10},
                        {"soldier_crouch_walk_aimed_", GaitKind::CrouchWalk, Raise(crouch), 10}};
    for (const Row &row : rows)
    {
        for (u32 i = 0; i < row.mDirections; ++i)
        {
            const bool runsBack = i >= 8;
            const u32 direction = i == 8 ? 90 : i == 9 ? 270 : 45 * i;
            ClipPlan gait = PlanGait(plan, row.mKind, static_cast<f32>(direction), row.mCarriage, runsBack);
            gait.mName = row.mName + std::to_string(direction) + (runsBack ? "_back" : "");
            MadeClip clip = MakeClip(plan, gait);
            MarkSteps(row.mKind, clip);
            clips.push_back(std::move(clip));
        }
    }
}

/// Blends from standing to the gait's first pose, and back.
static void AddStartAndStop(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    const BodyStance walking = PlanGait(plan, GaitKind::Walk, 0, GetCarriage(GaitKind::Walk)).mStance(0);
    const auto addClip = [&](const char *name,
                             f32 seconds,
                             f32 metres,
                             const FootTrack(&feet)[2],
                             const BodyStance &from,
                             const BodyStance &to,
                             f32 power)
    {
        const auto travel = [=](f32 time)
        { return power > 1 ? std::pow(time, power) : 1 - std::pow(1 - time, 1 / power); };
        MadeClip clip = MakeClip(plan,
                                 {.mName = name,
                                  .mSeconds = seconds,
                                  .mSpeed = {0, 0, metres / seconds},
                                  .mStance =
                                      [&](f32 time)
                                  {
                                      BodyStance stance = MixStances(from, to, SmoothShare(time));
                                      stance.mHips.mUp -= 0.035f * Pulse(time, 0, 1);
                                      for (u32 side = 0; side < 2; ++side)
                                      {
                                          const Vector3 root = {0, 0, metres * travel(time)};
                                          FootStance &foot = stance.mFeet[side];
                                          foot = SeeFoot(feet[side].Find(time), root, 0);
                                          // The heel is already up when the gait takes over.
                                          foot.mPitch = BlendValue(
                                              foot.mPitch, to.mFeet[side].mPitch, SmoothShare(2.2f * time - 1.2f));
                                      }
                                      return stance;
                                  },
                                  .mTravel = travel});
        clip.mMarks = {{Tag::MoveMayEnd, 0.5f, 1}, {Tag::StillBusy, 0, 0.9f}};
        clips.push_back(std::move(clip));
    };
    {
        constexpr f32 kWay = 0.62f;
        const FootStance &left = walking.mFeet[0];
        const FootStance &right = walking.mFeet[1];
        const FootTrack feet[2] = {{ready.mFeet[0], {{0.45f, 1, left.mRight, left.mForward + kWay, left.mYaw}}},
                                   {ready.mFeet[1], {{0.06f, 0.45f, right.mRight, right.mForward + kWay, right.mYaw}}}};
        addClip("soldier_start_walk", 0.9f, kWay, feet, ready, walking, 1.9f);
    }
    {
        constexpr f32 kWay = 0.26f;
        const FootTrack feet[2] = {
            {walking.mFeet[0],
             {{0.62f, 0.98f, ready.mFeet[0].mRight, ready.mFeet[0].mForward + kWay, ready.mFeet[0].mYaw}}},
            {walking.mFeet[1],
             {{0.02f, 0.6f, ready.mFeet[1].mRight, ready.mFeet[1].mForward + kWay, ready.mFeet[1].mYaw}}}};
        addClip("soldier_stop_walk", 0.5f, kWay, feet, walking, ready, 0.55f);
    }
}

/// Makes a clip of the differences from one stance. Held clips are a series of poses from which the game chooses.
static MadeClip AddTo(const BodyPlan &plan, const char *name, f32 seconds, const BodyStance &below, u32 poses,
                      const std::function<BodyStance(f32 time)> &stance)
{
    MadeClip clip = {.mName = name, .mKind = ClipKind::Added, .mSeconds = seconds};
    clip.mBelow = {FindPose(plan, below)};
    for (u32 i = 0; i < poses; ++i)
    {
        clip.mPoses.push_back(FindPose(plan, stance(static_cast<f32>(i) / static_cast<f32>(poses - 1)), &clip.mFaults));
    }
    return clip;
}

static void AddAiming(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ahead = GetAimedStance(0, 0);
    clips.push_back(
        AddTo(plan, "soldier_aim_pitch", 1, ahead, 13, [](f32 time) { return GetAimedStance(180 * time - 90, 0); }));
    clips.push_back(
        AddTo(plan, "soldier_aim_yaw", 1, ahead, 13, [](f32 time) { return GetAimedStance(0, 90 - 180 * time); }));
    const BodyStance prone = GetProneStance();
    clips.push_back(
        AddTo(plan, "soldier_aim_prone_pitch", 1, prone, 13, [](f32 time) { return GetProneAim(180 * time - 90, 0); }));
    clips.push_back(
        AddTo(plan, "soldier_aim_prone_yaw", 1, prone, 13, [](f32 time) { return GetProneAim(0, 90 - 180 * time); }));
    // When not aiming, the trunk turns less, and the rifle goes with it.
    const auto look = [](f32 pitch, f32 yaw)
    {
        BodyStance stance = GetReadyStance();
        for (Turn *part : {&stance.mBelly, &stance.mRibs, &stance.mChest})
        {
            part->mPitch += 0.4f * ClampValue(pitch, -62, 62) / 3;
            part->mYaw += 0.55f * ClampValue(yaw, -80, 80) / 3;
        }
        stance.mLook.mPitch += pitch;
        stance.mLook.mYaw += yaw;
        return stance;
    };
    const BodyStance ready = GetReadyStance();
    clips.push_back(
        AddTo(plan, "soldier_look_pitch", 1, ready, 13, [look](f32 time) { return look(180 * time - 90, 0); }));
    clips.push_back(
        AddTo(plan, "soldier_look_yaw", 1, ready, 13, [look](f32 time) { return look(0, 90 - 180 * time); }));
    // Makes soldiers stand differently from each other.
    clips.push_back(AddTo(plan,
                          "soldier_variations",
                          1,
                          GetReadyStance(),
                          9,
                          [](f32 time)
                          {
                              BodyStance stance = GetReadyStance();
                              const auto vary = [&](f32 waves, f32 amount)
                              { return amount * std::sin(waves * 2 * kPi * time + waves); };
                              stance.mBelly.mYaw += vary(1, 5);
                              stance.mRibs.mRoll += vary(2, 2.5f);
                              stance.mChest.mPitch += vary(3, 4);
                              stance.mLook.mRoll += vary(2, 7);
                              stance.mLook.mPitch += vary(1, 6);
                              stance.mShoulders += vary(3, 4);
                              return stance;
                          }));
    for (const f32 side : {-1.0f, 1.0f}) // the game chooses how far
    {
        clips.push_back(AddTo(plan,
                              side < 0 ? "soldier_lean_left" : "soldier_lean_right",
                              1,
                              GetReadyStance(),
                              5,
                              [side](f32 time)
                              {
                                  BodyStance stance = GetReadyStance();
                                  stance.mHipsTurn.mRoll += side * 7 * time;
                                  stance.mRibs.mRoll += side * 4 * time;
                                  stance.mChest.mRoll += side * 3 * time;
                                  stance.mChest.mYaw += side * 6 * time;
                                  stance.mLook.mYaw += side * 14 * time;
                                  stance.mLook.mRoll += side * 3 * time;
                                  return stance;
                              }));
    }
}

/// Idle animations. Each begins and ends in the normal stance.
static void AddPastimes(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    BodyStance left = ready;
    left.mLook = {-4, -58, 4};
    left.mChest.mYaw -= 12;
    left.mRibs.mYaw -= 8;
    BodyStance right = ready;
    right.mLook = {2, 52, -4};
    right.mChest.mYaw += 9;
    right.mRibs.mYaw += 7;

    BodyStance raised = ready; // checks whether a round is loaded
    raised.mRifle = {0.12f, 1.27f, 0.19f};
    raised.mRifleTurn = {6, -62, -32};
    raised.mLook = {-36, -8, 0};

    BodyStance scarf = ready;
    scarf.mArms[0] = {.mHold = 0, .mReach = 1, .mSpot = {-0.1f, 1.42f, 0.21f}, .mCurl = 60};
    scarf.mLook = {12, 0, -8};
    BodyStance pulled = scarf;
    pulled.mArms[0].mSpot = {-0.09f, 1.47f, 0.2f};
    pulled.mLook = {16, 10, 10};

    BodyStance stretched = ready;
    stretched.mShoulders = 16;
    stretched.mChest.mPitch += 8;
    stretched.mLook = {10, 0, 14};
    BodyStance loosened = ready;
    loosened.mShoulders = -4;
    loosened.mLook = {-10, 0, -14};

    struct Row
    {
        const char *mName;
        f32 mSeconds;
        std::vector<KeyStance> mKeys;
    };
    const Row rows[] = {
        {"soldier_idle_look",
         4.5f,
         {{0, ready}, {0.2f, left}, {0.42f, left}, {0.62f, right}, {0.8f, right}, {1, ready}}},
        {"soldier_idle_check", 3.5f, {{0, ready}, {0.3f, raised}, {0.7f, raised}, {1, ready}}},
        {"soldier_idle_scarf", 3, {{0, ready}, {0.3f, scarf}, {0.45f, pulled}, {0.6f, scarf}, {1, ready}}},
        {"soldier_idle_stretch", 4, {{0, ready}, {0.3f, stretched}, {0.5f, stretched}, {0.72f, loosened}, {1, ready}}}};
    for (const Row &row : rows)
    {
        clips.push_back(AddTo(plan,
                              row.mName,
                              row.mSeconds,
                              ready,
                              static_cast<u32>(row.mSeconds * 20),
                              [&](f32 time) { return FindBetween(row.mKeys, time); }));
    }
}

/// A damped swing: full at once, then ever smaller.
static f32 Shake(f32 seconds, f32 full, f32 fading, f32 waves)
{
    return seconds < full ? SmoothShare(seconds / full)
                          : std::exp(-fading * (seconds - full)) * std::cos(waves * (seconds - full));
}

static void AddShots(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const auto shot = [&](const char *name, f32 strength)
    {
        constexpr f32 kSeconds = 0.45f;
        MadeClip clip = AddTo(plan,
                              name,
                              kSeconds,
                              GetAimedStance(0, 0),
                              28,
                              [=](f32 time)
                              {
                                  const f32 kick = strength * Shake(time * kSeconds, 0.03f, 11, 9) *
                                                   (1 - SmoothShare((time - 0.8f) / 0.2f));
                                  BodyStance stance = GetAimedStance(0, 0);
                                  stance.mRecoil = {0, 0.018f * kick, -0.05f * kick};
                                  stance.mAim.mPitch += 6.5f * kick;
                                  stance.mChest.mPitch += 3.5f * kick;
                                  stance.mRibs.mPitch += 2 * kick;
                                  stance.mLook.mPitch += 2.5f * kick;
                                  return stance;
                              });
        clips.push_back(std::move(clip));
    };
    shot("soldier_fire", 1);
    shot("soldier_fire_light", 0.4f);
}

static void AddUpper(const BodyPlan &plan, std::vector<MadeClip> &clips, const char *name, f32 seconds,
                     const std::vector<KeyStance> &keys, std::vector<ClipMarkRow> marks,
                     std::vector<ClipSound> sounds = {})
{
    MadeClip clip = MakeClip(
        plan, {.mName = name, .mSeconds = seconds, .mStance = [&](f32 time) { return FindBetween(keys, time); }});
    clip.mKind = ClipKind::Upper;
    clip.mMarks = std::move(marks);
    clip.mSounds = std::move(sounds);
    clips.push_back(std::move(clip));
}

static void AddReloads(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    BodyStance up = ready;
    up.mRifle = {0.11f, 1.28f, 0.28f};
    up.mRifleTurn = {24, -34, -34};
    up.mLook = {-28, 10, 0};
    up.mChest.mPitch -= 3;
    const auto atRifle = [&](Spot grip)
    {
        BodyStance stance = up;
        stance.mLeftGrip = grip;
        return stance;
    };
    const auto away = [&](Spot spot, f32 curl)
    {
        BodyStance stance = up;
        stance.mArms[0] = {.mHold = 0, .mReach = 1, .mSpot = spot, .mCurl = curl};
        return stance;
    };
    constexpr Spot kMagazine = {0, -0.075f, 0.085f};
    constexpr Spot kPouch = {-0.17f, 1.07f, 0.16f};
    AddUpper(plan,
             clips,
             "soldier_reload",
             2.6f,
             {{0, ready},
              {0.14f, up},
              {0.22f, atRifle(kMagazine)},
              {0.28f, atRifle({0, -0.16f, 0.07f})},
              {0.44f, away(kPouch, 50)},
              {0.5f, away(kPouch, 70)},
              {0.68f, atRifle({0, -0.17f, 0.08f})},
              {0.74f, atRifle(kMagazine), 1},
              {0.78f, atRifle({0, -0.065f, 0.085f})},
              {0.9f, atRifle({0, 0, 0.215f})},
              {1, ready}},
             {{Tag::ThingToHand, 0.24f, 0.38f},
              {Tag::CaseFlies, 0.2f, 0.2f},
              {Tag::MagazineFalls, 0.36f, 0.36f},
              {Tag::ThingFromHand, 0.78f, 0.78f},
              {Tag::ActionCounts, 0.8f, 0.8f}},
             {{0.24f, "magazine_out", ""}, {0.76f, "magazine_in", ""}});
    // When prone, the butt stays at the shoulder.
    const BodyStance prone = GetProneStance();
    BodyStance atMagazine = prone;
    atMagazine.mLeftGrip = {0, -0.065f, 0.085f};
    atMagazine.mAim.mRoll = -16;
    atMagazine.mLook = {-14, 0, 8};
    BodyStance atPouch = atMagazine;
    atPouch.mArms[0] = {.mHold = 0, .mReach = 1, .mSpot = {-0.26f, 1.22f, 0.12f}, .mCurl = 60};
    AddUpper(plan,
             clips,
             "soldier_reload_prone",
             2.9f,
             {{0, prone}, {0.2f, atMagazine}, {0.48f, atPouch}, {0.54f, atPouch}, {0.76f, atMagazine}, {1, prone}},
             {{Tag::ThingToHand, 0.24f, 0.38f},
              {Tag::CaseFlies, 0.2f, 0.2f},
              {Tag::MagazineFalls, 0.36f, 0.36f},
              {Tag::ThingFromHand, 0.78f, 0.78f},
              {Tag::ActionCounts, 0.8f, 0.8f}},
             {{0.24f, "magazine_out", ""}, {0.77f, "magazine_in", ""}});
    // The right hand works the bolt; the left one keeps the rifle up.
    BodyStance bolt = GetAimedStance(0, 0);
    BodyStance pulled = bolt;
    pulled.mAim = {7, 4, -14};
    pulled.mRecoil = {0, -0.02f, -0.02f};
    BodyStance pushed = bolt;
    pushed.mAim = {4, 2, -10};
    AddUpper(plan,
             clips,
             "soldier_bolt",
             0.85f,
             {{0, bolt}, {0.3f, pulled}, {0.55f, pulled}, {0.75f, pushed}, {1, bolt}},
             {{Tag::CaseFlies, 0.34f, 0.34f}},
             {{0.3f, "bolt", ""}});

    // Loading single rounds: up, once for each round, down.
    AddUpper(plan, clips, "soldier_reload_start", 0.5f, {{0, ready}, {1, atRifle(kMagazine)}}, {});
    AddUpper(plan,
             clips,
             "soldier_reload_round",
             0.65f,
             {{0, atRifle(kMagazine)},
              {0.45f, away(kPouch, 60)},
              {0.85f, atRifle({0, -0.1f, 0.08f})},
              {1, atRifle(kMagazine)}},
             {{Tag::ActionCounts, 0.9f, 0.9f}},
             {{0.88f, "round_in", ""}});
    AddUpper(plan, clips, "soldier_reload_end", 0.5f, {{0, atRifle(kMagazine)}, {1, ready}}, {});
}

static void AddDrawing(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    BodyStance behind = ready; // the right hand reaches over the shoulder
    behind.mArms[1] = {.mHold = 0, .mForward = 128, .mOut = 32, .mBend = 118, .mInwards = 0, .mCurl = 60};
    behind.mArms[0] = {.mHold = 0, .mForward = 22, .mOut = 16, .mBend = 48, .mInwards = 30, .mCurl = 30};
    behind.mChest.mYaw += 8;
    behind.mLook = {-4, 12, 0};
    BodyStance empty = ready;
    empty.mArms[0] = {.mHold = 0, .mForward = 6, .mOut = 11, .mBend = 16, .mInwards = 20, .mCurl = 30};
    empty.mArms[1] = empty.mArms[0];
    AddUpper(plan,
             clips,
             "soldier_draw",
             0.5f,
             {{0, empty}, {0.4f, behind}, {1, ready}},
             {{Tag::ThingToHand, 0.4f, 0.4f}, {Tag::WeaponReady, 0.9f, 0.9f}},
             {{0.4f, "draw", ""}});
    AddUpper(plan,
             clips,
             "soldier_stow",
             0.5f,
             {{0, ready}, {0.5f, behind}, {1, empty}},
             {{Tag::ThingFromHand, 0.4f, 0.4f}, {Tag::WeaponReady, 0.9f, 0.9f}},
             {{0.5f, "stow", ""}});
    AddUpper(plan, clips, "soldier_switch", 0.3f, {{0, ready}, {0.5f, behind}, {1, ready}}, {});
}

static void AddThrowing(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    BodyStance pin = ready; // the left hand throws; the right one keeps the rifle
    pin.mRifle = {0.16f, 1.15f, 0.12f};
    pin.mRifleTurn = {-30, -22, -10};
    BodyStance taken = pin;
    taken.mArms[0] = {.mHold = 0, .mReach = 1, .mSpot = {-0.17f, 1.07f, 0.12f}, .mCurl = 60};
    BodyStance back = pin;
    back.mArms[0] = {.mHold = 0, .mForward = 58, .mOut = 78, .mBend = 100, .mInwards = -60, .mCurl = 62};
    back.mRibs.mYaw -= 14;
    back.mChest.mYaw -= 16;
    back.mChest.mPitch += 8;
    AddUpper(plan,
             clips,
             "soldier_throw_ready",
             0.5f,
             {{0, ready}, {0.5f, taken}, {1, back}},
             {{Tag::ThingToHand, 0.5f, 0.5f}},
             {{0.6f, "pin", ""}});
    AddUpper(plan, clips, "soldier_throw_hold", 1, {{0, back}, {1, back}}, {});
    struct Way
    {
        const char *mName;
        f32 mPitch; // of the trunk, in degrees
        f32 mArm;
    };
    for (const Way &way :
         {Way{"soldier_throw", -10, 98}, {"soldier_throw_down", -24, 70}, {"soldier_throw_up", 6, 128}})
    {
        BodyStance thrown = pin;
        thrown.mArms[0] = {.mHold = 0, .mForward = way.mArm, .mOut = 8, .mBend = 14, .mInwards = 0, .mCurl = 12};
        thrown.mRibs.mYaw += 14;
        thrown.mChest.mYaw += 14;
        thrown.mChest.mPitch += way.mPitch;
        BodyStance followed = thrown;
        followed.mArms[0] = {
            .mHold = 0, .mForward = way.mArm * 0.4f, .mOut = 6, .mBend = 20, .mInwards = 30, .mCurl = 20};
        AddUpper(plan,
                 clips,
                 way.mName,
                 0.6f,
                 {{0, back}, {0.4f, thrown, 1}, {0.6f, followed}, {1, ready}},
                 {{Tag::ThingFromHand, 0.4f, 0.4f}},
                 {{0.35f, "throw", ""}});
    }
}

/// Bends down and places something on the ground.
static void AddPlacing(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    BodyStance down = ready;
    down.mBelly = {-32, -4, 0};
    down.mRibs = {-26, -4, 0};
    down.mChest = {-18, -8, 0};
    down.mLook = {-58, 0, 0};
    down.mRifle = {0.16f, 1.12f, 0.12f};
    down.mRifleTurn = {-30, -22, -10};
    BodyStance taken = down;
    for (Turn *turn : {&taken.mBelly, &taken.mRibs, &taken.mChest})
    {
        turn->mPitch *= 0.25f;
    }
    taken.mArms[0] = {.mHold = 0, .mReach = 1, .mSpot = {-0.17f, 1.07f, 0.12f}, .mCurl = 50};
    down.mArms[0] = {.mHold = 0, .mForward = 62, .mOut = 4, .mBend = 12, .mInwards = 10, .mCurl = 30};
    AddUpper(plan,
             clips,
             "soldier_place",
             1.2f,
             {{0, ready}, {0.25f, taken}, {0.55f, down}, {0.7f, down}, {1, ready}},
             {{Tag::ThingToHand, 0.25f, 0.25f}, {Tag::ThingFromHand, 0.62f, 0.62f}, {Tag::WeaponToHand, 0.95f, 0.95f}},
             {{0.1f, "cloth", ""}, {0.62f, "stow", ""}});
}

/// Strikes with the butt, because there is no room to aim.
static void AddStroke(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance ready = GetReadyStance();
    BodyStance back = ready;
    back.mHipsTurn.mYaw = 34;
    back.mChest.mYaw += 8;
    back.mRifle = {0.2f, 1.22f, 0.1f};
    back.mRifleTurn = {26, -46, -10};
    BodyStance blow = ready;
    blow.mHips = {-0.02f, 0.9f, 0.14f};
    blow.mHipsTurn = {-8, -22, 0};
    blow.mRibs.mYaw -= 8;
    blow.mChest.mYaw -= 8;
    blow.mFeet[1].mForward += 0.24f;
    blow.mFeet[1].mYaw = 10;
    blow.mRifle = {0.17f, 1.42f, 0.27f};
    blow.mRifleTurn = {28, -86, -6};
    blow.mLeftGrip = {0, 0, 0.24f};
    BodyStance through = blow;
    through.mHipsTurn.mYaw = -30;
    through.mRifle.mUp -= 0.05f;
    const std::vector<KeyStance> keys = {{0, ready}, {0.18f, back}, {0.29f, blow, 1}, {0.37f, through, -1}, {1, ready}};
    MadeClip clip = MakeClip(plan, {.mName = "soldier_stroke", .mSeconds = 1.4f, .mStance = [&](f32 time) {
                                        return FindBetween(keys, time);
                                    }});
    clip.mMarks = {{Tag::Strikes, 0.26f, 0.3f}};
    clip.mSounds = {{0.23f, "swing", ""}};
    clips.push_back(std::move(clip));
}

static void AddChanges(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const BodyStance stand = GetReadyStance();
    const BodyStance crouch = GetCrouchStance();
    const BodyStance prone = GetProneStance();
    BodyStance kneeling = crouch; // on the way down, one hand on the ground
    kneeling.mHips = {0, 0.5f, -0.28f};
    kneeling.mHipsTurn = {-42, 4, 0};
    kneeling.mFeet[0] = {.mRight = -0.16f, .mForward = -0.62f, .mPitch = -60, .mYaw = -10, .mKneeOut = 0.25f};
    kneeling.mFeet[1] = {.mRight = 0.15f, .mForward = -0.85f, .mPitch = -62, .mYaw = 10, .mKneeOut = 0.25f};
    kneeling.mArms[0] = {
        .mHold = 0, .mReach = 1, .mSpot = {-0.24f, 0.07f, 0.14f}, .mOnGround = 1, .mCurl = 10, .mWrist = 60};
    const auto add = [&](const char *name, f32 seconds, std::vector<KeyStance> keys, bool lands)
    {
        MadeClip clip = MakeClip(
            plan, {.mName = name, .mSeconds = seconds, .mStance = [&](f32 time) { return FindBetween(keys, time); }});
        clip.mMarks = {{Tag::MoveMayEnd, 0.2f, 1}};
        if (lands)
        {
            clip.mMarks.push_back({Tag::Strikes, 0.8f, 0.8f});
            clip.mMarks.push_back({Tag::FeetFree, 0, 1});
        }
        clip.mSounds = {{0.3f, "cloth", ""}};
        clips.push_back(std::move(clip));
    };
    add("soldier_stand_to_crouch", 0.5f, {{0, stand}, {1, crouch}}, false);
    add("soldier_crouch_to_stand", 0.5f, {{0, crouch}, {1, stand}}, false);
    add("soldier_stand_to_prone", 0.9f, {{0, stand}, {0.45f, kneeling}, {0.85f, prone, 0.6f}, {1, prone}}, true);
    add("soldier_crouch_to_prone", 0.7f, {{0, crouch}, {0.4f, kneeling}, {0.85f, prone, 0.6f}, {1, prone}}, true);
    add("soldier_prone_to_crouch", 0.8f, {{0, prone}, {0.5f, kneeling}, {1, crouch}}, false);
    add("soldier_prone_to_stand", 1, {{0, prone}, {0.45f, kneeling}, {1, stand}}, false);
}

/// Leaps away from grenades. He turns on the way, lands flat, and gets up after a moment.
static void AddLeaps(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    constexpr f32 kSeconds = 3, kMetres = 3.5f;
    const std::vector<KeyStance> keys = {{0, GetReadyStance()},
                                         {0.08f, GetCrouchStance()},
                                         {0.27f, GetProneStance(), 0.6f},
                                         {0.76f, GetProneStance()},
                                         {0.88f, GetCrouchStance()},
                                         {1, GetReadyStance()}};
    for (const auto &[name, turn] : {std::pair("ahead_right", 45.0f),
                                     std::pair("ahead_left", -45.0f),
                                     std::pair("behind_right", 135.0f),
                                     std::pair("behind_left", -135.0f)})
    {
        const f32 angle = turn * kDegree;
        clips.push_back(MakeClip(plan,
                                 {.mName = std::string("soldier_leap_") + name,
                                  .mSeconds = kSeconds,
                                  .mSpeed = Vector3{std::sin(angle), 0, std::cos(angle)} * (kMetres / kSeconds),
                                  .mTurn = turn,
                                  .mStance = [&](f32 time) { return FindBetween(keys, time); },
                                  .mTravel = [](f32 time) { return SmoothShare((time - 0.05f) / 0.24f); }}));
        clips.back().mMarks = {{Tag::FeetFree, 0.05f, 0.9f}};
        clips.back().mSounds = {{0.08f, "cloth", ""}, {0.26f, "land", ""}};
    }
}

static void AddCrawling(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    constexpr const char *kDirections[] = {"0", "45", "90", "135", "180", "225", "270", "315", "90_back", "270_back"};
    for (u32 i = 0; i < std::size(kDirections); ++i)
    {
        // Sideways crawling looks the same after moving forwards and backwards.
        const f32 angle = 0.25f * kPi * static_cast<f32>(i == 8 ? 2 : i == 9 ? 6 : i);
        const Vector3 speed = Vector3{std::sin(angle), 0, std::cos(angle)} * 0.5f;
        MadeClip clip =
            MakeClip(plan,
                     {.mName = std::string("soldier_crawl_") + kDirections[i],
                      .mSeconds = 1.2f,
                      .mIsLoop = true,
                      .mSpeed = speed,
                      .mStance = [&](f32 time)
                      {
                          BodyStance stance = GetProneStance();
                          const f32 phase = 2 * kPi * time;
                          stance.mHipsTurn.mRoll += 7 * std::sin(phase);
                          stance.mChest.mRoll -= 7 * std::sin(phase);
                          stance.mRibs.mYaw += 6 * std::sin(phase);
                          for (u32 side = 0; side < 2; ++side)
                          {
                              constexpr f32 kStands = 0.6f;
                              f32 own = time + (side == 1 ? 0.5f : 0);
                              own -= std::floor(own);
                              const f32 way = own < kStands ? 0.5f - own / kStands
                                                            : SmoothShare((own - kStands) / (1 - kStands)) - 0.5f;
                              const Vector3 moved = speed * (1.2f * kStands * way);
                              FootStance &foot = stance.mFeet[side];
                              foot.mForward += moved.z + 0.16f;
                              foot.mRight += moved.x;
                              foot.mUp += own < kStands ? 0 : 0.03f * std::sin(kPi * (own - kStands) / (1 - kStands));
                              foot.mKneeOut = 1.4f;
                          }
                          return stance;
                      }});
        clip.mMarks.push_back({Tag::FeetFree, 0, 1});
        clip.mSounds = {{0.1f, "crawl", ""}, {0.6f, "crawl", ""}};
        clips.push_back(std::move(clip));
    }
}

std::vector<MadeClip> MakeSoldierClips()
{
    const BodyPlan &plan = GetBodyPlan(Build::Soldier);
    std::vector<MadeClip> clips;
    AddIdles(plan, clips);
    AddRidingMoves(plan, clips);
    AddGaits(plan, clips);
    AddTurns(plan, "soldier", GetReadyStance(), clips);
    AddStartAndStop(plan, clips);
    AddAiming(plan, clips);
    AddPastimes(plan, clips);
    AddShots(plan, clips);
    AddReloads(plan, clips);
    AddDrawing(plan, clips);
    AddThrowing(plan, clips);
    AddPlacing(plan, clips);
    AddStroke(plan, clips);
    AddChanges(plan, clips);
    AddLeaps(plan, clips);
    AddCrawling(plan, clips);
    AddGroundMoves(plan, clips);
    AddCoverMoves(plan, clips);
    AddPairMoves(plan, clips);
    AddFalls(plan, "soldier", GetReadyStance(), clips);
    return clips;
}

/// Draws and holsters the pistol, and changes its magazine.
static void AddPistolHands(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    constexpr Spot kUnderHand = {-0.01f, -0.07f, 0.012f};
    BodyStance ready = GetReadyStance();
    ready.mLeftGrip = kUnderHand;
    BodyStance holster = ready;
    holster.mArms[1] = {.mHold = 0, .mReach = 1, .mSpot = {0.25f, 0.99f, -0.02f}, .mCurl = 55};
    holster.mArms[0] = {.mHold = 0, .mForward = 14, .mOut = 12, .mBend = 40, .mInwards = 40, .mCurl = 30};
    holster.mLook = {-14, 16, 0};
    BodyStance empty = ready;
    empty.mArms[0] = {.mHold = 0, .mForward = 6, .mOut = 11, .mBend = 16, .mInwards = 20, .mCurl = 30};
    empty.mArms[1] = empty.mArms[0];
    AddUpper(plan,
             clips,
             "soldier_draw",
             0.4f,
             {{0, empty}, {0.4f, holster}, {1, ready}},
             {{Tag::ThingToHand, 0.4f, 0.4f}, {Tag::WeaponReady, 0.9f, 0.9f}},
             {{0.4f, "draw", ""}});
    AddUpper(plan,
             clips,
             "soldier_stow",
             0.4f,
             {{0, ready}, {0.5f, holster}, {1, empty}},
             {{Tag::ThingFromHand, 0.5f, 0.5f}, {Tag::WeaponReady, 0.9f, 0.9f}},
             {{0.5f, "stow", ""}});

    BodyStance up = ready; // tilted, to look into the magazine well
    up.mRifle = {0.12f, 1.33f, 0.27f};
    up.mRifleTurn = {18, -52, -26};
    up.mLook = {-20, 8, 0};
    BodyStance below = up;
    below.mLeftGrip = {0, -0.15f, 0.005f};
    BodyStance pouch = up;
    pouch.mArms[0] = {.mHold = 0, .mReach = 1, .mSpot = {-0.17f, 1.07f, 0.16f}, .mCurl = 60};
    AddUpper(plan,
             clips,
             "soldier_reload",
             1.7f,
             {{0, ready},
              {0.16f, up},
              {0.24f, below},
              {0.44f, pouch},
              {0.5f, pouch},
              {0.7f, below},
              {0.76f, up, 1},
              {1, ready}},
             {{Tag::MagazineFalls, 0.2f, 0.2f},
              {Tag::ThingToHand, 0.48f, 0.48f},
              {Tag::ThingFromHand, 0.76f, 0.76f},
              {Tag::ActionCounts, 0.8f, 0.8f}},
             {{0.2f, "magazine_out", ""}, {0.76f, "magazine_in", ""}});
}

std::vector<MadeClip> MakePistolClips()
{
    BodyPlan plan = GetBodyPlan(Build::Soldier);
    plan.mHoldsPistol = true;
    std::vector<MadeClip> clips;
    AddIdles(plan, clips);
    AddGaits(plan, clips);
    AddTurns(plan, "soldier", GetReadyStance(), clips);
    AddAiming(plan, clips);
    AddShots(plan, clips);
    AddPistolHands(plan, clips);
    AddCrawling(plan, clips);
    AddCoverMoves(plan, clips);
    for (MadeClip &clip : clips)
    {
        clip.mName.replace(0, clip.mName.find('_'), "pistol");
    }
    return clips;
}
}
