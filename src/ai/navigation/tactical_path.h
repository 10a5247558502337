#pragma once

// Paths over the tactical nodes of a level, of which there are few: straight to a target, or round to one side of it.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
struct TacticalPath
{
    /// Returns kNoEntity past the end.
    EntityId GetCurrent() const { return mNext < mNodes.GetCount() ? mNodes[mNext] : kNoEntity; }

    DynamicArray<EntityId> mNodes;
    u32 mNext = 0; // where its walker is
};

/// Returns false if there is no path. If no node is near the start or the target, the old path stays.
bool PlanTacticalPath(TacticalPath &route, const Vector3 &from, const Vector3 &target, bool isFlanking);
}
