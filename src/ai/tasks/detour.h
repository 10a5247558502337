#pragma once

// Paths lead through whoever stands on them: here somebody who follows one steps round him.

#include "ai/navigation/nav_path.h"
#include "physics/nearby_bodies.h"

namespace Kovra
{
struct NavQueryFilter;

class PathDetour
{
public:
    /// Looks a few metres ahead, and puts two points beside the first body that is in the way. Those of the last time
    /// go, and what they had replaced comes back: on stairs it counts. waypoint: the next point of the path, which
    /// stays the next one.
    void Update(NavPath &path, u32 &waypoint, const Vector3 &agent, Span<const NearbyBody> bodies,
                NavQueryFilter &filter);

private:
    void Undo(NavPath &path, u32 &waypoint, const Vector3 &agent);

    DynamicArray<PathPoint> mReplaced; // by the present detour
    EntityId mObstacle = kNoEntity;
    f32 mSide = 1; // on which it passes
};
}
