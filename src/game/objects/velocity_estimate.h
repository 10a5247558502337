#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// Estimates an object's velocity from its visible positions, for objects without a body on this machine. Changes take
/// 0.4 seconds to show in full.
class VelocityEstimate
{
public:
    /// Metres a second.
    const Vector3 &GetVelocity() const { return mVelocity; }

    /// Starts again from rest, because the object was moved elsewhere.
    void Reset() { mIsNew = true; }

    /// Call it each frame. seconds: game time.
    void UpdateVelocityEstimate(const Vector3 &position, f32 seconds)
    {
        if (mIsNew)
        {
            *this = {};
            mIsNew = false;
            mLastPosition = position;
            return;
        }
        if (!(seconds > 0))
        {
            return;
        }
        const Vector3 velocity = (position - mLastPosition) / seconds;
        mLastPosition = position;
        mVelocity = (velocity + mSamples[0] + mSamples[1]) / 3;
        mSampleTime += seconds;
        if (mSampleTime >= kSampleInterval)
        {
            mSampleTime = 0;
            mSamples[mNextSample] = velocity;
            mNextSample ^= 1;
        }
    }

private:
    static constexpr f32 kSampleInterval = 0.2f; // seconds

    Vector3 mVelocity;
    Vector3 mLastPosition;
    Vector3 mSamples[2];
    u32 mNextSample = 0;
    f32 mSampleTime = 0;
    bool mIsNew = true;
};
}
