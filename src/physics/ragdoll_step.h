#pragma once

// Ragdolls as the physics world sees them. Private to this folder.

#include "physics/collision_events.h"
#include "physics/ragdoll.h"

namespace Kovra
{
class IslandSet;

struct Ragdoll
{
    /// Relative to the body that moves the bone.
    struct Bone
    {
        u32 mBody;
        AxisRows mRotation;
        Vector3 mPosition;
    };

    bool Has(u32 flags) const { return mFlags & flags; }

    DynamicArray<PhysicsBody *> mBodies; // owned by the ragdoll
    DynamicArray<Vector3> mDrifts;       // how far each body has moved in mStillTime, without its carrier
    DynamicArray<Bone> mBones;
    DynamicArray<Joint> mJoints;
    DynamicArray<Joint> mPins;
    u32 mFlags = 0; // RagdollFlag
    bool mIsAtRest = false;
    f32 mStillTime = 0;   // seconds
    f32 mContactTime = 0; // without a break
    f32 mAge = 0;
    BodyId mCarrier = kNoBody; // what it has lain on last, if that carries
    f32 mHopTime = 0;          // seconds since then
    EntityId mEntity = kNoEntity;
    CollisionEvent mHardestContact; // with a body in this frame
};

/// Called in each step, before bodies move: updates rest and waking.
void StepRagdolls();
/// If one of its bodies lies on a carrier, the carrier moves the whole ragdoll, also while it hops on a bumpy road.
/// Call it after the frame's steps.
void UpdateRagdollCarriers();
/// Links the bodies of each ragdoll that is awake to one island.
void LinkRagdolls(IslandSet &islands);
/// Reports the hardest impact of each ragdoll. Call it after the frame's steps.
void ReportRagdollImpacts();
void DestroyAllRagdolls();

/// Returns whether a body of a ragdoll passes through another one, whatever their categories say.
bool RagdollIgnoresBody(const PhysicsBody &bone, const PhysicsBody &other);
/// Keeps the contact if it is the ragdoll's hardest in this frame.
void RecordStrongestImpact(Ragdoll &ragdoll, const CollisionEvent &contact);
}
