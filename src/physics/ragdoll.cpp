// The bones are bodies of the physics world like all others, so they fall, collide, slide and pile up by its rules.
// What is their own stands here: they rest and wake together, lie on a carrier together, and take the bones of a
// skeleton along, each as it lay on its body when the ragdoll was made.

#include "physics/ragdoll_step.h"

#include "core/maths/quaternion.h"
#include "core/maths/scalar.h"
#include "physics/integration.h"
#include "physics/islands.h"
#include "physics/physics_world.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kTimeToRest = 0.5f;                  // seconds without getting anywhere
static constexpr f32 kCalmFrom = 1.5f, kMostContact = 10; // seconds in contact

static IndexPool<Ragdoll> sRagdolls(32);

f32 gRagdollImpulseToAllFraction = 0.5f;

static AxisRows RowsToLocal(const AxisRows &frame, const AxisRows &rows)
{
    const auto getAxis = [&](u32 i) { return ToLocal(frame, rows.mAxes[i]); };
    return TransposeMatrix3ToRows(MatrixFromAxes(getAxis(0), getAxis(1), getAxis(2)));
}

static AxisRows RowsToWorld(const AxisRows &frame, const AxisRows &rows)
{
    const auto getAxis = [&](u32 i) { return ToWorld(frame, rows.mAxes[i]); };
    return TransposeMatrix3ToRows(MatrixFromAxes(getAxis(0), getAxis(1), getAxis(2)));
}

// Making one.

static PhysicsBody *CreateBone(Ragdoll &ragdoll, const RagdollBodyDef &definition, const BodyPlace &place)
{
    PhysicsBody *body = CreateBody(BodyKind::Free);
    if (!body)
    {
        return nullptr;
    }
    const AxisRows boneAxes = TransposeMatrix3ToRows(place.mOrientation);
    body->mRagdoll = &ragdoll;
    body->mHasShape = true;
    body->mShapeKind = definition.IsSphere() ? BodyShapeKind::Sphere : BodyShapeKind::Capsule;
    const f32 radius = definition.GetRadius();
    body->mShape.mHalfExtents = {radius, radius, definition.IsSphere() ? radius : definition.mHalfExtents.z};
    body->mInverseMass = definition.mInverseMass;
    body->mLocalInverseInertia = definition.mInverseInertia;
    body->mLinearDamping = body->mAngularDamping = definition.mDamping;
    body->mRestitution = 0;
    body->mFriction = 1.5f;
    body->mRotation = RowsToWorld(boneAxes, definition.mRotation);
    OrthonormaliseRows(body->mRotation);
    body->mPosition = place.mPosition + ToWorld(boneAxes, definition.mCentre);
    StopBody(*body);
    UpdateWorldInertia(*body);
    ComputeBodyBounds(*body);
    WakePhysicsBody(*body);
    return body;
}

static bool CreateBodies(Ragdoll &ragdoll, const RagdollDefinition &definition, Span<const BodyPlace> bones)
{
    for (const RagdollBodyDef &body : definition.mBodies)
    {
        PhysicsBody *created = body.mBone < bones.mCount ? CreateBone(ragdoll, body, bones[body.mBone]) : nullptr;
        if (!created || !ragdoll.mDrifts.GrowAndAppend({}) || !ragdoll.mBodies.GrowAndAppend(created))
        {
            DestroyBodyById(created ? created->mId : kNoBody);
            return false;
        }
    }
    return !ragdoll.mBodies.IsEmpty();
}

static bool AttachBones(Ragdoll &ragdoll, const RagdollDefinition &definition, Span<const BodyPlace> bones)
{
    for (u32 i = 0; i < bones.mCount; ++i)
    {
        const u32 index = definition.mBones[i].mBody < ragdoll.mBodies.GetCount() ? definition.mBones[i].mBody : 0;
        const PhysicsBody &body = *ragdoll.mBodies[index];
        if (!ragdoll.mBones.GrowAndAppend({index,
                                           RowsToLocal(body.mRotation, TransposeMatrix3ToRows(bones[i].mOrientation)),
                                           ToLocal(body.mRotation, bones[i].mPosition - body.mPosition)}))
        {
            return false;
        }
    }
    return true;
}

