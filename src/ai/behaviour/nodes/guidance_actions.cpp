// 106 joins a guidance node, 114 follows a guidance spline, 115 ends guidance.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/guidance/guidance_task.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
namespace
{
struct UseGuidanceNodeAction final : NodeWithFields<ActionNode, 106, 5>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        constexpr u32 kOldSizes[] = {4, 17, 21};
        if (version < 3)
        {
            fields.Unused(kOldSizes[version]);
            return;
        }
        fields(mNode);
        fields.If(version >= 4, mIsLed);
        fields.If(version >= 5, mPlaces);
    }

    NodeParameter mNode;
    bool mIsLed = false;  // runs the guidance itself until it ends; else it only sends an order
    bool mPlaces = false; // teleports the agent there
};

class JoinGuidanceNodeTask final : public TaskWithState<ActionTask, 106, 5>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<UseGuidanceNodeAction>();
        EntityId place = kNoEntity;
        bool isSent =
            node && EvaluateEntity(node->mNode, *this, place) && place != kNoEntity && !IsLedTo(GetController(), place);
        if (isSent && node->mIsLed)
        {
            auto *guidance = static_cast<GuidanceTask *>(AddChildTask(*this, GuidanceTask::kType, nullptr, false));
            if (guidance)
            {
                guidance->SetFirstNode(place, node->mPlaces);
                guidance->Start();
                return true;
            }
            isSent = false;
        }
        const GuidanceNodePayload order{.mNode = place, .mPlaces = isSent && node->mPlaces, .mReplaces = 1};
        isSent = isSent && TellHost(GetController(), MessageId::EnterGuidanceNode, order);
        EndTask(*this, isSent);
        return isSent;
    }

    void Think(f32) override
    {
        const BehaviourTask *guidance = FindChildTaskOfType(*this, GuidanceTask::kType, false);
        if (!HasFlag(Done) && (!guidance || guidance->HasFlag(Done)))
        {
            EndTask(*this, guidance && !guidance->HasFlag(Failed));
        }
    }

    void Stop() override
    {
        RemoveChildTaskOfType(*this, GuidanceTask::kType);
        ActionTask::Stop();
    }
};

struct FollowGuidanceSplineAction final : NodeWithFields<ActionNode, 114, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override { fields.If(version > 0, mSpline); }

    static constexpr u32 kSplineClass = 81;
    NodeParameter mSpline{MakeEntityRefValue(kNoEntity, kSplineClass)};
};

/// Sends an order to the guidance of the agent. The order only arrives after all controllers have thought, so the
/// action lasts until the order ends its tree. Else the next action in a sequence, or the choice of the next spline,
/// would come too early.
template <u32 kId>
class GuidanceOrderTask : public TaskWithState<ActionTask, kId>
{
public:
    using TaskWithState<ActionTask, kId>::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        const bool isSent = Send();
        if (!isSent)
        {
            EndTask(*this, false);
        }
        return isSent;
    }

private:
    virtual bool Send() = 0;
};

class LeaveGuidanceNodeTask final : public GuidanceOrderTask<114>
{
public:
    using GuidanceOrderTask::GuidanceOrderTask;

private:
    bool Send() override
    {
        const auto *node = GetNode<FollowGuidanceSplineAction>();
        EntityId spline = kNoEntity;
        const bool isRight = node && EvaluateEntity(node->mSpline, *this, spline);
        if (isRight && spline != kNoEntity)
        {
            TellHost(GetController(), MessageId::FollowGuidanceSpline, WordPayload{spline});
        }
        return isRight && TellHost(GetController(), MessageId::LeaveGuidanceNode);
    }
};

struct FinishGuidanceAction final : NodeWithFields<ActionNode, 115, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override { fields.If(version > 0, mKeepsMoving); }

    bool mKeepsMoving = false;
};

class FinishGuidanceTask final : public GuidanceOrderTask<115>
{
public:
    using GuidanceOrderTask::GuidanceOrderTask;

private:
    bool Send() override
    {
        const auto *node = GetNode<FinishGuidanceAction>();
        return node && TellHost(GetController(), MessageId::FinishGuidance, FlagPayload{node->mKeepsMoving});
    }
};
}

const NodeType kUseGuidanceNodeNodeType{
    106, MakeNode<UseGuidanceNodeAction>, MakeTask<JoinGuidanceNodeTask>(), MakeTask<JoinGuidanceNodeTask>()};
const NodeType kFollowGuidanceSplineNodeType{
    114, MakeNode<FollowGuidanceSplineAction>, MakeTask<LeaveGuidanceNodeTask>(), MakeTask<LeaveGuidanceNodeTask>()};
const NodeType kFinishGuidanceNodeType{
    115, MakeNode<FinishGuidanceAction>, MakeTask<FinishGuidanceTask>(), MakeTask<FinishGuidanceTask>()};
}
