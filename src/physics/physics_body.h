#pragma once

// A rigid body as the physics world sees it. Private to this folder: others go through physics_component.h.
//
// Velocities are per step of the world, not per second. During a job a body belongs to the thread that has it or its
// island; fixed and owner-moved bodies belong to no island, and jobs only read them.

#include "physics/collision/oriented_box.h"
#include "physics/collision/triangle_cache.h"
#include "physics/contact_memory.h"
#include "physics/physics_component.h"

namespace Kovra
{
/// The world's own flags, beside those of PhysicsBodyFlag.
enum BodyStateFlag : u32
{
    BodyAsleep = 0x2,
    BodyDisabled = 0x4,
    BodyKeptAwake = 0x8,    // it touches a body that hasn't come to rest
    BodyStill = 0x10,       // in the last step
    BodyWoken = 0x20,       // and not solved since
    BodyInContact = 0x40,   // in the last step, with anything
    BodyUndisturbed = 0x80, // it sleeps, and nothing near by could wake it in this step
    BodyHasImpact = 0x80000,
    BodyLandedBefore = 0x2000000, // in the frame before
    // These four describe one frame.
    BodyLanded = 0x4000000,
    BodyTouched = 0x8000000,
    BodyTouchedBody = 0x10000000,
    BodyStoppedOnGround = 0x20000000,
    BodyHasOwnGravity = 0x80000000,
};

/// Normals whose dot product with the direction down is less are those of ground: 45 degrees.
inline constexpr f32 kGroundCosine = -0.70710677f;

/// How a carrier has moved in the last frame.
struct BodyTracker
{
    Vector3 CarryPoint(const Vector3 &point) const;
    AxisRows CarryRows(const AxisRows &rows) const;

    AxisRows mPreviousRotation, mRotation;
    Vector3 mPreviousPosition, mPosition;
};

/// Where a body hit the static world hardest in a frame.
struct StaticImpact
{
    f32 GetSpeed() const { return -Dot3(mVelocity, mNormal); } // into the surface

    Vector3 mPoint;
    Vector3 mVelocity; // metres per second
    Vector3 mNormal;
    NameHash mSurface = 0;
};

struct Ragdoll;

struct PhysicsBody
{
    /// Returns whether at least one of the flags is set.
    bool Has(u32 flags) const { return mFlags & flags; }
    bool TakesPart() const { return mHasShape && !Has(BodyDisabled); }
    /// Free or frame-moved: others can push it.
    bool IsMovable() const { return mKind == BodyKind::Free || mKind == BodyKind::FrameMoved; }
    /// Inverse mass for the solver.
    f32 GetInverseMass() const { return IsMovable() ? mInverseMass : 0; }
    Vector3 GetGravityDirection() const { return Has(BodyHasOwnGravity) ? mOwnGravity : kWorldDown; }
    /// Position of its owner.
    Vector3 GetShapeOrigin() const { return mPosition - ToWorld(mRotation, mShape.mCentre); }
    OrientedBox GetBox() const { return {mShape.mHalfExtents, mPosition, mRotation}; }
    /// Returns null unless it collides as a mesh.
    const CollisionMesh *GetMesh() const { return mShapeKind == BodyShapeKind::Mesh ? mShape.mMesh : nullptr; }
    /// Distance from its centre to the nearest side.
    f32 GetThickness() const;

    // The fields that the search for pairs reads come first, close together.
    Bounds mBounds; // around its shape here and at its previous position
    BodyId mId = kNoBody;
    BodyKind mKind = BodyKind::Fixed;
    u32 mFlags = BodyAsleep | u32(BodyHasGravity); // PhysicsBodyFlag, BodyStateFlag
    u32 mCategory = ~0u;
    u32 mMask = ~0u;
    BodyId mNeverCollides = kNoBody;
    u32 mListIndex = 0;
    u32 mSolverIndex = 0; // a movable body's place among the solver bodies of its island
    bool mHasShape = false;
    bool mMayHoldSleepers = false; // it has touched a free body since it was put here
    bool mSettlesFast = false;     // frame-moved bodies that turn with the ground

    AxisRows mRotation;
    AxisRows mPreviousRotation;
    AxisRows mInverseInertia{{{}, {}, {}}}; // by the world's axes; ToWorld applies it
    Vector3 mPosition;                      // of its centre of mass
    Vector3 mPreviousPosition;              // before the step; of a frame-moved body before the frame
    Vector3 mLinearVelocity;                // metres per step
    Vector3 mAngularVelocity;               // radians per step
    Vector3 mOwnGravity = kWorldDown;
    Vector3 mLocalInverseInertia;

    // Frame-moved bodies. The world doesn't shift them itself, for they would end in walls: their next move takes the
    // last two along and clears them.
    Vector3 mFrameVelocity;  // metres per second
    Vector3 mConveyedMotion; // by force volumes, metres
    Vector3 mSeparation;     // out of other bodies, metres