static Joint MakeJoint(const RagdollJointDef &definition, const PhysicsBody &a, const PhysicsBody &b)
{
    constexpr f32 kStiffness = 0.3f; // a body isn't a chain: muscles and clothes hold it back
    Joint joint{.mKind = JointKind::TwoBody, .mIsActive = true};
    joint.mFirstSwingLimit = definition.mFirstSwingLimit;
    joint.mSecondSwingLimit = definition.mSecondSwingLimit;
    joint.mTwistLimit = definition.mTwistLimit;
    joint.mStiffness = kStiffness;
    joint.mOptions = definition.mHasLimits
                         ? JointLimitsFirstSwing | JointLimitsSecondSwing | JointLimitsTwist | JointSwingsInCone
                         : 0;
    // The pose may have shifted bones a little. The joint is where the second body has it.
    const Vector3 place = b.mPosition + ToWorld(b.mRotation, definition.mAnchors[1]);
    joint.mSides[0] = {definition.mFrames[0], ToLocal(a.mRotation, place - a.mPosition), a.mId};
    joint.mSides[1] = {definition.mFrames[1], definition.mAnchors[1], b.mId};
    return joint;
}

static bool CreateJoints(Ragdoll &ragdoll, const RagdollDefinition &definition)
{
    const u32 count = ragdoll.mBodies.GetCount();
    for (const RagdollJointDef &joint : definition.mJoints)
    {
        const auto [first, second] = joint.mBodies;
        if (first < count && second < count && first != second &&
            !ragdoll.mJoints.GrowAndAppend(MakeJoint(joint, *ragdoll.mBodies[first], *ragdoll.mBodies[second])))
        {
            return false;
        }
    }
    return true;
}

i32 CreateRagdoll(const RagdollDefinition &definition, Span<const BodyPlace> bones)
{
    const i32 index = bones.mCount == definition.mBones.GetCount() ? sRagdolls.AcquirePoolIndex() : kNoIndex;
    Ragdoll *ragdoll = FindRagdoll(index);
    if (ragdoll && CreateBodies(*ragdoll, definition, bones) && AttachBones(*ragdoll, definition, bones) &&
        CreateJoints(*ragdoll, definition))
    {
        return index;
    }
    ReleaseRagdoll(index);
    return kNoIndex;
}

static void DestroyBodies(Ragdoll &ragdoll)
{
    for (const PhysicsBody *body : ragdoll.mBodies)
    {
        DestroyBodyById(body->mId);
    }
    ragdoll.mBodies.TruncateArray(0);
}

void ReleaseRagdoll(i32 index)
{
    if (Ragdoll *ragdoll = FindRagdoll(index))
    {
        DestroyBodies(*ragdoll);
        sRagdolls.FreePoolIndex(index);
    }
}

void DestroyAllRagdolls()
{
    for (const auto item : sRagdolls)
    {
        DestroyBodies(item.mRecord);
    }
    sRagdolls.FreePoolBlocks();
}

Ragdoll *FindRagdoll(i32 index)
{
    return sRagdolls.GetPoolItem(index);
}

u32 CountMovingRagdolls()
{
    u32 count = 0;
    for (const auto item : sRagdolls)
    {
        count += !item.mRecord.mIsAtRest;
    }
    return count;
}

// Where it is.

void GetRagdollPose(const Ragdoll &ragdoll, Span<BodyPlace> outBones)
{
    for (u32 i = 0; i < std::min(ragdoll.mBones.GetCount(), outBones.mCount); ++i)
    {
        const Ragdoll::Bone &bone = ragdoll.mBones[i];
        const DrawnCentre body = GetDrawnCentre(*ragdoll.mBodies[bone.mBody]);
        outBones[i] = {body.mPosition + ToWorld(body.mRotation, bone.mPosition),
                       StoreMatrix3Transposed(RowsToWorld(body.mRotation, bone.mRotation))};
    }
}

