/*
 * Samples a moving stance at even times and turns each sample into a pose. MakeClip also records
 * the root's path and the times when both hands hold the rifle, and only then moves the coat,
 * whose springs need the whole run of poses in order. FindBetween finds the stance between two key
 * stances, with easing.
 */
#include "data/clips/clip.h"

#include "animation/clip_tags.h"
#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static bool HoldsRifle(const BodyStance &stance)
{
    return stance.mArms[0].mHold >= 1 && stance.mArms[1].mHold >= 1;
}

MadeClip MakeClip(const BodyPlan &plan, const ClipPlan &clip)
{
    MadeClip made = {.mName = clip.mName, .mSeconds = clip.mSeconds, .mIsLoop = clip.mIsLoop};
    // At least two steps, and one pose more than steps: 1.5 seconds at 30 keys give 45 steps and
    // 46 poses.
    const u32 steps = std::max(2u, static_cast<u32>(std::lround(clip.mSeconds * static_cast<f32>(clip.mKeys))));
    std::vector<f32> lying;
    bool wasHeld = false;
    const Vector3 way = clip.mSpeed * clip.mSeconds;
    for (u32 i = 0; i <= steps; ++i)
    {
        const f32 time = static_cast<f32>(i) / static_cast<f32>(steps);
        const BodyStance stance = clip.mStance(time);
        made.mPoses.push_back(FindPose(plan, stance, &made.mFaults));
        lying.push_back(stance.mLying);
        const bool isHeld = HoldsRifle(stance);
        // A range opens without length and grows with each further sample that holds the rifle.
        if (isHeld && !wasHeld)
        {
            made.mHeld.push_back({ClipTag::LeftHandHeld, time, time});
        }
        else if (isHeld)
        {
            made.mHeld.back().mEnd = time;
        }
        wasHeld = isHeld;
        if (Dot3(way, way) > 0 || clip.mTurn != 0 || clip.mTravel)
        {
            const f32 share = clip.mTravel ? clip.mTravel(time) : time;
            made.mRoot.push_back({way * share, MakeTurn({.mYaw = clip.mTurn * share})});
        }
    }
    MoveCoat(plan,
             {made.mPoses.data(), steps + 1},
             {lying.data(), steps + 1},
             clip.mSeconds / static_cast<f32>(steps),
             clip.mSpeed,
             clip.mIsLoop);
    return made;
}

f32 SmoothShare(f32 time)
{
    const f32 share = ClampToUnit(time);
    return share * share * (3 - 2 * share);
}

f32 Pulse(f32 time, f32 from, f32 to)
{
    // The ends are excluded first, so equal times give 0 instead of dividing by zero.
    return time <= from || time >= to ? 0 : std::sin(kPi * (time - from) / (to - from));
}

static f32 Ease(f32 share, f32 ease)
{
    const f32 soft = SmoothShare(share);
    const f32 fall = std::pow(share, 1.9f);
    const f32 blow = 1 - std::pow(1 - share, 1.9f);
    return ease >= 0 ? BlendValue(soft, fall, ease) : BlendValue(soft, blow, -ease);
}

BodyStance FindBetween(const std::vector<KeyStance> &keys, f32 time)
{
    // Keys must be sorted and not empty. The key before next is strictly earlier than time, so
    // keys that share a time never cause a division by zero.
    size_t next = 0;
    while (next < keys.size() && keys[next].mTime < time)
    {
        ++next;
    }
    if (next == 0)
    {
        return keys.front().mStance;
    }
    if (next == keys.size())
    {
        return keys.back().mStance;
    }
    const KeyStance &from = keys[next - 1];
    const KeyStance &to = keys[next];
    return MixStances(from.mStance, to.mStance, Ease((time - from.mTime) / (to.mTime - from.mTime), to.mEase));
}
}
