#pragma once

// Ragdolls as the physics world sees them. Private to this folder.

#include "physics/collision_events.h"
#include "physics/ragdoll.h"

namespace Kovra
{
class IslandSet;

struct Ragdoll
{
    /// As seen from the body that takes it along.
    struct Bone
    {
        u32 mBody;
        AxisRows mRotation;
        Vector3 mPosition;
    };

    bool Has(u32 flags) const { return mFlags & flags; }

    DynamicArray<PhysicsBody *> mBodies; // its own; nobody else has them
    DynamicArray<Vector3> mDrifts;       // how far each body has got in mStillTime, without what a carrier does
    DynamicArray<Bone> mBones;
    DynamicArray<Joint> mJoints;
    DynamicArray<Joint> mPins;
    u32 mFlags = 0; // RagdollFlag
    bool mIsAtRest = false;
    f32 mStillTime = 0;   // seconds
    f32 mContactTime = 0; // without a break
    f32 mAge = 0;
    EntityId mEntity = kNoEntity;
    CollisionEvent mHardestContact; // with a body in this frame
};

/// Once in each step, before bodies move: who rests, who wakes, who rides on what.
void StepRagdolls();
/// All that hangs together, and is awake, belongs to one island.
void LinkRagdolls(IslandSet &islands);
/// After the frame's steps: the hardest impact of each.
void ReportRagdollImpacts();
void DestroyAllRagdolls();

/// Whether a body of a ragdoll passes through another one, whatever their categories say.
bool RagdollIgnoresBody(const PhysicsBody &bone, const PhysicsBody &other);
/// Keeps the contact if it is the ragdoll's hardest in this frame.
void RecordStrongestImpact(Ragdoll &ragdoll, const CollisionEvent &contact);
}
