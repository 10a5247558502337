#pragma once

// The families of tasks that are made from nodes, and what a task of one of them is made of:
//
//     class TimeLimitTask final : public TaskWithState<DecoratorTask, 801>
//     {
//         using TaskWithState::TaskWithState;
//         void TransferState(RecordFields &state) const override { state(mTimeLeft); }
//         ...
//     };
//
// Composites are in composite_task.h.

#include "ai/behaviour/node_fields.h"
#include "ai/tasks/behaviour_task.h"

namespace Kovra
{
/// Does something. Only running it tells how it ends.
class ActionTask : public NodeTask
{
public:
    ActionTask(u32 type, AiController &controller) : NodeTask(type, controller) {}
    bool IsKindOf(u32 kind) const override { return kind == kActionNode || NodeTask::IsKindOf(kind); }
    TaskStatus GetStatus() override { return TaskStatus::MustRun; }
};

/// Changes how its first child runs, or what becomes of its result. Doesn't use other children.
class DecoratorTask : public NodeTask
{
public:
    DecoratorTask(u32 type, AiController &controller) : NodeTask(type, controller) {}
    bool IsKindOf(u32 kind) const override { return kind == kDecoratorNode || NodeTask::IsKindOf(kind); }
    TaskStatus GetStatus() override { return mFirstChild ? mFirstChild->GetStatus() : TaskStatus::Holds; }
    // Most start and end with their child.
    bool Start() override;
    void OnTick(f32 step) override;

protected:
    /// Takes over the child's end, and whether it has failed.
    void CopyOutcome(const BehaviourTask &child);
    /// Ends this task if the child can be stopped, and returns true; otherwise asks the child, once, to end soon.
    bool EndChildSoon(bool &wasAsked);
};

/// Asks something. Composites ask it through GetStatus; when it runs itself it ends with the answer. A monitor goes on
/// for as long as that is yes.
class ConditionTask : public NodeTask
{
public:
    enum class Occasion : u8
    {
        Query,
        Start,
        Tick,
    };

    ConditionTask(u32 type, AiController &controller) : NodeTask(type, controller) {}

    /// Answers the question.
    virtual bool Test(Occasion occasion) = 0;
    /// Returns the last answer for as long as its node says, and then asks again.
    virtual bool Evaluate(Occasion occasion);

    bool IsKindOf(u32 kind) const override { return kind == kConditionNode || NodeTask::IsKindOf(kind); }
    void BindDefinition(const BehaviourNode *node) override;
    TaskStatus GetStatus() override { return Evaluate(Occasion::Query) ? TaskStatus::Holds : TaskStatus::Fails; }
    bool Start() override;
    void OnFrame() override;
    void OnTick(f32 step) override;
    void TransferFields(RecordFields &fields) const override;

private:
    /// Returns true if its parent asks it. It then neither asks nor ends by itself.
    bool IsPartOfCondition() const { return mParent && mParent->IsKindOf(kConditionNode); }

    f32 mLastEvaluation = -1e30f; // seconds of game time
    bool mIsMonitor = false;
    bool mLastAnswer = false;
};

/// A class of tasks with the version of its saved state. Saved games are read by the program that wrote them, so there
/// is only one.
template <class Family, u32 kType, u32 kVersion = 0>
class TaskWithState : public Family
{
public:
    explicit TaskWithState(AiController &controller) : Family(kType, controller) {}

    virtual void TransferState(RecordFields &) const {}

    void TransferFields(RecordFields &fields) const override
    {
        fields.Version(kVersion);
        Family::TransferFields(fields);
        if (!fields.HasFailed())
        {
            TransferState(fields);
        }
    }
};
}
