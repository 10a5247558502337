#pragma once

// Falling characters: a ragdoll is a set of free bodies that are joined together, and moves the bones of a model. It
// knows neither the model nor the character, only where the bones are.
//
//     const i32 index = CreateRagdoll(*FindRagdollDefinition(name), bones); // as the model's last pose has them
//     ApplyRagdollImpulseAtPoint(*FindRagdoll(index), point, impulse);
//     GetRagdollPose(*FindRagdoll(index), bones); // in each frame, after the physics task: draw the model so
//     ReleaseRagdoll(index);
//
// Most callers hold one through a slot (ragdoll_slots.h), which keeps their number down. A ragdoll comes to rest after
// half a second of stillness, or ten in contact, and wakes when something hits it. Sweeps, probes and moved bodies pass
// through it; those that it meets push it aside. Metres and seconds, in the world. Main thread, between the steps of
// the world.

#include "core/memory/index_pool.h"
#include "physics/joints.h"
#include "physics/physics_component.h"
#include "physics/ragdoll_definition.h"

namespace Kovra
{
struct Ragdoll;

enum RagdollFlag : u32
{
    RagdollReportsImpacts = 0x4,  // the hardest one on the static world in each frame, as a collision event
    RagdollReportsContacts = 0x8, // and those on bodies
    RagdollPassesFixed = 0x20,
    RagdollPassesOwnerMoved = 0x40,
    RagdollPassesActive = 0x80,
    RagdollPassesFrameMoved = 0x100,
    RagdollPassesRagdolls = 0x200,
};

/// Returns an index in the pool, or kNoIndex if out of memory, or if the definition has no bodies or is for another
/// number of bones. bones: one for each of the skeleton, in world space.
[[nodiscard]] i32 CreateRagdoll(const RagdollDefinition &definition, Span<const BodyPlace> bones);
/// Ignores an index that isn't in use.
void ReleaseRagdoll(i32 index);
/// Returns null for an index that isn't in use.
Ragdoll *FindRagdoll(i32 index);
u32 CountMovingRagdolls();

/// Gets where to draw the skeleton's bones in this frame. Entries beyond the skeleton's bones stay as they are.
void GetRagdollPose(const Ragdoll &ragdoll, Span<BodyPlace> outBones);
/// Position and rotation of its first body, the hips.
Vector3 GetRagdollRootPosition(const Ragdoll &ragdoll);
Matrix3 GetRagdollRootRotation(const Ragdoll &ragdoll);
Bounds GetRagdollBounds(const Ragdoll &ragdoll);
u32 GetRagdollBodyCount(const Ragdoll &ragdoll);
BodyPlace GetRagdollBodyPlace(const Ragdoll &ragdoll, u32 body);
/// Places its bodies like those of another ragdoll with the same definition, at rest or still falling. Returns false,
/// and changes nothing, if the number of bodies differs.
bool PlaceRagdollBodies(Ragdoll &ragdoll, Span<const BodyPlace> places, bool isAtRest);
/// Seconds since it was created.
f32 GetRagdollAge(const Ragdoll &ragdoll);

bool IsRagdollAtRest(const Ragdoll &ragdoll);
/// Returns whether it lies on a vehicle or a lift, with which it moves.
bool IsRagdollCarried(const Ragdoll &ragdoll);
/// Lets it begin on a vehicle or a lift. From then on its velocity is relative to that.
void StartRagdollOnCarrier(Ragdoll &ragdoll, const PhysicsComponent &carrier);
/// Puts it to rest where it is.
void FreezeRagdoll(Ragdoll &ragdoll);
void WakeRagdoll(Ragdoll &ragdoll);

/// Pushes the body that is nearest to the point. Kilogram metres per second.
void ApplyRagdollImpulseAtPoint(Ragdoll &ragdoll, const Vector3 &point, const Vector3 &impulse);
/// Continues the motion of the bones between two poses. seconds: the short time between them.
void SetRagdollMotion(Ragdoll &ragdoll, const RagdollDefinition &definition, Span<const BodyPlace> before,
                      Span<const BodyPlace> now, f32 seconds);
/// Changes the velocity of each of its bodies, whatever their mass.
void ApplyRagdollImpulse(Ragdoll &ragdoll, const Vector3 &velocity);
/// Applies the impulse of a shot or a blow: a part of it moves all bodies alike, and the rest the one that was hit.
/// Otherwise a small body would be jerked away.
void HitRagdoll(Ragdoll &ragdoll, const Vector3 &point, const Vector3 &impulse);
extern f32 gRagdollImpulseToAllFraction; // 0 to 1
/// Returns the index of the body whose centre is nearest to the point, the first among equals. 0 without bodies.
u32 FindNearestBone(const Ragdoll &ragdoll, const Vector3 &point);

void SetRagdollFlag(Ragdoll &ragdoll, RagdollFlag flag, bool isSet);
/// Sets the entity that it belongs to, for collision events.
void SetRagdollEntity(Ragdoll &ragdoll, EntityId entity);
/// Sets category and mask, which work like those of bodies.
void SetRagdollFilters(Ragdoll &ragdoll, u32 category, u32 mask);
/// The ragdoll ignores static surfaces with one of these flags.
void SetRagdollCollisionCategory(Ragdoll &ragdoll, u16 excludeMask);

/// Holds a point of one of its bodies where it is now, until UnpinRagdoll. The caller may give the joint limits and
/// strength; it is valid until the next pin. Returns null if out of memory or if there is no such body.
Joint *PinRagdollBone(Ragdoll &ragdoll, u32 body, const Vector3 &place);
void UnpinRagdoll(Ragdoll &ragdoll);

/// A bone of a stored pose: relative to its parent, or in an absolute pose in world space.
struct StoredBonePose
{
    Vector3 mPosition;
    Quaternion mRotation;
};

/// Computes where the bones of a stored pose are in the world. Bones beyond the pose's take its first record. root:
/// where the model stands; rootOffset: added to the first bone's position in the model. An absolute pose needs neither.
void ComputeRagdollBoneFrames(const RagdollDefinition &definition, Span<const StoredBonePose> pose, bool isAbsolute,
                              const Vector3 &rootOffset, const BodyPlace &root, Span<BodyPlace> outBones);
/// Converts the rows of a rotation to a quaternion.
Quaternion QuaternionFromBodyRotation(const AxisRows &rotation);
}
