#pragma once

#include "core/maths/quaternion.h"

namespace Kovra
{
/// Where something was at several times, and so where it was between them. Times are those of the game clock, in
/// seconds. It is shown as it was GetDelay() ago: by then the next sample has come, also from another machine.
class TransformInterpolator
{
public:
    void Reset() { mCount = 0; }

    /// An older sample than the latest one is dropped.
    void AddSample(const Vector3 &position, const Quaternion &rotation, f32 time);

    /// Before the first sample and after the last one the object is where that was. False without samples.
    /// outVelocity: metres a second.
    bool GetTransform(f32 time, Vector3 &outPosition, Quaternion &outRotation, Vector3 &outVelocity) const;

    u32 GetCount() const { return mCount; }

    /// As long as samples take to come after the one before.
    f32 GetDelay() const { return mDelay; }

private:
    static constexpr u32 kMostSamples = 8;
    struct Sample
    {
        Vector3 mPosition;
        Quaternion mRotation;
        f32 mTime;
    };
    Sample mSamples[kMostSamples]; // oldest first
    u32 mCount = 0;
    f32 mDelay = 0.1f;
};
}
