#pragma once

#include "game/objects/model_row.h"

namespace Kovra
{
class EntityCollisionShape;
class PhysicsComponent;

/// Small things that a weapon throws out, such as empty cases. Only a few exist at a time: the oldest is reused. Only
/// players nearby see them.
class ModelEmitter
{
public:
    static constexpr u32 kMostEntries = 10;

    ~ModelEmitter();

    /// model: of all of them. size: how many there are at a time.
    /// bounce: sound of their impacts.
    void SpawnFromEmitter(EntityId owner, NameHash model, u32 size, const Vector3 &position, const Matrix3 &orientation,
                          const Vector3 &velocity, NameHash bounce = 0);
    /// Call it when objects draw themselves.
    void Draw();

private:
    struct Entry
    {
        PhysicsComponent *mBody = nullptr;
        f32 mEnd = 0; // scaled time
        u32 mBounces = 0;
        f32 mNextBounce = 0; // scaled time
    };

    static void UpdateBounces(Entry &entry, NameHash sound);

    Entry mEntries[kMostEntries];
    NameHash mBounceSound = 0;
    u32 mNext = 0;
    NameHash mModel = 0;
    f32 mDropOffset = 0; // metres that a thin model starts higher
    EntityCollisionShape *mShape = nullptr;
    ModelRow mModels;
};
}
