#pragma once

#include "ai/tasks/path_task.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
/// An action that sends its agent somewhere, again and again or once.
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

    /// There is no way when it is Walk::Failed at once.
    Walk WalkTo(const Vector3 &place)
    {
        FollowPathTask *path = GetPath();
        return Follow(path, path ? path->RequestPathTo(place) : PathStatus::Failed);
    }
    /// Until it is so far from a place, metres.
    Walk WalkAwayFrom(const Vector3 &place, f32 radius)
    {
        FollowPathTask *path = GetPath();
        return Follow(path, path ? path->RequestPathWithRadius(place, radius) : PathStatus::Failed);
    }
    /// Each frame. Arrived and Failed are told until the next walk.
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

    Walk mWalk = Walk::Idle; // a loaded task walks anew
};
}
