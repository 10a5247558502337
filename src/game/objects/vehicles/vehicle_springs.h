#pragma once

// The visible place of a vehicle. Physics settles its body on the ground in small steps, which would look like a
// sliding box. Here the vehicle rests on a spring over each wheel, and the wheels follow the ground: it dips when
// braking, leans in bends, and rocks over bumps. The result doesn't depend on the frame rate.

#include "core/maths/matrix.h"

namespace Kovra
{
class VehicleSprings
{
public:
    static constexpr u32 kWheels = 4;

    /// Sets where the wheels touch level ground, relative to the vehicle's origin.
    void SetWheels(const Vector3 (&places)[kWheels]);
    bool HasWheels() const { return mHasWheels; }

    /// Call it once a frame with the body's place and its velocity in metres a second. Restarts after a jump. Does
    /// nothing without wheels.
    void Update(const Vector3 &position, const Matrix3 &orientation, const Vector3 &velocity, f32 time);

    // Convert the body's current place, which may be newer than the last update, to the visible one.
    Vector3 GetPosition(const Vector3 &body) const;
    Matrix3 GetOrientation(const Matrix3 &body) const;
    /// Returns how many metres a wheel hangs lower than on level ground.
    f32 GetDrop(u32 wheel) const { return mDrops[wheel]; }
    /// Return where a wheel touches the ground, and the material there: 0 in the air.
    const Vector3 &GetFoot(u32 wheel) const { return mFeet[wheel]; }
    NameHash GetGround(u32 wheel) const { return mGrounds[wheel]; }
    bool HasBegun() const { return mHasBegun; }

    /// Metres a second squared, smoothed.
    f32 GetAccelerationAhead() const { return mAccelerationAhead; }

private:
    /// World heights, positive downwards; slopes are metres down per metre forwards and to the right.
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
    Vector3 mBody;    // at the last update
    Vector3 mHeading; // horizontal
    // Smoothed.
    Vector3 mVelocity;
    f32 mAccelerationAhead = 0, mAccelerationAside = 0;
    bool mHasWheels = false, mHasBegun = false;
};
}