/// Returns the place of the first body's own bone, as the pose defines it.
static BodyPlace GetRoot(const Ragdoll &ragdoll)
{
    const DrawnCentre body = GetDrawnCentre(*ragdoll.mBodies[0]);
    const Ragdoll::Bone *bone = std::find_if(
        ragdoll.mBones.begin(), ragdoll.mBones.end(), [](const Ragdoll::Bone &other) { return other.mBody == 0; });
    return {body.mPosition,
            StoreMatrix3Transposed(bone != ragdoll.mBones.end() ? RowsToWorld(body.mRotation, bone->mRotation)
                                                                : body.mRotation)};
}

Vector3 GetRagdollRootPosition(const Ragdoll &ragdoll)
{
    return GetRoot(ragdoll).mPosition;
}

Matrix3 GetRagdollRootRotation(const Ragdoll &ragdoll)
{
    return GetRoot(ragdoll).mOrientation;
}

Bounds GetRagdollBounds(const Ragdoll &ragdoll)
{
    Bounds bounds;
    for (const PhysicsBody *body : ragdoll.mBodies)
    {
        bounds.IncludeBounds(body->mBounds);
    }
    return bounds;
}

u32 GetRagdollBodyCount(const Ragdoll &ragdoll)
{
    return ragdoll.mBodies.GetCount();
}

BodyPlace GetRagdollBodyPlace(const Ragdoll &ragdoll, u32 body)
{
    return {ragdoll.mBodies[body]->mPosition, StoreMatrix3Transposed(ragdoll.mBodies[body]->mRotation)};
}

bool PlaceRagdollBodies(Ragdoll &ragdoll, Span<const BodyPlace> places, bool isAtRest)
{
    if (places.mCount != ragdoll.mBodies.GetCount())
    {
        return false;
    }
    WakeRagdoll(ragdoll);
    for (u32 i = 0; i < places.mCount; ++i)
    {
        PhysicsBody &body = *ragdoll.mBodies[i];
        body.mPosition = places[i].mPosition;
        body.mRotation = TransposeMatrix3ToRows(places[i].mOrientation);
        OrthonormaliseRows(body.mRotation);
        StopBody(body);
        UpdateWorldInertia(body);
        ComputeBodyBounds(body);
    }
    if (isAtRest)
    {
        FreezeRagdoll(ragdoll);
    }
    return true;
}

f32 GetRagdollAge(const Ragdoll &ragdoll)
{
    return ragdoll.mAge;
}

// Rest.

bool IsRagdollAtRest(const Ragdoll &ragdoll)
{
    return ragdoll.mIsAtRest;
}

bool IsRagdollCarried(const Ragdoll &ragdoll)
{
    return FindCarrierTracker(*ragdoll.mBodies[0]) != nullptr;
}

void StartRagdollOnCarrier(Ragdoll &ragdoll, const PhysicsComponent &carrier)
{
    const PhysicsBody &bed = *carrier.GetBody();
    if (!bed.mIsCarrier)
    {
        return;
    }
    const Vector3 ahead = GetDrawnCentre(bed).mPosition - bed.mTracker.mPosition; // see GetRideAhead
    ragdoll.mCarrier = bed.mId;
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        body->mCarrier = ragdoll.mCarrier;
        body->mPosition = body->mPreviousPosition = body->mPosition - ahead;
        ComputeBodyBounds(*body);
    }
}

void FreezeRagdoll(Ragdoll &ragdoll)
{
    ragdoll.mIsAtRest = true;
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        PutBodyToSleep(*body);
    }
    for (DynamicArray<Joint> *joints : {&ragdoll.mJoints, &ragdoll.mPins})
    {
        std::for_each(joints->begin(), joints->end(), [](Joint &joint) { joint.ForgetImpulses(); });
    }
}

void WakeRagdoll(Ragdoll &ragdoll)
{
    ragdoll.mIsAtRest = false;
    ragdoll.mStillTime = ragdoll.mContactTime = 0;
    std::fill(ragdoll.mDrifts.begin(), ragdoll.mDrifts.end(), Vector3());
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        WakePhysicsBody(*body);
    }
}

