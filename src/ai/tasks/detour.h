#pragma once

// Paths lead through people who stand on them. This leads an agent round them.

#include "ai/navigation/nav_path.h"
#include "physics/nearby_bodies.h"

namespace Kovra
{
struct NavQueryFilter;

class PathDetour
{
public:
    /// Looks a few metres ahead, and puts two points beside the first body in the way. Removes the last detour first
    /// and restores the points that it had replaced, which matter on stairs. waypoint: the path's next point; stays the
    /// next one.
    void Update(NavPath &path, u32 &waypoint, const Vector3 &agent, Span<const NearbyBody> bodies,
                NavQueryFilter &filter);

private:
    void Undo(NavPath &path, u32 &waypoint, const Vector3 &agent);

    DynamicArray<PathPoint> mReplaced; // by the present detour
    EntityId mObstacle = kNoEntity;
    f32 mSide = 1; // on which it passes
};
}
