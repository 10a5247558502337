// Runs another tree: the first one whose condition is true. Chooses when it starts, and whenever its status is queried.

#include "ai/behaviour/node_expression.h"
#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/tasks/composite_task.h"

namespace Kovra
{
static constexpr u32 kId = 705;

namespace
{
/// Limits trees that contain each other, or themselves. Nested objects share one count of chosen trees, which restarts
/// with the outermost.
class NestedChoice
{
public:
    NestedChoice() { sChosen = sDepth++ == 0 ? 0 : sChosen; }
    ~NestedChoice() { --sDepth; }
    NestedChoice(const NestedChoice &) = delete;
    NestedChoice &operator=(const NestedChoice &) = delete;

    static bool MayGoOn()
    {
        constexpr u32 kMostTrees = 128;
        return sDepth <= kDeepest && ++sChosen <= kMostTrees;
    }

    static constexpr u32 kDeepest = 16; // nested trees

private:
    static inline u32 sDepth = 0, sChosen = 0;
};

struct TreeSwitchComposite final : NodeWithFields<CompositeNode, kId, 1>
{
    struct Branch
    {
        OperatorSlot mCondition; // empty: always
        u32 mTreeId = 0;         // 0: none
    };

    explicit TreeSwitchComposite(u32 taskType) : NodeWithFields(taskType) { mBranches.GrowAndAppend(Branch()); }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        constexpr u32 kLeastSize = 13;
        if (version == 0)
        {
            fields(mBranches[0].mTreeId);
            return;
        }
        u32 count = mBranches.GetCount();
        fields(count);
        fields.Elements(fields.IsReading() ? CheckStreamCount(fields.GetStream(), count, kLeastSize) : count,
                        mBranches,
                        [&](const Branch &branch)
                        {
                            fields.Stored(branch.mCondition);
                            fields(branch.mTreeId);
                        });
        fields(mFlag);
    }

    DynamicArray<Branch> mBranches;
    bool mFlag = false;
};

class SubtreeTask final : public TaskWithState<CompositeTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mTreeId); }

    void Tick(f32 step) override { BehaviourTask::Tick(step); }

    TaskStatus GetStatus() override
    {
        const NestedChoice choice;
        const TaskStatus status = CompositeTask::GetStatus();
        return status != TaskStatus::Holds ? status
               : !ChooseSubtree()          ? TaskStatus::Fails
               : mFirstChild               ? mFirstChild->GetStatus()
                                           : TaskStatus::Holds;
    }

    bool Start() override
    {
        StartTask(*this);
        const NestedChoice choice;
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
    const TreeSwitchComposite::Branch *ChooseBranch()
    {
        const auto *node = GetNode<TreeSwitchComposite>();
        for (u32 i = 0; node && i < node->mBranches.GetCount(); ++i)
        {
            const auto &branch = node->mBranches[i];
            if (branch.mCondition.IsEmpty() || branch.mCondition.IsTrue(GetExpressionContext(*this)))
            {
                return &branch;
            }
        }
        return nullptr;
    }

    bool IsTooDeep() const
    {
        u32 depth = 0;
        for (const BehaviourTask *task = mParent; task; task = task->mParent)
        {
            depth += task->mType == kId;
        }
        return depth >= NestedChoice::kDeepest;
    }

    /// Builds the chosen tree unless it exists already. Returns false if there is none to run.
    bool ChooseSubtree()
    {
        const auto *branch = ChooseBranch();
        if (!branch)
        {
            return false;
        }
        if (branch->mTreeId == mTreeId)
        {
            return true;
        }
        FreeChildTasks(*this);
        mTreeId = branch->mTreeId;
        if (mTreeId == 0)
        {
            return true;
        }
        const BehaviourTree *tree = FindBehaviourTree(mTreeId);
        bool ok = tree && NestedChoice::MayGoOn() && !IsTooDeep();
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
