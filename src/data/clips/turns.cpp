#include "data/clips/turns.h"

#include "animation/clip_tags.h"
#include "core/maths/scalar.h"
#include "data/clips/steps.h"

#include <cmath>

namespace Kovra
{
/// Each foot takes a step. Eyes and chest turn first, the hips last.
void AddTurns(const BodyPlan &plan, const std::string &figure, const BodyStance &ready, std::vector<MadeClip> &clips)
{
    struct Row
    {
        const char *mName;
        f32 mAngle, mSeconds;
    };
    constexpr Row kRows[] = {{"_turn_left_45", -45, 0.6f},
                             {"_turn_right_45", 45, 0.6f},
                             {"_turn_left_90", -90, 0.8f},
                             {"_turn_right_90", 90, 0.8f},
                             {"_turn_left_180", -180, 1.1f},
                             {"_turn_right_180", 180, 1.1f}};
    for (const Row &row : kRows)
    {
        FootTrack feet[2];
        const bool isRightFirst = row.mAngle > 0;
        for (u32 side = 0; side < 2; ++side)
        {
            const bool isFirst = (side == 1) == isRightFirst;
            feet[side].mStart = ready.mFeet[side];
            const auto step = [&](f32 up, f32 down, f32 share)
            {
                const FootStance place = SeeFoot(ready.mFeet[side], {}, -row.mAngle * share);
                feet[side].mSteps.push_back({up, down, place.mRight, place.mForward, place.mYaw});
            };
            if (std::fabs(row.mAngle) < 100)
            {
                step(isFirst ? 0.08f : 0.48f, isFirst ? 0.5f : 0.9f, 1);
            }
            else
            {
                step(isFirst ? 0.05f : 0.27f, isFirst ? 0.28f : 0.5f, 0.5f);
                step(isFirst ? 0.5f : 0.73f, isFirst ? 0.73f : 0.95f, 1);
            }
        }
        const auto share = [](f32 time) { return SmoothShare(time); };
        MadeClip clip = MakeClip(plan,
                                 {.mName = figure + row.mName,
                                  .mSeconds = row.mSeconds,
                                  .mTurn = row.mAngle,
                                  .mStance =
                                      [&](f32 time)
                                  {
                                      BodyStance stance = ready;
                                      const f32 yaw = row.mAngle * share(time);
                                      const f32 ahead = ClampValue(
                                          row.mAngle * (share(std::min(time * 1.35f, 1.0f)) - share(time)), -38, 38);
                                      stance.mHips.mUp -= 0.025f * Pulse(time, 0, 1);
                                      stance.mHipsTurn.mYaw -= 0.35f * ahead;
                                      for (Turn *turn : {&stance.mBelly, &stance.mRibs, &stance.mChest})
                                      {
                                          turn->mYaw += 0.3f * ahead;
                                      }
                                      stance.mLook.mYaw += 1.3f * ahead;
                                      for (u32 side = 0; side < 2; ++side)
                                      {
                                          stance.mFeet[side] = SeeFoot(feet[side].Find(time), {}, yaw);
                                      }
                                      return stance;
                                  },
                                  .mTravel = share});
        clip.mMarks.push_back({ClipTag::MoveMayEnd, 0.7f, 1});
        clip.mSounds = {{0.5f, "step", isRightFirst ? "RightFoot" : "LeftFoot"},
                        {0.9f, "step", isRightFirst ? "LeftFoot" : "RightFoot"}};
        clips.push_back(std::move(clip));
    }
}
}
