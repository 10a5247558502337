#pragma once

// The entities' access to the physics world: a component with a body. This is the only header about bodies that other
// subsystems include.
//
//     mBody = CreatePhysicsComponent(BodyKind::Free);
//     mBody->SetPhysicsComponentShapeFromBox(&shape);
//     mBody->SetPhysicsBodyPosition(position);
//     ...
//     DestroyPhysicsBody(mBody);
//
// Metres, seconds, kilograms; +y is down. Main thread, between the steps of the world.

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"
#include "physics/body_id.h"
#include "physics/collision/collision_shape.h"

namespace Kovra
{
struct PhysicsBody;

/// Flags of a body that its owner sets. The world has more of its own.
enum PhysicsBodyFlag : u32
{
    BodyTurnsWithGround = 0x100,   // a frame-moved body settles on what it stands on
    BodyDeflectsLanding = 0x800,   // pushes aside whatever lands on it
    BodyKeepsPartners = 0x8000,    // see GetContactPartners
    BodyKeepsSurfaces = 0x10000,   // see GetSurfacesHit
    BodyReportsContacts = 0x20000, // with other bodies, as collision events
    BodyReportsImpacts = 0x40000,  // on the static world
    BodyPassesOwnerMoved = 0x800000,
    BodyPassesOthers = 0x1000000, // and isn't found by queries
    BodyLiesOnOthers = 0x400000,  // a free one that passes others, but lies on free ones and on vehicles
    BodyHasGravity = 0x40000000,
};

/// Which turns of a body are allowed.
enum class BodyTurns : u32
{
    All,
    None,    // it stays along the world's axes
    Upright, // about the vertical only
    Slight,  // up to some 22 degrees from the world's axes
};

struct ContactPartner
{
    BodyId mBody;
    EntityId mEntity;
};

struct BodyPlace
{
    Vector3 mPosition;
    Matrix3 mOrientation;
};

/// The state of a body that is saved and sent. Velocities are per second, and zero unless it is free and awake.
struct BodyStateRecord
{
    Vector3 mPosition;
    Quaternion mOrientation;
    Vector3 mLinearVelocity, mAngularVelocity;
};

class PhysicsComponent
{
public:
    i32 GetIndex() const { return mIndex; }
    BodyKind GetKind() const;
    BodyId GetBodyId() const;
    PhysicsBody *GetBody() const { return mBody; }

    /// Changes the kind and stops the body.
    void SetPhysicsComponentMode(BodyKind kind);

    // Its place. The position is that of the owner; the centre of mass may lie elsewhere.
    Vector3 GetPhysicsBodyPosition() const;
    Vector3 GetPhysicsBodyCentre() const;
    Matrix3 GetPhysicsBodyOrientation() const;
    Bounds GetPhysicsBodyBounds() const;
    /// Puts the body there, regardless of obstacles on the way.
    void SetPhysicsBodyPosition(const Vector3 &position);
    void SetPhysicsBodyOrientation(const Matrix3 &orientation);
    /// Returns where to draw the body: between the last two steps, according to the frame's time. Frames make one or
    /// two steps in turn, so a body drawn at its own place would stutter.
    BodyPlace GetDrawnPlace() const;
    BodyStateRecord FillBodyStateRecord() const;

    // Its motion: metres and radians per second.
    Vector3 GetPhysicsBodyVelocity() const;
    void SetPhysicsComponentVelocities(const Vector3 &linear, const Vector3 &angular);
    void GetPhysicsComponentVelocities(Vector3 &outLinear, Vector3 &outAngular) const;
    void ClearPhysicsBodyMotion();
    void ClearPhysicsBodyAngularMotion();
    /// Applies an impulse, or a change of velocity regardless of the body's mass. Only free and frame-moved bodies take
    /// it.
    void AddPhysicsBodyMotion(const Vector3 &motion, bool isVelocityChange);
    void ApplyImpulseAtPoint(const Vector3 &impulse, const Vector3 &point, bool isVelocityChange);
    /// The velocity that the owner of a frame-moved body wants. The world adds gravity, and stops the fall when the
    /// body lands.
    Vector3 GetFrameVelocity() const;
    void SetFrameVelocity(const Vector3 &velocity);
    bool HasLanded() const; // in the last frame
    /// For a body with BodyTurnsWithGround that was just placed: makes it tip ten times as fast until it lies on the
    /// ground.
    void SettleFast();
    void WakeComponentBody();
    bool IsPhysicsBodyAtRest() const;

