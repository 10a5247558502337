// The move of a frame is made in the world's steps, so that a body takes the same way at any frame rate. A step has a
// level part and an upright one:
//
//   Walk    The level part. Ground that rises lifts the body without slowing it. All else counts as an upright wall,
//           so that no push takes a body up a cliff.
//   Cling   A body that was on the ground is set down on it again, if that is within a stair's height.
//   Fall    Else the upright part, with gravity. It slides off what is too steep to stand on.
//
// Ground is what lies within 45 degrees of level. To a round body it is also the edge of such a surface, wherever the
// lower part of its foot meets it. That is all it takes to go up and down stairs: the foot rolls over their edges.

#include "physics/frame_move.h"

#include "physics/collision/convex.h"
#include "physics/physics_world.h"
#include "physics/settling.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// The least upward part of the normal at an edge that carries. Stairs may be as high as the rest, in parts of the
/// foot's radius: 26 centimetres for a radius of 35.
constexpr f32 kLeastEdgeSupport = 0.25f;
constexpr f32 kDeepestStair = 0.3f; // metres; larger bodies fall from there on too
constexpr f32 kHighestKerb = 0.12f; // metres: what boxes go up, whose lower edges count as round
constexpr f32 kTopSpeed = 300;      // metres per second

class FrameMove
{
public:
    FrameMove(PhysicsBody &body, const Surroundings &surroundings, DynamicArray<BodyPair> &touches)
        : mBody(body), mSurroundings(surroundings), mTouches(touches), mUp(-body.GetGravityDirection())
    {
    }

    void MoveBodyForFrame();

private:
    Obstacle Advance(Vector3 &motion);
    Vector3 GetTouchPoint(const Vector3 &normal) const;
    bool HasGroundAt(const Vector3 &point, f32 margin) const;
    bool IsGround(const Obstacle &hit) const;
    void NoteTouch(const Obstacle &hit);
    void Land(const Obstacle &ground);

    void Shove(Vector3 motion);
    void RideCarrier();
    void LeaveOverlaps(bool isRiding);
    Vector3 FindWayOutOf(const PhysicsBody &other) const;

    void Step(f32 seconds);
    void Fly(Vector3 motion);
    void Walk(Vector3 level);
    bool ClimbKerb(Vector3 &level);
    bool Cling(f32 depth);
    void Fall(f32 seconds);

    Vector3 GetLevelPart(const Vector3 &v) const { return v - Dot3(v, mUp) * mUp; }

    PhysicsBody &mBody;
    const Surroundings &mSurroundings;
    DynamicArray<BodyPair> &mTouches;
    Vector3 mUp;
    bool mIsOnGround = false;
    Obstacle mGround{};  // what it has stood on in this frame's last step
    Vector3 mPushMotion; // what free bodies have kept it from, metres
};
}

static f32 GetStepSeconds()
{
    return kPhysicsStep * gPhysicsWorld.mDilation;
}

/// Metres that the body's carrier takes it along in this frame.
static Vector3 GetRide(const PhysicsBody &body)
{
    const BodyTracker *tracker = FindCarrierTracker(body);
    return tracker ? tracker->CarryPoint(body.mPosition) - body.mPosition : Vector3();
}

/// Returns true if the carrier hasn't driven there, but was put there. Its riders jump with it.
static bool IsJump(const Vector3 &ride)
{
    constexpr f32 kFastestRide = 25; // metres per second: faster than any carrier drives
    return Length3(ride) > kFastestRide * f32(GetSubStepCount()) * GetStepSeconds();
}

static f32 GetFallAcceleration(const PhysicsBody &body)
{
    return body.Has(BodyHasGravity) ? kGravity * body.mGravityFactor : 0;
}

/// Moves the body until it is a skin away from the first thing in its way, and leaves the rest of the motion.
Obstacle FrameMove::Advance(Vector3 &motion)
{
    Vector3 direction = motion;
    const f32 length = NormaliseVector3(direction);
    if (length < kLeastMotion)
    {
        return {};
    }
    // A skin further, so that the gap stays open however short the motions are.
    const Obstacle hit = mSurroundings.SweepShapeThroughWorld(GetPlacedShape(mBody), direction, length + kSweepSkin);
    const f32 approach = std::max(-Dot3(direction, hit.mNormal), 0.01f);
    const f32 free = hit.HitSomething() ? std::clamp(hit.mDistance - kSweepSkin / approach, 0.0f, length) : length;
    mBody.mPosition += free * direction;
    motion = (length - free) * direction;
    return hit;
}

