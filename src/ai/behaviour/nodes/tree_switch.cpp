// Runs another tree.

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/composite_task.h"

namespace Kovra
{
static constexpr u32 kId = 705;

namespace
{
struct TreeSwitchComposite final : NodeWithFields<CompositeNode, kId, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) override
    {
        if (version == 0)
        {
            fields(mTreeId);
            return;
        }
        // Branches with conditions of their own: only one without is known, and it is always taken.
        u32 count = 1, form = 0, end = 0;
        bool hasCondition = false;
        fields(count);
        if (fields.IsReading() && count != 1)
        {
            fields.GetStream().Fail("a choice of trees by conditions");
            return;
        }
        fields(form, hasCondition);
        if (fields.IsReading() && hasCondition)
        {
            fields.GetStream().Fail("a condition that nobody knows");
            return;
        }
        fields(end, mTreeId, mFlag);
    }

    u32 mTreeId = 0;
    bool mFlag = false;
};

class SubtreeTask final : public TaskWithState<CompositeTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(NodeFields &state) override { state(mTreeId); }

    void Tick(f32 step) override { BehaviourTask::Tick(step); }

    TaskStatus GetStatus() override
    {
        const TaskStatus status = CompositeTask::GetStatus();
        return status != TaskStatus::Holds ? status
               : !ChooseSubtree()          ? TaskStatus::Fails
               : mFirstChild               ? mFirstChild->GetStatus()
                                           : TaskStatus::Holds;
    }

    bool Start() override
    {
        StartTask(*this);
        const bool isChosen = ChooseSubtree();
        if (!isChosen || !mFirstChild)
        {
            SetTaskDone(*this);
            return isChosen;
        }
        const bool hasStarted = mFirstChild->Start();
        Think(0);
        return hasStarted;
    }

    void Think(f32) override
    {
        SetTaskDone(*this, !mFirstChild || mFirstChild->HasFlag(Done));
        SetFailed(mFirstChild && mFirstChild->HasFlag(Failed));
    }

private:
    /// Builds the tree unless it is there already.
    bool ChooseSubtree()
    {
        const auto *node = GetNode<TreeSwitchComposite>();
        if (!node)
        {
            return false;
        }
        if (node->mTreeId == mTreeId)
        {
            return true;
        }
        FreeChildTasks(*this);
        mTreeId = node->mTreeId;
        if (mTreeId == 0)
        {
            return true;
        }
        const BehaviourTree *tree = FindBehaviourTree(mTreeId);
        bool ok = tree != nullptr;
        BehaviourTask *task = ok ? GetController().BuildTaskTree(tree->mRoot, mTreeId, ok) : nullptr;
        if (task && ok)
        {
            AppendChildTask(*this, *task);
            return true;
        }
        GetController().FreeTask(task);
        mTreeId = 0;
        return false;
    }

    u32 mTreeId = 0;
};
}

const NodeType kTreeSwitchNodeType{
    kId, MakeNode<TreeSwitchComposite>, MakeTask<SubtreeTask>(), MakeTask<SubtreeTask>()};
}
