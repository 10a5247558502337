#pragma once

// Clips as they are made: a pose for each key, the root's way, and marks.

#include "data/clips/stance.h"

#include <functional>
#include <string>
#include <vector>

namespace Kovra
{
enum class ClipKind : u8
{
    Full,
    Upper, // hips, legs and coat stay as they are
    Added, // changes to what plays below it
};

struct ClipMarkRow
{
    u32 mTags = 0;
    f32 mStart = 0, mEnd = 0; // fractions of the clip
};

struct ClipSound
{
    f32 mTime = 0;
    const char *mName = "";
    const char *mLocator = "";
};

struct MadeClip
{
    std::string mName;
    ClipKind mKind = ClipKind::Full;
    f32 mSeconds = 1;
    bool mIsLoop = false;
    std::vector<BodyPose> mPoses;  // evenly spread, the first at 0 and the last at the end
    std::vector<BodyPose> mBelow;  // for added ones: what each pose changes; one serves for all
    std::vector<JointPlace> mRoot; // empty, or one for each pose
    std::vector<ClipMarkRow> mMarks;
    std::vector<ClipMarkRow> mHeld; // both hands are on the rifle
    std::vector<ClipSound> mSounds;
    PoseFaults mFaults; // the worst of all poses
};

struct ClipPlan
{
    std::string mName;
    f32 mSeconds = 1;
    u32 mKeys = 30; // a second
    bool mIsLoop = false;
    Vector3 mSpeed;                              // of the root
    f32 mTurn = 0;                               // degrees that the root turns to the right, in all
    std::function<BodyStance(f32 time)> mStance; // time: 0 to 1
    std::function<f32(f32 time)> mTravel;        // the root's share of its way; null: even
};

/// Finds all poses, moves the coat, and the root.
MadeClip MakeClip(const BodyPlan &plan, const ClipPlan &clip);

/// A stance at a moment.
struct KeyStance
{
    f32 mTime; // 0 to 1
    BodyStance mStance;
    f32 mEase = 0; // of the way here: 0 slow at both ends, 1 ever faster as in a fall, -1 fast at first
};
BodyStance FindBetween(const std::vector<KeyStance> &keys, f32 time);

/// 0 to 1, slow at both ends; before and after it stays.
f32 SmoothShare(f32 time);

/// Rises and falls once between two times.
f32 Pulse(f32 time, f32 from, f32 to);
}