Vector3 FrameMove::GetTouchPoint(const Vector3 &normal) const
{
    const Vector3 &centre = mBody.mPosition;
    const SupportProxy proxy =
        ProxyFromShape(mBody.mShapeKind, mBody.mShape.mHalfExtents, mBody.mRotation, centre, centre);
    return GetSupportPoint(proxy, normal) - kSweepSkin * normal;
}

/// margin: metres that the ground may be above or below the point.
bool FrameMove::HasGroundAt(const Vector3 &point, f32 margin) const
{
    constexpr f32 kProbeRadius = 0.001f;
    PlacedShape probe{BodyShapeKind::Sphere, MakeUniformOrientedBox(kProbeRadius)};
    probe.mBox.mCentre = point + margin * mUp;
    return Dot3(mSurroundings.SweepShapeThroughWorld(probe, -mUp, 2 * margin).mNormal, mUp) > -kGroundCosine;
}

bool FrameMove::IsGround(const Obstacle &hit) const
{
    const f32 support = Dot3(hit.mNormal, mUp);
    if (support < kLeastEdgeSupport || (hit.mBody && hit.mBody->Has(BodyDeflectsLanding)))
    {
        return false;
    }
    if (support > -kGroundCosine || !GetPlacedShape(mBody).IsRound())
    {
        return support > -kGroundCosine;
    }
    // An edge carries when there is ground just behind it.
    constexpr f32 kBehind = 0.03f, kMargin = 0.05f;
    return HasGroundAt(GetTouchPoint(hit.mNormal) - kBehind * Normalised(GetLevelPart(hit.mNormal)), kMargin);
}

void FrameMove::NoteTouch(const Obstacle &hit)
{
    mBody.mFlags |= BodyTouched;
    PhysicsBody *other = hit.mBody;
    if (!other)
    {
        if (mBody.Has(BodyReportsImpacts | BodyKeepsSurfaces))
        {
            const NameHash surface = GetStaticWorld().mQuads[hit.mTriangle / 2].mSurface;
            RecordStaticImpact(mBody, {GetTouchPoint(hit.mNormal), mBody.mFrameVelocity, hit.mNormal, surface});
        }
        return;
    }
    RecordContactPartner(mBody, *other);
    for (u32 i = mTouches.GetCount(); i > 0 && mTouches[i - 1].mA == &mBody; --i)
    {
        if (mTouches[i - 1].mB == other)
        {
            return;
        }
    }
    const bool isReported =
        mBody.Has(BodyReportsContacts) || (other->Has(BodyReportsContacts) && other->mKind != BodyKind::Fixed);
    mTouches.GrowAndAppend({.mA = &mBody,
                            .mB = other,
                            .mIsShared = true,
                            .mIsReported = isReported,
                            .mPoint = GetTouchPoint(hit.mNormal),
                            .mNormal = hit.mNormal,
                            .mVelocity = kPhysicsStep * mBody.mFrameVelocity - other->mLinearVelocity});
}

void FrameMove::Land(const Obstacle &ground)
{
    mIsOnGround = true;
    mGround = ground;
    mBody.mFrameVelocity = GetLevelPart(mBody.mFrameVelocity);
}

// Before its own move.

/// Moves the body by a motion that isn't its own: it slides along obstacles, but doesn't land.
void FrameMove::Shove(Vector3 motion)
{
    SlidePlanes planes;
    for (u32 slide = 0; slide < kMostSlides; ++slide)
    {
        const Obstacle hit = Advance(motion);
        if (!hit.HitSomething())
        {
            return;
        }
        motion = planes.Slide(motion, hit.mNormal);
    }
}

