#pragma once

// A vehicle as it is seen. Its body settles on the ground in small steps, by physics alone; drawn like that it would
// look like a box. Here it rests on a spring over each wheel, and the wheels are where the ground is: it nods when it
// brakes, leans out of bends, and rocks over bumps. Any frame rate gives the same.

#include "core/maths/matrix.h"

namespace Kovra
{
class VehicleSprings
{
public:
    static constexpr u32 kWheels = 4;

    /// Where the wheels touch level ground, from the vehicle's origin.
    void SetWheels(const Vector3 (&places)[kWheels]);
    bool HasWheels() const { return mHasWheels; }

    /// Once a frame, with the body's place and its speed, metres a second. It begins anew after a jump. Does nothing
    /// without wheels.
    void Update(const Vector3 &position, const Matrix3 &orientation, const Vector3 &velocity, f32 time);

    // Where it is drawn when its body is there, which may have moved on since.
    Vector3 GetPosition(const Vector3 &body) const;
    Matrix3 GetOrientation(const Matrix3 &body) const;
    /// Metres that a wheel hangs lower than it does on level ground.
    f32 GetDrop(u32 wheel) const { return mDrops[wheel]; }
    /// Where a wheel touches the ground, and what that is there: a material, 0 in the air.
    const Vector3 &GetFoot(u32 wheel) const { return mFeet[wheel]; }
    NameHash GetGround(u32 wheel) const { return mGrounds[wheel]; }
    bool HasBegun() const { return mHasBegun; }

    /// Metres a second squared, smoothed.
    f32 GetAccelerationAhead() const { return mAccelerationAhead; }

private:
    /// Heights are the world's, downwards; slopes are metres down for each metre ahead and to the right.
    struct Stance
    {
        f32 mHeight = 0, mAhead = 0, mAside = 0;
    };
    f32 GetHeightAt(const Stance &stance, u32 wheel) const;
    void FindGround(const Vector3 &position, const Matrix3 &orientation);
    Stance FitToGround() const;
    void Step(const f32 (&ground)[kWheels], const f32 (&groundSpeed)[kWheels], f32 time);

    Vector3 mWheels[kWheels];
    Vector3 mFeet[kWheels];
    NameHash mGrounds[kWheels] = {};
    f32 mDrops[kWheels] = {};
    Stance mStance, mSpeed;
    Vector3 mBody;    // where it was
    Vector3 mHeading; // level
    // Smoothed.
    Vector3 mVelocity;
    f32 mAccelerationAhead = 0, mAccelerationAside = 0;
    bool mHasWheels = false, mHasBegun = false;
};
}
