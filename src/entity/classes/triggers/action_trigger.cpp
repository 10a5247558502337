#include "entity/classes/triggers/action_trigger.h"

#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
constexpr u16 kClassId = 97;

constinit ClassInstanceTable<ActionTrigger> sActionTriggers{16};
}

ActionTrigger::ActionTrigger(EntityId id) : TriggerBase(kClassId, id)
{
    sActionTriggers.AddClassInstance(*this);
}

ActionTrigger::~ActionTrigger()
{
    sActionTriggers.RemoveClassInstance(*this);
}

void ActionTrigger::OnTrigger()
{
    mHasFired = false;
    TriggerBase::OnTrigger();
    if (mDisablesItself)
    {
        SetEntityEnabled(false);
    }
}

void ActionTrigger::TransferFields(RecordFields &fields) const
{
    if (fields.Value(0u) == 0)
    {
        TriggerBase::TransferFields(fields);
        fields(mAction, mDisablesItself);
    }
}

void FireActionTriggers(NameHash action)
{
    if (!RunsEntities())
    {
        EntityMessage *message = CreateEntityMessage(MessageId::ActionKeyPressed, WordPayload{action});
        if (message)
        {
            message->mAddress = ToGameSystem;
            message->mReliable = true;
            PostEntityMessage(message);
        }
        return;
    }
    for (ActionTrigger *trigger : sActionTriggers)
    {
        trigger->mHasFired |= trigger->IsActive() && trigger->mAction == action;
    }
}

extern const EntityClass KovraEntityClass_ActionTrigger = {
    kClassId, "KovraEntityClass_ActionTrigger", CreateEntity<ActionTrigger>};
}
