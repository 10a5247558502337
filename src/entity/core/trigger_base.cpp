#include "entity/core/trigger_base.h"

#include "core/streams/record_fields.h"
#include "entity/messages/event_links.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
void TriggerBase::Update()
{
    if (!IsEntityLive(*this))
    {
        return;
    }
    if (ShouldTrigger())
    {
        OnTrigger();
    }
    else if (ShouldUntrigger())
    {
        OnUntrigger();
    }
}

void TriggerBase::OnTrigger()
{
    FireEvent(EventTriggered);
}

void TriggerBase::OnUntrigger()
{
    FireEvent(EventUntriggered);
}

void TriggerBase::OnDestroy()
{
    LogicBlock::OnDestroy(); // first: two triggers may destroy each other
    FireEvent(EventDestroyed);
}

bool TriggerBase::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key != kTriggeredProperty)
    {
        return LogicBlock::GetProperty(key, outValue, query);
    }
    outValue.AssignBoolValue(IsTriggered());
    return true;
}

void TriggerBase::TransferFields(RecordFields &fields) const
{
    LogicBlock::TransferFields(fields);
    fields.Unused(fields.Value(6u) < 6 ? 10 : 0);
    fields.Align();
}

void TriggerBase::WriteClientState(Stream &stream) const
{
    WriteStreamU32(stream, GetEventLinks().mCount);
    for (const EventLinkRef &link : GetEventLinks())
    {
        WriteStreamU16(stream, link.mEvent);
        WriteStreamU16(stream, link.mLinkSet);
    }
}
}
