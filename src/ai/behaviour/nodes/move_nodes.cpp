// Moves of characters: 910 tests whether one is running, 914 whether it could begin, 1035 ends it.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/game_move.h"

namespace Kovra
{
namespace
{
struct CurrentMoveNode final : NodeWithFields<ConditionNode, 910, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mEntity, mMove);
        fields.If(version > 0, mIsExpected);
    }

    NodeParameter mEntity;
    NameHash mMove = 0;
    bool mIsExpected = true;
};

struct MoveCanStartNode final : NodeWithFields<ConditionNode, 914>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mEntity, mMove, mIsEnabled); }

    NodeParameter mEntity;
    NameHash mMove = 0;
    bool mIsEnabled = true;
};

struct EndMoveAction final : NodeWithFields<ActionNode, 1035>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mMove); }

    NameHash mMove = 0;
};

class ModelStateCondition final : public TaskWithState<ConditionTask, 910, 2>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<CurrentMoveNode>();
        EntityId entity;
        if (!node || !EvaluateEntity(node->mEntity, *this, entity) || !FindModelClientObject(entity))
        {
            return false;
        }
        return IsInMove(entity, node->mMove) == node->mIsExpected;
    }
};

class ModelFlagCondition final : public TaskWithState<ConditionTask, 914>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<MoveCanStartNode>();
        EntityId entity;
        const ActorClient *client =
            node && EvaluateEntity(node->mEntity, *this, entity) ? FindActorClient(entity) : nullptr;
        const MoveManager *moves = client ? client->GetMoveManager() : nullptr;
        Move *move = moves ? moves->FindMoveById(node->mMove) : nullptr;
        return move && node->mIsEnabled && move->CanStart({});
    }
};

class AbortMoveTask final : public TaskWithState<ActionTask, 1035>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<EndMoveAction>();
        const EntityId host = GetController().GetHost().GetEntityId();
        if (node && IsInMove(host, node->mMove))
        {
            RequestMoveEnd(host);
        }
        EndTask(*this, node != nullptr);
        return node != nullptr;
    }
};
}

const NodeType kCurrentMoveNodeType{
    910, MakeNode<CurrentMoveNode>, MakeTask<ModelStateCondition>(), MakeTask<ModelStateCondition>()};
const NodeType kMoveCanStartNodeType{
    914, MakeNode<MoveCanStartNode>, MakeTask<ModelFlagCondition>(), MakeTask<ModelFlagCondition>()};
const NodeType kEndMoveNodeType{1035, MakeNode<EndMoveAction>, MakeTask<AbortMoveTask>()};
}
