#include "game/objects/lift.h"

#include "audio/sounds/play_sound.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/nodes/lift_path.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/objects/object_states.h"
#include "game/objects/physical_object_client.h"
#include "physics/collision/sweep.h"
#include "physics/lift_room.h"
#include "physics/physics_component.h"

namespace Kovra
{
namespace
{
constexpr u32 kMoverVersion = 4;
constexpr u32 kMostStretches = 64; // per frame

enum LiftEvent : u16
{
    ArrivedAtNode = 11,
    LeftNode = 115,
    Started = 116,
    Stopped = 117,
    Turned = 118,
    TripEnded = 353, // fired at the node where the trip ended
};
}

static LiftSpline *FindSegment(EntityId id)
{
    return GetLiftSplines().FindClassInstance(id);
}

/// Finds a path segment that starts, or ends, at the node.
static LiftSpline *FindSegmentAtNode(EntityId node, bool endsThere)
{
    for (LiftSpline *segment : GetLiftSplines())
    {
        if (node != kNoEntity && (endsThere ? segment->mEndNode : segment->mStartNode) == node)
        {
            return segment;
        }
    }
    return nullptr;
}

/// Returns the seconds from one end to the other.
static f32 GetSegmentTime(const LiftSpline &segment)
{
    return segment.mPathFlags & TimedPath::OtherDuration ? segment.mOtherDuration : segment.mDuration;
}

Lift::Lift(EntityId id) : GamePhysicalObject(kClass, id)
{
    SetPhysicsComponent(CreatePhysicsComponent(BodyKind::OwnerMoved));
}

// Starting and stopping

void Lift::SetMoving(bool isMoving)
{
    const bool wasMoving = mFlags & Moving;
    if (isMoving == wasMoving)
    {
        return;
    }
    mFlags = isMoving ? mFlags | Moving | StartIsNews | JustStarted : (mFlags | StopIsNews) & ~u32(Moving);
    if (IsEntityLive(*this))
    {
        MarkSyncEntryChanged(*this);
    }
    if (isMoving)
    {
        RefreshNavBlocking(true);
    }
    FireEvent(isMoving ? Started : Stopped);
}

void Lift::SetLiftDirection(bool goesBack)
{
    if (goesBack == mPlace.mGoesBack)
    {
        return;
    }
    mPlace.mGoesBack = goesBack;
    FireEvent(Turned);
}

void Lift::SetOptions(u32 bits)
{
    struct Option
    {
        u32 mClear, mSet, mFlag;
    };
    constexpr Option kOptions[] = {{0x2, 0x1, TurnsWhenBlocked},
                                   {0x8, 0x4, WaitsWhenBlocked},
                                   {0x20, 0x10, BlockedByWorld},
                                   {0x80, 0x40, BlockedByThings},
                                   {0x200, 0x100, BlockedByCharacters}};
    for (const Option &option : kOptions)
    {
        mFlags = bits & option.mClear ? mFlags & ~option.mFlag : bits & option.mSet ? mFlags | option.mFlag : mFlags;
    }
}

// Destinations

void Lift::SetPath(EntityId spline, f32 position)
{
    mPlace = {spline, position, mPlace.mGoesBack};
    PlaceOnPath(false);
}

/// Returns true if the path leads to the node in the given direction.
static bool LeadsTo(const LiftSpline &from, EntityId node, bool goesBack)
{
    const LiftSpline *segment = &from;
    for (u32 steps = GetLiftSplines().GetCount(); segment && steps > 0; --steps) // the path may be a ring
    {
        const EntityId end = goesBack ? segment->mStartNode : segment->mEndNode;
        if (end == node)
        {
            return true;
        }
        segment = FindSegmentAtNode(end, goesBack);
    }
    return false;
}

void Lift::GoToNode(EntityId node)
{
    mTarget = node;
    const LiftSpline *segment = FindSegment(mPlace.mSegment);
    if (!segment)
    {
        return;
    }
    if ((node == segment->mStartNode && mPlace.mPosition <= 0) || (node == segment->mEndNode && mPlace.mPosition >= 1))
    {
        SetMoving(false);
        return;
    }
    const bool isBehind = node == segment->mStartNode;
    if (!isBehind && LeadsTo(*segment, node, false))
    {
        SetMoving(true);
        SetLiftDirection(false);
    }
    else if (LeadsTo(*segment, node, true))
    {
        SetMoving(true);
        SetLiftDirection(true);
    }
}

void Lift::PlaceLiftAtNode(EntityId node)
{
    bool endsThere = mPlace.mGoesBack;
    const LiftSpline *segment = FindSegmentAtNode(node, endsThere);
    if (!segment)
    {
        endsThere = !endsThere;
        segment = FindSegmentAtNode(node, endsThere);
    }
    if (segment)
    {
        mPlace.mSegment = segment->GetId();
        mPlace.mPosition = endsThere ? 1 : 0;
        mTarget = kNoEntity;
        PlaceOnPath(true);
    }
}

static void EvaluatePath(const LiftSpline &segment, f32 position, Vector3 &outPoint, Quaternion &outRotation)
{
    const f32 fraction = PathFractionAtTime(segment.GetTimedPath(), position * GetSegmentTime(segment));
    GetSplinePlacementAtFraction(segment.mSpline, fraction, outPoint, outRotation);
}

void Lift::PlaceOnPath(bool notify)
{
    if (const LiftSpline *segment = FindSegment(mPlace.mSegment))
    {
        Vector3 point;
        Quaternion rotation;
        EvaluatePath(*segment, mPlace.mPosition, point, rotation);
        SetTransform(point, MatrixFromQuaternion(rotation), notify);
    }
}

// Movement within a frame

bool Lift::EndsAt(EntityId node) const
{
    const LiftNode *stop = GetLiftNodes().FindClassInstance(node);
    return !stop || node == mTarget || (stop->mLiftNodeFlags & LiftNode::StopsLift);
}

void Lift::FollowPath(Trip &trip, f32 time) const
{
    PathPlace &place = trip.mEnd;
    for (u32 steps = 0; steps < kMostStretches; ++steps) // paths may form a ring that takes no time
    {
        const LiftSpline *segment = FindSegment(place.mSegment);
        if (!segment)
        {
            break;
        }
        const f32 end = place.mGoesBack ? 0 : 1;
        const f32 duration = GetSegmentTime(*segment);
        const f32 left = __builtin_fabsf(end - place.mPosition) * duration;
        const f32 from = place.mPosition;
        if (time < left)
        {
            place.mPosition += (place.mGoesBack ? -time : time) / duration;
            trip.mStretches.GrowAndAppend({place.mSegment, from, place.mPosition, kNoEntity});
            return;
        }
        time -= left;
        place.mPosition = end;
        const EntityId node = place.mGoesBack ? segment->mStartNode : segment->mEndNode;
        // A lift that was started at a stop leaves it.
        const bool wasThere = from == end && steps == 0;
        if (!wasThere)
        {
            trip.mStretches.GrowAndAppend({place.mSegment, from, end, node});
        }
        if (EndsAt(node) && !(wasThere && (mFlags & JustStarted)))
        {
            break;
        }
        if (const LiftSpline *next = FindSegmentAtNode(node, place.mGoesBack))
        {
            place.mSegment = next->GetId();
            place.mPosition = place.mGoesBack ? 1 : 0;
        }
        else if (mFlags & TurnsWhenBlocked)
        {
            place.mGoesBack = !place.mGoesBack;
        }
        else
        {
            break;
        }
    }
    trip.mIsOver = true;
}

bool Lift::IsBlocked(const Vector3 &position, const Matrix3 &orientation) const
{
    const PhysicsComponent *physics = GetPhysicsComponent();
    const EntityCollisionShape *shape = physics ? physics->GetPhysicsComponentShape() : nullptr;
    if (!shape)
    {
        return false;
    }
    if (mFlags & BlockedByWorld)
    {
        const SweepResult result =
            SweepPhysicsWorld({.mStart = GetPosition(),
                               .mDelta = position - GetPosition(),
                               .mShape = MakeOrientedBox(shape->GetBounds(), TransposeMatrix3ToRows(orientation)),
                               .mFlags = SweepStops | SweepWorld | SweepFixedBodies,
                               .mIgnoredBodies = {physics->GetBodyId(), kNoBody}});
        if (result.HitSomething())
        {
            return true;
        }
    }
    return IsLiftBlockedByBody(
        *physics, position, orientation, {(mFlags & BlockedByThings) != 0, (mFlags & BlockedByCharacters) != 0});
}

static void FireNodeEvent(EntityId id, u16 event)
{
    if (LiftNode *node = GetLiftNodes().FindClassInstance(id))
    {
        FireEntityEvent(*node, event);
    }
}

/// Fires the events of all that it has passed, in order. Their links may send it elsewhere, or destroy it.
void Lift::TellOfTrip(const Trip &trip)
{
    for (u32 index = 0; index < trip.mStretches.GetCount(); ++index)
    {
        const Stretch &stretch = trip.mStretches[index];
        const bool goesBack = stretch.mTo < stretch.mFrom;
        const LiftSpline *segment = FindSegment(stretch.mSegment);
        if (stretch.mFrom == (goesBack ? 1 : 0))
        {
            FireNodeEvent(segment ? (goesBack ? segment->mEndNode : segment->mStartNode) : kNoEntity, LeftNode);
            FireEvent(LeftNode);
        }
        const u32 count = segment ? segment->mMarkers.GetCount() : 0;
        for (u32 i = 0; i < count && FindSegment(stretch.mSegment) == segment; ++i)
        {
            const SplineEntity::Marker marker = segment->mMarkers[goesBack ? count - 1 - i : i];
            const auto place = __builtin_bit_cast(f32, marker.mPlace);
            if (goesBack ? place < stretch.mFrom && place >= stretch.mTo
                         : place > stretch.mFrom && place <= stretch.mTo)
            {
                FireLinkSetByIndex(marker.mLinkSet, GetId());
            }
        }
        if (stretch.mReached != kNoEntity)
        {
            FireNodeEvent(stretch.mReached, ArrivedAtNode);
            if (trip.mIsOver && index + 1 == trip.mStretches.GetCount())
            {
                FireNodeEvent(stretch.mReached, TripEnded);
            }
            FireEvent(ArrivedAtNode);
        }
    }
}

void Lift::EndTrip(EntityId lastNode)
{
    mTarget = kNoEntity;
    SetMoving(false);
    const LiftNode *node = GetLiftNodes().FindClassInstance(lastNode);
    if (node && (node->mLiftNodeFlags & LiftNode::TakesLiftToRest))
    {
        ApplyRestState();
    }
}

void Lift::StepLift()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (!(mFlags & Moving) || time <= 0)
    {
        return;
    }
    Trip trip;
    trip.mEnd = mPlace;
    FollowPath(trip, time);
    const LiftSpline *segment = FindSegment(trip.mEnd.mSegment);
    if (!segment)
    {
        EndTrip(kNoEntity);
        return;
    }
    Vector3 point;
    Quaternion rotation;
    EvaluatePath(*segment, trip.mEnd.mPosition, point, rotation);
    const Matrix3 orientation = MatrixFromQuaternion(rotation);
    if (IsBlocked(point, orientation))
    {
        // An obstacle may never go away, and then nobody could use the lift again.
        constexpr f32 kPatience = 8; // seconds
        mBlockedTime += time;
        if (mFlags & WaitsWhenBlocked && !(mFlags & TurnsWhenBlocked && mBlockedTime > kPatience))
        {
            return; // keeps JustStarted: at a stop it still has to leave that
        }
        mBlockedTime = 0;
        mFlags &= ~u32(JustStarted);
        mFlags &TurnsWhenBlocked ? SetLiftDirection(!mPlace.mGoesBack) : EndTrip(kNoEntity);
        return;
    }
    mFlags &= ~u32(JustStarted);
    mBlockedTime = 0;
    SetPosition(point);
    SetOrientation(orientation);
    mPlace.mSegment = trip.mEnd.mSegment;
    mPlace.mPosition = trip.mEnd.mPosition;
    SetLiftDirection(trip.mEnd.mGoesBack);
    TellOfTrip(trip);
    if (trip.mIsOver && IsEntityLive(*this))
    {
        const u32 count = trip.mStretches.GetCount();
        EndTrip(count ? trip.mStretches[count - 1].mReached : kNoEntity);
    }
}

