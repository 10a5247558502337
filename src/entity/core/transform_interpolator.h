#pragma once

#include "core/maths/quaternion.h"

namespace Kovra
{
/// Interpolates an object's position and rotation between timed samples. Times are in seconds of the game clock. The
/// object is shown as it was GetDelay() ago, because by then the next sample has arrived, even from another machine.
///
/// For a running character that lag is half a metre. So characters are shown with less delay, extrapolated beyond their
/// last sample if necessary. Errors are corrected gradually. Moving vehicles are extrapolated only if a sample is late.
class TransformInterpolator
{
public:
    /// Returns how far along `way` the character can move from `from` before he hits something such as a wall.
    using FreeWay = Vector3 (*)(const Vector3 &from, const Vector3 &way);

    void Reset();

    /// Turns extrapolation on from the next sample, or off if findFreeWay is null. isStopping: the character still
    /// moves, but is coming to a halt.
    void RunAhead(FreeWay findFreeWay, bool isStopping)
    {
        mNextFindFreeWay = findFreeWay;
        mIsStopping = isStopping;
    }

    /// Vehicles that drive, and those who ride on them, continue at their speed when the next sample is late. Others
    /// stop at their last sample. speed: the vehicle's, in metres per second; turnsOn: the object also continues its
    /// turn. Call it after adding a sample.
    void DriveOn(f32 speed, bool turnsOn = false)
    {
        constexpr f32 kDrives = 1;
        mDrivesOn = speed > kDrives;
        mTurnsOn = turnsOn;
    }

    /// Starts again with an object that leaves a place at this velocity, in metres per second. It moves at once, before
    /// the next sample arrives.
    void Launch(const Vector3 &position, const Quaternion &rotation, const Vector3 &velocity, f32 time);

    /// Drops the sample if it is older than the latest one.
    void AddSample(const Vector3 &position, const Quaternion &rotation, f32 time);

    /// Outside the range of samples, returns the nearest one. Returns false if there are no samples. outVelocity: in
    /// metres per second.
    bool GetTransform(f32 time, Vector3 &outPosition, Quaternion &outRotation, Vector3 &outVelocity) const;

    /// Returns the transform to show now.
    bool GetShownTransform(Vector3 &outPosition, Quaternion &outRotation, Vector3 &outVelocity) const;

    u32 GetCount() const { return mCount; }

    /// Seconds from a sample's time until the next sample arrives.
    f32 GetDelay() const { return mDelay; }

private:
    void Append(const Vector3 &position, const Quaternion &rotation, f32 time);
    void UpdateWayAhead();
    f32 GetShownDelay() const;
    f32 GetTurnSpeed() const;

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
    f32 mDelayLeft = 0, mDelayTime = 0; // by how much more it was shown when the last sample arrived, and when that was
    f32 mArrival = 0;                   // of the last sample, in scaled time, which stands still in a pause
    FreeWay mFindFreeWay = nullptr, mNextFindFreeWay = nullptr; // until the next sample, and from then on
    bool mIsStopping = false;
    bool mDrivesOn = false, mTurnsOn = false;
    bool mIsLaunched = false;               // drives on until the next sample; its errors are always corrected
    bool mHasError = false;                 // whether an error is being corrected
    f32 mAge = 0;                           // seconds that an extrapolated character lags behind
    Vector3 mAhead;                         // extrapolated velocity after the last sample, metres per second
    Vector3 mError, mErrorVelocity;         // of the shown transform when the last sample arrived
    Vector3 mTurnError, mTurnErrorVelocity; // the same for a vehicle's rotation: x, y and z of the quaternion
    f32 mErrorTime = 0;
};
}
