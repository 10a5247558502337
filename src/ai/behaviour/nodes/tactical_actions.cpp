// 1009 plans a path over the tactical nodes, 1010 advances to its next one. Trees walk to the position on the
// blackboard.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/one_step_task.h"

namespace Kovra
{
namespace
{
struct TacticalMoveAction final : NodeWithFields<ActionNode, 1009, 6>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mFrom, mTarget, mIsFlanking); }

    NodeParameter mFrom, mTarget;
    u32 mIsFlanking = 0;
};
using NextTacticalNodeAction = NodeWithFields<ActionNode, 1010, 6>;

class PlanTacticalPathTask final : public OneStepTask<1009>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<TacticalMoveAction>();
        CharacterAiController *mind = FindCharacterMind(GetController());
        Vector3 from, target;
        return node && mind && node->mIsFlanking <= 1 && EvaluateVector(node->mFrom, *this, from) &&
               EvaluateVector(node->mTarget, *this, target) &&
               PlanTacticalPath(mind->mTacticalPath, from, target, node->mIsFlanking != 0);
    }
};

class AdvanceNodeListTask final : public OneStepTask<1010>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        CharacterAiController *mind = FindCharacterMind(GetController());
        return mind && ++mind->mTacticalPath.mNext < mind->mTacticalPath.mNodes.GetCount();
    }
};
}

const NodeType kTacticalMoveNodeType{1009, MakeNode<TacticalMoveAction>, MakeTask<PlanTacticalPathTask>()};
const NodeType kNextTacticalNodeNodeType{1010, MakeNode<NextTacticalNodeAction>, MakeTask<AdvanceNodeListTask>()};
}
