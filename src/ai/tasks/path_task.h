#pragma once

// How other tasks have their agent walked: see follow_path.h.

#include "ai/control/ai_controller.h"
#include "ai/tasks/follow_path.h"
#include "game/characters/character_types.h"

namespace Kovra
{
/// The walk below a task. Null when there is none.
inline FollowPathTask *FindPathTask(BehaviourTask &parent)
{
    return static_cast<FollowPathTask *>(FindChildTaskOfType(parent, FollowPathTask::kType, false));
}
/// Started. Null when the agent can't walk.
inline FollowPathTask *AddPathTask(BehaviourTask &parent)
{
    return static_cast<FollowPathTask *>(AddChildTask(parent, FollowPathTask::kType, nullptr, true));
}
/// Metres that are left to walk.
inline f32 GetPathLengthLeft(const FollowPathTask &walk)
{
    return GetPathLengthFrom(walk.GetPath(),
                             ProjectOnPath(walk.GetPath(), walk.GetWaypoint(), walk.GetAgentPosition()));
}

/// A stair, or a slope like one.
inline bool IsPathSteep(const FollowPathTask &walk)
{
    constexpr f32 kAhead = 1.5f, kSteep = 0.4f; // metres of way and of height
    const Vector3 here = walk.GetAgentPosition();
    return __builtin_fabsf(ProjectOnPath(walk.GetPath(), walk.GetWaypoint(), here, kAhead).mPosition.y -
                           ProjectOnPath(walk.GetPath(), walk.GetWaypoint(), here).mPosition.y) > kSteep;
}

/// Each frame of a walk: how fast it is, by its urgency (GetTaskValue812). Nobody runs into his goal, or up a stair,
/// from which he would fall. Over a ledge or a wall he goes as that wants it.
inline void UpdateGait(FollowPathTask &walk)
{
    if (!walk.CanInterrupt())
    {
        return;
    }
    constexpr f32 kRunsUpTo = 5, kHurriesUpTo = 2.5f; // metres before it
    const f32 urgency = GetTaskValue812(walk);
    const f32 left = GetWalkManner(walk, WalkManner::SlowsDown) ? GetPathLengthLeft(walk) : 1e30f;
    const SpeedClass gait = urgency < 0.05f || left < kHurriesUpTo                       ? SpeedClass::Slow
                            : urgency > 0.95f && left >= kRunsUpTo && !IsPathSteep(walk) ? SpeedClass::Sprint
                                                                                         : SpeedClass::Medium;
    walk.GetController().RequestGait(gait);
}
}