    f32 mInverseMass = 1;
    f32 mGravityFactor = 1;
    f32 mRestitution = 0.5f;
    f32 mFriction = 1;
    f32 mLinearDamping = 0.001f; // the fraction of the velocity that is lost in a step
    f32 mAngularDamping = 0.01f;
    f32 mStillTime = 0; // seconds
    BodyTurns mTurns = BodyTurns::All;

    BodyShapeKind mShapeKind = BodyShapeKind::Box;
    CollisionShape mShape;
    u16 mSurfaceFlags = 0; // flags of its surface, for those that hit it
    u16 mSurfaceMask = 0;  // a frame-moved body passes through surfaces and bodies with one of these flags
    EntityId mOwner = kNoEntity;
    Ragdoll *mRagdoll = nullptr; // the ragdoll that it is a part of, or null

    BodyId mCarrier = kNoBody; // what it rests on, if that carries
    f32 mHopTime = 0;          // seconds since it has touched its carrier
    TriangleCache mTriangleCache;
    ContactMemory mContactMemory;

    // Results of the last frame.
    DynamicArray<ContactPartner> mPartners;
    DynamicArray<NameHash> mSurfacesHit;
    StaticImpact mImpact; // with BodyHasImpact

    // Separate from the flags, because riders read these while another thread moves the body.
    bool mIsCarrier = false;
    BodyTracker mTracker;
};

/// Returns whether the filters of two bodies let them collide.
inline bool MayBodiesCollide(const PhysicsBody &a, const PhysicsBody &b)
{
    return a.mCategory & b.mMask && b.mCategory & a.mMask && a.mNeverCollides != b.mId && b.mNeverCollides != a.mId;
}

// For use between steps, on the main thread.

/// Sets the shape, whose origin stays where it is. Null removes the shape.
void SetBodyShape(PhysicsBody &body, const EntityCollisionShape *shape);
/// origin: of its shape.
void SetPhysicsBodyPosition(PhysicsBody &body, const Vector3 &origin);

enum class TurnAbout : u8
{
    Centre,
    ShapeOrigin,
};
void SetBodyRotation(PhysicsBody &body, const AxisRows &rotation, TurnAbout pivot);
void SetBodyDisabled(PhysicsBody &body, bool isDisabled);

// On the thread that has the body.

/// Call it after a change of mass, shape or kind.
void ComputeInverseInertia(PhysicsBody &body);
/// Call it after the body has turned.
void UpdateWorldInertia(PhysicsBody &body);
void ComputeBodyBounds(PhysicsBody &body);
/// Returns the static triangles near the body's bounds.
const TriangleCache &RefreshBodyTriangles(PhysicsBody &body);

void OrthonormaliseRows(AxisRows &rows);
/// turn: its direction is the axis, its length the angle.
void TurnRows(AxisRows &rows, const Vector3 &turn);
/// Undoes turns that mTurns doesn't allow.
void ApplyOrientationLocks(PhysicsBody &body);
/// Shifts and turns the body, applies its locks and updates its inertia. Doesn't update its bounds.
void DisplaceBody(PhysicsBody &body, const Vector3 &translation, const Vector3 &turn);
/// Pushes the body out of what it touches at these points: it moves half the way and turns a little. A frame-moved body
/// moves the whole way and doesn't turn. Doesn't update its bounds.
void NudgeBody(PhysicsBody &body, const Vector3 &displacement, Span<const Vector3> points);

/// arm: from its centre.
inline Vector3 BodyPointVelocity(const PhysicsBody &body, const Vector3 &arm)
{
    return body.mLinearVelocity + Cross3(body.mAngularVelocity, arm);
}
/// impulse: kilogram metres per step.
void ApplyImpulseAtArm(PhysicsBody &body, const Vector3 &arm, const Vector3 &impulse);
void ApplyVelocityChangeAtPoint(PhysicsBody &body, const Vector3 &arm, const Vector3 &change);
void StopBody(PhysicsBody &body);

void WakePhysicsBody(PhysicsBody &body);
/// Call it after each step of a free body.
void UpdateBodySleep(PhysicsBody &body);
void PutBodyToSleep(PhysicsBody &body);
/// Returns whether the body keeps others that touch it from falling asleep.
bool IsUnsettledBody(const PhysicsBody &body);

/// Returns null if it has no carrier, or if that was removed.
const BodyTracker *FindCarrierTracker(const PhysicsBody &body);

/// Where to draw its centre in this frame: see PhysicsComponent::GetDrawnPlace.
struct DrawnCentre
{
    Vector3 mPosition;
    AxisRows mRotation;
};
DrawnCentre GetDrawnCentre(const PhysicsBody &body);

/// Clears the contacts of the last frame. The world calls it for all bodies before a frame's first move.
void ShiftFrameContactFlags(PhysicsBody &body);
void ForgetBodyContacts(PhysicsBody &body);
/// Marks that the body has touched something. normal: towards the body.
void MarkContactFlags(PhysicsBody &body, const Vector3 &normal);
void RecordContactPartner(PhysicsBody &body, const PhysicsBody &other);
/// Keeps the impact, if it is the hardest of the frame, and its surface if the body asks for that. The world queues the
/// event after the frame's steps.
void RecordStaticImpact(PhysicsBody &body, const StaticImpact &impact);
}
