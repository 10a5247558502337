#pragma once

// Limits how many parts of containers may move by themselves at a time. Without a provider that ranks them there is no
// limit.

#include "core/types.h"

namespace Kovra
{
class PhysicsBlockQuery
{
public:
    virtual void BeginBlockQuery() {}
    /// Returns false if the part keeps its block. Parts with the highest priority lose theirs first.
    virtual bool QueryBlock(EntityId container, u32 path, u32 &outPriority, bool &outMustRelease) = 0;
    virtual void EndBlockQuery() {}

protected:
    ~PhysicsBlockQuery() = default;
};

/// Null: none. The caller keeps ownership.
void SetPhysicsBlockQuery(PhysicsBlockQuery *query);
/// Once a frame, on the host: takes back blocks above the limit.
void AssignPhysicsBlocks();
}
