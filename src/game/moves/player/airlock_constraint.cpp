#include "game/moves/player/airlock_constraint.h"

#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/triggers/level_triggers.h"

namespace Kovra
{
AirlockBlock gAirlockBlock;
f32 gTimeInLockedAirlock;

static constexpr i32 kFree = 3, kWalk = 1, kStop = 0; // speed classes
static constexpr f32 kNear = 0.5f, kAhead = 2.5f;     // metres, where he stops and where he slows down

namespace
{
/// The player's movement, as the airlocks change it.
struct Way
{
    /// Changes his direction.
    void Turn(const Vector3 &direction)
    {
        mDirection = Normalised({direction.x, 0, direction.z});
        mIsTurned = true;
    }
    void Limit(i32 speedClass) { mLimit = speedClass < mLimit ? speedClass : mLimit; }

    Vector3 mChest;
    Vector3 mDirection; // in the world; zero when he stands
    bool mIsTurned = false;
    bool mSprints = false;
    i32 mLimit = kFree;
    Vector3 mNormal; // of the face that stops him
};
}

void ClearAirlockBlock()
{
    gAirlockBlock = {};
    gTimeInLockedAirlock = 0;
}

bool IsCutOffByAirlock(const Vector3 &from, const Vector3 &to)
{
    constexpr f32 kChest = 0.5f;
    for (const AirlockClient *airlock : GetAirlockClients())
    {
        const bool isInside = airlock->ContainsPoint(from + kWorldUp * kChest);
        const f32 distance = airlock->mVolume.GetDistance(to + kWorldUp * kChest); // negative inside
        const bool getsIn = airlock->IsSealed() && !isInside && distance < kNear;
        const bool getsOut = !airlock->IsSealed() && isInside && distance > -kNear;
        if (getsIn || (getsOut && Dot3(to - from, airlock->GetDirection()) > 0))
        {
            return true;
        }
    }
    return false;
}

/// Returns the direction along the face instead of through it.
static Vector3 SlideAlong(const Vector3 &direction, const Vector3 &normal)
{
    return direction - normal * Dot3(direction, normal);
}

static void StayOutside(const VolumeShapeSet &volume, Way &way)
{
    constexpr f32 kHeadOn = -0.9f;
    VolumeRayHit hit;
    if (way.mDirection == Vector3() || !volume.IntersectRay(way.mChest, way.mDirection, hit) || hit.mDistance >= kAhead)
    {
        return;
    }
    way.mNormal = hit.mNormal;
    way.Limit(kWalk);
    if (hit.mDistance >= kNear)
    {
        return;
    }
    if (Dot3(hit.mNormal, way.mDirection) < kHeadOn)
    {
        way.Limit(kStop);
        return;
    }
    way.Turn(SlideAlong(way.mDirection, hit.mNormal));
    if (volume.IntersectRay(way.mChest, way.mDirection, hit) && hit.mDistance < kNear)
    {
        way.Limit(kStop);
    }
}

/// Leads him out by the shortest of eight directions.
static void LeaveVolume(const VolumeShapeSet &volume, const Vector3 &back, Way &way)
{
    constexpr f32 kStep = 0.01f, kSlant = 0.70710678f;
    constexpr Vector3 kDirections[] = {{1, 0, 0},
                                       {kSlant, 0, kSlant},
                                       {0, 0, 1},
                                       {-kSlant, 0, kSlant},
                                       {0, 0, -1},
                                       {-kSlant, 0, -kSlant},
                                       {-1, 0, 0},
                                       {kSlant, 0, -kSlant}};
    f32 best = volume.GetDistance(way.mChest);
    Vector3 out = back;
    for (const Vector3 &direction : kDirections)
    {
        const f32 distance = volume.GetDistance(way.mChest + direction * kStep);
        if (distance > best)
        {
            best = distance;
            out = direction;
        }
    }
    way.Turn(out);
    way.mNormal = out;
    way.Limit(kWalk);
}

/// Returns true if the point is close to a face on the closed side.
static bool IsAtClosedSide(const AirlockClient &airlock, const Vector3 &point)
{
    constexpr f32 kStep = 0.01f;
    const f32 distance = airlock.mVolume.GetDistance(point); // negative inside
    return distance > -kNear && airlock.mVolume.GetDistance(point + airlock.GetDirection() * kStep) > distance;
}

static void StayInside(const AirlockClient &airlock, Way &way)
{
    constexpr f32 kAlong = 0.8f;
    const Vector3 &closed = airlock.GetDirection();
    way.mSprints = false;
    way.mNormal = -closed;
    const bool isPushed = IsAtClosedSide(airlock, way.mChest);
    if (isPushed)
    {
        way.Turn(-closed);
        way.Limit(kWalk);
    }
    else if (IsAtClosedSide(airlock, way.mChest + way.mDirection * kNear))
    {
        way.Limit(kStop);
    }
    else
    {
        way.Limit(IsAtClosedSide(airlock, way.mChest + way.mDirection * kAhead) ? kWalk : kFree);
        return;
    }
    // The face decides what is back and what is along it.
    constexpr f32 kBeyond = 5;
    VolumeRayHit hit;
    if (!airlock.mVolume.IntersectRay(way.mChest + closed * kBeyond, -closed, hit))
    {
        return;
    }
    const Vector3 face = Normalised({hit.mNormal.x, 0, hit.mNormal.z});
    if (isPushed || Dot3(way.mDirection, face) < kAlong)
    {
        way.Turn(isPushed ? -face : SlideAlong(way.mDirection, face));
        way.mLimit = kWalk;
    }
}

i32 ApplyAirlockConstraint(const Vector3 &position, const Matrix3 &aim, Vector3 &stick, bool &sprints)
{
    constexpr f32 kChest = 0.5f;
    Way way;
    way.mChest = position + kWorldUp * kChest;
    way.mDirection = ToWorld(aim, Normalised(stick));
    way.mSprints = sprints;
    bool isWaiting = false;
    for (const AirlockClient *airlock : GetAirlockClients())
    {
        const bool isInside = airlock->ContainsPoint(way.mChest);
        if (airlock->IsSealed())
        {
            isInside ? LeaveVolume(airlock->mVolume, -aim.GetForward(), way) : StayOutside(airlock->mVolume, way);
        }
        else if (isInside)
        {
            StayInside(*airlock, way);
            isWaiting = !airlock->IsUsed();
            break;
        }
    }
    gTimeInLockedAirlock = isWaiting ? gTimeInLockedAirlock + gFrameTimer.mScaledFrameTime : 0;
    gAirlockBlock = {};
    sprints = way.mSprints;
    const Vector3 asked = stick;
    stick = way.mIsTurned ? ToLocal(aim, way.mDirection) : stick;
    if (way.mLimit != kFree)
    {
        gAirlockBlock = {way.mLimit == kStop || Dot3(asked, stick) <= 0, Normalised({way.mNormal.x, 0, way.mNormal.z})};
    }
    return way.mLimit;
}
}
