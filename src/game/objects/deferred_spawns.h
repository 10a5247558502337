#pragma once

// Small things that break off characters: helmets, parts of equipment. Request them here; they are created at the end
// of the frame's entity update. Excess ones beyond 32 are soon removed.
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

/// Drops the oldest request if 32 are waiting.
void RequestSpawn(const DeferredSpawn &request);

/// Base of everything created from a request.
class SpawnedObject
{
public:
    explicit SpawnedObject(f32 lifetime);
    virtual ~SpawnedObject();
    SpawnedObject(const SpawnedObject &) = delete;
    SpawnedObject &operator=(const SpawnedObject &) = delete;

    /// Starts to remove the object. Called once.
    virtual void Expire() = 0;

    const f32 mLifetime;        // seconds at rest until it is removed
    bool mIsPersistent = false; // never removed, and doesn't count

private:
    friend void CapSpawnedObjects();

    bool mIsExpired = false;
    SpawnedObject *mNext;
};

// Frame tasks.
/// If there are more than 32 objects, expires the one with the shortest lifetime.
void CapSpawnedObjects();
void SpawnRequestedObjects();

/// Call it when a level begins.
void ForgetSpawnRequests();
}
