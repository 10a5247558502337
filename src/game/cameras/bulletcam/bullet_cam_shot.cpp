#include "game/cameras/bulletcam/bullet_cam_shot.h"

#include "core/maths/scalar.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/objects/physical_object_client.h"
#include "physics/collision/clearance.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kFieldOfView = 46.7f;   // degrees
static constexpr u16 kPassedSurfaces = 0x40; // posts and rails

f32 ReadStageFloat(const Blueprint *preset, const char *name, f32 otherwise)
{
    return GetBlueprintFloat(preset, HashName(name), otherwise);
}

f32 ReadStageAngle(const Blueprint *preset, const char *name, f32 otherwiseDegrees)
{
    return ReadStageFloat(preset, name, otherwiseDegrees) * kDegree;
}

void BulletCamShot::ReadPreset(const Blueprint *preset)
{
    mDuration = ReadStageFloat(preset, "Duration");
    mTimeScale = ReadStageFloat(preset, "TimeScale");
    mSpinRate = ReadStageAngle(preset, "Bullet.SpinRate");
    mFirstFov = ReadStageAngle(preset, "Camera.FieldOfView.Initial", kFieldOfView);
    mLastFov = ReadStageAngle(preset, "Camera.FieldOfView.Final", kFieldOfView);
    mFirstOffset = ReadStageFloat(preset, "Camera.Offset.Initial");
    mLastOffset = ReadStageFloat(preset, "Camera.Offset.Final");
    mLeastClear = std::clamp(ReadStageFloat(preset, "Camera.Path.MinimumClear", 1), kShortest, 1.0f);
}

bool BulletCamShot::AdvanceStageTime(f32 &time)
{
    mElapsed += time;
    if (mDuration <= mElapsed)
    {
        time = mElapsed - mDuration;
        mElapsed = mDuration;
        return false;
    }
    time = 0;
    return true;
}

bool BulletCamShot::GetStartSide() const
{
    return mOwner.IsMirrored();
}

bool BulletCamShot::GetEndSide() const
{
    return mOwner.IsMirrored();
}

f32 BulletCamShot::GetFieldOfView() const
{
    return HasDuration() ? Interpolate(mFirstFov, mLastFov, GetProgress()) : mFirstFov;
}

static BodyId FindBody(EntityId id)
{
    const PhysicalObjectClient *object = FindPhysicalObjectClient(id);
    const PhysicsComponent *body = object ? object->GetPhysicsComponent() : nullptr;
    return body ? body->GetBodyId() : kNoBody;
}

f32 SweepFreePart(const Vector3 &from, const Vector3 &to, f32 halfSize, EntityId ignored, EntityId alsoIgnored)
{
    SweepQuery query;
    query.mStart = from;
    query.mDelta = to - from;
    query.mShape.mHalfExtents = {halfSize, halfSize, halfSize};
    query.mFlags = SweepStops | SweepWorld | SweepBodies | SweepAllSurfaces;
    query.mExcludeMask = kPassedSurfaces;
    query.mIgnoredBodies[0] = FindBody(ignored);
    query.mIgnoredBodies[1] = FindBody(alsoIgnored);
    const f32 length = Length3(query.mDelta);
    const SweepResult result = SweepPhysicsWorld(query);
    // Without a hit the whole distance is free, although a sweep always keeps a small gap.
    return !result.HitSomething() || length <= 0 ? 1 : std::min(Length3(result.mTravel) / length, 0.9999f);
}

static bool IsRoomForCamera(const Vector3 &place, f32 halfSize, EntityId ignored)
{
    ClearanceFilter filter;
    filter.mIgnoredBody = FindBody(ignored);
    const Bounds box = {{-halfSize, halfSize}, {-halfSize, halfSize}, {-halfSize, halfSize}};
    return IsBoxClear(place, box, filter);
}

static bool CanSee(const Vector3 &from, const Vector3 &to, EntityId ignored)
{
    RayQuery query;
    query.mStart = from;
    query.mDirection = to - from;
    query.mLength = NormaliseVector3(query.mDirection);
    query.mIgnoredEntity = ignored;
    query.mExcludeMask |= kPassedSurfaces;
    RayHit hit;
    return query.mLength <= 0 || !CastRay(query, hit);
}

bool BulletCamShot::CheckCameraPath(Vector3 &start, Vector3 &end, const Vector3 &target, EntityId ignored) const
{
    constexpr f32 kHalfSize = 0.08f;
    if (Length3(end - start) < 0.001f)
    {
        return CanSee(start, target, ignored);
    }
    const auto getPart = [&](const Vector3 &from, const Vector3 &to)
    { return IsRoomForCamera(from, kHalfSize, ignored) ? SweepFreePart(from, to, kHalfSize, ignored) : 0; };
    f32 fromStart = getPart(start, end);
    f32 fromEnd = getPart(end, start);
    while (fromStart >= mLeastClear || fromEnd >= mLeastClear)
    {
        const bool takesStart = fromStart >= fromEnd;
        const f32 part = takesStart ? fromStart : fromEnd;
        const Vector3 &fixed = takesStart ? start : end;
        const Vector3 &other = takesStart ? end : start;
        const Vector3 last = fixed + (other - fixed) * part;
        if (CanSee(fixed, target, ignored) && CanSee(last, target, ignored))
        {
            (takesStart ? end : start) = last;
            return true;
        }
        (takesStart ? fromStart : fromEnd) = 0;
    }
    return false;
}
}
