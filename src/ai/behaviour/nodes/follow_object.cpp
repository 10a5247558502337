// Keeps near a target that may move: walks to it, and faces it when near enough.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/path_task.h"
#include "ai/tasks/task_families.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kId = 1040;
static constexpr f32 kUsualNear = 5, kUsualFar = 10; // metres
static constexpr f32 kMoved = 1;                     // metres that the target must move for a new path

namespace
{
struct GameFollowObjectAction final : NodeWithFields<ActionNode, kId, 2>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.If(version > 0, mTarget, mNear, mFar);
        fields.If(version > 1, mWarpPeriod, mWarpDistance);
    }

    NodeParameter mTarget;
    NodeParameter mNear, mFar; // metres
    // Jumps ahead on its path: every mWarpPeriod seconds by mWarpDistance metres.
    NodeParameter mWarpPeriod, mWarpDistance;
};

class KeepInRangeTask final : public TaskWithState<ActionTask, kId, 3>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override
    {
        state(mTarget, mNear, mFar, mSinceReplan, mWarpPeriod, mWarpDistance);
    }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<GameFollowObjectAction>();
        Vector3 place;
        const bool canFollow = node && EvaluateEntity(node->mTarget, *this, mTarget) && ReadRange() && ReadWarp() &&
                               FindTargetPlace(place) && AddPathTask(*this);
        if (!canFollow)
        {
            EndTask(*this, false);
            return false;
        }
        mMode = Mode::Wait;
        if (IsOutside(place))
        {
            PlanPath(place);
        }
        return true;
    }

    void Think(f32 step) override
    {
        if (HasFlag(Done) && HasFlag(Failed))
        {
            return;
        }
        FollowPathTask *path = FindPathTask(*this);
        Vector3 place;
        ReadRange();
        if (!path || !FindTargetPlace(place))
        {
            Fail();
            return;
        }
        switch (mMode)
        {
        case Mode::Wait:
            if (IsOutside(place))
            {
                SetTaskDone(*this, false);
                PlanPath(place);
                break;
            }
            GetController().RequestFacing(place - GetController().GetHostPosition(), {});
            SetTaskDone(*this); // but it continues until it is stopped
            break;
        case Mode::Plan:
            FollowPath(*path, path->GetPathStatus());
            break;
        case Mode::Walk:
            Walk(*path, place, step);
            break;
        }
    }

    /// Plans its path again after loading.
    void OnFrame() override { mMode = Mode::Wait; }

    void Stop() override
    {
        ReleaseWay();
        RemoveChildTaskOfType(*this, FollowPathTask::kType);
        ActionTask::Stop();
    }

private:
    enum class Mode : u32
    {
        Wait,
        Plan,
        Walk,
    };

    /// Claims the nodes of the path, so that other characters prefer different paths.
    void ClaimWay(const FollowPathTask &path)
    {
        ReleaseWay();
        for (const PathPoint &point : path.GetPath())
        {
            if (point.mNode != kNoNavNode && mClaimed.GrowAndAppend(point.mNode))
            {
                ClaimNavNode(point.mNode, GetController().GetHost().GetEntityId());
            }
        }
    }
    void ReleaseWay()
    {
        for (const u16 node : mClaimed)
        {
            ReleaseNavNodeClaim(node, GetController().GetHost().GetEntityId());
        }
        mClaimed.TruncateArray(0);
    }

    void Fail()
    {
        ReleaseWay();
        mMode = Mode::Wait;
        EndTask(*this, false);
    }

    /// Returns false if only one of the two values is given.
    bool ReadWarp()
    {
        const auto *node = GetNode<GameFollowObjectAction>();
        mWarpPeriod = mWarpDistance = 0;
        return node && EvaluateFloat(node->mWarpPeriod, *this, mWarpPeriod) ==
                           EvaluateFloat(node->mWarpDistance, *this, mWarpDistance);
    }

    /// Returns false if either value is missing.
    bool ReadRange()
    {
        const auto *node = GetNode<GameFollowObjectAction>();
        mNear = kUsualNear;
        mFar = kUsualFar;
        return node && EvaluateFloat(node->mNear, *this, mNear) && EvaluateFloat(node->mFar, *this, mFar);
    }

    bool FindTargetPlace(Vector3 &outPlace) const
    {
        const BaseEntity *target = FindEntity(mTarget);
        return target && target->GetPosition(outPlace);
    }

    bool IsOutside(const Vector3 &place)
    {
        const FollowPathTask *path = mMode == Mode::Walk ? FindPathTask(*this) : nullptr;
        // A target on a table is farther away than the end of the path to it.
        const f32 distance = Length3(place - GetController().GetHostPosition());
        return std::max(distance, path ? GetPathLengthLeft(*path) : 0) >= mNear;
    }

    void PlanPath(const Vector3 &place)
    {
        FollowPathTask *path = FindPathTask(*this);
        mGoal = place;
        mMode = Mode::Plan;
        mSinceReplan = mSinceWarp = 0;
        FollowPath(*path, path->RequestPathTo(place));
    }

    void FollowPath(FollowPathTask &path, PathStatus status)
    {
        if (status == PathStatus::Ready && path.StartFollowing())
        {
            ClaimWay(path);
            mMode = Mode::Walk;
        }
        else if (status != PathStatus::Pending)
        {
            Fail();
        }
    }

    void Walk(FollowPathTask &path, const Vector3 &place, f32 step)
    {
        if (path.HasFlag(Failed))
        {
            Fail();
            return;
        }
        mSinceReplan += step;
        mSinceWarp += step;
        if (!path.HasFlag(Done)) // else it has stopped, and would go on
        {
            UpdateGait(path);
        }
        if (!CanInterruptSubtree(path))
        {
            return;
        }
        if (!IsOutside(place) || path.HasFlag(Done))
        {
            path.StopFollowing();
            ReleaseWay();
            mMode = Mode::Wait;
        }
        else if (Length3(place - mGoal) >= kMoved && mSinceReplan > GetReplanInterval(place))
        {
            PlanPath(place);
        }
        else if (mWarpPeriod > 0 && mWarpDistance > 0 && mSinceWarp > mWarpPeriod)
        {
            path.RequestWarp(mWarpDistance);
            mSinceWarp = 0;
        }
    }

    /// The farther the target is, the less its movements matter.
    f32 GetReplanInterval(const Vector3 &place)
    {
        const f32 distance = Length3(place - GetController().GetHostPosition());
        return distance * distance > 2 * mFar * mFar ? 2.5f : distance > mFar ? 0.75f : 0.5f;
    }

    EntityId mTarget = kNoEntity;
    f32 mNear = 0, mFar = 0; // metres
    f32 mSinceReplan = 0;    // seconds
    f32 mWarpPeriod = 0, mWarpDistance = 0, mSinceWarp = 0;
    Mode mMode = Mode::Wait;
    Vector3 mGoal;
    DynamicArray<u16> mClaimed; // nodes of the path
};
}

const NodeType kFollowObjectNodeType{kId, MakeNode<GameFollowObjectAction>, MakeTask<KeepInRangeTask>()};
}
