#include "ai/tasks/vehicle_drive.h"

#include "ai/control/vehicle_controller.h"
#include "ai/guidance/guidance_entities.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/objects/vehicles/truck.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "physics/collision/ray_cast.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr f32 kLookAhead = 5;                   // metres to the point that it steers for
constexpr f32 kFarAhead = 25;                   // metres within which it slows down for obstacles and bends
constexpr f32 kGentleBraking = 3, kBraking = 5; // metres a second squared
constexpr u16 kLeftEvent = 115;
}

VehicleDriveTask::VehicleDriveTask(AiController &controller)
    : TaskWithState(controller), mVehicle(static_cast<VehicleAiController &>(controller).GetVehicle())
{
}

void VehicleDriveTask::TransferState(RecordFields &state) const
{
    state(mState, mWay, mNextWay, mGoal, mDistance, mSpeed, mTopSpeed, mNextMarker, mMayBrake, mBrakesSoon, mForcedWay);
}

static VehicleAiController &GetDriver(BehaviourTask &task)
{
    return static_cast<VehicleAiController &>(task.GetController());
}

bool VehicleDriveTask::Start()
{
    StartTask(*this);
    mTopSpeed = mVehicle.GetTopSpeed();
    if (const EntityId way = ChooseWayOn(GetDriver(*this).mLastNode); way != kNoEntity)
    {
        TakeWay(way, 0);
    }
    return true;
}

// Route

const GuidanceSpline *VehicleDriveTask::FindWay() const
{
    return GetGuidanceSplines().FindClassInstance(mWay);
}

static void FireAt(EntityId id, u16 event)
{
    BaseEntity *entity = GetGuidanceNodes().FindClassInstance(id);
    entity = entity ? entity : GetGuidanceSplines().FindClassInstance(id);
    if (entity)
    {
        FireEntityEvent(*entity, event);
    }
}

/// True if open splines lead from this one to the goal.
static bool LeadsTo(EntityId spline, EntityId goal)
{
    DynamicArray<EntityId> ways;
    ways.GrowAndAppend(spline);
    for (u32 i = 0; i < ways.GetCount(); ++i)
    {
        const GuidanceSpline *way = GetGuidanceSplines().FindClassInstance(ways[i]);
        const GuidanceNode *end =
            way && way->IsActive() ? GetGuidanceNodes().FindClassInstance(way->mEndNode) : nullptr;
        if (end && end->GetId() == goal)
        {
            return true;
        }
        const Span<const EntityId> links = end ? end->GetNodeLinks() : Span<const EntityId>();
        for (u32 link = 0; link < links.mCount; ++link)
        {
            if (std::find(ways.begin(), ways.end(), links.mData[link]) == ways.end())
            {
                ways.GrowAndAppend(links.mData[link]);
            }
        }
    }
    return false;
}

/// Picks an open spline at random, by weight. Considers only those that lead to the vehicle's goal, if there are any.
EntityId VehicleDriveTask::ChooseWayOn(EntityId id) const
{
    const GuidanceNode *node = GetGuidanceNodes().FindClassInstance(id);
    const Span<const EntityId> links = node ? node->GetNodeLinks() : Span<const EntityId>();
    const Span<const f32> weights = node ? node->GetLinkWeights() : Span<const f32>();
    const auto leads = [this](EntityId link) { return LeadsTo(link, mGoal); };
    const bool isLed =
        mGoal != kNoEntity && links.mCount > 1 && std::any_of(links.mData, links.mData + links.mCount, leads);
    f32 sum = 0;
    EntityId chosen = kNoEntity;
    for (u32 i = 0; i < links.mCount; ++i)
    {
        const GuidanceSpline *way = GetGuidanceSplines().FindClassInstance(links.mData[i]);
        if (way && way->IsActive() && links.mData[i] == mForcedWay)
        {
            return mForcedWay;
        }
        const bool isOpen = way && way->IsActive() && (!isLed || leads(links.mData[i]));
        const f32 weight = !isOpen ? 0 : i < weights.mCount ? std::max(weights.mData[i], 1e-6f) : 1;
        sum += weight;
        chosen = weight > 0 && RandomUnitFloat(GetThreadRandom()) * sum <= weight ? links.mData[i] : chosen;
    }
    return chosen;
}