// A resting lift may block paths, so that characters walk round it.

void Lift::ApplyRestState()
{
    SetBlocksNavigation(true);
    UpdateBlockedNavLinks();
    RefreshNavBlocking(false);
    SetBlocksNavigation(false);
}

void Lift::ReapplyState()
{
    GamePhysicalObject::ReapplyState();
    if (GetPhysicsComponent())
    {
        GetPhysicsComponent()->SetPhysicsBodyPoseTracking(true);
    }
    const LiftSpline *segment = FindSegment(mPlace.mSegment);
    if (!segment || !(mFlags & RestoresRest))
    {
        return;
    }
    const EntityId end = mPlace.mPosition < 1e-6f ? segment->mStartNode : segment->mEndNode;
    const LiftNode *node = GetLiftNodes().FindClassInstance(end);
    if (node && (node->mLiftNodeFlags & LiftNode::TakesLiftToRest))
    {
        ApplyRestState();
    }
}

bool Lift::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::StartLift:
    case MessageId::StopLift:
        SetMoving(message.mId == MessageId::StartLift);
        return true;
    case MessageId::ReverseLift:
        SetLiftDirection(!mPlace.mGoesBack);
        return true;
    case MessageId::SetLiftOptions:
        if (const auto *bits = message.GetPayload<WordPayload>())
        {
            SetOptions(bits->mValue);
        }
        return true;
    case MessageId::SendLiftToNode:
        if (const auto *request = message.GetPayload<LiftNodePayload>())
        {
            request->mAtOnce & 1 ? PlaceLiftAtNode(request->mNode) : GoToNode(request->mNode);
        }
        return true;
    default:
        return GamePhysicalObject::HandleMessage(message);
    }
}