/// Moves the body with its carrier, for one frame. Standing on the carrier renews it, unless the two never touch.
void FrameMove::RideCarrier()
{
    if (const BodyTracker *tracker = FindCarrierTracker(mBody))
    {
        if (mBody.mTurns != BodyTurns::None)
        {
            mBody.mRotation = tracker->CarryRows(mBody.mRotation);
            OrthonormaliseRows(mBody.mRotation);
            ApplyOrientationLocks(mBody);
        }
        if (const Vector3 ride = GetRide(mBody); IsJump(ride))
        {
            mBody.mPosition += ride;
        }
        else
        {
            // The carrier has gone ahead, and isn't in the way.
            const Surroundings others = mSurroundings.Without(mBody.mCarrier);
            FrameMove(mBody, others, mTouches).Shove(ride);
        }
    }
    const bool staysOn = mBody.mCarrier != kNoBody && mBody.mCarrier == mBody.mNeverCollides;
    mBody.mCarrier = staysOn ? mBody.mCarrier : kNoBody;
}

static Vector3 GetWayOut(const ContactList &overlaps)
{
    constexpr f32 kTolerated = 0.001f;
    if (overlaps.mCount == 0 || overlaps.GetDeepest().mDepth < kTolerated)
    {
        return {};
    }
    const ContactPoint &deepest = overlaps.GetDeepest();
    return (deepest.mDepth + kTolerated) * deepest.mNormal;
}

Vector3 FrameMove::FindWayOutOf(const PhysicsBody &other) const
{
    ContactList overlaps;
    mSurroundings.FindBodyOverlaps(other, overlaps);
    const Vector3 way = GetWayOut(overlaps);
    const f32 depth = Length3(way);
    if (other.mKind == BodyKind::FrameMoved && depth > mBody.GetThickness() && GetLevelPart(way) == Vector3())
    {
        return depth * BasisFromAxis(mUp).GetRight(); // two on one spot end side by side, not in a tower
    }
    return way;
}

/// Owners put bodies where they like, and doors and lifts yield to nobody. The static world has the last word.
void FrameMove::LeaveOverlaps(bool isRiding)
{
    const Bounds box = GetShapeBounds(GetPlacedShape(mBody));
    for (const auto &[other, bounds] : mSurroundings.GetOthers())
    {
        const bool isRider = mBody.mIsCarrier && !other->mIsCarrier; // a vehicle stays below who climbs on to it
        if (!bounds.Overlaps(box) || other->mKind == BodyKind::Free || isRider)
        {
            continue;
        }
        if (const Vector3 way = FindWayOutOf(*other); !(way == Vector3()))
        {
            NoteTouch({{0, Normalised(way)}, other});
            const Vector3 start = mBody.mPosition;
            Shove(way);
            const bool isPerson = GetPlacedShape(*other).IsRound();
            if (isRiding && isPerson && !HasGroundAt(GetTouchPoint(mUp), kDeepestStair))
            {
                // People don't push riders off. After a gap in the connection, a guest briefly sees his friend a metre
                // from the friend's real place on the lorry.
                mBody.mPosition = start;
            }
        }
    }
    constexpr u32 kRounds = 4;
    for (u32 round = 0; round < kRounds; ++round)
    {
        ContactList overlaps;
        mSurroundings.FindStaticOverlaps(overlaps);
        const Vector3 way = GetWayOut(overlaps);
        if (way == Vector3())
        {
            return;
        }
        Shove(way);
    }
}

// Its own move.

/// Moves a body without gravity, for which no direction is special.
void FrameMove::Fly(Vector3 motion)
{
    SlidePlanes planes;
    for (u32 slide = 0; slide < kMostSlides; ++slide)
    {
        const Obstacle hit = Advance(motion);
        if (!hit.HitSomething())
        {
            return;
        }
        NoteTouch(hit);
        if (IsGround(hit))
        {
            Land(hit);
        }
        const Vector3 rest = std::exchange(motion, planes.Slide(motion, hit.mNormal));
        mPushMotion += hit.mBody && hit.mBody->mKind == BodyKind::Free ? rest - motion : Vector3();
    }
}

/// Steps onto a low kerb: a box can't roll over an edge, so it is lifted, moved ahead and set down. Returns false, and
/// leaves it where it is, if there is no ground ahead.
bool FrameMove::ClimbKerb(Vector3 &level)
{
    const PlacedShape shape = GetPlacedShape(mBody);
    if (shape.IsRound())
    {
        return false;
    }
    const Vector3 start = mBody.mPosition;
    const f32 height = std::min(kHighestKerb, shape.mBox.mHalfExtents.y / 2);
    Vector3 rise = height * mUp, rest = level;
    Advance(rise);
    Advance(rest);
    const bool leadsOn = Length3(rest) < Length3(level) - kLeastMotion;
    Vector3 fall = -height * mUp;
    if (const Obstacle ground = leadsOn ? Advance(fall) : Obstacle();
        !leadsOn || (ground.HitSomething() && !IsGround(ground)))
    {
        mBody.mPosition = start;
        return false;
    }
    level = GetLevelPart(rest);
    return true;
}

