#include "game/weapons/throw_arc.h"

#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/weapons/item_definition.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision/sweep.h"
#include "physics/physics_component.h"
#include "physics/physics_world.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kStep = 0.25f; // seconds

Vector3 FindThrowOrigin(const ActorClient &thrower)
{
    const f32 height = thrower.IsProne() ? 0.45f : thrower.IsCrouched() ? 1.1f : 1.6f;
    const Vector3 facing = thrower.GetFacing();
    const Vector3 ahead = Normalised(Vector3{facing.x, 0, facing.z});
    const Vector3 chest = thrower.GetPosition() + kWorldUp * height;
    const Vector3 way = ahead * 0.45f + Cross3(ahead, kWorldDown) * 0.15f;
    // A character at a wall doesn't throw through it.
    RayQuery query;
    query.mStart = chest;
    query.mDirection = way;
    query.mLength = 1.3f; // relative to the length of `way`
    RayHit wall;
    return RayTestStaticWorld(query, wall) ? chest : chest + way;
}

Vector3 ComputeLaunchVelocity(const Vector3 &aim, const ItemDefinition *definition)
{
    if (!definition)
    {
        return {};
    }
    const Matrix3 matrix = MatrixFromDirection(aim);
    const Vector3 d = matrix.GetForward();
    const f32 rise = std::clamp(-d.y, -1.0f, 1.0f);
    const f32 yaw = rise >= 1    ? std::atan2(matrix.m[0][1], matrix.m[2][1])
                    : rise <= -1 ? std::atan2(-matrix.m[2][0], matrix.m[0][0])
                                 : GetHeading(d);
    const f32 wanted = std::asin(rise) + definition->mPitchOffset * kDegree;
    const f32 pitch =
        std::min(definition->mMaximumPitch * kDegree, std::max(definition->mMinimumPitch * kDegree, wanted));
    return Vector3{std::sin(yaw) * std::cos(pitch), -std::sin(pitch), std::cos(yaw) * std::cos(pitch)} *
           definition->mLaunchSpeed;
}

namespace
{
/// An object in flight.
class Flight
{
public:
    Flight(const ItemDefinition *item, const ActorClient *thrower, const Vector3 &start, const Vector3 &velocity)
        : mStart(start), mVelocity(velocity), mGravity(kGravity * (item ? item->mGravityScale : 1))
    {
        mSweep.mShape = item ? MakeOrientedBox(item->GetBounds()) : MakeUniformOrientedBox(0.1f);
        mSweep.mShapeKind = BodyShapeKind::Sphere;
        if (item && item->mShapeKind == 0)
        {
            constexpr f32 kPoint = 0.01f;
            mSweep.mShape = MakeUniformOrientedBox(kPoint);
        }
        mSweep.mFlags = SweepStops | SweepWorld | SweepBodies;
        mSweep.mExcludeMask = item ? item->GetPassedSurfaces() : 516;
        const PhysicsComponent *body = thrower ? thrower->GetPhysicsComponent() : nullptr;
        mSweep.mIgnoredBodies[0] = body ? body->GetBodyId() : kNoBody;
    }

    Vector3 FindPlace(f32 time) const
    {
        return mStart + mVelocity * time + kWorldDown * (0.5f * mGravity * time * time);
    }

    /// Tests for a hit between two times. outShare: the part of the way between them.
    bool Hits(f32 from, f32 to, const Vector3 &shift, SweepResult &outHit, f32 &outShare)
    {
        mSweep.mStart = FindPlace(from) + shift;
        mSweep.mDelta = FindPlace(to) + shift - mSweep.mStart;
        outHit = SweepPhysicsWorld(mSweep);
        const f32 length = Length3(mSweep.mDelta);
        outShare = length > 0 ? Length3(outHit.mTravel) / length : 0;
        return outHit.HitSomething();
    }

private:
    Vector3 mStart, mVelocity;
    f32 mGravity;
    SweepQuery mSweep;
};
}

void UpdateThrowArc(ThrowArc &arc)
{
    constexpr f32 kLongest = 10; // seconds: nobody sees more of an arc
    const f32 longest = arc.mDefinition ? std::min(arc.mDefinition->mFuseTime, kLongest) : 5;
    Flight flight(arc.mDefinition, FindActorClient(arc.mThrower), arc.mStart, arc.mVelocity);
    arc.mHasLanded = false;
    arc.mLandingPoint = arc.mStart;
    f32 end = 0;
    for (f32 time = 0; time < longest && !arc.mHasLanded; time += kStep)
    {
        end = time + kStep;
        // Halfway from the straight line to the curve.
        const Vector3 middle = (flight.FindPlace(time) + flight.FindPlace(end)) * 0.5f;
        const Vector3 shift = (flight.FindPlace(time + kStep / 2) - middle) * 0.5f;
        SweepResult hit;
        f32 share;
        if (flight.Hits(time, end, shift, hit, share))
        {
            end = time + kStep * share;
            arc.mHasLanded = true;
            arc.mLandingPoint = hit.mEnd;
            arc.mLandingNormal = hit.mNormal;
        }
    }
    constexpr f32 kPointsASecond = 20;
    arc.mPointCount = std::clamp(
        static_cast<u32>(std::ceil(end * kPointsASecond)) + 1, ThrowArc::kFewestPoints, ThrowArc::kMostPoints);
    for (u32 i = 0; i < arc.mPointCount; ++i)
    {
        arc.mPoints[i] = flight.FindPlace(end * static_cast<f32>(i) / static_cast<f32>(arc.mPointCount - 1));
    }
    if (arc.mHasLanded)
    {
        arc.mPoints[arc.mPointCount - 1] = arc.mLandingPoint;
    }
}
}
