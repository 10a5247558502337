// 901 tests whether there is a target, 911 whether one character knows of another because it has seen him.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/control/ai_system.h"
#include "ai/tasks/task_families.h"
#include "core/console/print.h"
#include "core/console/registry.h"

namespace Kovra
{
static bool sHasThreat; // for agents without senses of their own, set by "AI.Actor.SetHasThreat"

namespace
{
using HasThreatNode = NodeWithFields<ConditionNode, 901>;

class CharacterHasThreatCondition final : public TaskWithState<ConditionTask, 901>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override { return GetController().HasThreat(); }
};

class HasThreatCondition final : public TaskWithState<ConditionTask, 901>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override { return sHasThreat; }
};

struct TargetKnownNode final : NodeWithFields<ConditionNode, 911>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mObserver, mTarget, mMaximumAge); }

    NodeParameter mObserver, mTarget;
    NodeParameter mMaximumAge{MakeFloatValue(1)}; // seconds
};

class AwarenessCondition final : public TaskWithState<ConditionTask, 911, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<TargetKnownNode>();
        EntityId observer, target;
        f32 age;
        if (!node || !EvaluateEntity(node->mObserver, *this, observer) ||
            !EvaluateEntity(node->mTarget, *this, target) || !EvaluateFloat(node->mMaximumAge, *this, age))
        {
            return false;
        }
        AiController *controller = FindAiControllerById(observer);
        return controller && controller->IsTargetKnown(target, age);
    }
};
}

static bool SetHasThreatCommand(bool value, bool noArgument)
{
    sHasThreat = noArgument ? sHasThreat : value;
    return ConsolePrint(u"Has Threat: %ls", sHasThreat ? u"On" : u"Off");
}

void RegisterThreatSwitch()
{
    RegisterBoolCommand(u"AI.Actor.SetHasThreat", SetHasThreatCommand, "AI.Actor.SetHasThreat");
}

const NodeType kHasThreatNodeType{
    901, MakeNode<HasThreatNode>, MakeTask<CharacterHasThreatCondition>(), MakeTask<HasThreatCondition>()};
const NodeType kTargetKnownNodeType{
    911, MakeNode<TargetKnownNode>, MakeTask<AwarenessCondition>(), MakeTask<AwarenessCondition>()};
}