void FrameMove::Walk(Vector3 level)
{
    SlidePlanes walls;
    Vector3 slope = mUp; // the normal of the ground that it is going up
    f32 lift = 0;
    for (u32 slide = 0; slide < kMostSlides; ++slide)
    {
        // A little more than the slope, or rounding would have it touch that again.
        const f32 rise = -Dot3(level, slope) / Dot3(mUp, slope);
        Vector3 motion = level + (1.01f * std::max(rise, 0.0f) + lift) * mUp;
        const Obstacle hit = Advance(motion);
        level = GetLevelPart(motion);
        if (!hit.HitSomething())
        {
            return;
        }
        if (IsGround(hit))
        {
            constexpr f32 kHair = 1e-4f; // metres: the next floor may be higher by what numbers are rounded to
            slope = hit.mNormal;
            lift = kHair;
            continue;
        }
        if (const bool isPushed = hit.mBody && hit.mBody->mKind == BodyKind::Free; !isPushed && ClimbKerb(level))
        {
            continue;
        }
        NoteTouch(hit);
        const Vector3 wall = Normalised(GetLevelPart(hit.mNormal));
        if (Dot3(wall, level) >= 0)
        {
            return; // its head has met a ceiling
        }
        const Vector3 rest = std::exchange(level, GetLevelPart(walls.Slide(level, wall)));
        mPushMotion += hit.mBody && hit.mBody->mKind == BodyKind::Free ? rest - level : Vector3();
    }
}

/// Returns false, and leaves the body where it is, if there is no ground within `depth` below it.
bool FrameMove::Cling(f32 depth)
{
    const Vector3 start = mBody.mPosition;
    Vector3 motion = -depth * mUp;
    SlidePlanes planes;
    constexpr u32 kSlides = 3; // past the foot of a cliff, or two
    for (u32 slide = 0; slide < kSlides; ++slide)
    {
        const Obstacle hit = Advance(motion);
        if (!hit.HitSomething())
        {
            break;
        }
        if (IsGround(hit))
        {
            Land(hit);
            return true;
        }
        motion = planes.Slide(motion, hit.mNormal);
    }
    mBody.mPosition = start;
    return false;
}

void FrameMove::Fall(f32 seconds)
{
    Vector3 &velocity = mBody.mFrameVelocity;
    velocity -= GetFallAcceleration(mBody) * seconds * mUp;
    const Vector3 start = mBody.mPosition;
    const f32 rise = Dot3(velocity, mUp) * seconds;
    Vector3 motion = rise * mUp;
    SlidePlanes planes;
    Obstacle last{};
    u32 slide = 0;
    for (; slide < kMostSlides; ++slide)
    {
        const Obstacle hit = Advance(motion);
        if (!hit.HitSomething())
        {
            break;
        }
        last = hit;
        NoteTouch(hit);
        if (rise < 0 && IsGround(hit))
        {
            return Land(hit);
        }
        if (rise < 0 && hit.mBody && hit.mBody->Has(BodyDeflectsLanding))
        {
            constexpr f32 kDeflectionSpeed = 2; // metres per second
            const Vector3 aside = GetLevelPart(mBody.mPosition - hit.mBody->mPosition);
            Walk(kDeflectionSpeed * seconds * (aside == Vector3() ? BasisFromAxis(mUp).GetRight() : Normalised(aside)));
        }
        motion = planes.Slide(motion, hit.mNormal);
    }
    constexpr f32 kLeastProgress = 0.25f;
    if (slide > 0 && Dot3(mBody.mPosition - start, mUp) * rise < kLeastProgress * rise * rise)
    {
        if (rise < 0 && slide > 1)
        {
            return Land(last); // two cliffs that hold it are ground: else it would fall there for good
        }
        velocity = GetLevelPart(velocity); // it gathers no speed under a ceiling
    }
}