/// Judges by how far the bodies have moved, not by their speed, because a limb that is wedged in a heap may tremble for
/// long. The longer a ragdoll has lain, the more movement is ignored, such as a foot that still sinks a little.
static void UpdateRagdollRest(Ragdoll &ragdoll)
{
    constexpr f32 kStillAtFirst = 0.07f, kMoreEachSecond = 0.05f; // metres in kTimeToRest
    const f32 still = kStillAtFirst + kMoreEachSecond * std::max(ragdoll.mContactTime - kCalmFrom, 0.0f);
    const f32 dilation = gPhysicsWorld.mDilation;
    f32 farthest = 0;
    bool isInContact = false;
    for (u32 i = 0; i < ragdoll.mBodies.GetCount(); ++i)
    {
        const PhysicsBody &body = *ragdoll.mBodies[i];
        ragdoll.mDrifts[i] += body.mPosition - body.mPreviousPosition;
        farthest = std::max(farthest, Length3(ragdoll.mDrifts[i]));
        isInContact |= body.Has(BodyInContact);
    }
    ragdoll.mStillTime += kPhysicsStep * dilation;
    if (farthest >= still)
    {
        ragdoll.mStillTime = 0;
        std::fill(ragdoll.mDrifts.begin(), ragdoll.mDrifts.end(), Vector3());
    }
    ragdoll.mContactTime = isInContact ? ragdoll.mContactTime + kPhysicsStep : 0;
    if (gPhysicsWorld.mAllowsSleep && (ragdoll.mStillTime > kTimeToRest || ragdoll.mContactTime > kMostContact))
    {
        return FreezeRagdoll(ragdoll);
    }
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        constexpr f32 kSlow = 0.005f; // what moves no faster wakes nobody
        const bool isSlow = Length3(body->mPosition - body->mPreviousPosition) < kSlow * dilation;
        body->mFlags = isSlow ? body->mFlags | BodyStill : body->mFlags & ~BodyStill;
        body->mStillTime = ragdoll.mStillTime;
    }
}

// In each step.

/// Those that are awake ride as other free bodies do.
static void RideAsleep(Ragdoll &ragdoll)
{
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        RideCarrier(*body);
        body->mCarrier = ragdoll.mCarrier; // nothing renews it while it sleeps
        StopBody(*body);
        UpdateWorldInertia(*body);
        ComputeBodyBounds(*body);
    }
}

/// Returns how far a carrier moves in a step.
static Vector3 GetCarrierVelocity(BodyId id)
{
    const PhysicsBody *carrier = FindPhysicsBodyById(id);
    if (!carrier || !carrier->mIsCarrier)
    {
        return {};
    }
    const Vector3 way = carrier->mTracker.mPosition - carrier->mTracker.mPreviousPosition;
    return carrier->mKind == BodyKind::FrameMoved
               ? carrier->mLinearVelocity
               : way * (kPhysicsStep / (gPhysicsWorld.mFrameSeconds * gPhysicsWorld.mDilation));
}

/// The velocities of its bodies are relative to its carrier.
static void ChangeRagdollCarrier(Ragdoll &ragdoll, BodyId carrier)
{
    const Vector3 change = GetCarrierVelocity(ragdoll.mCarrier) - GetCarrierVelocity(carrier);
    ragdoll.mCarrier = carrier;
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        body->mLinearVelocity += change;
    }
}

void UpdateRagdollCarriers()
{
    constexpr f32 kLongestHop = 0.5f; // seconds
    const auto rides = [](const PhysicsBody *body) { return FindCarrierTracker(*body) != nullptr; };
    for (const auto item : sRagdolls)
    {
        Ragdoll &ragdoll = item.mRecord;
        PhysicsBody *const *rider = std::find_if(ragdoll.mBodies.begin(), ragdoll.mBodies.end(), rides);
        ragdoll.mHopTime += kPhysicsStep * f32(gPhysicsWorld.mSubSteps);
        ragdoll.mHopTime = rider != ragdoll.mBodies.end() ? 0 : ragdoll.mHopTime;
        const BodyId carrier = rider != ragdoll.mBodies.end()   ? (*rider)->mCarrier
                               : ragdoll.mHopTime > kLongestHop ? kNoBody
                                                                : ragdoll.mCarrier;
        if (carrier != ragdoll.mCarrier)
        {
            ChangeRagdollCarrier(ragdoll, carrier);
        }
        for (PhysicsBody *body : ragdoll.mBodies)
        {
            body->mCarrier = ragdoll.mCarrier;
        }
    }
}

