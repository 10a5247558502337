#include "physics/physics_component.h"

#include "core/maths/scalar.h"
#include "core/memory/index_pool.h"
#include "physics/physics_world.h"

namespace Kovra
{
static IndexPool<PhysicsComponent> sComponents(256);

PhysicsComponent *CreatePhysicsComponent(BodyKind kind)
{
    const i32 index = kind <= BodyKind::OwnerMoved ? sComponents.AcquirePoolIndex() : kNoIndex;
    PhysicsComponent *component = sComponents.GetPoolItem(index);
    PhysicsBody *body = component ? CreateBody(kind) : nullptr;
    if (!body)
    {
        sComponents.FreePoolIndex(index);
        return nullptr;
    }
    if (kind == BodyKind::FrameMoved)
    {
        body->mTurns = BodyTurns::None;
        body->mFriction = 0;
    }
    component->mIndex = index;
    component->mBody = body;
    return component;
}

void DestroyPhysicsBody(PhysicsComponent *component)
{
    if (component)
    {
        DestroyBodyById(component->GetBodyId());
        sComponents.FreePoolIndex(component->GetIndex());
    }
}

void DestroyAllPhysicsComponents()
{
    sComponents.FreePoolBlocks();
    DestroyAllBodies();
}

PhysicsComponent *FindPhysicsComponent(i32 index)
{
    return sComponents.GetPoolItem(index);
}

EntityId FindBodyOwner(BodyId id)
{
    const PhysicsBody *body = FindPhysicsBodyById(id);
    return body ? body->mOwner : kNoEntity;
}

BodyId FindOwnedBody(EntityId owner)
{
    const PhysicsBody *body = FindBodyOfOwner(owner);
    return body ? body->mId : kNoBody;
}

BodyKind PhysicsComponent::GetKind() const
{
    return mBody->mKind;
}

BodyId PhysicsComponent::GetBodyId() const
{
    return mBody->mId;
}

void PhysicsComponent::SetPhysicsComponentMode(BodyKind kind)
{
    if (kind <= BodyKind::OwnerMoved)
    {
        SetBodyKind(*mBody, kind);
    }
}

Vector3 PhysicsComponent::GetPhysicsBodyPosition() const
{
    return mBody->GetShapeOrigin();
}

Vector3 PhysicsComponent::GetPhysicsBodyCentre() const
{
    return mBody->mPosition;
}

Matrix3 PhysicsComponent::GetPhysicsBodyOrientation() const
{
    return StoreMatrix3Transposed(mBody->mRotation);
}

Bounds PhysicsComponent::GetPhysicsBodyBounds() const
{
    return mBody->mBounds;
}

void PhysicsComponent::SetPhysicsBodyPosition(const Vector3 &position)
{
    Kovra::SetPhysicsBodyPosition(*mBody, position);
}

void PhysicsComponent::SetPhysicsBodyOrientation(const Matrix3 &orientation)
{
    SetBodyRotation(*mBody, TransposeMatrix3ToRows(orientation), TurnAbout::ShapeOrigin);
}

BodyPlace PhysicsComponent::GetDrawnPlace() const
{
    const DrawnCentre centre = GetDrawnCentre(*mBody);
    return {centre.mPosition - ToWorld(centre.mRotation, mBody->mShape.mCentre),
            StoreMatrix3Transposed(centre.mRotation)};
}

BodyStateRecord PhysicsComponent::FillBodyStateRecord() const
{
    BodyStateRecord state{GetPhysicsBodyPosition(), QuaternionFromMatrix3(GetPhysicsBodyOrientation()), {}, {}};
    if (GetKind() == BodyKind::Free && !IsPhysicsBodyAtRest())
    {
        GetPhysicsComponentVelocities(state.mLinearVelocity, state.mAngularVelocity);
    }
    return state;
}

Vector3 PhysicsComponent::GetPhysicsBodyVelocity() const
{
    return mBody->mLinearVelocity / kPhysicsStep;
}

void PhysicsComponent::SetPhysicsComponentVelocities(const Vector3 &linear, const Vector3 &angular)
{
    mBody->mLinearVelocity = linear * kPhysicsStep;
    mBody->mAngularVelocity = angular * kPhysicsStep;
    WakePhysicsBody(*mBody);
}

void PhysicsComponent::GetPhysicsComponentVelocities(Vector3 &outLinear, Vector3 &outAngular) const
{
    outLinear = GetPhysicsBodyVelocity();
    outAngular = mBody->mAngularVelocity / kPhysicsStep;
}

void PhysicsComponent::ClearPhysicsBodyMotion()
{
    mBody->mLinearVelocity = mBody->mAngularVelocity = mBody->mFrameVelocity = {};
}

void PhysicsComponent::ClearPhysicsBodyAngularMotion()
{
    mBody->mAngularVelocity = {};
}

void PhysicsComponent::AddPhysicsBodyMotion(const Vector3 &motion, bool isVelocityChange)
{
    const Vector3 change = isVelocityChange ? motion : motion * mBody->mInverseMass;
    if (mBody->mKind == BodyKind::FrameMoved)
    {
        mBody->mFrameVelocity += change;
    }
    else if (mBody->mKind == BodyKind::Free)
    {
        mBody->mLinearVelocity += change * kPhysicsStep;
        WakePhysicsBody(*mBody);
    }
}

void PhysicsComponent::ApplyImpulseAtPoint(const Vector3 &impulse, const Vector3 &point, bool isVelocityChange)
{
    if (mBody->IsMovable())
    {
        if (mBody->mKind == BodyKind::FrameMoved)
        {
            AddPhysicsBodyMotion(impulse, isVelocityChange); // the rest turns it, if it may turn
        }
        const auto apply = isVelocityChange ? ApplyVelocityChangeAtPoint : ApplyImpulseAtArm;
        apply(*mBody, point - mBody->mPosition, impulse * kPhysicsStep);
        WakePhysicsBody(*mBody);
    }
}

Vector3 PhysicsComponent::GetFrameVelocity() const
{
    return mBody->mFrameVelocity;
}

void PhysicsComponent::SetFrameVelocity(const Vector3 &velocity)
{
    mBody->mFrameVelocity = velocity;
}

bool PhysicsComponent::HasLanded() const
{
    return mBody->Has(BodyLanded);
}

void PhysicsComponent::SettleFast()
{
    mBody->mSettlesFast = true;
}

void PhysicsComponent::WakeComponentBody()
{
    WakePhysicsBody(*mBody);
}

bool PhysicsComponent::IsPhysicsBodyAtRest() const
{
    return mBody->Has(BodyAsleep);
}

void PhysicsComponent::SetPhysicsBodyInactive(bool isInactive)
{
    SetBodyDisabled(*mBody, isInactive);
}

bool PhysicsComponent::IsPhysicsBodyInactive() const
{
    return mBody->Has(BodyDisabled);
}

void PhysicsComponent::SetPhysicsBodyFlag(PhysicsBodyFlag flag, bool isSet)
{
    mBody->mFlags = isSet ? mBody->mFlags | flag : mBody->mFlags & ~flag;
    MarkBodyGridDirty(*mBody);
}

void PhysicsComponent::SetPhysicsBodyOwner(EntityId owner)
{
    mBody->mOwner = owner;
}

void PhysicsComponent::SetPhysicsBodyLink(BodyId other)
{
    mBody->mNeverCollides = other;
}

void PhysicsComponent::SetPhysicsBodyCollisionCategory(u32 category)
{
    mBody->mCategory = category;
}

void PhysicsComponent::SetPhysicsBodyCollisionMask(u32 mask)
{
    mBody->mMask = mask;
}

u32 PhysicsComponent::GetPhysicsBodyCollisionCategory() const
{
    return mBody->mCategory;
}

void PhysicsComponent::SetPhysicsBodyFilterWord(u16 excludeMask)
{
    SetCacheSurfaceMask(mBody->mTriangleCache, excludeMask);
}

u16 PhysicsComponent::GetPhysicsBodyFilterWord() const
{
    return mBody->mTriangleCache.mExcludeMask;
}

void PhysicsComponent::SetPhysicsBodySurfaceMask(u16 mask)
{
    mBody->mSurfaceMask = mask;
}

Span<const ContactPartner> PhysicsComponent::GetContactPartners() const
{
    return mBody->mPartners;
}

Span<const NameHash> PhysicsComponent::GetSurfacesHit() const
{
    return mBody->mSurfacesHit;
}

void PhysicsComponent::SetPhysicsComponentShapeFromBox(const EntityCollisionShape *shape)
{
    if (shape != mShape)
    {
        mShape = shape;
        SetBodyShape(*mBody, shape);
    }
}

void PhysicsComponent::SetPhysicsBodyShapeKind(BodyShapeKind kind)
{
    mBody->mShapeKind = kind <= BodyShapeKind::Mesh ? kind : BodyShapeKind::Box;
    ComputeInverseInertia(*mBody);
    ComputeBodyBounds(*mBody);
    MarkBodyGridDirty(*mBody);
}

BodyShapeKind PhysicsComponent::GetPhysicsBodyShapeKind() const
{
    return mBody->mShapeKind;
}

void PhysicsComponent::SetPhysicsBodyContactMode(BodyTurns turns)
{
    mBody->mTurns = turns;
    UpdateWorldInertia(*mBody);
}

void PhysicsComponent::SetPhysicsBodyInverseMass(f32 inverseMass)
{
    mBody->mInverseMass = inverseMass > 0 ? inverseMass : 0;
    ComputeInverseInertia(*mBody);
}

f32 PhysicsComponent::GetPhysicsBodyInverseMass() const
{
    return mBody->mInverseMass;
}

void PhysicsComponent::SetGravityFactor(f32 factor)
{
    mBody->mGravityFactor = factor;
}

f32 PhysicsComponent::GetGravityFactor() const
{
    return mBody->mGravityFactor;
}

void PhysicsComponent::SetOwnGravity(const Vector3 &direction)
{
    mBody->mOwnGravity = Normalised(direction);
    mBody->mFlags = direction == Vector3() ? mBody->mFlags & ~BodyHasOwnGravity : mBody->mFlags | BodyHasOwnGravity;
}

Vector3 PhysicsComponent::GetGravityDirection() const
{
    return mBody->GetGravityDirection();
}

void PhysicsComponent::SetRestitution(f32 restitution)
{
    mBody->mRestitution = ClampToUnit(restitution);
}

f32 PhysicsComponent::GetRestitution() const
{
    return mBody->mRestitution;
}

void PhysicsComponent::SetFriction(f32 friction)
{
    mBody->mFriction = friction > 0 ? friction : 0;
}

f32 PhysicsComponent::GetFriction() const
{
    return mBody->mFriction;
}

void PhysicsComponent::SetBodyLinearDamping(f32 damping)
{
    mBody->mLinearDamping = ClampToUnit(damping);
}

f32 PhysicsComponent::GetLinearDamping() const
{
    return mBody->mLinearDamping;
}

void PhysicsComponent::SetBodyAngularDamping(f32 damping)
{
    mBody->mAngularDamping = ClampToUnit(damping);
}

f32 PhysicsComponent::GetAngularDamping() const
{
    return mBody->mAngularDamping;
}

void PhysicsComponent::SetPhysicsBodyPoseTracking(bool isCarrier)
{
    (isCarrier ? TrackBodyAsCarrier : DetachBodyTracker)(*mBody);
}
}
