#pragma once

// What the parts of the physics world share: its clock and its bodies. Private to this folder.
//
// The main thread changes all of it, between jobs; jobs may read.

#include "physics/collision/broadphase.h"
#include "physics/collision/sweep.h"
#include "physics/physics_body.h"
#include "physics/physics_step.h"

namespace Kovra
{
inline constexpr f32 kGravity = 10; // metres per second squared
/// What a step adds to a velocity, metres per step.
inline constexpr f32 kStepGravity = kGravity * kPhysicsStep * kPhysicsStep;

struct PhysicsWorld
{
    f32 mAccumulator = 0; // real time that is still to be stepped, seconds
    f32 mDilation = 1;    // a step moves bodies by so much of their velocity
    u32 mSubSteps = 1;    // of the last frame that had any
    u32 mFrameCount = 0;  // of frames with steps
    bool mIsFirstSubStep = false;
    bool mSettlesByProbing = true; // else by contacts: see settling.h
    bool mAllowsSleep = true;      // benchmarks keep their bodies awake
};

extern PhysicsWorld gPhysicsWorld;

inline u32 GetSubStepCount()
{
    return gPhysicsWorld.mSubSteps;
}

constexpr Vector3 GetGravityAxis()
{
    return kWorldDown;
}

// The registry.

/// Without a shape; asleep unless it is frame-moved. Null when there is no memory.
[[nodiscard]] PhysicsBody *CreateBody(BodyKind kind);
void DestroyBodyById(BodyId id);
void DestroyAllBodies();
/// Null for kNoBody and for a body that is gone.
PhysicsBody *FindPhysicsBodyById(BodyId id);
/// One of an entity's, or null. Looks through all bodies.
PhysicsBody *FindBodyOfOwner(EntityId owner);
u32 GetBodyCount();

/// Stops the body. False, and nothing changes, when there is no memory.
bool SetBodyKind(PhysicsBody &body, BodyKind kind);

/// The free and the frame-moved ones. PhysicsBody::mListIndex is a body's place in it.
Span<PhysicsBody *const> GetActiveBodies();
Span<PhysicsBody *const> GetOwnerMovedBodies();

// Carriers.

/// What rests on the body moves with it from now on, or no longer.
void TrackBodyAsCarrier(PhysicsBody &body);
void DetachBodyTracker(PhysicsBody &body);
/// Once a frame, before anything is carried.
void UpdateBodyTrackers();

// Where bodies are.

/// After the bounds of a body have changed outside of a step, or whether it takes part.
void MarkBodyGridDirty(const PhysicsBody &body);
void MarkPassiveGridsDirty();
/// Rebuilds the grids of the fixed and of the owner-moved bodies where they are out of date.
void RefreshPassiveGrids();
const BroadphaseGrid &GetStaticGrid();
const BroadphaseGrid &GetSecondListGrid(); // the owner-moved ones

/// While it is set, queries find the active bodies by their bounds in this grid, and don't look at bodies that other
/// threads may be moving. Null: by the bounds that they have now.
void SetActiveBodySnapshot(const BroadphaseGrid *grid);

/// Replaces the list with the bodies of these kinds (SweepFlag) whose bounds meet the box. Main thread, or jobs while
/// there is a snapshot.
void QueryBodiesInBox(DynamicArray<PhysicsBody *> &outBodies, const Bounds &box, u16 kinds);

/// Whether the box around the shape of such a body meets this one. Main thread.
bool TestOrientedBoxAgainstGrids(const OrientedBox &box, u16 kinds, BodyId ignored);

/// Before a body leaves its place at once: what sleeps on it must fall.
void WakeBodiesAround(PhysicsBody &body);
}
