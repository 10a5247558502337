#pragma once

#include "core/maths/quaternion.h"

namespace Kovra
{
/// Where something was at several times, and so where it was between them. Times are those of the game clock, in
/// seconds. It is shown as it was GetDelay() ago: by then the next sample has come, also from another machine.
///
/// That is half a metre for who runs. So people are shown ahead of it: as they were some moments ago, where need be
/// beyond their last sample. What turns out to be wrong is made good bit by bit.
class TransformInterpolator
{
public:
    /// How much of a way from there he can go, before a wall for example.
    using FreeWay = Vector3 (*)(const Vector3 &from, const Vector3 &way);

    void Reset();

    /// From the next sample on. isStopping: he still moves, but means to stand.
    void RunAhead(FreeWay findFreeWay, bool isStopping)
    {
        mFindFreeWay = findFreeWay;
        mIsStopping = isStopping;
    }

    /// An older sample than the latest one is dropped.
    void AddSample(const Vector3 &position, const Quaternion &rotation, f32 time);

    /// Before the first sample and after the last one the object is where that was. False without samples.
    /// outVelocity: metres a second.
    bool GetTransform(f32 time, Vector3 &outPosition, Quaternion &outRotation, Vector3 &outVelocity) const;

    /// Where it is seen now.
    bool GetShownTransform(Vector3 &outPosition, Quaternion &outRotation, Vector3 &outVelocity) const;

    u32 GetCount() const { return mCount; }

    /// As long as samples take to come after the one before.
    f32 GetDelay() const { return mDelay; }

private:
    void Append(const Vector3 &position, const Quaternion &rotation, f32 time);
    void UpdateWayAhead();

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
    FreeWay mFindFreeWay = nullptr;
    bool mIsStopping = false;
    f32 mAge = 0;                   // of what is shown of who runs ahead
    Vector3 mAhead;                 // metres a second, from the last sample on
    Vector3 mError, mErrorVelocity; // of what was shown when that came
    f32 mErrorTime = 0;
};
}