void FrameMove::Step(f32 seconds)
{
    const Vector3 motion = seconds * mBody.mFrameVelocity, start = mBody.mPosition;
    const bool clings = std::exchange(mIsOnGround, false) && Dot3(motion, mUp) < kLeastMotion;
    if (!(GetFallAcceleration(mBody) > 0))
    {
        mBody.mFrameVelocity -= GetFallAcceleration(mBody) * seconds * mUp;
        return Fly(motion);
    }
    Walk(GetLevelPart(motion));
    const f32 climbed = Dot3(mBody.mPosition - start, mUp);
    const f32 stair = std::min((1 - kLeastEdgeSupport) * mBody.GetThickness(), kDeepestStair);
    if (!clings || !Cling(climbed + std::max(stair, Length3(GetLevelPart(motion)))))
    {
        Fall(seconds);
    }
}

static Vector3 LimitLength(const Vector3 &v, f32 most)
{
    const f32 length = Length3(v);
    return length > most ? most / length * v : v;
}

void FrameMove::MoveBodyForFrame()
{
    const bool stoodOnCarrier = mBody.mCarrier != kNoBody; // perhaps until its owner took hold of it
    RideCarrier();
    mBody.mPreviousPosition = mBody.mPosition;
    Shove(std::exchange(mBody.mConveyedMotion, {}) + std::exchange(mBody.mSeparation, {}));
    LeaveOverlaps(stoodOnCarrier);

    const Vector3 start = mBody.mPosition;
    const f32 steps = f32(GetSubStepCount());
    const f32 fastest =
        Length3(mBody.mFrameVelocity) + __builtin_fabsf(GetFallAcceleration(mBody)) * steps * GetStepSeconds();
    mIsOnGround = stoodOnCarrier || mBody.Has(BodyLandedBefore);
    for (u32 step = 0; step < GetSubStepCount(); ++step)
    {
        Step(GetStepSeconds());
    }
    if (mIsOnGround)
    {
        NoteTouch(mGround); // last, so that it doesn't hide an impact
        mBody.mFlags |= BodyLanded | BodyStoppedOnGround;
        mBody.mFrameVelocity = {};
        const PhysicsBody *ground = mGround.mBody;
        mBody.mCarrier = ground && ground->mIsCarrier && !mBody.mIsCarrier ? ground->mId : kNoBody;
    }

    // The solver pushes free bodies with this velocity. The step up onto a stair doesn't count: in slow motion it would
    // be as fast as a shot.
    const Vector3 velocity = (mBody.mPosition - start + mPushMotion) / (steps * gPhysicsWorld.mDilation);
    const Vector3 level = GetLevelPart(velocity);
    mBody.mLinearVelocity =
        LimitLength(level, kPhysicsStep * fastest) + LimitLength(velocity - level, kPhysicsStep * fastest);
    // Bodies that touch a still body may fall asleep.
    constexpr f32 kStill = 1e-4f; // metres
    mBody.mFlags |= BodyStill;
    mBody.mStillTime += steps * GetStepSeconds();
    if (Length3(mBody.mPosition - mBody.mPreviousPosition + mPushMotion) > kStill)
    {
        WakePhysicsBody(mBody);
    }
    if (mBody.Has(BodyTurnsWithGround))
    {
        SettleBodyOrientation(mBody, mSurroundings);
    }
    ComputeBodyBounds(mBody);
}

// The job.

static bool IsFrameMoved(const PhysicsBody &body)
{
    return body.mKind == BodyKind::FrameMoved && body.TakesPart();
}

static void LimitFrameVelocity(PhysicsBody &body)
{
    const f32 speed = Length3(body.mFrameVelocity);
    if (body.Has(BodyTurnsWithGround) && !body.Has(BodyHasGravity))
    {
        body.mFrameVelocity = {};
    }
    else if (!(speed <= kTopSpeed))
    {
        body.mFrameVelocity = __builtin_isfinite(speed) ? kTopSpeed / speed * body.mFrameVelocity : Vector3();
    }
}