    // Whether it takes part.
    void SetPhysicsBodyInactive(bool isInactive);
    bool IsPhysicsBodyInactive() const;
    void SetPhysicsBodyFlag(PhysicsBodyFlag flag, bool isSet);

    // Its owner and its collision filters.
    void SetPhysicsBodyOwner(EntityId owner);
    /// Makes the two bodies never touch. kNoBody ends that.
    void SetPhysicsBodyLink(BodyId other);
    /// Two bodies touch when each one's category meets the other's mask.
    void SetPhysicsBodyCollisionCategory(u32 category);
    void SetPhysicsBodyCollisionMask(u32 mask);
    u32 GetPhysicsBodyCollisionCategory() const;
    /// The body ignores static surfaces with one of these flags.
    void SetPhysicsBodyFilterWord(u16 excludeMask);
    u16 GetPhysicsBodyFilterWord() const;
    /// A frame-moved body also passes through static surfaces and bodies with one of these flags.
    void SetPhysicsBodySurfaceMask(u16 mask);
    /// Bodies that it touched in the last frame. Only with BodyKeepsPartners.
    Span<const ContactPartner> GetContactPartners() const;
    /// Materials of the static world that it touched in the last frame. Only with BodyKeepsSurfaces.
    Span<const NameHash> GetSurfacesHit() const;

    // Its shape and material.
    /// Sets the shape. The caller keeps the ownership, and must keep the shape while the body uses it. Setting the same
    /// one again changes nothing.
    void SetPhysicsComponentShapeFromBox(const EntityCollisionShape *shape);
    const EntityCollisionShape *GetPhysicsComponentShape() const { return mShape; }
    void SetPhysicsBodyShapeKind(BodyShapeKind kind);
    BodyShapeKind GetPhysicsBodyShapeKind() const;
    void SetPhysicsBodyContactMode(BodyTurns turns);
    void SetPhysicsBodyInverseMass(f32 inverseMass);
    f32 GetPhysicsBodyInverseMass() const;
    void SetGravityFactor(f32 factor);
    f32 GetGravityFactor() const;
    /// Sets the direction in which it falls. Zero: that of the world.
    void SetOwnGravity(const Vector3 &direction);
    Vector3 GetGravityDirection() const;
    void SetRestitution(f32 restitution); // 0 to 1: how much of its speed it keeps when it bounces
    f32 GetRestitution() const;
    void SetFriction(f32 friction); // from 0 on
    f32 GetFriction() const;
    /// The part of its speed that a body loses in each step of the world, 0 to 1.
    void SetBodyLinearDamping(f32 damping);
    f32 GetLinearDamping() const;
    void SetBodyAngularDamping(f32 damping);
    f32 GetAngularDamping() const;

    /// Makes the body a carrier: bodies that stand on it move and turn with it.
    void SetPhysicsBodyPoseTracking(bool isCarrier);

private:
    friend PhysicsComponent *CreatePhysicsComponent(BodyKind kind);

    i32 mIndex = -1;
    PhysicsBody *mBody = nullptr;
    const EntityCollisionShape *mShape = nullptr;
};

/// Returns null for an unknown kind or if out of memory. The body stands at the origin and has no shape yet; a free one
/// sleeps.
[[nodiscard]] PhysicsComponent *CreatePhysicsComponent(BodyKind kind);
/// Destroys the component and its body. Ignores null.
void DestroyPhysicsBody(PhysicsComponent *component);
/// For the reset of the world.
void DestroyAllPhysicsComponents();
/// Returns null if there is none.
PhysicsComponent *FindPhysicsComponent(i32 index);

/// Returns the entity that owns a body, or kNoEntity.
EntityId FindBodyOwner(BodyId body);
/// Returns a body that the entity owns, or kNoBody. Slow.
BodyId FindOwnedBody(EntityId owner);
}
