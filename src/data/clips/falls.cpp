#include "data/clips/falls.h"

#include "animation/clip_tags.h"
#include "core/maths/scalar.h"

#include <cmath>

namespace Kovra
{
namespace
{
struct Side
{
    const char *mName;
    f32 mBack, mRight; // the way that the hit pushes
};
constexpr Side kSides[] = {{"front", 1, 0}, {"back", -1, 0}, {"left", 0, 1}, {"right", 0, -1}};

/// How much each part of the body takes of a hit.
struct Region
{
    const char *mName;
    f32 mTrunk, mHead, mArms, mHips, mKnees;
    bool mIsAcross = false; // only from the sides
};
constexpr Region kRegions[] = {{"torso", 1, 1, 0.4f, 1, 0.2f},
                               {"head", 0.45f, -1.5f, 0.2f, 0.3f, 0},
                               {"arms", 0.7f, 0.5f, 1.6f, 0.3f, 0},
                               {"legs", 0.5f, 0.4f, 0.3f, 1.2f, 1.7f},
                               {"stumble", 0.3f, 0.3f, 0.2f, 0.7f, 0.9f, true}};
}

static void AddFlinches(const BodyPlan &plan, const std::string &figure, const BodyStance &still,
                        std::vector<MadeClip> &clips)
{
    constexpr f32 kSeconds = 0.55f;
    constexpr u32 kPoses = 17;
    constexpr f32 kUpright[kPoses] = {};
    constexpr f32 kStep = kSeconds / (kPoses - 1);
    BodyPose below[2] = {FindPose(plan, still), FindPose(plan, still)};
    MoveCoat(plan, below, {kUpright, 2}, kStep, {}, false);
    for (const Region &region : kRegions)
    {
        for (const Side &side : kSides)
        {
            if (region.mIsAcross && side.mRight == 0)
            {
                continue;
            }
            MadeClip clip = {.mName = figure + "_hit_" + region.mName + "_" + side.mName,
                             .mKind = ClipKind::Added,
                             .mSeconds = kSeconds,
                             .mBelow = {below[1]}};
            for (u32 i = 0; i < kPoses; ++i)
            {
                const f32 time = static_cast<f32>(i) / (kPoses - 1);
                const f32 after = time * kSeconds - 0.07f;
                const f32 swing =
                    after < 0 ? SmoothShare(time * kSeconds / 0.07f)
                              : std::exp(-7.5f * after) * std::cos(7 * after) * (1 - SmoothShare((time - 0.75f) * 4));
                BodyStance stance = still;
                const auto push = [&](Turn &turn, f32 degrees)
                {
                    turn.mPitch += side.mBack * degrees * swing;
                    turn.mRoll += side.mRight * degrees * swing;
                    turn.mYaw += (side.mRight - 0.4f * side.mBack) * 0.5f * degrees * swing;
                };
                push(stance.mBelly, 6 * region.mTrunk);
                push(stance.mRibs, 10 * region.mTrunk);
                push(stance.mChest, 9 * region.mTrunk);
                push(stance.mLook, -14 * region.mHead); // it stays behind
                stance.mHips.mForward -= 0.045f * side.mBack * region.mHips * swing;
                stance.mHips.mRight += 0.04f * side.mRight * region.mHips * swing;
                stance.mHips.mUp -= (0.03f * region.mHips + 0.05f * region.mKnees) * std::fabs(swing);
                stance.mShoulders += 8 * region.mArms * std::fabs(swing);
                stance.mRifle.mUp -= 0.03f * region.mArms * swing;
                stance.mRifleTurn.mPitch += 9 * region.mArms * swing;
                for (ArmStance &arm : stance.mArms)
                {
                    arm.mForward += 18 * region.mArms * side.mBack * swing;
                    arm.mOut += 12 * region.mArms * std::fabs(swing);
                }
                clip.mPoses.push_back(FindPose(plan, stance, &clip.mFaults));
            }
            MoveCoat(plan, {clip.mPoses.data(), kPoses}, kUpright, kStep, {}, false); // his knees come through it else
            clip.mSounds = {{0.05f, "pain", ""}};
            clips.push_back(std::move(clip));
        }
    }
}

/// Hands that have let go. Who had a rifle keeps it in the right one.
static void OpenHands(BodyStance &stance, const ArmStance &left, const ArmStance &right, const Spot &rifle,
                      const Turn &rifleTurn)
{
    const f32 hold = stance.mArms[1].mHold;
    stance.mArms[0] = left;
    stance.mArms[1] = right;
    stance.mArms[0].mHold = 0;
    stance.mArms[1].mHold = hold;
    stance.mAtShoulder = 0;
    stance.mRifle = rifle;
    stance.mRifleTurn = rifleTurn;
}

static void AddDeath(const BodyPlan &plan, const std::string &name, f32 seconds, f32 landsAt,
                     std::vector<KeyStance> keys, std::vector<MadeClip> &clips)
{
    MadeClip clip = MakeClip(
        plan, {.mName = name, .mSeconds = seconds, .mStance = [&](f32 time) { return FindBetween(keys, time); }});
    clip.mMarks = {{ClipTag::FeetFree, 0, 1}, {ClipTag::Decided, 0.95f, 0.95f}};
    clip.mSounds = {{0.03f, "death", ""}, {landsAt, "body_falls", ""}};
    // It stays where it is, but a track says so: the body doesn't go on with the speed it had.
    clip.mRoot.assign(clip.mPoses.size(), {});
    clips.push_back(std::move(clip));
}

/// On the back, feet where he stood.
static BodyStance LieOnBack(const BodyStance &still)
{
    BodyStance lying = still;
    lying.mLying = 1;
    lying.mHips = {0, 0.125f, -0.55f};
    lying.mHipsTurn = {86, 8, 0};
    lying.mBelly = {2, 2, 0};
    lying.mRibs = {0, 3, 2};
    lying.mChest = {-2, 4, 3};
    lying.mLooseNeck = 0.75f;
    lying.mLook = {70, 25, 10};
    lying.mFeet[0] = {.mRight = -0.2f, .mForward = 0.2f, .mPitch = 52, .mYaw = -32, .mKneeOut = 0.7f};
    lying.mFeet[1] = {.mRight = 0.17f, .mForward = 0.05f, .mPitch = 30, .mYaw = 26, .mKneeOut = 0.9f};
    OpenHands(lying,
              {.mForward = -8, .mOut = 66, .mBend = 42, .mInwards = -86, .mCurl = 40},
              {.mForward = 0, .mOut = 34, .mBend = 74, .mInwards = 62, .mCurl = 45},
              {0.4f, 0.89f, 0.06f},
              {-88, 12, 0});
    return lying;
}

static void AddDeaths(const BodyPlan &plan, const std::string &figure, const BodyStance &still,
                      std::vector<MadeClip> &clips)
{
    {
        BodyStance hit = still;
        hit.mRibs.mPitch += 12;
        hit.mChest.mPitch += 12;
        hit.mHips.mForward -= 0.05f;
        hit.mHips.mUp -= 0.03f;
        hit.mLook.mPitch -= 14;
        BodyStance reeling = hit;
        reeling.mHips = {0.01f, 0.86f, -0.24f};
        reeling.mHipsTurn = {16, 6, 0};
        reeling.mFeet[1] = {.mRight = 0.14f, .mForward = -0.46f, .mPitch = -24, .mYaw = 20};
        reeling.mLook.mPitch = 20;
        reeling.mLooseNeck = 0.5f;
        OpenHands(reeling,
                  {.mForward = 62, .mOut = 34, .mBend = 66, .mInwards = 10, .mCurl = 18},
                  {.mForward = 48, .mOut = 42, .mBend = 72, .mInwards = 10, .mCurl = 18},
                  {0.3f, 1.22f, 0.24f},
                  {8, 30, 0});
        BodyStance falling = reeling;
        falling.mHips = {0, 0.5f, -0.5f};
        falling.mHipsTurn = {46, 8, 0};
        falling.mFeet[0] = {.mRight = -0.17f, .mForward = 0.12f, .mPitch = 20, .mYaw = -18, .mKneeOut = 0.3f};
        falling.mFeet[1] = {.mRight = 0.16f, .mForward = -0.12f, .mPitch = 0, .mYaw = 22, .mKneeOut = 0.5f};
        falling.mArms[0].mForward = 84;
        falling.mArms[1].mForward = 70;
        falling.mRifle = {0.34f, 1.15f, 0.14f};
        falling.mRifleTurn = {-30, 34, 0};
        const BodyStance lying = LieOnBack(still);
        BodyStance bounced = lying;
        bounced.mHips.mUp += 0.03f;
        bounced.mArms[0].mForward += 16;
        bounced.mArms[1].mForward += 12;
        AddDeath(plan,
                 figure + "_death_backward",
                 1.5f,
                 0.6f,
                 {{0, still},
                  {0.07f, hit, -1},
                  {0.3f, reeling},
                  {0.5f, falling, 0.6f},
                  {0.6f, lying, 1},
                  {0.68f, bounced, -1},
                  {0.76f, lying, 0.5f},
                  {1, lying}},
                 clips);
    }
    {
        BodyStance hit = still;
        hit.mRibs.mPitch -= 14;
        hit.mChest.mPitch -= 14;
        hit.mHips.mUp -= 0.05f;
        hit.mLook.mPitch -= 26;
        BodyStance knees = hit;
        knees.mHips = {0, 0.5f, 0.12f};
        knees.mHipsTurn = {-6, 6, 0};
        knees.mFeet[0] = {.mRight = -0.14f, .mForward = -0.3f, .mPitch = -78, .mYaw = -8, .mKneeOut = 0.15f};
        knees.mFeet[1] = {.mRight = 0.14f, .mForward = -0.34f, .mPitch = -78, .mYaw = 10, .mKneeOut = 0.15f};
        knees.mLooseNeck = 0.6f;
        knees.mLook = {-40, 0, 8};
        OpenHands(knees,
                  {.mForward = 26, .mOut = 12, .mBend = 46, .mInwards = 34, .mCurl = 30},
                  {.mForward = 10, .mOut = 14, .mBend = 24, .mInwards = 30, .mCurl = 30},
                  {0.27f, 1.0f, 0.2f},
                  {-42, 12, 0});
        BodyStance swaying = knees;
        swaying.mHips.mForward += 0.05f;
        swaying.mHipsTurn.mPitch = -16;
        swaying.mBelly.mPitch -= 8;
        BodyStance lying = still;
        lying.mLying = 1;
        lying.mHips = {0, 0.135f, 0.38f};
        lying.mHipsTurn = {-88, 6, 0};
        lying.mBelly = {4, 0, 0};
        lying.mRibs = {2, 0, 4};
        lying.mChest = {0, 0, 4};
        lying.mLooseNeck = 0.85f;
        lying.mLook = {-80, 60, 0};
        lying.mFeet[0] = {.mRight = -0.19f, .mForward = -0.5f, .mPitch = -124, .mYaw = -20, .mKneeOut = 0.4f};
        lying.mFeet[1] = {.mRight = 0.16f, .mForward = -0.42f, .mPitch = -122, .mYaw = 22, .mKneeOut = 0.9f};
        OpenHands(lying,
                  {.mForward = 4, .mOut = 112, .mBend = 70, .mInwards = -88, .mCurl = 40},
                  {.mForward = 4, .mOut = 30, .mBend = 24, .mInwards = 80, .mCurl = 45},
                  {0.36f, 1.0f, 0.07f},
                  {-86, 10, 0});
        AddDeath(plan,
                 figure + "_death_forward",
                 1.8f,
                 0.7f,
                 {{0, still}, {0.06f, hit, -1}, {0.32f, knees, 0.7f}, {0.5f, swaying}, {0.7f, lying, 1}, {1, lying}},
                 clips);
    }
    {
        BodyStance hit = still;
        hit.mRibs.mYaw += 12;
        hit.mChest.mYaw += 14;
        hit.mChest.mRoll += 9;
        hit.mHips.mUp -= 0.04f;
        BodyStance turning = hit;
        turning.mHips = {0.08f, 0.62f, -0.16f};
        turning.mHipsTurn = {4, 48, 8};
        turning.mFeet[0] = {.mRight = -0.08f, .mForward = 0.1f, .mPitch = -22, .mYaw = 24, .mKneeOut = 0.1f};
        turning.mFeet[1] = {.mRight = 0.2f, .mForward = -0.26f, .mPitch = -40, .mYaw = 60, .mKneeOut = 0.2f};
        turning.mLooseNeck = 0.6f;
        OpenHands(turning,
                  {.mForward = 44, .mOut = 40, .mBend = 50, .mInwards = 20, .mCurl = 25},
                  {.mForward = -12, .mOut = 42, .mBend = 40, .mInwards = 20, .mCurl = 25},
                  {0.32f, 1.08f, 0.14f},
                  {-30, 32, 0});
        BodyStance lying = LieOnBack(still);
        lying.mHips = {0.16f, 0.125f, -0.46f};
        lying.mHipsTurn = {84, 42, 0};
        lying.mFeet[0] = {.mRight = -0.24f, .mForward = 0.1f, .mPitch = 34, .mYaw = 6, .mKneeOut = 1.1f};
        lying.mFeet[1] = {.mRight = 0.12f, .mForward = 0.26f, .mPitch = 50, .mYaw = 52, .mKneeOut = 0.5f};
        lying.mArms[0] = {.mHold = 0, .mForward = -6, .mOut = 88, .mBend = 34, .mInwards = -90, .mCurl = 40};
        AddDeath(plan,
                 figure + "_death_twisting",
                 1.5f,
                 0.62f,
                 {{0, still}, {0.08f, hit, -1}, {0.36f, turning, 0.3f}, {0.62f, lying, 1}, {1, lying}},
                 clips);
    }
}

void AddFalls(const BodyPlan &plan, const std::string &figure, const BodyStance &stance, std::vector<MadeClip> &clips)
{
    AddFlinches(plan, figure, stance, clips);
    AddDeaths(plan, figure, stance, clips);
}
}