bool VehicleDriveTask::EndsThere(const GuidanceSpline &way) const
{
    return way.mEndNode == mGoal || (mNextWay == kNoEntity && ChooseWayOn(way.mEndNode) == kNoEntity);
}

void VehicleDriveTask::TakeWay(EntityId spline, f32 distance)
{
    const GuidanceSpline *way = GetGuidanceSplines().FindClassInstance(spline);
    mWay = spline;
    mNextWay = kNoEntity;
    mForcedWay = mForcedWay == spline ? kNoEntity : mForcedWay;
    mDistance = distance;
    mNextMarker = 0;
    while (way && mNextMarker < way->mMarkers.GetCount() &&
           __builtin_bit_cast(f32, way->mMarkers[mNextMarker].mPlace) * way->mSpline.GetLength() < distance)
    {
        ++mNextMarker;
    }
    if (mState != State::Drives)
    {
        SendToClientObjects(mVehicle, MessageId::VehicleAtNode);
        mStandingTime = 0;
        FireAt(way && distance == 0 ? way->mStartNode : kNoEntity, kLeftEvent);
    }
    mState = State::Drives;
    FireAt(spline, kReachedEvent);
}

/// Distance along the spline, in metres, of its point nearest to the place.
static f32 ProjectOnSpline(const Spline &spline, const Vector3 &place, f32 from)
{
    constexpr u32 kRounds = 4;
    for (u32 round = 0; round < kRounds; ++round)
    {
        const Vector3 tangent = GetSplineTangent(spline, from);
        const Vector3 level = Normalised({tangent.x, 0, tangent.z});
        from = ClampValue(from + Dot3(place - GetSplinePoint(spline, from), level), 0, spline.GetLength());
    }
    return from;
}

/// Joins the nearest spline that leads to the goal, or else the nearest one.
void VehicleDriveTask::JoinNearestWay()
{
    constexpr f32 kReach = 6, kStep = 4; // metres
    const Vector3 here = mVehicle.GetPosition(), forward = mVehicle.GetOrientation().GetForward();
    f32 nearest = 2 * kReach, distance = 0;
    EntityId found = kNoEntity;
    for (const GuidanceSpline *way : GetGuidanceSplines())
    {
        f32 gap = kReach, joint = 0;
        for (f32 along = 0; along <= way->mSpline.GetLength() && way->IsActive(); along += kStep)
        {
            const f32 place = ProjectOnSpline(way->mSpline, here, along);
            const f32 aside = Length3(GetSplinePoint(way->mSpline, place) - here);
            if (aside < gap && Dot3(GetSplineTangent(way->mSpline, place), forward) > 0)
            {
                gap = aside;
                joint = place;
            }
        }
        gap += gap < kReach && LeadsTo(way->GetId(), mGoal) ? 0 : kReach;
        if (gap < nearest)
        {
            nearest = gap;
            distance = joint;
            found = way->GetId();
        }
    }
    if (found != kNoEntity)
    {
        TakeWay(found, distance);
    }
}

/// Starts on the next spline if the vehicle stands at its last node. Joining the nearest spline could put it at the end
/// of the one before, and it would reach that node again.
void VehicleDriveTask::LeaveNode()
{
    constexpr f32 kNear = 1; // metre
    const EntityId last = GetDriver(*this).mLastNode;
    const GuidanceNode *node = GetGuidanceNodes().FindClassInstance(last);
    const bool isThere = mWay == kNoEntity && node && Length3(node->mPosition - mVehicle.GetPosition()) < kNear;
    if (const EntityId way = isThere ? ChooseWayOn(last) : kNoEntity; way != kNoEntity)
    {
        TakeWay(way, 0);
    }
    else
    {
        JoinNearestWay(); // something may have moved it
    }
}

