#pragma once

// How many parts of containers may move by themselves at a time. Nobody counts them unless a provider says which matter
// least.

#include "core/types.h"

namespace Kovra
{
class PhysicsBlockQuery
{
public:
    virtual void BeginBlockQuery() {}
    /// False: it keeps its block. Those with the highest priority are the first to lose theirs.
    virtual bool QueryBlock(EntityId container, u32 path, u32 &outPriority, bool &outMustRelease) = 0;
    virtual void EndBlockQuery() {}

protected:
    ~PhysicsBlockQuery() = default;
};

/// Null for none. It stays the caller's.
void SetPhysicsBlockQuery(PhysicsBlockQuery *query);
/// Once a frame, on the host: takes back what is too much.
void AssignPhysicsBlocks();
}