void Lift::Update()
{
    StepLift();
    if (!IsMarkedForDestroy())
    {
        GamePhysicalObject::Update();
    }
}

// Stored record

void Lift::TransferFields(RecordFields &fields) const
{
    fields.Unused(4);
    const u32 version = fields.Version(kMoverVersion);
    if (version < 2)
    {
        return fields.Fail("a lift of an unknown version");
    }
    const u32 flags = fields.Value((mFlags & ~u32(GoesBack)) | mPlace.mGoesBack * GoesBack);
    fields(mPlace.mPosition, mPlace.mSegment, mTarget);
    PhysicsComponent *physics = GetPhysicsComponent();
    const u32 shapeKind = fields.Value(physics ? u32(physics->GetPhysicsBodyShapeKind()) : 0u);
    if (fields.IsReading() && physics)
    {
        physics->SetPhysicsBodyShapeKind(static_cast<BodyShapeKind>(shapeKind));
    }
    fields.If(version >= 3, mStartSound, mStopSound);
    GamePhysicalObject::TransferFields(fields);
    if (!fields.IsReading())
    {
        return;
    }
    Lift &lift = fields.Edit(*this);
    lift.mFlags = flags | (flags & Moving ? StartIsNews : 0u);
    lift.mPlace.mGoesBack = flags & GoesBack;
    if (version == 3)
    {
        lift.mOwnState = u8((mOwnState & ~Enabled) | (flags & EnabledInOldRecords ? Enabled : 0));
        lift.mStateApplied = false;
        lift.mFlags &= ~u32(EnabledInOldRecords);
    }
}

