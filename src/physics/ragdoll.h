#pragma once

// Characters that fall: a ragdoll is a set of free bodies that hang together, and takes the bones of a model along. It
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

/// An index in the pool, or kNoIndex: without memory, and when the definition has no bodies or is for another number of
/// bones. bones: one for each of the skeleton, in the world.
[[nodiscard]] i32 CreateRagdoll(const RagdollDefinition &definition, Span<const BodyPlace> bones);
/// Ignores what isn't taken.
void ReleaseRagdoll(i32 index);
/// Null for an index that isn't taken.
Ragdoll *FindRagdoll(i32 index);
u32 CountMovingRagdolls();

/// Where to draw the skeleton's bones in this frame. Those beyond the skeleton's stay as they are.
void GetRagdollPose(const Ragdoll &ragdoll, Span<BodyPlace> outBones);
/// Those of its first body, the hips.
Vector3 GetRagdollRootPosition(const Ragdoll &ragdoll);
Matrix3 GetRagdollRootRotation(const Ragdoll &ragdoll);
Bounds GetRagdollBounds(const Ragdoll &ragdoll);
u32 GetRagdollBodyCount(const Ragdoll &ragdoll);
BodyPlace GetRagdollBodyPlace(const Ragdoll &ragdoll, u32 body);
/// Lays it down as another one of its definition lay, at rest or still falling. False, and it stays, when that is
/// another number of bodies.
bool PlaceRagdollBodies(Ragdoll &ragdoll, Span<const BodyPlace> places, bool isAtRest);
/// Seconds since it was made.
f32 GetRagdollAge(const Ragdoll &ragdoll);

bool IsRagdollAtRest(const Ragdoll &ragdoll);
/// It comes to rest where it is.
void FreezeRagdoll(Ragdoll &ragdoll);
void WakeRagdoll(Ragdoll &ragdoll);

/// At the body that is nearest to the point. Kilogram metres per second.
void ApplyRagdollImpulseAtPoint(Ragdoll &ragdoll, const Vector3 &point, const Vector3 &impulse);
/// It goes on as the bones did in the last seconds, which are few.
void SetRagdollMotion(Ragdoll &ragdoll, const RagdollDefinition &definition, Span<const BodyPlace> before,
                      Span<const BodyPlace> now, f32 seconds);
/// To each of its bodies: an impulse, or a change of the velocity whatever their mass.
void ApplyRagdollImpulse(Ragdoll &ragdoll, const Vector3 &impulse, bool isVelocityChange);
/// As a shot or a blow does: a part of it moves all bodies alike, and the rest the one that was hit. Otherwise a small
/// one would be torn along.
void HitRagdoll(Ragdoll &ragdoll, const Vector3 &point, const Vector3 &impulse);
extern f32 gRagdollImpulseToAllFraction; // 0 to 1
/// The first of those whose centres are nearest to the point. 0 without any.
u32 FindNearestBone(const Ragdoll &ragdoll, const Vector3 &point);

void SetRagdollFlag(Ragdoll &ragdoll, RagdollFlag flag, bool isSet);
/// Whose it is, for collision events.
void SetRagdollEntity(Ragdoll &ragdoll, EntityId entity);
/// As those of bodies.
void SetRagdollFilters(Ragdoll &ragdoll, u32 category, u32 mask);
/// Static surfaces with one of these flags don't count for it.
void SetRagdollCollisionCategory(Ragdoll &ragdoll, u16 excludeMask);

/// Holds a place of one of its bodies where it is now, until UnpinRagdoll. The joint may get limits and strength; it is
/// valid until the next pin. Null without memory and for a body that isn't there.
Joint *PinRagdollBone(Ragdoll &ragdoll, u32 body, const Vector3 &place);
void UnpinRagdoll(Ragdoll &ragdoll);

/// A bone as poses are stored: by its parent's axes and from there, or in an absolute pose by the world's.
struct StoredBonePose
{
    Vector3 mPosition;
    Quaternion mRotation;
};

/// Where the bones of a stored pose are in the world. Bones beyond the pose's take its first record. root: where the
/// model stands; rootOffset: what is added to the first bone's position in the model. An absolute pose needs neither.
void ComputeRagdollBoneFrames(const RagdollDefinition &definition, Span<const StoredBonePose> pose, bool isAbsolute,
                              const Vector3 &rootOffset, const BodyPlace &root, Span<BodyPlace> outBones);
/// From rows to the order of quaternions.
Quaternion QuaternionFromBodyRotation(const AxisRows &rotation);
}