void VehicleDriveTask::FireMarkers(const GuidanceSpline &way)
{
    const f32 share = mDistance / std::max(way.mSpline.GetLength(), 0.01f);
    const EntityId self = mVehicle.GetId();
    while (mNextMarker < way.mMarkers.GetCount() && __builtin_bit_cast(f32, way.mMarkers[mNextMarker].mPlace) <= share)
    {
        FireLinkSetByIndex(way.mMarkers[mNextMarker++].mLinkSet, self);
    }
}

/// Updates the distance along the spline, and changes to the next one at the node.
void VehicleDriveTask::FollowWay()
{
    const GuidanceSpline *way = FindWay();
    if (!way)
    {
        return;
    }
    const f32 length = way->mSpline.GetLength();
    mDistance = std::max(mDistance, ProjectOnSpline(way->mSpline, mVehicle.GetPosition(), mDistance));
    FireMarkers(*way);
    if (mNextWay == kNoEntity && mDistance + kLookAhead > length && way->mEndNode != mGoal)
    {
        mNextWay = ChooseWayOn(way->mEndNode);
    }
    if (mDistance < length || mNextWay == kNoEntity)
    {
        return;
    }
    const EntityId old = mWay, node = way->mEndNode;
    GetDriver(*this).mLastNode = node;
    TakeWay(mNextWay, 0);
    FireAt(old, kLeftEvent);
    FireAt(node, kReachedEvent);
}

/// Continues straight on beyond the end of the route.
Vector3 VehicleDriveTask::FindPlaceAhead(f32 ahead) const
{
    const GuidanceSpline *way = FindWay();
    if (!way)
    {
        return mVehicle.GetPosition() + mVehicle.GetOrientation().GetForward() * ahead;
    }
    const f32 beyond = mDistance + ahead - way->mSpline.GetLength();
    const GuidanceSpline *next = GetGuidanceSplines().FindClassInstance(mNextWay);
    if (beyond <= 0)
    {
        return GetSplinePoint(way->mSpline, mDistance + ahead);
    }
    if (next)
    {
        return GetSplinePoint(next->mSpline, beyond);
    }
    const f32 end = way->mSpline.GetLength();
    return GetSplinePoint(way->mSpline, end) + Normalised(GetSplineTangent(way->mSpline, end)) * beyond;
}

// Speed

/// The highest speed from which it can brake to `speed` within `way` metres.
static f32 GetSpeedBefore(f32 speed, f32 way, f32 braking)
{
    return std::sqrt(speed * speed + 2 * braking * std::max(way, 0.0f));
}

f32 VehicleDriveTask::FindSpeedLimit(const GuidanceSpline &way) const
{
    constexpr f32 kSideways = 3.5f, kStep = 5; // metres a second squared, metres
    f32 limit = IsHeldUp() ? 0 : std::min(mTopSpeed * mVehicle.GetSpeedOnRims(), mClearSpeed);
    if (EndsThere(way))
    {
        limit = std::min(limit, GetSpeedBefore(0, way.mSpline.GetLength() - mDistance, kGentleBraking));
    }
    Vector3 last = FindPlaceAhead(0), before = mVehicle.GetOrientation().GetForward();
    for (f32 ahead = kStep; ahead <= kFarAhead; ahead += kStep)
    {
        const Vector3 place = FindPlaceAhead(ahead);
        const Vector3 heading = Normalised({place.x - last.x, 0, place.z - last.z});
        const f32 turn = std::acos(ClampValue(Dot3(heading, before), -1, 1));
        const f32 fastest = std::sqrt(kSideways * kStep / std::max(turn, 0.01f));
        limit = ahead > kStep ? std::min(limit, GetSpeedBefore(fastest, ahead - 2 * kStep, kGentleBraking)) : limit;
        last = place;
        before = heading;
    }
    return limit;
}

