#pragma once

// Orientations that change over time. Times in seconds, angles in radians.

#include "core/maths/easing.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
/// Blends from a start to a target within a duration.
class QuaternionBlend
{
public:
    explicit QuaternionBlend(const Quaternion &orientation = {});

    void SetOrientation(const Quaternion &orientation) { mStart = mTarget = orientation; }
    void SetTarget(const Quaternion &target) { mTarget = target; }
    /// Starts at the current orientation.
    void SetTarget(const Quaternion &target, f32 duration);

    const Quaternion &Advance(f32 time);
    /// t in 0 to 1. Keeps the blend at that point.
    const Quaternion &EvaluateAt(f32 t);

    Quaternion Evaluate() const;
    const Quaternion &GetCurrent() const { return mCurrent; }

    Easing mEasing = Easing::Linear;

private:
    const Quaternion &UpdateCurrent();

    Quaternion mStart, mTarget, mCurrent;
    f32 mElapsed = 0;
    f32 mDuration = 0; // 0: no blend is running
};

/// Rotates an object towards a target: in a set time, at a limited speed, or so that an animation that rotates its root
/// meanwhile ends at the target.
struct RotationDriver
{
    enum Flag : u32
    {
        Started = 0x1,
        Enabled = 0x2,
        SnapToTarget = 0x4, // end exactly there
        Timed = 0x8,
        LimitedSpeed = 0x10,
        Eased = 0x20,
        TurnAboutAxis = 0x40, // by mTurnAngle about mTurnAxis, possibly the longer way round
        PathKind = 0x780,     // mask of a Path, for AdvanceRotationAlongPath
    };
    enum Path : u32
    {
        NoPath = 0,
        AddRoot = 0x80,      // rotate to the target and add the root's own rotation
        CorrectRoot = 0x100, // the root rotates in full, and a correction is blended in
        ShareOfRoot = 0x180, // progress is the share of its rotation that the root has completed
    };

    u32 mFlags = SnapToTarget;
    Quaternion mStart, mCurrent, mTarget;
    Quaternion mOutput; // the orientation that the owner displays
    Quaternion mPathAnchor, mPathEnd;
    Quaternion mRootAtStart;
    Vector3 mTurnAxis;
    f32 mTurnAngle = 0;
    f32 mTolerance = 1e-6f; // for the cosine of half the remaining angle
    f32 mElapsed = 0;
    f32 mDuration = 0;
    f32 mSpeed = 0; // radians per second
};

/// Returns false at the target, and unless started and enabled.
bool AdvanceRotation(RotationDriver &driver, f32 time);

/// root, rootAtEnd: the orientation of the animation's root now and at its end.
bool AdvanceRotationAlongPath(RotationDriver &driver, f32 time, const Quaternion &root, const Quaternion &rootAtEnd);

/// Recent orientations of an object. The samples' owner writes them in ascending order of time.
struct RotationHistory
{
    struct Sample
    {
        Quaternion mRotation;
        f32 mTime = 0;
    };
    static constexpr i32 kFirstSample = -1, kNoRotation = -2;

    Span<const Sample> mSamples;
    i32 mLatest = kNoRotation; // an index, or one of the above
    bool mWraps = false;       // the sample before the first one is the last
    f32 mLastTime = -1;        // of the last query, with its result
    Quaternion mLastRotation;
};

/// Doesn't blend between samples that are more than half a second apart.
const Quaternion &GetRotationAtTime(RotationHistory &history, f32 time);
}
