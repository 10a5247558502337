// Act on the phases of their child: start, stop, success and failure. 810 sets variables and properties, 809 sends
// messages to the agent.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/task_families.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
enum Phase : u32
{
    OnStart,
    OnStop,
    OnSuccess,
    OnFailure,
    PhaseCount,
};

struct Assignment
{
    NodeParameter mTarget, mValue;
};

struct PhaseAssignDecorator final : NodeWithFields<DecoratorNode, 810, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        u32 count = PhaseCount;
        fields(count);
        for (u32 i = 0; i < count && !fields.GetStream().HasFailed(); ++i)
        {
            Assignment surplus;
            const Assignment &assignment = i < PhaseCount ? mAssignments[i] : surplus;
            version == 0 ? fields.ReadVariable(assignment.mTarget) : fields(assignment.mTarget);
            fields(assignment.mValue);
        }
    }

    Assignment mAssignments[PhaseCount];
};

struct PhaseMessageDecorator final : NodeWithFields<DecoratorNode, 809>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override
    {
        u32 count = PhaseCount;
        fields(count);
        for (u32 i = 0; i < count && !fields.GetStream().HasFailed(); ++i)
        {
            u32 surplus = 0;
            u16 surplusTag = 0;
            fields(i < PhaseCount ? mValues[i] : surplus);
            fields.Stored(i < PhaseCount ? mTags[i] : surplusTag);
            fields.UnusedTexts(1, nullptr); // a note for designers
        }
    }

    u32 mValues[PhaseCount] = {}; // 0: none
    u16 mTags[PhaseCount] = {};   // for designers
};

/// RunPhase returns false if it couldn't do its job.
template <u32 kId, u32 kVersion>
class PhaseTask : public TaskWithState<DecoratorTask, kId, kVersion>
{
public:
    using TaskWithState<DecoratorTask, kId, kVersion>::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        if (!RunPhase(OnStart))
        {
            EndTask(*this, false);
            return false;
        }
        if (!DecoratorTask::Start())
        {
            return false;
        }
        NoteEnd();
        return true;
    }
    void OnTick(f32 step) override
    {
        if (!this->HasFlag(BehaviourTask::Done))
        {
            DecoratorTask::OnTick(step);
            NoteEnd();
        }
    }
    void Stop() override
    {
        RunPhase(OnStop);
        DecoratorTask::Stop();
    }

protected:
    virtual bool RunPhase(Phase phase) = 0;

private:
    void NoteEnd()
    {
        const bool hasFailed = this->HasFlag(BehaviourTask::Failed);
        if (this->HasFlag(BehaviourTask::Done) && !RunPhase(hasFailed ? OnFailure : OnSuccess))
        {
            this->SetFailed(true);
        }
    }
};

class SetVariablesTask final : public PhaseTask<810, 1>
{
public:
    using PhaseTask::PhaseTask;

protected:
    bool RunPhase(Phase phase) override
    {
        const auto *node = GetNode<PhaseAssignDecorator>();
        TypedValue value;
        if (!node || !EvaluateParameter(node->mAssignments[phase].mTarget, *this, value))
        {
            return true; // nothing to set
        }
        return EvaluateParameter(node->mAssignments[phase].mValue, *this, value) &&
               AssignParameter(node->mAssignments[phase].mTarget, *this, value);
    }
};

class MessageEventsTask final : public PhaseTask<809, 0>
{
public:
    using PhaseTask::PhaseTask;

protected:
    bool RunPhase(Phase phase) override
    {
        const auto *node = GetNode<PhaseMessageDecorator>();
        EntityMessage *message = node && node->mValues[phase] != 0
                                     ? CreateEntityMessage(MessageId::FireKeyedLinks, WordPayload{node->mValues[phase]})
                                     : nullptr;
        if (message)
        {
            message->mAddress = message->mSecondId = GetController().GetHost().GetEntityId();
            PostEntityMessage(message);
        }
        return true;
    }
};
}

const NodeType kPhaseAssignNodeType{
    810, MakeNode<PhaseAssignDecorator>, MakeTask<SetVariablesTask>(), MakeTask<SetVariablesTask>()};
const NodeType kPhaseMessageNodeType{
    809, MakeNode<PhaseMessageDecorator>, MakeTask<MessageEventsTask>(), MakeTask<MessageEventsTask>()};
}
