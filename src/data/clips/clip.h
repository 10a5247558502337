#pragma once

// Generated clips: a pose for each key, the root's movement, and marks.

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
    Added, // added to the clip that plays below it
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
    std::vector<BodyPose> mPoses;  // evenly spaced, the first at 0 and the last at the end
    std::vector<BodyPose> mBelow;  // for Added: the poses to compare with; one serves for all
    std::vector<JointPlace> mRoot; // empty, or one for each pose
    std::vector<ClipMarkRow> mMarks;
    std::vector<ClipMarkRow> mHeld; // times when both hands are on the rifle
    std::vector<ClipSound> mSounds;
    PoseFaults mFaults; // the largest faults of all poses
};

struct ClipPlan
{
    std::string mName;
    f32 mSeconds = 1;
    u32 mKeys = 30; // a second
    bool mIsLoop = false;
    Vector3 mSpeed;                              // of the root, metres a second
    f32 mTurn = 0;                               // total turn of the root to the right, in degrees
    std::function<BodyStance(f32 time)> mStance; // time: 0 to 1
    std::function<f32(f32 time)> mTravel;        // fraction of the root's path; null: even speed
};

/// Computes all poses, the coat's movement and the root's.
MadeClip MakeClip(const BodyPlan &plan, const ClipPlan &clip);

/// A stance at a point in time.
struct KeyStance
{
    f32 mTime; // 0 to 1
    BodyStance mStance;
    f32 mEase = 0; // speed on the way here: 0 slow at both ends, 1 accelerating like a fall, -1 fast at first
};
BodyStance FindBetween(const std::vector<KeyStance> &keys, f32 time);

/// Eases from 0 to 1, slow at both ends. Constant before and after.
f32 SmoothShare(f32 time);

/// Rises and falls once between two times.
f32 Pulse(f32 time, f32 from, f32 to);
}
