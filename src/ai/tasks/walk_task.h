#pragma once

#include "ai/tasks/path_task.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
/// An action that walks its agent somewhere, once or again and again.
class WalkTask : public ActionTask
{
public:
    using ActionTask::ActionTask;

    void Stop() override
    {
        StopWalking();
        ActionTask::Stop();
    }

protected:
    enum class Walk : u8
    {
        Idle,
        Planning,
        Walking,
        Arrived,
        Failed,
    };

    /// Returns Walk::Failed at once if there is no path.
    Walk WalkTo(const Vector3 &place)
    {
        FollowPathTask *path = GetPath();
        return Follow(path, path ? path->RequestPathTo(place) : PathStatus::Failed);
    }
    /// Walks until the agent is `radius` metres away from a position.
    Walk WalkAwayFrom(const Vector3 &place, f32 radius)
    {
        FollowPathTask *path = GetPath();
        return Follow(path, path ? path->RequestPathWithRadius(place, radius) : PathStatus::Failed);
    }
    /// Call each frame. Returns Arrived or Failed until the next walk.
    Walk UpdateWalk()
    {
        FollowPathTask *path = FindPathTask(*this);
        if (mWalk == Walk::Planning)
        {
            return Follow(path, path ? path->GetPathStatus() : PathStatus::Failed);
        }
        if (mWalk == Walk::Walking && (!path || path->HasFlag(Failed)))
        {
            mWalk = Walk::Failed;
        }
        else if (mWalk == Walk::Walking && path->HasFlag(Done))
        {
            mWalk = Walk::Arrived;
        }
        else if (mWalk == Walk::Walking)
        {
            UpdateGait(*path);
        }
        return mWalk;
    }
    void StopWalking()
    {
        RemoveChildTaskOfType(*this, FollowPathTask::kType);
        mWalk = Walk::Idle;
    }

private:
    FollowPathTask *GetPath()
    {
        FollowPathTask *path = FindPathTask(*this);
        return path ? path : AddPathTask(*this);
    }
    Walk Follow(FollowPathTask *path, PathStatus status)
    {
        const bool isReady = status == PathStatus::Ready && path->StartFollowing();
        mWalk = isReady ? Walk::Walking : status == PathStatus::Pending ? Walk::Planning : Walk::Failed;
        return mWalk;
    }

    Walk mWalk = Walk::Idle; // a loaded task restarts its walk
};
}
