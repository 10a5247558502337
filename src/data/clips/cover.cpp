#include "data/clips/cover.h"

#include "animation/clip_tags.h"
#include "data/clips/gait.h"
#include "data/clips/soldier_clips.h"

#include <cmath>

// The character sits with the back to a wall that begins 0.46 m behind. Left and right are as seen by somebody facing
// the wall, so the character's own left is "right". The game turns and moves the character between the wall and the
// place to shoot from.

namespace Kovra
{
namespace
{
constexpr u32 kLeft = 0;
constexpr u32 kRight = 1;

enum class Look
{
    Ahead,
    Left,
    Right,
};
}

static f32 GetSide(Look look)
{
    return look == Look::Left ? 1.0f : look == Look::Right ? -1.0f : 0.0f; // in the character's own space
}

static void TurnTo(BodyStance &stance, Look look)
{
    const f32 side = GetSide(look);
    stance.mRibs.mYaw += 9 * side;
    stance.mChest.mYaw += 12 * side;
    stance.mLook.mYaw += 62 * side;
    stance.mLook.mPitch -= std::fabs(4 * side);
}

static BodyStance GetCoverStance(Look look)
{
    BodyStance stance = GetCrouchStance();
    stance.mHips = {0, 0.44f, -0.06f};
    stance.mHipsTurn = {4, 0, 0};
    stance.mBelly = stance.mRibs = {-3, 0, 0};
    stance.mChest = {-4, 0, 0};
    stance.mFeet[kLeft] = {.mRight = -0.15f, .mForward = 0.27f, .mYaw = -12, .mKneeOut = 0.3f};
    stance.mFeet[kRight] = {.mRight = 0.14f, .mForward = 0.12f, .mPitch = -16, .mYaw = 14, .mKneeOut = 0.35f};
    stance.mRifle = {0.07f, 1.2f, 0.27f};
    stance.mRifleTurn = {-20, -34, -8};
    stance.mLook = {3, 0, 0};
    TurnTo(stance, look);
    return stance;
}

/// Stands behind a wall that is too high to look over.
static BodyStance GetHighCoverStance()
{
    BodyStance stance = GetReadyStance();
    stance.mHips.mForward = -0.1f;
    stance.mHipsTurn = {4, 0, 0};
    stance.mRifle = {0.07f, 1.22f, 0.25f};
    stance.mRifleTurn = {34, -30, -10};
    return stance;
}

/// High enough to shoot over a wall of 1.1 m.
static BodyStance RaiseHips(BodyStance stance)
{
    stance.mHips = {0.01f, 0.78f, -0.03f};
    stance.mHipsTurn.mPitch = -6;
    stance.mFeet[kLeft] = {.mRight = -0.13f, .mForward = 0.22f, .mYaw = -6, .mKneeOut = 0.2f};
    stance.mFeet[kRight] = {.mRight = 0.14f, .mForward = -0.24f, .mPitch = -16, .mYaw = 32, .mKneeOut = 0.3f};
    return stance;
}

static BodyStance LowerHips(BodyStance stance)
{
    const BodyStance crouch = GetCrouchStance();
    stance.mHips = {0.01f, 0.57f, -0.03f};
    stance.mHipsTurn.mPitch = -6;
    stance.mFeet[kLeft] = crouch.mFeet[kLeft];
    stance.mFeet[kRight] = crouch.mFeet[kRight];
    stance.mFeet[kRight].mYaw = 30;
    return stance;
}

static void AddWaiting(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    const struct
    {
        const char *mName;
        BodyStance mStance;
        f32 mLooksRound; // degrees to each side
    } rows[] = {{"soldier_cover", GetCoverStance(Look::Ahead), 10},
                {"soldier_cover_left", GetCoverStance(Look::Left), 5},
                {"soldier_cover_right", GetCoverStance(Look::Right), 5},
                {"soldier_cover_high", GetHighCoverStance(), 8},
                {"soldier_cover_over", RaiseHips(GetReadyStance()), 5},
                {"soldier_cover_over_aimed", RaiseHips(GetAimedStance(0, 0)), 0}};
    for (const auto &row : rows)
    {
        clips.push_back(MakeClip(plan,
                                 {.mName = row.mName,
                                  .mSeconds = 3,
                                  .mKeys = 15,
                                  .mIsLoop = true,
                                  .mStance = [&](f32 time)
                                  {
                                      BodyStance stance = row.mStance;
                                      stance.mRibs.mPitch += 1.3f * std::sin(4 * kPi * time);
                                      stance.mShoulders += 1.4f * std::sin(4 * kPi * time - 0.4f);
                                      stance.mLook.mYaw += row.mLooksRound * std::sin(2 * kPi * time);
                                      return stance;
                                  }}));
        clips.back().mMarks = {{ClipTag::LeftFootStands | ClipTag::RightFootStands, 0, 1}};
    }
}

static ClipPlan PlanSneaking(const BodyPlan &plan, Look look)
{
    BodyStance carriage = GetCarriage(GaitKind::CrouchWalk);
    carriage.mHipsTurn.mPitch = 0;
    carriage.mChest.mPitch += 4;
    TurnTo(carriage, look);
    return PlanGait(plan, GaitKind::CrouchWalk, look == Look::Left ? 90 : 270, carriage);
}

static void AddSneaking(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    for (const Look look : {Look::Left, Look::Right})
    {
        const std::string side = look == Look::Left ? "left" : "right";
        ClipPlan gait = PlanSneaking(plan, look);
        gait.mName = "soldier_cover_sneak_" + side;
        clips.push_back(MakeClip(plan, gait));
        MarkSteps(GaitKind::CrouchWalk, clips.back());

        // For the last metre before the end of a wall.
        constexpr f32 kSpeed = 1.5f;
        const BodyStance end = GetCoverStance(look);
        const f32 seconds = 1 / kSpeed;
        clips.push_back(MakeClip(plan,
                                 {.mName = "soldier_cover_stop_" + side,
                                  .mSeconds = seconds,
                                  .mSpeed = {GetSide(look) * kSpeed, 0, 0},
                                  .mStance = [&](f32 time)
                                  {
                                      const f32 phase = time * seconds / gait.mSeconds;
                                      const BodyStance walking = gait.mStance(phase - std::floor(phase));
                                      return MixStances(walking, end, SmoothShare(2.5f * time - 1.5f));
                                  }}));
        clips.back().mMarks = {{ClipTag::FeetFree, 0, 0.9f}};
    }
}

namespace
{
struct ChangeRow
{
    const char *mName;
    f32 mSeconds;
    BodyStance mFrom, mTo;
    f32 mStep = 0; // metres that the feet are lifted
};
}

/// Lifts the feet one after the other, because the character turns meanwhile.
static MadeClip MakeChange(const BodyPlan &plan, const ChangeRow &row)
{
    MadeClip clip = MakeClip(plan,
                             {.mName = row.mName,
                              .mSeconds = row.mSeconds,
                              .mStance = [&](f32 time)
                              {
                                  BodyStance stance = MixStances(row.mFrom, row.mTo, SmoothShare(1.1f * time));
                                  stance.mFeet[kRight].mUp += row.mStep * Pulse(time, 0.05f, 0.5f);
                                  stance.mFeet[kLeft].mUp += row.mStep * Pulse(time, 0.4f, 0.85f);
                                  stance.mHips.mUp -= 0.4f * row.mStep * Pulse(time, 0.1f, 0.9f);
                                  return stance;
                              }});
    clip.mMarks = {{ClipTag::FeetFree, 0, 0.85f}, {ClipTag::MoveMayEnd, 0.6f, 1}};
    clip.mSounds = {{0.15f, "cloth", ""}, {0.48f, "step", "RightFoot"}, {0.84f, "step", "LeftFoot"}};
    return clip;
}

void AddCoverMoves(const BodyPlan &plan, std::vector<MadeClip> &clips)
{
    AddWaiting(plan, clips);
    AddSneaking(plan, clips);
    const BodyStance cover = GetCoverStance(Look::Ahead);
    const BodyStance aimed = LowerHips(GetAimedStance(0, 0));
    const BodyStance over = RaiseHips(GetAimedStance(0, 0));
    BodyStance running = GetReadyStance();
    running.mHips.mUp = 0.88f;
    running.mHipsTurn.mPitch = -14;
    const ChangeRow rows[] = {
        {"soldier_cover_rush_in", 0.6f, running, cover, 0.16f},
        {"soldier_cover_in", 0.7f, GetReadyStance(), cover, 0.12f},
        {"soldier_cover_low_in", 0.6f, GetCrouchStance(), cover, 0.1f},
        {"soldier_cover_high_in", 0.6f, GetReadyStance(), GetHighCoverStance(), 0.12f},
        {"soldier_cover_emerge_over", 0.45f, cover, over, 0.08f},
        {"soldier_cover_emerge_left", 0.55f, GetCoverStance(Look::Left), aimed, 0.12f},
        {"soldier_cover_emerge_right", 0.55f, GetCoverStance(Look::Right), aimed, 0.12f},
        {"soldier_cover_return_over", 0.45f, over, cover, 0.08f},
        {"soldier_cover_return_left", 0.55f, aimed, GetCoverStance(Look::Left), 0.12f},
        {"soldier_cover_return_right", 0.55f, aimed, GetCoverStance(Look::Right), 0.12f},
    };
    for (const ChangeRow &row : rows)
    {
        clips.push_back(MakeChange(plan, row));
    }
    clips.push_back(MakeChange(plan, {"soldier_cover_out", 0.35f, cover, GetCrouchStance()}));
    clips.back().mMarks = {{ClipTag::MoveMayEnd, 0.2f, 1}};
    clips.back().mSounds = {{0.2f, "cloth", ""}};
}
}
