#pragma once

// What entities hold of the physics world: a component with a body. This is the only header about bodies that other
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

/// Switches of a body that its owner sets. The world has more of its own.
enum PhysicsBodyFlag : u32
{
    BodyTurnsWithGround = 0x100,   // a frame-moved body settles on what it stands on
    BodyDeflectsLanding = 0x800,   // who lands on it is pushed aside
    BodyKeepsPartners = 0x8000,    // see GetContactPartners
    BodyKeepsSurfaces = 0x10000,   // see GetSurfacesHit
    BodyReportsContacts = 0x20000, // with other bodies, as collision events
    BodyReportsImpacts = 0x40000,  // on the static world
    BodyPassesOwnerMoved = 0x800000,
    BodyPassesOthers = 0x1000000, // and isn't found by queries
    BodyLiesOnOthers = 0x400000,  // a free one that passes others, but comes to rest on free ones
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

/// What is saved and sent of a body. Velocities are per second, and zero unless it is free and awake.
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

    /// Stops the body.
    void SetPhysicsComponentMode(BodyKind kind);

    // Its place. The position is that of the owner; the centre of mass may lie elsewhere.
    Vector3 GetPhysicsBodyPosition() const;
    Vector3 GetPhysicsBodyCentre() const;
    Matrix3 GetPhysicsBodyOrientation() const;
    Bounds GetPhysicsBodyBounds() const;
    /// Sets it there, whatever is in between.
    void SetPhysicsBodyPosition(const Vector3 &position);
    void SetPhysicsBodyOrientation(const Matrix3 &orientation);
    /// Between the last two steps, as the frame's time has it. Frames make one or two steps in turn, and what is drawn
    /// at the body's own place would stutter.
    BodyPlace GetDrawnPlace() const;
    BodyStateRecord FillBodyStateRecord() const;

    // Its motion: metres and radians per second.
    Vector3 GetPhysicsBodyVelocity() const;
    void SetPhysicsComponentVelocities(const Vector3 &linear, const Vector3 &angular);
    void GetPhysicsComponentVelocities(Vector3 &outLinear, Vector3 &outAngular) const;
    void ClearPhysicsBodyMotion();
    void ClearPhysicsBodyAngularMotion();
    /// An impulse, or a change of the velocity whatever the body's mass. Only free and frame-moved bodies take it.
    void AddPhysicsBodyMotion(const Vector3 &motion, bool isVelocityChange);
    void ApplyImpulseAtPoint(const Vector3 &impulse, const Vector3 &point, bool isVelocityChange);
    /// Of a frame-moved body: where it wants to go. The world adds gravity and takes away what it lands on.
    Vector3 GetFrameVelocity() const;
    void SetFrameVelocity(const Vector3 &velocity);
    bool HasLanded() const; // in the last frame
    /// With BodyTurnsWithGround, after it was put somewhere: it tips ten times as fast until it lies on the ground.
    void SettleFast();
    void WakeComponentBody();
    bool IsPhysicsBodyAtRest() const;

    // Whether it takes part.
    void SetPhysicsBodyInactive(bool isInactive);
    bool IsPhysicsBodyInactive() const;
    void SetPhysicsBodyFlag(PhysicsBodyFlag flag, bool isSet);

    // Whom it meets.
    void SetPhysicsBodyOwner(EntityId owner);
    /// The two never touch. kNoBody ends it.
    void SetPhysicsBodyLink(BodyId other);
    /// Two bodies touch when each one's category meets the other's mask.
    void SetPhysicsBodyCollisionCategory(u32 category);
    void SetPhysicsBodyCollisionMask(u32 mask);
    u32 GetPhysicsBodyCollisionCategory() const;
    /// Static surfaces with one of these flags don't count for it.
    void SetPhysicsBodyFilterWord(u16 excludeMask);
    u16 GetPhysicsBodyFilterWord() const;
    /// A frame-moved body also passes through static surfaces and bodies with one of these flags.
    void SetPhysicsBodySurfaceMask(u16 mask);
    /// Whom it touched in the last frame. Only with BodyKeepsPartners.
    Span<const ContactPartner> GetContactPartners() const;
    /// The materials of the static world that it touched then. Only with BodyKeepsSurfaces.
    Span<const NameHash> GetSurfacesHit() const;

    // What it is made of.
    /// The shape belongs to the caller and is only read here; the same one again changes nothing.
    void SetPhysicsComponentShapeFromBox(const EntityCollisionShape *shape);
    const EntityCollisionShape *GetPhysicsComponentShape() const { return mShape; }
    void SetPhysicsBodyShapeKind(BodyShapeKind kind);
    BodyShapeKind GetPhysicsBodyShapeKind() const;
    void SetPhysicsBodyContactMode(BodyTurns turns);
    void SetPhysicsBodyInverseMass(f32 inverseMass);
    /// ofSolver: 0 for bodies that nothing can push.
    f32 GetPhysicsBodyInverseMass(bool ofSolver) const;
    void SetGravityFactor(f32 factor);
    f32 GetGravityFactor() const;
    /// Where it falls to. Zero: where all fall.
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

    /// What stands on the body moves and turns with it.
    void SetPhysicsBodyPoseTracking(bool isCarrier);

private:
    friend PhysicsComponent *CreatePhysicsComponent(BodyKind kind);

    i32 mIndex = -1;
    PhysicsBody *mBody = nullptr;
    const EntityCollisionShape *mShape = nullptr;
};

/// Null for an unknown kind and without memory. The body stands at the origin and has no shape yet; a free one sleeps.
[[nodiscard]] PhysicsComponent *CreatePhysicsComponent(BodyKind kind);
/// With its body. Null is fine.
void DestroyPhysicsBody(PhysicsComponent *component);
/// For the reset of the world.
void DestroyAllPhysicsComponents();
/// Null when there is none.
PhysicsComponent *FindPhysicsComponent(i32 index);

/// Of the entity that owns a body, or kNoEntity.
EntityId FindBodyOwner(BodyId body);
/// The other way round, and slow. kNoBody when it has none.
BodyId FindOwnedBody(EntityId owner);
}