static bool DrivesAlong(const Vehicle &other, const Vehicle &vehicle)
{
    return other.mDriveState == DriveState::Driving &&
           Dot3(other.GetOrientation().GetForward(), vehicle.GetOrientation().GetForward()) > 0;
}

/// If two vehicles drive the same way and block each other, the one in front goes first.
static bool LetsPass(const Vehicle &other, const Vehicle &vehicle)
{
    const Vector3 ahead = vehicle.GetOrientation().GetForward() + other.GetOrientation().GetForward();
    return DrivesAlong(other, vehicle) && Dot3(other.GetPosition() - vehicle.GetPosition(), ahead) < 0;
}

/// All vehicles stop for other vehicles; careful ones also for people of their side and for objects. Whatever stands or
/// lies on a vehicle moves with it and doesn't count.
bool VehicleDriveTask::IsInTheWay(const NearbyBody &body) const
{
    constexpr f32 kSmall = 0.35f; // metres, half of the longest side: smaller objects are pushed aside
    constexpr f32 kPatience = 8;  // seconds, after which it also pushes larger objects
    if (body.mEntity == mVehicle.GetId() || mVehicle.IsOccupant(body.mEntity) ||
        FindVehicle(FindBodyCarrier(body.mBody)))
    {
        return false;
    }
    if (const Vehicle *other = FindVehicle(body.mEntity))
    {
        return !LetsPass(*other, mVehicle);
    }
    if (const Actor *actor = FindActor(body.mEntity))
    {
        return mVehicle.IsCarefulWith(*actor) && actor->mVehicle == kNoEntity;
    }
    const Vector3 &half = body.mBox.mHalfExtents;
    return mStandingTime < kPatience && std::max({half.x, half.y, half.z}) > kSmall &&
           GetBlueprintBool(FindObjectBlueprint(mVehicle), VehicleAttribute::kIsCareful, false);
}

/// Metres that the vehicle can drive before it touches the body. Allows for people who walk into its way. It never
/// overtakes a moving vehicle, not even one beside the road, which may be about to turn in.
f32 VehicleDriveTask::FindFreeWay(const NearbyBody &body) const
{
    constexpr f32 kMargin = 0.3f, kBesideRoad = 6, kStep = 0.75f;
    constexpr f32 kForesight = 2; // seconds
    const Vector3 half = mVehicle.GetPhysicsComponent()->GetPhysicsComponentShape()->GetBounds().GetHalfExtents();
    const Vehicle *vehicle = FindVehicle(body.mEntity);
    const bool mayTurnIn = vehicle && DrivesAlong(*vehicle, mVehicle);
    const Vector3 walk = FindActor(body.mEntity) ? body.mVelocity : Vector3();
    const auto touches = [&](const Vector3 &place, const Vector3 &middle)
    {
        const Vector3 local = ToLocal(body.mBox.mAxes, place - middle);
        Vector3 gap;
        for (u32 axis = 0; axis < 3; ++axis)
        {
            gap[axis] = std::max(std::fabs(local[axis]) - body.mBox.mHalfExtents[axis], 0.0f);
        }
        const bool isBeside = mayTurnIn && gap.z == 0 && gap.x < kBesideRoad;
        const Vector3 way = ToWorld(body.mBox.mAxes, gap);
        return (isBeside || std::hypot(way.x, way.z) < half.x + kMargin) && std::fabs(way.y) < half.y;
    };
    const f32 front = half.z - half.x;
    for (f32 free = 0; free < kFarAhead - front; free += kStep)
    {
        const Vector3 place = FindPlaceAhead(front + free) + kWorldUp * half.y;
        const f32 time = std::min(free / std::max(mSpeed, 1.0f), kForesight);
        if (touches(place, body.mBox.mCentre) || touches(place, body.mBox.mCentre + walk * time))
        {
            return free;
        }
    }
    return kFarAhead;
}

