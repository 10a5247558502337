#pragma once

// Small things that break off characters and fly about: helmets, parts of equipment. Whoever breaks them off asks for
// them here; they are made at the end of the frame's entity update. There are never more than 32 for long.
//
// Main thread.

#include "core/maths/matrix.h"
#include "core/maths/vector.h"

namespace Kovra
{
struct DeferredSpawn
{
    EntityId mOwner = kNoEntity;
    Vector3 mPosition;
    Matrix3 mOrientation;
    Vector3 mPoint;    // where the owner was hit
    Vector3 mVelocity; // metres a second
    u32 mValues[3] = {};
    u32 mFlags = 0;
};

/// When 32 are waiting the oldest is dropped.
void RequestSpawn(const DeferredSpawn &request);

/// Part of everything that is made from a request.
class SpawnedObject
{
public:
    explicit SpawnedObject(f32 lifetime);
    virtual ~SpawnedObject();
    SpawnedObject(const SpawnedObject &) = delete;
    SpawnedObject &operator=(const SpawnedObject &) = delete;

    /// It is to go soon. Called once.
    virtual void Expire() = 0;

    const f32 mLifetime;        // seconds that it lies still
    bool mIsPersistent = false; // stays, and doesn't count

private:
    friend void CapSpawnedObjects();

    bool mIsExpired = false;
    SpawnedObject *mNext;
};

// Tasks of a frame.
/// With more than 32, the one with the shortest life expires.
void CapSpawnedObjects();
void SpawnRequestedObjects();

/// When a level begins.
void ForgetSpawnRequests();
}
