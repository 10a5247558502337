#pragma once

// Points that a level refers to by number. They are either free or attached to entities. Each has a state word, which
// is set by event links and saved in checkpoints, and a list of the points it leads to.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "physics/collision/quantised_box_tree.h"

namespace Kovra
{
class Stream;

struct RegisteredPoint
{
    f32 mWeight = 1;
    u32 mKind = 0;
    u32 mId = 0;
    u32 mState = 1;
    DynamicArray<u32> mLinks; // ids
    Vector3 mVectors[2];
    Vector3 mPosition;
};

/// The position is relative to the entity's axes.
struct AttachedPoint : RegisteredPoint
{
    EntityId mEntity = kNoEntity;
    Vector3 mMoreVectors[2];
};

struct PointRegistry
{
    /// Returns the first point with this id, or null if there is none.
    RegisteredPoint *FindLevelRecord(u32 id) const;

    DynamicArray<RegisteredPoint> mPoints;
    DynamicArray<AttachedPoint> mAttachedPoints;
    QuantisedBoxTree mTree; // over the free points
    HashTable<RegisteredPoint *> mById{32};
};

const PointRegistry &GetPointRegistry();

/// Writes an "ATRT" chunk. Reading it replaces the current points.
void WritePointChunk(const PointRegistry &registry, Stream &file);

/// Start-up step. Registers the chunk readers, the writer for saved states and the messages that change records.
void CreatePointRegistry();
/// Called when a level is unloaded, and at shut-down.
void ResetPointRegistry();
}