void VehicleDriveTask::OnTick(f32)
{
    constexpr f32 kGap = 2; // metres kept from the obstacle
    mClearSpeed = 1e30f;
    mHeldBy = kNoEntity;
    const PhysicsComponent *body = mVehicle.GetPhysicsComponent();
    if (mState != State::Drives || !body || !body->GetPhysicsComponentShape())
    {
        return;
    }
    const Vector3 middle = FindPlaceAhead(kFarAhead / 2);
    DynamicArray<NearbyBody> bodies;
    CollectNearbyBodies(
        bodies,
        GrowBounds({{middle.x, middle.x}, {middle.y, middle.y}, {middle.z, middle.z}}, kFarAhead / 2 + kGap),
        ~0u);
    for (const NearbyBody &other : bodies)
    {
        const f32 free = IsInTheWay(other) ? FindFreeWay(other) : kFarAhead;
        if (free < kFarAhead)
        {
            const f32 itsSpeed = std::max(Dot3(other.mVelocity, mVehicle.GetOrientation().GetForward()), 0.0f);
            mClearSpeed = std::min(mClearSpeed, free < kGap ? 0 : GetSpeedBefore(itsSpeed, free - kGap, kBraking));
            const Actor *actor = FindActor(other.mEntity);
            mHeldBy = free < kGap && actor && actor->mPlayer != kNoEntity ? other.mEntity : mHeldBy;
        }
    }
}

// Movement

/// Keeps the vehicle's pitch on a slope. A level request would be bent towards the slope in each step, by more than a
/// tank turns.
void VehicleDriveTask::Face(const Vector3 &heading)
{
    constexpr f32 kLeastUpright = 0.3f; // below this it lies on its side
    const Vector3 up = -mVehicle.GetOrientation().GetDown();
    const f32 upright = std::max(Dot3(up, kWorldUp), kLeastUpright);
    GetController().RequestFacing(heading - kWorldUp * (Dot3(heading, up) / upright), {false, 2});
}

/// Moves level towards the target. The rear wheels follow as they roll, so the vehicle turns only while it moves.
void VehicleDriveTask::Move(const Vector3 &target, f32 step)
{
    constexpr HostRequest kRequest = {false, 2};
    const PhysicsComponent *body = mVehicle.GetPhysicsComponent();
    if (!body || !body->GetPhysicsComponentShape())
    {
        return;
    }
    constexpr f32 kRearAxle = 0.7f; // share of the distance from its middle to its end
    const f32 trail = kRearAxle * body->GetPhysicsComponentShape()->GetBounds().GetHalfExtents().z;
    const Vector3 here = mVehicle.GetPosition(), ahead = mVehicle.GetOrientation().GetForward();
    const Vector3 heading = Normalised({ahead.x, 0, ahead.z});
    const Vector3 way = Normalised({target.x - here.x, 0, target.z - here.z});
    // Wheels can't move it sideways.
    constexpr f32 kMostSteering = 0.35f; // radians, at the vehicle's middle
    const f32 angle = ClampValue(
        std::atan2(Dot3(way, Cross3(kWorldDown, heading)), Dot3(way, heading)), -kMostSteering, kMostSteering);
    const Vector3 course = heading * std::cos(angle) + Cross3(kWorldDown, heading) * std::sin(angle);
    const Vector3 velocity = course * mSpeed;
    GetController().RequestVelocity({velocity.x, body->GetFrameVelocity().y, velocity.z}, kRequest);
    if (mSpeed > 0)
    {
        Face(Normalised(heading * trail + velocity * step));
    }
    mVehicle.mSteering = std::atan(2 * std::tan(angle));
    mVehicle.mSpeed = mSpeed;
}

void VehicleDriveTask::Stop(State next)
{
    mState = next;
    StandStill();
}

