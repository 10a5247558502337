/*
 * Computes walking and running as formulas over the phase of one cycle, from 0 to 1, without key
 * stances. A table holds the measures of the gaits. The walker takes a copy of one row, fits it to
 * the body and the direction of movement, and then gives the stance for a phase. The left foot
 * touches down at phase 0 and the right one at 0.5; hips, trunk and arms swing to that beat. Marks
 * and sounds of the steps come from the same table, so they agree with the poses.
 */
#include "data/clips/gait.h"

#include "animation/clip_tags.h"
#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// Indexed by the value of GaitKind, so the rows must stay in the order of that enum. Rows that
// stop before the limp leave it at its default.
constexpr Gait kGaits[] = {
    // speed, cycle, stands, strike, toes, heel, lift, kick, apart, drop, bounce and shift, sway, hips yaw and roll,
    // lean, chest, limp
    {1.7f, 0.88f, 0.575f, 0.36f, 20, 46, 0.04f, 0.045f, 0.075f, 0.02f, 0.016f, 2.5f, 0.02f, 5, 3.5f, 5, 6},
    {4, 0.68f, 0.32f, 0.31f, 7, 52, 0.05f, 0.15f, 0.055f, 0.07f, 0.034f, 1.15f, 0.012f, 8, 4, 18, 9},
    {7, 0.52f, 0.235f, 0.3f, -6, 58, 0.1f, 0.24f, 0.04f, 0.1f, 0.028f, 1.6f, 0.008f, 10, 4, 27, 12},
    {1.5f, 0.86f, 0.6f, 0.4f, 10, 40, 0.05f, 0.04f, 0.095f, 0.29f, 0.012f, 2.5f, 0.022f, 5, 2, 34, 5},
    {1.1f, 1.1f, 0.62f, 0.32f, 10, 36, 0.055f, 0.04f, 0.085f, 0.05f, 0.016f, 2.5f, 0.035f, 8, 5, 8, 8, 1},
    {4.5f, 0.66f, 0.3f, 0.3f, 6, 52, 0.075f, 0.16f, 0.07f, 0.1f, 0.032f, 1.15f, 0.022f, 10, 6, 22, 12, 0.45f},
    {1.2f, 1.16f, 0.64f, 0.36f, 12, 34, 0.05f, 0.035f, 0.125f, 0.05f, 0.02f, 2.5f, 0.045f, 9, 5, 6, 8, 0.35f},
    {1.1f, 0.98f, 0.62f, 0.32f, 8, 34, 0.06f, 0.04f, 0.12f, 0.22f, 0.014f, 2.5f, 0.03f, 8, 4, 24, 10},
    {4.5f, 0.6f, 0.3f, 0.3f, 6, 50, 0.08f, 0.15f, 0.09f, 0.22f, 0.03f, 1.15f, 0.02f, 9, 5, 34, 14}};

const Gait &GetGait(GaitKind kind)
{
    return kGaits[static_cast<u32>(kind)];
}

namespace
{
/// A foot's place ahead of the body, and its tilt.
struct Step
{
    f32 mAhead, mUp, mPitch;
};
}

/// share: 0 at touch-down, 1 when the heel is up and the toes follow.
static Step StandFoot(const Gait &gait, f32 strike, f32 share)
{
    // Toes come down in the first 0.16 of the stand, and the heel rises from 0.52 on; in between,
    // the foot is flat. With 20 and 46, the pitch goes from 20 through 0 to -46. The clamps also
    // keep pow from getting a negative base, which would give NaN.
    const f32 up = gait.mToesUp * std::pow(ClampToUnit(1 - share / 0.16f), 1.5f);
    const f32 down = gait.mHeelUp * std::pow(ClampToUnit((share - 0.52f) / 0.48f), 1.7f);
    return {strike - gait.mSpeed * gait.mCycle * gait.mStands * share, 0, up - down};
}