/// Slows a part of a ragdoll, so that it neither rolls on like a ball nor dangles for ever. calm: 0 to 1.
static void BrakeBody(PhysicsBody &body, f32 calm)
{
    // Gravity is still to come, and what lies is held against it. Braked without it, that would sink and creep.
    const Vector3 gravity = GetStepGravity(body);
    body.mLinearVelocity = (1 - calm) * (body.mLinearVelocity + gravity) - gravity;
    body.mAngularVelocity *= 1 - calm;
    if (const f32 spin = Length3(body.mAngularVelocity); body.Has(BodyInContact) && spin > 0)
    {
        constexpr f32 kRolling = 0.02f, kRollingPart = 0.1f; // radians per step, taken in each
        body.mAngularVelocity *= (1 - kRollingPart) * std::max(spin - kRolling, 0.0f) / spin;
    }
}

void StepRagdolls()
{
    for (const auto item : sRagdolls)
    {
        Ragdoll &ragdoll = item.mRecord;
        ragdoll.mAge += kPhysicsStep;
        const auto isAwake = [](const PhysicsBody *body) { return !body->Has(BodyAsleep); };
        if (ragdoll.mIsAtRest && std::any_of(ragdoll.mBodies.begin(), ragdoll.mBodies.end(), isAwake))
        {
            // Something has touched one of them. Most of a heap only feels it, and soon lies as before.
            constexpr f32 kMostKept = 2.5f; // seconds
            const f32 contactTime = std::min(ragdoll.mContactTime, kMostKept);
            WakeRagdoll(ragdoll);
            ragdoll.mContactTime = contactTime;
            ragdoll.mStillTime = kTimeToRest / 2;
        }
        if (!ragdoll.mIsAtRest)
        {
            UpdateRagdollRest(ragdoll);
        }
        if (ragdoll.mIsAtRest)
        {
            if (gPhysicsWorld.mIsFirstSubStep && IsRagdollCarried(ragdoll))
            {
                RideAsleep(ragdoll);
            }
            continue;
        }
        const f32 calm = ClampToUnit((ragdoll.mContactTime - kCalmFrom) / (kMostContact - kCalmFrom));
        for (PhysicsBody *body : ragdoll.mBodies)
        {
            BrakeBody(*body, calm);
        }
    }
}

void LinkRagdolls(IslandSet &islands)
{
    const auto isUndisturbed = [](const PhysicsBody *body) { return body->Has(BodyUndisturbed); };
    for (const auto item : sRagdolls)
    {
        Ragdoll &ragdoll = item.mRecord;
        if (ragdoll.mIsAtRest && ragdoll.mPins.IsEmpty() && std::ranges::all_of(ragdoll.mBodies, isUndisturbed))
        {
            continue;
        }
        const auto link = ragdoll.mIsAtRest ? &IslandSet::LinkSleepingJoint : &IslandSet::LinkJointToIsland;
        for (DynamicArray<Joint> *joints : {&ragdoll.mJoints, &ragdoll.mPins})
        {
            for (Joint &joint : *joints)
            {
                PhysicsBody *a = FindPhysicsBodyById(joint.mSides[0].mBody);
                (islands.*link)({a, FindPhysicsBodyById(joint.mSides[1].mBody), &joint});
            }
        }
    }
}