void VehicleDriveTask::StandStill()
{
    const bool wasMoving = mVehicle.mDriveState != DriveState::Stopped;
    mSpeed = 0;
    Move(FindPlaceAhead(kLookAhead), 0);
    mVehicle.mDriveState = DriveState::Stopped;
    if (wasMoving)
    {
        SendToClientObjects(mVehicle, MessageId::VehicleStopped);
    }
}

/// Moves the player to the nearer side of the road that has room.
void VehicleDriveTask::SetPlayerAside() const
{
    constexpr f32 kAside = 2.8f, kHeight = 1, kMargin = 0.5f; // metres
    const Spline &way = FindWay()->mSpline;
    const Vector3 here = FindActor(mHeldBy)->GetPosition();
    const f32 along = ProjectOnSpline(way, here, mDistance);
    const Vector3 right = Normalised(Cross3(kWorldDown, GetSplineTangent(way, along)));
    const f32 before = Dot3(here - GetSplinePoint(way, along), right), nearer = before < 0 ? -1.0f : 1.0f;
    for (const f32 side : {nearer, -nearer})
    {
        const Vector3 step = right * (side * kAside - before), start = here + kWorldUp * kHeight;
        const f32 length = Length3(step);
        RayHit hit;
        if (!CastRay({.mStart = start,
                      .mDirection = step * (1 / length),
                      .mLength = length + kMargin,
                      .mIgnoredEntity = mHeldBy},
                     hit))
        {
            const Matrix3 &heading = FindActor(mHeldBy)->GetOrientation();
            return gLogicHooks.mPlaceObject(mHeldBy, FindGroundBelow(start + step), heading);
        }
    }
}

/// Sounds the horn, so that a player who looks the other way knows that the vehicle waits for him. A player who still
/// doesn't move is probably away from his keyboard, and is moved aside.
void VehicleDriveTask::CallPlayer(f32 step)
{
    constexpr f32 kPatience = 1.5f, kPause = 5, kLongest = 14; // seconds
    mHeldTime = mHeldBy != kNoEntity ? mHeldTime + step : 0;
    mTimeToHorn = mHeldBy != kNoEntity ? mTimeToHorn - step : kPatience;
    const NameHash horn = GetBlueprintInt(FindObjectBlueprint(mVehicle), VehicleAttribute::kHorn, 0);
    if (mTimeToHorn <= 0 && horn != 0)
    {
        mTimeToHorn = kPause;
        SendToClientObjects(mVehicle,
                            CreateEntityMessage(MessageId::PlaySoundEvent, WordPayload{horn}, mVehicle.GetClassId()));
    }
    if (mHeldTime > kLongest && FindActor(mHeldBy))
    {
        mHeldTime = 0;
        SetPlayerAside();
    }
}

void VehicleDriveTask::Drive(f32 step)
{
    constexpr f32 kCreep = 0.6f, kArrived = 0.25f;
    const GuidanceSpline *way = FindWay();
    if (!way)
    {
        Stop(State::Waits);
        return;
    }
    // A vehicle that pushes against a wall must not gather speed. After a checkpoint its body hasn't started to move
    // yet.
    const Vector3 velocity = mVehicle.GetVelocity();
    mSpeed = mHasMoved ? std::min(mSpeed, std::hypot(velocity.x, velocity.z) + 1) : mSpeed;
    mHasMoved = true;
    mStandingTime = mSpeed > 2 ? 0 : mStandingTime + step;
    CallPlayer(step);
    const f32 acceleration = GetBlueprintFloat(FindObjectBlueprint(mVehicle), VehicleAttribute::kAcceleration, 1.5f);
    const f32 limit = FindSpeedLimit(*way);
    mSpeed = ClampValue(limit, mSpeed - 1.4f * kBraking * step, mSpeed + acceleration * step);
    const f32 left = way->mSpline.GetLength() - mDistance;
    if (EndsThere(*way))
    {
        const EntityId old = mWay, node = way->mEndNode;
        mSpeed = std::max(mSpeed, IsHeldUp() ? 0 : std::min(kCreep, mClearSpeed));
        if (left < kArrived)
        {
            GetDriver(*this).mLastNode = node;
            mWay = kNoEntity;
            Stop(State::Waits);
            FireAt(old, kLeftEvent);
            FireAt(node, kReachedEvent);
            return;
        }
    }
    const bool stands = mSpeed == 0 && IsHeldUp();
    mVehicle.mDriveState = stands ? mVehicle.mDriveState : DriveState::Driving;
    Move(FindPlaceAhead(kLookAhead), step);
    if (stands && mVehicle.mDriveState == DriveState::Driving)
    {
        StandStill();
    }
}

