#include "entity/classes/triggers/action_trigger.h"

#include "core/streams/primitives.h"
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

void ActionTrigger::Read(Stream &stream)
{
    if (ReadStreamU32(stream) != 0)
    {
        return;
    }
    TriggerBase::Read(stream);
    mAction = ReadStreamU32(stream);
    mDisablesItself = ReadStreamBool(stream);
}

void ActionTrigger::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    TriggerBase::Write(stream);
    WriteStreamU32(stream, mAction);
    WriteStreamBool(stream, mDisablesItself);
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