/// Leaves and meets the ground at the ground's own speed, so that the foot never slides.
static Step SwingFoot(const Gait &gait, f32 strike, f32 share, f32 weakness)
{
    const Step from = StandFoot(gait, strike, 1);
    const Step to = StandFoot(gait, strike, 0);
    // The ground's speed, measured per swing instead of per second, because share runs from 0 to 1
    // over the swing. For the first row: -1.7 * 0.88 * 0.425 = -0.636.
    const f32 speed = -gait.mSpeed * gait.mCycle * (1 - gait.mStands);
    const f32 t2 = share * share;
    const f32 t3 = t2 * share;
    // A cubic Hermite curve from the end of one stand to the start of the next, with that speed as
    // the slope at both ends.
    const f32 ahead = (2 * t3 - 3 * t2 + 1) * from.mAhead + (t3 - 2 * t2 + share) * speed +
                      (3 * t2 - 2 * t3) * to.mAhead + (t3 - t2) * speed;
    const f32 lift = gait.mLift * (1 - 0.38f * weakness);
    const f32 kick = gait.mKick * (1 - 0.6f * weakness);
    // Two bumps: the kick of the heel peaks early, at about 0.33 of the swing, and the general
    // lift later, at about 0.44.
    const f32 up = lift * std::pow(std::sin(kPi * std::pow(share, 0.85f)), 0.92f) +
                   kick * std::pow(std::max(std::sin(kPi * std::pow(share, 0.62f)), 0.0f), 1.6f);
    const f32 turned = share * share * (3 - 2 * share);
    // Toes hang for a moment after the push, and are up in time for touch-down.
    const f32 hanging = -14 * std::sin(kPi * std::min(share * 1.6f, 1.0f)) * gait.mKick / 0.15f;
    return {ahead, std::max(up, 0.0f), BlendValue(from.mPitch, to.mPitch, turned) + hanging};
}

// What the gait adds its movement to. Kinds without a case keep the default stance. The lurching,
// creeping and heavy ones bend the trunk forwards and let go with both hands.
BodyStance GetCarriage(GaitKind kind)
{
    BodyStance stance;
    switch (kind)
    {
    case GaitKind::Sprint:
        stance.mRifle = {0.1f, 1.22f, 0.25f}; // muzzle up, out of the way of the knees
        stance.mRifleTurn = {30, -50, -12};
        break;
    case GaitKind::CrouchWalk:
        stance.mRifle = {0.08f, 1.24f, 0.32f};
        stance.mRifleTurn = {-14, -24, -8};
        break;
    case GaitKind::LurchWalk:
    case GaitKind::LurchRun:
    case GaitKind::HeavyWalk:
        stance.mBelly.mPitch = -10;
        stance.mRibs.mPitch = -13;
        stance.mChest.mPitch = -14;
        stance.mShouldersForward = 16;
        stance.mLook = {4, 0, 9};
        stance.mArms[0] = {.mHold = 0, .mForward = 38, .mOut = 12, .mBend = 34, .mInwards = 26, .mCurl = 34};
        stance.mArms[1] = {.mHold = 0, .mForward = 46, .mOut = 16, .mBend = 52, .mInwards = 18, .mCurl = 40};
        break;
    case GaitKind::CreepWalk:
    case GaitKind::CreepRun:
        stance.mBelly.mPitch = -14;
        stance.mRibs.mPitch = -15;
        stance.mChest.mPitch = -14;
        stance.mShouldersForward = 18;
        stance.mLook = {6, 0, -6};
        stance.mArms[0] = {.mHold = 0, .mForward = 72, .mOut = 20, .mBend = 22, .mInwards = 14, .mCurl = 40};
        stance.mArms[1] = {.mHold = 0, .mForward = 60, .mOut = 22, .mBend = 30, .mInwards = 12, .mCurl = 44};
        break;
    default:
        break;
    }
    return stance;
}

namespace
{
/// For sideways movement, the legs turn part of the way and run diagonally forwards or backwards; the trunk
/// compensates.
struct Course
{
    f32 mLegs;      // degrees that the legs are turned
    f32 mDirection; // of movement, relative to the legs
};
}

// Splits a direction in degrees (0 ahead, 90 right) so that both parts add up to it again. For 90,
// the legs turn 57.6 and move at 32.4 to themselves. Beyond 100 degrees the legs run backwards:
// for 135, they turn by -28.8 and move at 163.8. With runsBack they do so at 90 as well.
static Course FindCourse(f32 direction, bool runsBack)
{
    const f32 ahead = std::remainder(direction, 360.0f);
    const bool isBack = runsBack || std::fabs(ahead) > 100;
    const f32 off = isBack ? std::remainder(ahead + 180, 360.0f) : ahead;
    const f32 legs = off * 0.64f;
    return {legs, ahead - legs};
}

