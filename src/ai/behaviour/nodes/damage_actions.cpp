// 1045 damages the agent itself, 1046 everybody around it.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"

namespace Kovra
{
namespace
{
struct ApplyDamageAction final : NodeWithFields<ActionNode, 1045, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            return;
        }
        fields(mHealthLeft, mDamage);
    }

    NodeParameter mHealthLeft{MakeFloatValue(0)};
    TypedValue mDamage; // a blueprint
};

struct AreaDamageAction final : NodeWithFields<ActionNode, 1046, 2>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        if (version == 0)
        {
            fields.GetStream().Fail("damage around it, of an unknown version");
            return;
        }
        fields(mRadius);
        fields.If(version > 1, mDamage, mAmount);
    }

    NodeParameter mRadius{MakeFloatValue(5)}; // metres
    NodeParameter mDamage{MakeAttributeRefValue(kDamageTypeCategory, 0)};
    NodeParameter mAmount{MakeFloatValue(0)};
};

class DamageSelfTask final : public TaskWithState<ActionTask, 1045, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<ApplyDamageAction>();
        Actor *actor = GetControlledActor(GetController());
        f32 left;
        AttributeRefValue type;
        const bool isRight =
            node && actor && EvaluateFloat(node->mHealthLeft, *this, left) && node->mDamage.GetAttributeRefValue(type);
        if (isRight && actor->GetHealth() > left)
        {
            const EntityId id = actor->GetId();
            DamageEvent event = MakeDamageEvent(type.mName, id, actor->GetHealth() - left, id);
            event.mPosition = actor->GetAimPoint();
            event.mDirection = event.mNormal = kWorldUp;
            event.mBone = 4;
            actor->TakeDamage(event, left <= 0, true); // its damage table would leave it with another health
        }
        EndTask(*this, isRight);
        return isRight;
    }
};

class AreaDamageTask final : public TaskWithState<ActionTask, 1046, 2>
{
public:
    using TaskWithState::TaskWithState;
    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<AreaDamageAction>();
        f32 radius, amount;
        TypedValue value;
        AttributeRefValue type;
        const bool isRight = node && EvaluateFloat(node->mRadius, *this, radius) &&
                             EvaluateFloat(node->mAmount, *this, amount) &&
                             EvaluateParameter(node->mDamage, *this, value) && value.GetAttributeRefValue(type) &&
                             type.mCategory == kDamageTypeCategory;
        if (isRight)
        {
            HurtAll(type.mName, radius, amount);
        }
        EndTask(*this, isRight);
        return isRight;
    }

private:
    /// Characters that can't be hurt may change instead.
    void HurtAll(NameHash type, f32 radius, f32 amount)
    {
        const EntityId self = GetController().GetHost().GetEntityId();
        const Vector3 centre = GetController().GetHostPosition();
        DynamicArray<EntityId> near; // a changed character isn't hit again
        for (const GamePhysicalObject *object : GetGamePhysicalObjects())
        {
            if (object->GetId() != self && Length3(object->GetPosition() - centre) < radius)
            {
                near.GrowAndAppend(object->GetId());
            }
        }
        for (const EntityId id : near)
        {
            GamePhysicalObject *object = FindGamePhysicalObject(id);
            if (!object || object->ChangeByBlast(type))
            {
                continue;
            }
            DamageEvent event = MakeDamageEvent(type, id, amount, self);
            event.mPosition = object->GetPosition();
            GetTargetPoint(id, event.mPosition);
            event.mDirection = Normalised(object->GetPosition() - centre);
            event.mNormal = -event.mDirection;
            SendDamageEvent(event);
        }
    }
};
}

const NodeType kApplyDamageNodeType{1045, MakeNode<ApplyDamageAction>, MakeTask<DamageSelfTask>()};
const NodeType kAreaDamageNodeType{1046, MakeNode<AreaDamageAction>, MakeTask<AreaDamageTask>()};
}