/// Returns the box that the body can reach in this frame. If it gets further, it can overlap another body until the
/// next.
static Bounds GetReach(const PhysicsBody &body)
{
    const f32 seconds = f32(GetSubStepCount()) * GetStepSeconds();
    f32 way = (Length3(body.mFrameVelocity) + __builtin_fabsf(GetFallAcceleration(body)) * seconds) * seconds +
              Length3(body.mConveyedMotion + body.mSeparation) + 2 * kSweepSkin;
    PlacedShape shape = GetPlacedShape(body);
    if (const Vector3 ride = GetRide(body); IsJump(ride))
    {
        shape.mBox.mCentre += ride;
    }
    else
    {
        way += Length3(ride);
    }
    Bounds reach = GrowBounds(GetShapeBounds(shape), way);
    const Vector3 down = body.GetGravityDirection();
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 stair = kDeepestStair * __builtin_fabsf(down[axis]);
        reach[axis] = {reach[axis].mMin - stair, reach[axis].mMax + stair};
    }
    return reach;
}

u32 FrameMoveJob::Begin(BroadphaseGrid &grid, IslandSet &islands)
{
    const Span<PhysicsBody *const> bodies = GetActiveBodies();
    mReaches.TruncateArray(0);
    if (std::none_of(bodies.begin(), bodies.end(), [](const PhysicsBody *body) { return IsFrameMoved(*body); }) ||
        !mReaches.ReserveArray(bodies.mCount))
    {
        return 0;
    }
    grid.ResetGrid();
    islands.Begin();
    for (PhysicsBody *body : bodies)
    {
        const bool moves = IsFrameMoved(*body);
        if (moves)
        {
            LimitFrameVelocity(*body);
            islands.AddBodyToIsland(*body);
        }
        mReaches.AppendToArray(moves ? GetReach(*body) : body->mBounds);
        if (!body->TakesPart() || body->Has(BodyPassesOthers) || body->mRagdoll)
        {
            continue;
        }
        const auto join = [&](const PhysicsBody *other)
        {
            if (other->mKind == BodyKind::FrameMoved && MayBodiesCollide(*body, *other))
            {
                islands.MergeBodyIslands(*body, *other);
            }
        };
        if (moves)
        {
            grid.QueryGrid(mReaches[body->mListIndex], join);
        }
        grid.GridInsert(body, mReaches[body->mListIndex]);
    }
    islands.Finish();
    while (mItems.GetCount() < islands.GetCount() && mItems.GrowAndAppend(Item()))
    {
    }
    return std::min(islands.GetCount(), mItems.GetCount());
}

/// The filters rule out frame-moved bodies of other islands. Nothing else of those may be read, because other threads
/// may be moving them.
void FrameMoveJob::Item::FindNeighbours(const PhysicsBody &body, const Bounds &reach)
{
    const u16 kinds = SweepFixedBodies | (body.Has(BodyPassesOwnerMoved) ? 0 : SweepOwnerMovedBodies) |
                      (body.Has(BodyPassesOthers) ? 0 : SweepFreeBodies | SweepFrameMovedBodies);
    QueryBodiesInBox(mNear, reach, kinds);
    mNeighbours.TruncateArray(0);
    for (PhysicsBody *other : mNear)
    {
        if (other == &body || !MayBodiesCollide(body, *other) || other->mSurfaceFlags & body.mSurfaceMask)
        {
            continue; // first: another thread may be moving it
        }
        const bool isRider = other->mKind != BodyKind::Free && other->mCarrier == body.mId; // it goes along
        // Mines are fixed ones that pass others: people and vehicles go over them.
        if (!isRider && !other->Has(BodyPassesOthers))
        {
            mNeighbours.GrowAndAppend({other, GetShapeBounds(GetPlacedShape(*other))});
        }
    }
}

void FrameMoveJob::FrameMoveJobItem(const SimulationIsland &island, u32 index)
{
    Item item = std::move(mItems[index]); // a local one: neighbours share a cache line
    item.mTouches.TruncateArray(0);
    for (PhysicsBody *body : island.mBodies)
    {
        item.FindNeighbours(*body, mReaches[body->mListIndex]);
        const Surroundings surroundings(*body, item.mNeighbours);
        FrameMove(*body, surroundings, item.mTouches).MoveBodyForFrame();
    }
    mItems[index] = std::move(item);
}

Span<const BodyPair> FrameMoveJob::GetTouches(u32 index) const
{
    return mItems[index].mTouches;
}
}