class Walker
{
public:
    Walker(const BodyPlan &plan, GaitKind kind, f32 direction, const BodyStance &carriage, bool runsBack)
        : mPlan(plan), mGait(kGaits[static_cast<u32>(kind)]), mCarriage(carriage),
          mCourse(FindCourse(direction, runsBack))
    {
        const f32 apart = Length3(mPlan.GetOffset(kThigh)) > 0.115f ? 0.02f : 0;
        mGait.mApart += apart;
        // The foot swings far ahead only when moving forwards.
        const f32 ahead = std::cos(mCourse.mDirection * kPi / 180);
        // Half the way the foot covers while it stands. A foot that strikes there leaves as far
        // behind the body as it landed ahead: for the first row from 0.43 to -0.43.
        const f32 middle = 0.5f * mGait.mSpeed * mGait.mCycle * mGait.mStands;
        mStrike = BlendValue(middle, mGait.mStrike, ClampToUnit(ahead));
        if (ahead < 0)
        {
            mGait.mHeelUp *= 0.45f; // lands on the ball, leaves with the heel
            mGait.mToesUp *= -0.8f;
            mGait.mLean *= 0.2f;
            mGait.mKick *= 0.5f;
        }
        // Lower the hips until both legs always reach the ground.
        for (u32 i = 0; i < 80 && !Reaches(); ++i)
        {
            mGait.mDrop += 0.003f;
        }
    }

    BodyStance GetStance(f32 phase) const
    {
        const f32 angle = 2 * kPi * phase;
        const Gait &gait = mGait;
        const f32 height = -mPlan.mJoints[kHips].y;
        BodyStance stance = mCarriage;
        // Reaches its peak at phase 0.5, when the right foot touches down. The limp is in the
        // right leg, and the hips sink and roll as it takes the weight.
        const f32 dip = gait.mLimp * ClampToUnit(std::cos(angle - kPi));
        // The bounce runs at double the angle, once for each step. The sway goes left in the first
        // half of the cycle, over the left foot.
        stance.mHips = {-gait.mSway * std::sin(angle + 0.1f),
                        height - gait.mDrop + gait.mBounce * std::cos(2 * angle + gait.mBounceShift) - 0.02f * dip,
                        mCarriage.mHips.mForward};
        const f32 swing = std::cos(angle - 0.35f);
        const f32 roll = gait.mHipRoll * std::sin(angle) + 4 * dip;
        stance.mHipsTurn = {-gait.mLean * 0.45f, mCourse.mLegs * 0.9f + gait.mHipYaw * swing, roll};
        // Undoes the turn of the hips and adds the chest's own swing against it. Shared by the
        // three parts below, it leaves the chest facing as carried, whatever way the legs point.
        const f32 back = -mCourse.mLegs * 0.9f - (gait.mHipYaw + gait.mChestYaw) * swing;
        stance.mBelly.mPitch += -gait.mLean * 0.2f;
        stance.mRibs.mPitch += -gait.mLean * 0.2f;
        stance.mChest.mPitch += -gait.mLean * 0.15f;
        for (Turn *turn : {&stance.mBelly, &stance.mRibs, &stance.mChest})
        {
            turn->mYaw += back / 3;
            turn->mRoll -= roll * 0.3f;
        }
        for (u32 side = 0; side < 2; ++side)
        {
            stance.mFeet[side] = PlaceFoot(side, phase + (side == 1 ? 0.5f : 0));
            ArmStance &arm = stance.mArms[side];
            // Arms swing against the legs: the right arm is furthest forward when the left foot
            // strikes.
            const f32 beat = side == 1 ? 1.0f : -1.0f;
            arm.mForward += beat * 1.6f * gait.mChestYaw * std::cos(angle);
            arm.mBend += beat * 0.8f * gait.mChestYaw * std::cos(angle);
        }
        // The heavy rifle lags a little behind the chest.
        stance.mRifle.mUp += 0.35f * gait.mBounce * std::cos(2 * angle + gait.mBounceShift - 1.1f);
        stance.mRifleTurn.mPitch += 55 * gait.mBounce * std::cos(2 * angle + gait.mBounceShift - 1.7f);
        stance.mRifleTurn.mYaw += 0.35f * gait.mChestYaw * std::cos(angle - 0.9f);
        return stance;
    }

private:
    // Places the foot along the direction of movement as seen from the legs, then turns the result
    // by the angle of the legs to get it relative to the body. The table must keep mStands between
    // 0 and 1, since both it and the rest of the cycle are divided by.
    FootStance PlaceFoot(u32 side, f32 phase) const
    {
        phase -= std::floor(phase);
        const bool isRight = side == 1;
        const f32 weakness = isRight ? mGait.mLimp : 0;
        const f32 strike = mStrike - 0.1f * weakness * mGait.mStands;
        const Step step = phase < mGait.mStands
                              ? StandFoot(mGait, strike, phase / mGait.mStands)
                              : SwingFoot(mGait, strike, (phase - mGait.mStands) / (1 - mGait.mStands), weakness);
        const f32 way = mCourse.mDirection * kPi / 180;
        const f32 legs = mCourse.mLegs * kPi / 180;
        const f32 right = (isRight ? mGait.mApart : -mGait.mApart) + step.mAhead * std::sin(way);
        const f32 ahead = step.mAhead * std::cos(way);
        return {.mRight = right * std::cos(legs) + ahead * std::sin(legs),
                .mForward = ahead * std::cos(legs) - right * std::sin(legs),
                .mUp = step.mUp,
                .mPitch = step.mPitch,
                .mYaw = mCourse.mLegs + (isRight ? 6.0f : -6.0f)};
    }

