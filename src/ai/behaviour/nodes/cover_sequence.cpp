// Fights from cover with six other trees: enters it, waits, rises, fires, returns, and repeats. The last one leaves it.

#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/composite_task.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/moves.h"

namespace Kovra
{
static constexpr u32 kId = 2000;

namespace
{
/// Stored, so keep the values.
enum Phase : u32
{
    Over = 0,
    Enter = 1,
    Wait = 2,
    Rise = 3,
    Fire = 4,
    Return = 5,
    Leave = 6,
    NoPhase = 7,
};

struct CoverSequenceComposite final : NodeWithFields<CompositeNode, kId>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override
    {
        for (const Phase phase : {Enter, Leave, Wait, Rise, Return, Fire})
        {
            fields(mTrees[phase]);
        }
        fields(mCoverPoint);
    }

    u32 mTrees[NoPhase] = {}; // by phase; 0: none
    NodeParameter mCoverPoint;
};

class CoverSequenceTask final : public TaskWithState<CompositeTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mPhase, mNextPhase, mHasStarted, mIsPhaseRunning); }

    void BindDefinition(const BehaviourNode *node) override
    {
        CompositeTask::BindDefinition(node);
        const auto *sequence = GetNode<CoverSequenceComposite>();
        for (u32 phase = Enter; sequence && !mFirstChild && phase < NoPhase; ++phase)
        {
            mTasks[phase] = BuildTree(sequence->mTrees[phase]);
        }
        for (BehaviourTask *task : mTasks)
        {
            if (task)
            {
                AppendChildTask(*this, *task);
            }
        }
    }

    /// Finds the children of each phase again after loading.
    void OnFrame() override
    {
        const auto *node = GetNode<CoverSequenceComposite>();
        BehaviourTask *child = mFirstChild;
        for (u32 phase = Enter; node && phase < NoPhase; ++phase)
        {
            const bool isThere = child && node->mTrees[phase] != 0 && child->GetTreeId() == node->mTrees[phase];
            mTasks[phase] = isThere ? child : nullptr;
            child = isThere ? child->mNextSibling : child;
        }
    }

    TaskStatus GetStatus() override { return mTasks[Enter] ? mTasks[Enter]->GetStatus() : TaskStatus::Fails; }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<CoverSequenceComposite>();
        EntityId cover;
        mPhase = Enter;
        mNextPhase = NoPhase;
        mIsPhaseRunning = false;
        mHasStarted = node && mTasks[Enter] && EvaluateEntity(node->mCoverPoint, *this, cover) && cover != kNoEntity;
        if (!mHasStarted || !mTasks[Enter]->Start())
        {
            EndTask(*this, false);
            return false;
        }
        mIsPhaseRunning = true;
        return true;
    }

    void OnTick(f32 step) override
    {
        BehaviourTask *task = mTasks[mPhase];
        if (HasFlag(Done))
        {
            return;
        }
        if (mIsPhaseRunning && task)
        {
            task->Tick(step);
            const bool mayLeave = mNextPhase != NoPhase && CanInterruptSubtree(*task);
            if (!task->HasFlag(Done) && !mayLeave)
            {
                return;
            }
            Advance(task->HasFlag(Done) && task->HasFlag(Failed));
        }
        RunPhases();
    }

    bool CanInterrupt() override { return !mHasStarted; }

    void Interrupt() override
    {
        if (!HasFlag(Done) && mPhase != Over && mPhase != Leave && ChangePhase(Leave))
        {
            RunPhases();
        }
    }

    void Suspend() override
    {
        if (HasFlag(Running) && !HasFlag(Suspended))
        {
            LeavePhase();
            mPhase = Over;
            mNextPhase = NoPhase;
            SetTaskDone(*this);
        }
        CompositeTask::Suspend();
    }

    void Stop() override
    {
        GetUp();
        mHasStarted = mIsPhaseRunning = false;
        mPhase = Over;
        CompositeTask::Stop();
    }

private:
    /// Ends the cover move if the character is still in it.
    void GetUp()
    {
        const ActorClient *body = FindActorClient(GetController().GetHost().GetEntityId());
        if (body && IsInAiCover(*body))
        {
            RequestMoveEnd(body->GetId());
        }
    }

    BehaviourTask *BuildTree(u32 id)
    {
        // A tree that contains itself would never end.
        constexpr u32 kDeepest = 4;
        static u32 sDepth = 0;
        const BehaviourTree *tree = id != 0 && sDepth < kDeepest ? FindBehaviourTree(id) : nullptr;
        ++sDepth;
        bool ok = tree != nullptr;
        BehaviourTask *task = ok ? GetController().BuildTaskTree(tree->mRoot, id, ok) : nullptr;
        --sDepth;
        if (!ok)
        {
            GetController().FreeTask(task);
        }
        return ok ? task : nullptr;
    }

    void LeavePhase()
    {
        if (mIsPhaseRunning && mTasks[mPhase])
        {
            StopTaskSubtree(*mTasks[mPhase]);
        }
        mIsPhaseRunning = false;
    }

    /// Returns false if the running task must end first.
    bool ChangePhase(Phase phase)
    {
        BehaviourTask *task = mIsPhaseRunning ? mTasks[mPhase] : nullptr;
        if (task && !CanInterruptSubtree(*task))
        {
            mNextPhase = phase;
            InterruptTaskSubtree(*task);
            return false;
        }
        LeavePhase();
        mPhase = phase;
        mNextPhase = NoPhase;
        return true;
    }

    void Advance(bool hasFailed)
    {
        const u32 pending = mNextPhase;
        LeavePhase();
        mNextPhase = NoPhase;
        const bool isAtEdge = mPhase == Enter || mPhase == Leave;
        if (pending != NoPhase)
        {
            mPhase = pending;
        }
        else if (hasFailed)
        {
            SetFailed(true);
            mPhase = isAtEdge ? Over : Leave;
        }
        else
        {
            mPhase = mPhase == Wait && !mTasks[Rise] ? Leave
                     : mPhase == Return              ? Wait
                     : mPhase == Leave               ? Over
                                                     : Phase(mPhase + 1);
        }
    }

    /// Runs phases until one doesn't end at once.
    void RunPhases()
    {
        // Limited, as phases that end at once would repeat for ever.
        for (u32 changes = 0; changes < NoPhase && mPhase != Over; ++changes)
        {
            BehaviourTask *task = mTasks[mPhase];
            mIsPhaseRunning = task != nullptr;
            const bool hasStarted = !task || task->Start();
            if (task && hasStarted && !task->HasFlag(Done))
            {
                return;
            }
            Advance(!hasStarted || (task && task->HasFlag(Failed)));
        }
        if (mPhase == Over)
        {
            SetTaskDone(*this);
        }
    }

    u32 mPhase = Over;
    u32 mNextPhase = NoPhase; // once the current phase allows it
    bool mHasStarted = false;
    bool mIsPhaseRunning = false;
    BehaviourTask *mTasks[NoPhase] = {}; // children, by phase
};
}

const NodeType kCoverSequenceNodeType{kId, MakeNode<CoverSequenceComposite>, MakeTask<CoverSequenceTask>()};
}
