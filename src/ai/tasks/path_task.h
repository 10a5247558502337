#pragma once

// Walking, as other tasks see it: they add a task of type 5 below themselves, ask it for a way, and let it follow that
// when it is there. FollowPathTask is the one that does it.

#include "ai/tasks/behaviour_task.h"

namespace Kovra
{
inline constexpr u32 kFollowPathTask = 5;

enum class PathStatus : u32
{
    Failed = 0,
    Ready = 1,
    Pending = 2, // being searched for
};

class PathTask : public BehaviourTask
{
public:
    using BehaviourTask::BehaviourTask;

    /// Searches for a way to a place, over several frames when it is long. Nobody follows the old one any more.
    virtual PathStatus RequestPathTo(const Vector3 &goal) = 0;
    /// To anywhere so far away from a place, metres.
    virtual PathStatus RequestPathWithRadius(const Vector3 &centre, f32 radius) = 0;
    virtual PathStatus GetPathStatus() const = 0;
    /// The task is done when it is there, or when there is no way any more: then it has failed.
    virtual bool StartFollowing() = 0;
    virtual void StopFollowing() = 0;
    virtual void SetArrivalRadius(f32 radius) = 0;
    /// Metres, along the way that is followed. 0 without one.
    virtual f32 GetPathLengthLeft() const = 0;
};

/// The one below a task. Null when there is none.
inline PathTask *FindPathTask(BehaviourTask &parent)
{
    return static_cast<PathTask *>(FindChildTaskOfType(parent, kFollowPathTask, false));
}
/// Started. Null when the agent can't walk.
inline PathTask *AddPathTask(BehaviourTask &parent)
{
    return static_cast<PathTask *>(AddChildTask(parent, kFollowPathTask, nullptr, true));
}
}
