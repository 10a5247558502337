#pragma once

// How tasks walk their agent: see follow_path.h.

#include "ai/control/ai_controller.h"
#include "ai/tasks/follow_path.h"
#include "game/characters/character_types.h"

namespace Kovra
{
/// Returns the walk below a task, or null.
inline FollowPathTask *FindPathTask(BehaviourTask &parent)
{
    return static_cast<FollowPathTask *>(FindChildTaskOfType(parent, FollowPathTask::kType, false));
}
/// Adds a walk and starts it. Returns null if the agent can't walk.
inline FollowPathTask *AddPathTask(BehaviourTask &parent)
{
    return static_cast<FollowPathTask *>(AddChildTask(parent, FollowPathTask::kType, nullptr, true));
}
/// Returns the metres left to walk.
inline f32 GetPathLengthLeft(const FollowPathTask &walk)
{
    return GetPathLengthFrom(walk.GetPath(),
                             ProjectOnPath(walk.GetPath(), walk.GetWaypoint(), walk.GetAgentPosition()));
}

/// Returns true on a stair, or on a slope like one.
inline bool IsPathSteep(const FollowPathTask &walk)
{
    constexpr f32 kAhead = 1.5f, kSteep = 0.4f; // metres of way and of height
    const Vector3 here = walk.GetAgentPosition();
    return __builtin_fabsf(ProjectOnPath(walk.GetPath(), walk.GetWaypoint(), here, kAhead).mPosition.y -
                           ProjectOnPath(walk.GetPath(), walk.GetWaypoint(), here).mPosition.y) > kSteep;
}

/// Sets the speed of a walk by its urgency (GetTaskValue812). Call each frame. Agents don't sprint to the very end, nor
/// up a stair, from which they would fall. Links over ledges and walls set their own speed.
inline void UpdateGait(FollowPathTask &walk)
{
    if (!walk.CanInterrupt())
    {
        return;
    }
    constexpr f32 kRunsUpTo = 5, kHurriesUpTo = 2.5f; // metres before the goal
    const f32 urgency = GetTaskValue812(walk);
    const f32 left = GetWalkManner(walk, WalkManner::SlowsDown) ? GetPathLengthLeft(walk) : 1e30f;
    const SpeedClass gait = urgency < 0.05f || left < kHurriesUpTo                       ? SpeedClass::Slow
                            : urgency > 0.95f && left >= kRunsUpTo && !IsPathSteep(walk) ? SpeedClass::Sprint
                                                                                         : SpeedClass::Medium;
    walk.GetController().RequestGait(gait);
}
}
