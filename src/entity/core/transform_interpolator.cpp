#include "entity/core/transform_interpolator.h"

#include "core/time/frame_timer.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kLongestGap = 0.5f; // seconds after which an object without new samples counts as standing

void TransformInterpolator::AddSample(const Vector3 &position, const Quaternion &rotation, f32 time)
{
    if (mCount != 0 && time <= mSamples[mCount - 1].mTime)
    {
        if (time < mSamples[mCount - 1].mTime)
        {
            return;
        }
        --mCount; // the same moment: the latest word counts
    }
    if (mCount != 0)
    {
        // Where it has stood for long it sets out from only now.
        Sample &last = mSamples[mCount - 1];
        last.mTime = time - last.mTime > kLongestGap ? time - mDelay : last.mTime;
        constexpr f32 kKept = 0.9f; // one late sample would make the others jump
        mDelay = std::clamp(gFrameTimer.mGameClock - last.mTime, kKept * mDelay, kLongestGap);
    }
    if (mCount == kMostSamples)
    {
        for (u32 i = 1; i < kMostSamples; ++i)
        {
            mSamples[i - 1] = mSamples[i];
        }
        --mCount;
    }
    mSamples[mCount++] = {position, rotation, time};
}

bool TransformInterpolator::GetTransform(f32 time, Vector3 &outPosition, Quaternion &outRotation,
                                         Vector3 &outVelocity) const
{
    if (mCount == 0)
    {
        return false;
    }
    u32 next = mCount;
    while (next != 0 && mSamples[next - 1].mTime > time)
    {
        --next;
    }
    const Sample &after = mSamples[next < mCount ? next : mCount - 1];
    outPosition = after.mPosition;
    outRotation = after.mRotation;
    outVelocity = {};
    if (next == 0 || mCount == 1 || time - after.mTime > kLongestGap)
    {
        return true;
    }
    const Sample &before = mSamples[next < mCount ? next - 1 : mCount - 2];
    const f32 duration = after.mTime - before.mTime;
    outVelocity = (after.mPosition - before.mPosition) / duration;
    if (time < after.mTime)
    {
        const f32 part = (time - before.mTime) / duration;
        outPosition = before.mPosition + outVelocity * (time - before.mTime);
        outRotation = SlerpQuaternion(before.mRotation, after.mRotation, part);
    }
    return true;
}
}