// The client half is created by the state message, and only adds sounds to a physical object.

void Lift::SendState()
{
    SendEntityMessage(
        *this, CreateEntityMessage(MessageId::ClassState, GetFullObjectState(), GetClassId()), ToClientObjects);
    const auto playSound = [this](NameHash sound)
    { SendToClientObjects(*this, CreateEntityMessage(MessageId::PlaySoundEvent, WordPayload{sound}, GetClassId())); };
    if ((mFlags & StartIsNews) && mStartSound)
    {
        playSound(mStartSound);
    }
    if (mFlags & StopIsNews)
    {
        playSound(mStopSound); // 0 stops the start's sound
    }
    mFlags &= ~u32(StartIsNews | StopIsNews);
}

namespace
{
class LiftClient : public PhysicalObjectClient
{
public:
    explicit LiftClient(EntityId id) : PhysicalObjectClient(Lift::kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;
};
}

bool LiftClient::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::ClassState:
        if (const auto *state = message.GetPayload<FullObjectStatePayload>())
        {
            ApplyFullClassState(*state, message.mTimeStamp);
            if (MakeOwnBody(BodyKind::OwnerMoved))
            {
                GetClientBody()->SetPhysicsBodyPoseTracking(true);
            }
        }
        return true;
    default:
        return PhysicalObjectClient::HandleMessage(message);
    }
}

extern const EntityClass KovraEntityClass_Lift = {
    .mId = Lift::kClass,
    .mName = "KovraEntityClass_Lift",
    .mCreate = CreateEntity<Lift>,
    .mOnState = CreateClientFromMessage<LiftClient, EntityMessage>,
};
}
