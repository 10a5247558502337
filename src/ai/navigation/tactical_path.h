#pragma once

// Ways over the tactical nodes of a level, of which there are few: straight to somebody, or round to one side of him.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
struct TacticalPath
{
    /// kNoEntity behind its end.
    EntityId GetCurrent() const { return mNext < mNodes.GetCount() ? mNodes[mNext] : kNoEntity; }

    DynamicArray<EntityId> mNodes;
    u32 mNext = 0; // where its walker is
};

/// False when there is no way. Where no node to begin or end at is near, the old route stays.
bool PlanTacticalPath(TacticalPath &route, const Vector3 &from, const Vector3 &target, bool isFlanking);
}
