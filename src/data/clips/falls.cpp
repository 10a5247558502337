/*
 * Makes the clips of a figure being hit: short flinches computed here, followed by the deaths. A
 * flinch is not drawn by keys. One damped swing over time is multiplied by the direction of the
 * push and by how much the region that was hit moves each body part, and the result is added to
 * the stance before the hit. Two small tables therefore yield all the combinations.
 */
#include "data/clips/falls.h"

#include "data/clips/deaths.h"

#include <cmath>

namespace Kovra
{
namespace
{
struct Side
{
    const char *mName;
    f32 mBack, mRight; // direction of the hit's push
};
// Named after where the hit comes from, while the numbers say where it pushes: a hit from the left
// pushes to the right.
constexpr Side kSides[] = {{"front", 1, 0}, {"back", -1, 0}, {"left", 0, 1}, {"right", 0, -1}};

/// How strongly a hit to a region moves each part of the body.
struct Region
{
    const char *mName;
    f32 mTrunk, mHead, mArms, mHips, mKnees;
    bool mIsAcross = false; // for hits from the sides only
};
// The head lags behind in other hits, but a hit to the head drives it along. Hence the negative
// value: -14 * -1.5 turns it 21 degrees with the push.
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
    // The stance without a flinch, sent through MoveCoat like the clip's own poses, so that the
    // coat is treated alike in both. The second of the two poses is the one used.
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
                // Rises to 1 within 0.07 seconds, then decays. Both halves give 1 where they meet.
                // The cosine turns negative about 0.29 seconds into the clip, so the body swings
                // back past its stance once. The last factor fades everything out over the final
                // quarter, so the clip ends where it began.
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
                push(stance.mLook, -14 * region.mHead); // the head lags behind
                stance.mHips.mForward -= 0.045f * side.mBack * region.mHips * swing;
                stance.mHips.mRight += 0.04f * side.mRight * region.mHips * swing;
                // The size of the swing counts here, not its sign: hips sink and shoulders rise on
                // the way out as well as on the way back.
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
            MoveCoat(plan, {clip.mPoses.data(), kPoses}, kUpright, kStep, {}, false); // or the knees would show
            clip.mSounds = {{0.05f, "pain", ""}};
            clips.push_back(std::move(clip));
        }
    }
}

void AddFalls(const BodyPlan &plan, const std::string &figure, const BodyStance &stance, std::vector<MadeClip> &clips)
{
    AddFlinches(plan, figure, stance, clips);
    AddDeaths(plan, figure, stance, clips);
}
}