    bool Reaches() const
    {
        constexpr u32 kSteps = 40;
        constexpr f32 kGive = 0.002f;
        PoseFaults faults;
        for (u32 i = 0; i < kSteps; ++i)
        {
            FindPose(mPlan, GetStance(static_cast<f32>(i) / kSteps), &faults);
        }
        return faults.mLegMissing < kGive;
    }

    // Not a copy: the plan must outlive the walker, and also each ClipPlan from PlanGait, whose
    // stance function holds a walker.
    const BodyPlan &mPlan;
    Gait mGait;
    BodyStance mCarriage;
    Course mCourse;
    f32 mStrike = 0;
};

ClipPlan PlanGait(const BodyPlan &plan, GaitKind kind, f32 direction, const BodyStance &carriage, bool runsBack)
{
    const Gait &gait = GetGait(kind);
    const f32 angle = direction * kPi / 180;
    const bool isFast =
        kind == GaitKind::Run || kind == GaitKind::Sprint || kind == GaitKind::LurchRun || kind == GaitKind::CreepRun;
    // The walker is built once and kept in the stance function, so the search for the hip height
    // isn't repeated for each key.
    return {.mSeconds = gait.mCycle,
            .mKeys = isFast ? 60u : 30u,
            .mIsLoop = true,
            .mSpeed = Vector3{std::sin(angle), 0, std::cos(angle)} * gait.mSpeed,
            .mStance = [walker = Walker(plan, kind, direction, carriage, runsBack)](f32 time)
            { return walker.GetStance(time); }};
}

// Replaces the clip's marks and sounds, so add others afterwards.
void MarkSteps(GaitKind kind, MadeClip &clip)
{
    const Gait &gait = GetGait(kind);
    const u32 effect = gait.mSpeed > 3 ? ClipTag::FootEffectRun : ClipTag::FootEffectWalk;
    const f32 end = 0.5f + gait.mStands;
    clip.mMarks = {{ClipTag::LeftFootStands, 0, gait.mStands},
                   {ClipTag::RightFootStands, 0.5f, std::min(end, 1.0f)},
                   {effect, 0, 0},
                   {effect, 0.5f, 0.5f}};
    // The right foot may stand past the end of the loop: 0.5 + 0.575 = 1.075 is split into 0.5 to
    // 1 and 0 to 0.075.
    if (end > 1)
    {
        clip.mMarks.push_back({ClipTag::RightFootStands, 0, end - 1});
    }
    const bool drags = gait.mLimp > 0 && gait.mSpeed < 3;
    const char *sound = drags ? "drag" : kind == GaitKind::CrouchWalk ? "creep" : gait.mSpeed > 3 ? "run" : "step";
    clip.mSounds = {{0, sound, "LeftFoot"}, {0.5f, sound, "RightFoot"}};
}
}
