#include "game/objects/vehicles/vehicle_springs.h"

#include "core/maths/scalar.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr f32 kStiffness = 130, kDamping = 13;
constexpr f32 kLean = 0.011f;         // radians for each metre a second squared
constexpr f32 kMostAcceleration = 10; // metres a second squared. Seen by guests, it may seem to start at full speed
constexpr f32 kMostDrop = 0.22f, kMostRise = 0.2f;
}

static Vector3 GetLevelHeading(const Matrix3 &orientation)
{
    return Normalised({orientation.GetForward().x, 0, orientation.GetForward().z});
}

void VehicleSprings::SetWheels(const Vector3 (&places)[kWheels])
{
    std::copy_n(places, kWheels, mWheels);
    mHasWheels = true;
    mHasBegun = false;
}

f32 VehicleSprings::GetHeightAt(const Stance &stance, u32 wheel) const
{
    return stance.mHeight + stance.mAhead * mWheels[wheel].z + stance.mAside * mWheels[wheel].x;
}

void VehicleSprings::FindGround(const Vector3 &position, const Matrix3 &orientation)
{
    constexpr f32 kReach = 0.8f; // metres above and below the body's own plane
    for (u32 wheel = 0; wheel < kWheels; ++wheel)
    {
        const Vector3 place = position + ToWorld(orientation, mWheels[wheel]);
        RayHit hit;
        const bool isOnGround = RayTestStaticWorld(
            {.mStart = place + kWorldUp * kReach, .mDirection = kWorldDown, .mLength = 2 * kReach}, hit);
        mFeet[wheel] = {place.x, isOnGround ? place.y - kReach + hit.mDistance : place.y, place.z};
        mGrounds[wheel] = isOnGround ? hit.mSurface : 0;
    }
}

VehicleSprings::Stance VehicleSprings::FitToGround() const
{
    Stance fit;
    f32 ahead = 0, aside = 0;
    for (u32 wheel = 0; wheel < kWheels; ++wheel)
    {
        const Vector3 &place = mWheels[wheel];
        fit.mHeight += mFeet[wheel].y / kWheels;
        fit.mAhead += mFeet[wheel].y * place.z;
        fit.mAside += mFeet[wheel].y * place.x;
        ahead += place.z * place.z;
        aside += place.x * place.x;
    }
    return {fit.mHeight, fit.mAhead / ahead, fit.mAside / aside};
}

void VehicleSprings::Step(const f32 (&ground)[kWheels], const f32 (&groundSpeed)[kWheels], f32 time)
{
    Stance push;
    f32 ahead = 0, aside = 0;
    for (u32 wheel = 0; wheel < kWheels; ++wheel)
    {
        const Vector3 &place = mWheels[wheel];
        const f32 force = kStiffness * (ground[wheel] - GetHeightAt(mStance, wheel)) +
                          kDamping * (groundSpeed[wheel] - GetHeightAt(mSpeed, wheel));
        push.mHeight += force / kWheels;
        push.mAhead += force * place.z;
        push.mAside += force * place.x;
        ahead += place.z * place.z;
        aside += place.x * place.x;
    }
    mSpeed.mHeight += push.mHeight * time;
    mSpeed.mAhead += (push.mAhead / ahead - kStiffness * kLean * mAccelerationAhead) * time;
    mSpeed.mAside += (push.mAside / aside - kStiffness * kLean * mAccelerationAside) * time;
    mStance.mHeight += mSpeed.mHeight * time;
    mStance.mAhead += mSpeed.mAhead * time;
    mStance.mAside += mSpeed.mAside * time;
}

void VehicleSprings::Update(const Vector3 &position, const Matrix3 &orientation, const Vector3 &velocity, f32 time)
{
    constexpr f32 kJump = 4, kStep = 1.0f / 240, kSmoothing = 0.12f; // metres, seconds
    constexpr f32 kTopSpeed = 25;                                    // metres a second: more means a jump
    if (!mHasWheels)
    {
        return;
    }
    const Vector3 ahead = GetLevelHeading(orientation), aside = Cross3(kWorldDown, ahead);
    f32 before[kWheels];
    std::transform(mFeet, mFeet + kWheels, before, [](const Vector3 &foot) { return foot.y; });
    FindGround(position, orientation);
    const bool hasJumped =
        Length3(position - mBody) > kJump || Length3(velocity) > kTopSpeed || Length3(mVelocity) > kTopSpeed;
    if (!mHasBegun || hasJumped)
    {
        mHasBegun = true;
        mStance = FitToGround();
        mSpeed = {};
        mVelocity = velocity;
        mAccelerationAhead = mAccelerationAside = 0;
    }
    else if (time > 0)
    {
        const f32 share = 1 - std::exp(-time / kSmoothing);
        const Vector3 change = (velocity - mVelocity) * (share / time);
        mVelocity += (velocity - mVelocity) * share;
        const auto limit = [](f32 acceleration)
        { return ClampValue(acceleration, -kMostAcceleration, kMostAcceleration); };
        mAccelerationAhead += (limit(Dot3(change, ahead)) - mAccelerationAhead) * share;
        mAccelerationAside += (limit(Dot3(change, aside)) - mAccelerationAside) * share;
        const i32 steps = std::max(1, static_cast<i32>(std::lround(time / kStep)));
        f32 groundSpeed[kWheels];
        for (u32 wheel = 0; wheel < kWheels; ++wheel)
        {
            groundSpeed[wheel] = (mFeet[wheel].y - before[wheel]) / time;
        }
        for (i32 step = 1; step <= steps; ++step)
        {
            const f32 part = static_cast<f32>(step) / static_cast<f32>(steps);
            f32 ground[kWheels];
            for (u32 wheel = 0; wheel < kWheels; ++wheel)
            {
                ground[wheel] = BlendValue(before[wheel], mFeet[wheel].y, part);
            }
            Step(ground, groundSpeed, time / static_cast<f32>(steps));
        }
    }
    mBody = position;
    mHeading = ahead;
    for (u32 wheel = 0; wheel < kWheels; ++wheel)
    {
        mDrops[wheel] = ClampValue(mFeet[wheel].y - GetHeightAt(mStance, wheel), -kMostRise, kMostDrop);
    }
}

Vector3 VehicleSprings::GetPosition(const Vector3 &body) const
{
    const Vector3 way = body - mBody;
    const f32 rise = mStance.mAhead * Dot3(way, mHeading) + mStance.mAside * Dot3(way, Cross3(kWorldDown, mHeading));
    return {body.x, mStance.mHeight + rise, body.z};
}

Matrix3 VehicleSprings::GetOrientation(const Matrix3 &body) const
{
    const Vector3 ahead = GetLevelHeading(body);
    const Vector3 forward = Normalised(ahead + kWorldDown * mStance.mAhead);
    const Vector3 down = Normalised(Cross3(forward, Cross3(kWorldDown, ahead) + kWorldDown * mStance.mAside));
    return MatrixFromAxes(Cross3(down, forward), down, forward);
}
}
