#pragma once

// Places that a level names by numbers: free ones, and places on entities. Each has a word of state, which links
// between events set and checkpoints keep, and says which others it leads to.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "physics/collision/quantised_box_tree.h"

namespace Kovra
{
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

/// Its position is one of the entity's own axes.
struct AttachedPoint : RegisteredPoint
{
    EntityId mEntity = kNoEntity;
    Vector3 mMoreVectors[2];
};

struct PointRegistry
{
    /// Of several with one id the first. Null when there is none.
    RegisteredPoint *FindLevelRecord(u32 id) const;

    DynamicArray<RegisteredPoint> mPoints;
    DynamicArray<AttachedPoint> mAttachedPoints;
    QuantisedBoxTree mTree; // over the free points
    HashTable<RegisteredPoint *> mById{32};
};

const PointRegistry &GetPointRegistry();

/// An "ATRT" chunk, which replaces what was there.
void WritePointChunk(const PointRegistry &registry, Stream &file);

/// Start-up: enters the readers, the writer of saved states and the messages that change records.
void CreatePointRegistry();
/// When a level goes, and at shut-down.
void ResetPointRegistry();
}
