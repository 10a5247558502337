#pragma once

#include "ai/tasks/task_families.h"

namespace Kovra
{
/// Runs several children, and ends by how they do (CompositeMode). It ticks the children itself.
class CompositeTask : public NodeTask
{
public:
    CompositeTask(u32 type, AiController &controller) : NodeTask(type, controller) {}

    bool IsKindOf(u32 kind) const override { return kind == kCompositeNode || NodeTask::IsKindOf(kind); }
    void BindDefinition(const BehaviourNode *node) override;
    TaskStatus GetStatus() override;
    void Tick(f32 step) override;
    void TransferFields(RecordFields &fields) const override;

protected:
    /// Returns true if FirstFailure and FirstSuccess also end with the last child.
    virtual bool EndsWithLastChild() const { return true; }
    virtual void EndComposite() { SetTaskDone(*this); }

    /// Returns the id of the child node that the child was made for. Not every task knows its own node, and one below a
    /// note has another.
    u32 GetChildNodeId(const BehaviourTask &child);
    void ResetOutcome();
    /// Stops a child that has ended or refused to start. This task may end with it.
    void FinishChild(BehaviourTask &child);
    /// Makes it the current child. Returns true if it runs; otherwise its end has been dealt with.
    bool StartChild(BehaviourTask &child);
    /// Returns false while the current child runs on.
    bool TickCurrentChild(f32 step);
    void StopCurrentChild();

    u32 mMode = u32(CompositeMode::FirstFailure);
    bool mHasFailure = false, mHasSuccess = false; // of any child
    BehaviourTask *mCurrent = nullptr;             // in composites that run one child at a time

private:
    bool HaveAllEnded() const;
};
}
