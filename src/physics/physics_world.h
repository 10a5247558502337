#pragma once

// State that the parts of the physics world share: its clock and its bodies. Private to this folder.
//
// The main thread changes all of it, between jobs; jobs may read.

#include "physics/collision/broadphase.h"
#include "physics/collision/sweep.h"
#include "physics/physics_body.h"
#include "physics/physics_step.h"

namespace Kovra
{
inline constexpr f32 kGravity = 10; // metres per second squared
/// Velocity that gravity adds in a step, metres per step.
inline constexpr f32 kStepGravity = kGravity * kPhysicsStep * kPhysicsStep;

struct PhysicsWorld
{
    f32 mAccumulator = 0;  // real time that is still to be stepped, seconds
    f32 mDilation = 1;     // the fraction of their velocity by which a step moves bodies
    u32 mSubSteps = 1;     // of the last frame that had any
    f32 mFrameSeconds = 0; // since the last frame with steps, until this one is over
    u32 mFrameCount = 0;   // of frames with steps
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

/// Creates a body without a shape, asleep unless it is frame-moved. Returns null if out of memory.
[[nodiscard]] PhysicsBody *CreateBody(BodyKind kind);
void DestroyBodyById(BodyId id);
void DestroyAllBodies();
/// Returns null for kNoBody and for a body that was removed.
PhysicsBody *FindPhysicsBodyById(BodyId id);
/// Returns a body that the entity owns, or null. Searches all bodies.
PhysicsBody *FindBodyOfOwner(EntityId owner);
u32 GetBodyCount();

/// Changes the kind and stops the body. Returns false, and changes nothing, if out of memory.
bool SetBodyKind(PhysicsBody &body, BodyKind kind);

/// Returns the free and the frame-moved bodies. PhysicsBody::mListIndex is a body's index in it.
Span<PhysicsBody *const> GetActiveBodies();
Span<PhysicsBody *const> GetOwnerMovedBodies();

// Carriers.

/// Make the body a carrier, with which bodies that rest on it move, or end that.
void TrackBodyAsCarrier(PhysicsBody &body);
void DetachBodyTracker(PhysicsBody &body);
/// Call it once a frame, before anything is carried.
void UpdateBodyTrackers();

// Where bodies are.

/// Call it after a body's bounds, or whether it takes part, have changed outside of a step.
void MarkBodyGridDirty(const PhysicsBody &body);
void MarkPassiveGridsDirty();
/// Rebuilds the grids of the fixed and of the owner-moved bodies where they are out of date.
void RefreshPassiveGrids();
const BroadphaseGrid &GetStaticGrid();
const BroadphaseGrid &GetSecondListGrid(); // the owner-moved ones

/// Sets a grid by which queries find the active bodies, so that they don't look at bodies that other threads may be
/// moving. Null: queries use the bodies' current bounds.
void SetActiveBodySnapshot(const BroadphaseGrid *grid);

/// Replaces the list with the bodies of these kinds (SweepFlag) whose bounds meet the box. Main thread, or jobs while
/// there is a snapshot.
void QueryBodiesInBox(DynamicArray<PhysicsBody *> &outBodies, const Bounds &box, u16 kinds);

/// Returns whether the box around a body of these kinds meets this one. Main thread.
bool TestOrientedBoxAgainstGrids(const OrientedBox &box, u16 kinds, BodyId ignored);

/// Call it before a body jumps elsewhere or is removed: bodies that sleep on it must fall.
void WakeBodiesAround(PhysicsBody &body);
}