void VehicleDriveTask::Brake()
{
    mBrakesSoon = false;
    mState = mState == State::Waits ? mState : State::Brakes;
}

void VehicleDriveTask::Think(f32 step)
{
    if (mVehicle.IsDestroyed())
    {
        SetTaskDone(*this);
        return;
    }
    if (step <= 0)
    {
        return;
    }
    const bool unloads = mVehicle.GetClassId() == Truck::kClass &&
                         static_cast<const Truck &>(mVehicle).mUnloadsWhenStopped &&
                         mVehicle.mNearestEnemy != kNoEntity;
    const Actor *driver = FindActor(mVehicle.GetOccupant(0));
    const bool isDriverDead = driver && driver->GetHealth() <= 0;
    if (unloads || ((mBrakesSoon || isDriverDead) && mMayBrake))
    {
        Brake();
    }
    FollowWay();
    switch (mState)
    {
    case State::Drives:
        Drive(step);
        break;
    case State::Brakes:
        mSpeed = std::max(mSpeed - kBraking * step, 0.0f);
        if (mSpeed > 0)
        {
            Move(FindPlaceAhead(kLookAhead), step);
        }
        else if (mVehicle.mDriveState != DriveState::Stopped)
        {
            Stop(State::Brakes);
        }
        break;
    case State::Waits:
    {
        Stop(State::Waits);
        const EntityId wayOn = mGoal == kNoEntity ? ChooseWayOn(GetDriver(*this).mLastNode) : kNoEntity;
        if (const EntityId way = mNextWay != kNoEntity ? mNextWay : wayOn; way != kNoEntity) // it only stopped to turn
        {
            TakeWay(way, 0);
        }
        break;
    }
    }
    if (isDriverDead && mMayBrake && mSpeed == 0)
    {
        mVehicle.EjectOccupants(Vehicle::kAllSeats); // without a driver they get no further
    }
}

bool VehicleDriveTask::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::StartDriving:
        if (mState != State::Waits || mGoal == kNoEntity || GetDriver(*this).mLastNode != mGoal) // else it has arrived
        {
            mState = FindWay() ? State::Drives : mState;
            LeaveNode();
        }
        return true;
    case MessageId::BrakeVehicle:
        if (const auto *order = message.GetPayload<FlagPayload>(); order && order->mValue)
        {
            mBrakesSoon = true;
        }
        return true;
    case MessageId::DriveToNode:
        if (const auto *node = message.GetPayload<WordPayload>())
        {
            mGoal = node->mValue;
            mNextWay = kNoEntity; // it may lead elsewhere
        }
        return true;
    case MessageId::ForceNextSpline:
        if (const auto *way = message.GetPayload<WordPayload>())
        {
            mForcedWay = way->mValue;
            mNextWay = kNoEntity; // it may have chosen another spline already
        }
        return true;
    case MessageId::SetVehicleSpeed:
        if (const auto *order = message.GetPayload<VehicleSpeedPayload>(); order && order->mMostSpeed >= 0)
        {
            mTopSpeed = order->mMostSpeed;
            mSpeed = order->mAtOnce ? mTopSpeed : mSpeed;
        }
        return true;
    case MessageId::EjectWhenDriverDies:
    case MessageId::KeepWhenDriverDies:
        mMayBrake = message.mId == MessageId::EjectWhenDriverDies;
        return true;
    default:
        return false;
    }
}
}
