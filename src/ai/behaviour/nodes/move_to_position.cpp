// Walks to a place, or to a random point around it.

#include "ai/behaviour/node_types.h"
#include "ai/tasks/path_task.h"
#include "ai/tasks/task_families.h"
#include "core/maths/random.h"

#include <cmath>

namespace Kovra
{
static constexpr u32 kId = 107;

namespace
{
struct MoveToPositionAction final : NodeWithFields<ActionNode, kId, 4>
{
    explicit MoveToPositionAction(u32 taskType) : NodeWithFields(taskType) { mNotifies = true; }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.Set(mNotifies, mNotifies || version < 4);
        if (version == 0)
        {
            fields.ReadVariable(mTarget);
            fields.ReadNumber(mMostScatter);
            return;
        }
        fields(mTarget);
        fields.If(version > 2, mLeastScatter);
        fields(mMostScatter);
        fields.If(version > 1, mArrivalRadius);
    }

    NodeParameter mTarget;
    NodeParameter mLeastScatter{MakeFloatValue(0)}, mMostScatter{MakeFloatValue(0)}; // metres from the target
    NodeParameter mArrivalRadius{MakeFloatValue(0.2f)};                              // metres
};

class MoveToAction final : public TaskWithState<ActionTask, kId, 6>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mIsFollowing); }

    bool Start() override
    {
        StartTask(*this);
        mIsFollowing = false;
        const auto *node = GetNode<MoveToPositionAction>();
        Vector3 place;
        f32 least, most, radius;
        FollowPathTask *path = nullptr;
        if (node && EvaluatePosition(node->mTarget, *this, place) && EvaluateFloat(node->mLeastScatter, *this, least) &&
            EvaluateFloat(node->mMostScatter, *this, most) && EvaluateFloat(node->mArrivalRadius, *this, radius))
        {
            path = AddPathTask(*this);
        }
        if (!path)
        {
            EndTask(*this, false);
            return false;
        }
        if (most > 0)
        {
            const f32 distance = RandomFloatInRange(least, most);
            const f32 angle = RandomFloatInRange(-kPi, kPi);
            place += Vector3{std::sin(angle), 0, std::cos(angle)} * distance;
        }
        path->SetArrivalRadius(radius);
        Follow(*path, path->RequestPathTo(place));
        return true;
    }

    /// Plans its path again after loading, as searches aren't saved.
    void OnFrame() override
    {
        if (HasFlag(Running) && !HasFlag(Done) && !mIsFollowing)
        {
            RemoveChildTaskOfType(*this, FollowPathTask::kType);
            Start();
        }
    }

    void Think(f32) override
    {
        FollowPathTask *path = FindPathTask(*this);
        if (HasFlag(Done))
        {
            return;
        }
        if (!path)
        {
            EndTask(*this, false);
        }
        else if (!mIsFollowing)
        {
            Follow(*path, path->GetPathStatus());
        }
        else if (path->HasFlag(Done) || path->HasFlag(Failed))
        {
            EndTask(*this, !path->HasFlag(Failed));
        }
        else
        {
            UpdateGait(*path);
        }
    }

    void Stop() override
    {
        RemoveChildTaskOfType(*this, FollowPathTask::kType);
        ActionTask::Stop();
    }

private:
    void Follow(FollowPathTask &path, PathStatus status)
    {
        mIsFollowing = status == PathStatus::Ready && path.StartFollowing();
        if (status == PathStatus::Failed)
        {
            EndTask(*this, false);
        }
    }

    bool mIsFollowing = false;
};
}

const NodeType kMoveToPositionNodeType{
    kId, MakeNode<MoveToPositionAction>, MakeTask<MoveToAction>(), MakeTask<MoveToAction>()};
}