bool RagdollIgnoresBody(const PhysicsBody &bone, const PhysicsBody &other)
{
    const Ragdoll &ragdoll = *bone.mRagdoll;
    if (other.mRagdoll)
    {
        return other.mRagdoll == &ragdoll || ragdoll.Has(RagdollPassesRagdolls) ||
               other.mRagdoll->Has(RagdollPassesRagdolls);
    }
    constexpr u32 kFlags[] = {RagdollPassesFixed,
                              RagdollPassesActive | RagdollPassesFrameMoved,
                              RagdollPassesActive,
                              RagdollPassesOwnerMoved};
    return ragdoll.Has(kFlags[u32(other.mKind)]);
}

// Events.

void RecordStrongestImpact(Ragdoll &ragdoll, const CollisionEvent &contact)
{
    const auto getSpeed = [](const CollisionEvent &event) { return -Dot3(event.mVelocity, event.mNormal); };
    if (ragdoll.Has(RagdollReportsContacts) && getSpeed(contact) > getSpeed(ragdoll.mHardestContact))
    {
        ragdoll.mHardestContact = contact;
    }
}

void ReportRagdollImpacts()
{
    for (const auto item : sRagdolls)
    {
        Ragdoll &ragdoll = item.mRecord;
        CollisionEvent hardest = std::exchange(ragdoll.mHardestContact, {});
        f32 speed = -Dot3(hardest.mVelocity, hardest.mNormal);
        for (const PhysicsBody *body : ragdoll.mBodies)
        {
            const StaticImpact &hit = body->mImpact;
            if (body->Has(BodyHasImpact) && hit.GetSpeed() > speed)
            {
                speed = hit.GetSpeed();
                hardest = {hit.mPoint,
                           hit.mVelocity,
                           hit.mNormal,
                           ragdoll.mEntity,
                           body->mId,
                           kNoEntity,
                           kNoBody,
                           hit.mSurface};
            }
        }
        if (speed > 0)
        {
            QueueCollisionEvent(hardest);
        }
    }
}

// Changes by game code

void ApplyRagdollImpulse(Ragdoll &ragdoll, const Vector3 &velocity)
{
    WakeRagdoll(ragdoll);
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        body->mLinearVelocity += kPhysicsStep * velocity;
    }
}

void SetRagdollMotion(Ragdoll &ragdoll, const RagdollDefinition &definition, Span<const BodyPlace> before,
                      Span<const BodyPlace> now, f32 seconds)
{
    WakeRagdoll(ragdoll);
    const f32 share = kPhysicsStep / seconds;
    for (u32 i = 0; i < ragdoll.mBodies.GetCount(); ++i)
    {
        const RagdollBodyDef &body = definition.mBodies[i];
        const BodyPlace &from = before[body.mBone], &to = now[body.mBone];
        const auto getCentre = [&](const BodyPlace &bone)
        { return bone.mPosition + ToWorld(bone.mOrientation, body.mCentre); };
        const Quaternion turn =
            QuaternionFromMatrix3(to.mOrientation) * ConjugateQuaternion(QuaternionFromMatrix3(from.mOrientation));
        ragdoll.mBodies[i]->mLinearVelocity = share * (getCentre(to) - getCentre(from));
        ragdoll.mBodies[i]->mAngularVelocity = (turn.w < 0 ? -2 : 2) * share * Vector3{turn.x, turn.y, turn.z};
    }
}

u32 FindNearestBone(const Ragdoll &ragdoll, const Vector3 &point)
{
    u32 nearest = 0;
    f32 least = 1e30f;
    for (u32 i = 0; i < ragdoll.mBodies.GetCount(); ++i)
    {
        const Vector3 way = ragdoll.mBodies[i]->mPosition - point;
        if (const f32 square = Dot3(way, way); square < least)
        {
            least = square;
            nearest = i;
        }
    }
    return nearest;
}

void ApplyRagdollImpulseAtPoint(Ragdoll &ragdoll, const Vector3 &point, const Vector3 &impulse)
{
    WakeRagdoll(ragdoll);
    PhysicsBody &body = *ragdoll.mBodies[FindNearestBone(ragdoll, point)];
    ApplyImpulseAtArm(body, point - body.mPosition, kPhysicsStep * impulse);
}

void HitRagdoll(Ragdoll &ragdoll, const Vector3 &point, const Vector3 &impulse)
{
    f32 mass = 0;
    for (const PhysicsBody *body : ragdoll.mBodies)
    {
        mass += body->mInverseMass > 0 ? 1 / body->mInverseMass : 0;
    }
    const f32 toAll = mass > 0 ? gRagdollImpulseToAllFraction : 0;
    ApplyRagdollImpulseAtPoint(ragdoll, point, (1 - toAll) * impulse);
    if (toAll > 0)
    {
        ApplyRagdollImpulse(ragdoll, toAll / mass * impulse);
    }
}

void SetRagdollFlag(Ragdoll &ragdoll, RagdollFlag flag, bool isSet)
{
    ragdoll.mFlags = isSet ? ragdoll.mFlags | flag : ragdoll.mFlags & ~flag;
    const u32 reports = (ragdoll.Has(RagdollReportsImpacts | RagdollReportsContacts) ? BodyReportsImpacts : 0u) |
                        (ragdoll.Has(RagdollReportsContacts) ? BodyReportsContacts : 0u);
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        body->mFlags = (body->mFlags & ~(BodyReportsImpacts | BodyReportsContacts)) | reports;
    }
}

void SetRagdollEntity(Ragdoll &ragdoll, EntityId entity)
{
    ragdoll.mEntity = entity;
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        body->mOwner = entity;
    }
}

void SetRagdollFilters(Ragdoll &ragdoll, u32 category, u32 mask)
{
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        body->mCategory = category;
        body->mMask = mask;
    }
}

void SetRagdollCollisionCategory(Ragdoll &ragdoll, u16 excludeMask)
{
    for (PhysicsBody *body : ragdoll.mBodies)
    {
        SetCacheSurfaceMask(body->mTriangleCache, excludeMask);
    }
}

Joint *PinRagdollBone(Ragdoll &ragdoll, u32 index, const Vector3 &place)
{
    const PhysicsBody *body = index < ragdoll.mBodies.GetCount() ? ragdoll.mBodies[index] : nullptr;
    Joint pin{.mKind = JointKind::OneBody, .mIsActive = true};
    if (body)
    {
        pin.mSides[0] = {
            RowsToLocal(body->mRotation, {}), ToLocal(body->mRotation, place - body->mPosition), body->mId};
        pin.mSides[1].mAnchor = place;
        WakeRagdoll(ragdoll);
    }
    return body && ragdoll.mPins.GrowAndAppend(pin) ? &ragdoll.mPins[ragdoll.mPins.GetCount() - 1] : nullptr;
}

void UnpinRagdoll(Ragdoll &ragdoll)
{
    ragdoll.mPins.TruncateArray(0);
    WakeRagdoll(ragdoll);
}

// Stored poses.

void ComputeRagdollBoneFrames(const RagdollDefinition &definition, Span<const StoredBonePose> pose, bool isAbsolute,
                              const Vector3 &rootOffset, const BodyPlace &root, Span<BodyPlace> outBones)
{
    const u32 count = pose.IsEmpty() ? 0 : std::min(definition.mBones.GetCount(), outBones.mCount);
    for (u32 i = 0; i < count; ++i)
    {
        const StoredBonePose &stored = pose[i < pose.mCount ? i : 0];
        const Matrix3 rotation = MatrixFromQuaternion(stored.mRotation);
        const u32 parent = definition.mBones[i].mParent;
        const BodyPlace &base = parent < i ? outBones[parent] : root;
        const Vector3 offset = parent < i ? Vector3() : rootOffset;
        outBones[i] = isAbsolute ? BodyPlace{stored.mPosition, rotation}
                                 : BodyPlace{base.mPosition + ToWorld(base.mOrientation, stored.mPosition + offset),
                                             base.mOrientation * rotation};
    }
}

Quaternion QuaternionFromBodyRotation(const AxisRows &rotation)
{
    return QuaternionFromMatrix3(StoreMatrix3Transposed(rotation));
}
}
