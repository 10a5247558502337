#include "entity/classes/logic/logic_trigger.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/core/trigger_base.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
LogicTrigger::LogicTrigger(EntityId id) : LogicBlock(kClass, id)
{
    SetUpdateListExcluded(true);
}

bool LogicTrigger::GetResult() const
{
    u32 on = 0;
    for (const Input &input : mInputs)
    {
        on += input.mState & 1;
    }
    switch (mMode)
    {
    case Mode::All:
        return on != 0 && on == mInputs.GetCount();
    case Mode::Any:
        return on != 0;
    case Mode::OddNumber:
        return on % 2 != 0;
    }
    return false;
}

void LogicTrigger::OnTrigger()
{
    FireLinkSetByIndex(GetResult() ? mTrueLinkSet : mFalseLinkSet, GetId());
}

void LogicTrigger::SetInput(u32 key, bool on)
{
    const bool before = GetResult();
    for (Input &input : mInputs)
    {
        if (input.mKey == key)
        {
            input.mState = on ? input.mState | 1 : input.mState & ~1u;
            break;
        }
    }
    if ((mFlags & FiresOnChange) && GetResult() != before && IsEntityLive(*this))
    {
        OnTrigger();
    }
}

bool LogicTrigger::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::SetInputOn && message.mId != MessageId::SetInputOff)
    {
        return LogicBlock::HandleMessage(message);
    }
    if (const auto *key = message.GetPayload<WordPayload>())
    {
        SetInput(key->mValue, message.mId == MessageId::SetInputOn);
    }
    return true;
}

bool LogicTrigger::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key != kTriggeredProperty)
    {
        return LogicBlock::GetProperty(key, outValue, query);
    }
    outValue.AssignBoolValue(GetResult());
    return true;
}

void LogicTrigger::TransferFields(RecordFields &fields) const
{
    LogicBlock::TransferFields(fields);
    const u32 version = fields.Value(3u);
    fields(mMode);
    const u32 count = fields.Count(mInputs.GetCount(), sizeof(Input));
    fields(mTrueLinkSet, mFalseLinkSet);
    fields.Set(mTrueLinkSet, version >= 3 ? mTrueLinkSet : kNoLinkSet);
    fields.Set(mFalseLinkSet, version >= 3 ? mFalseLinkSet : kNoLinkSet);
    fields.If(version >= 2, mFlags);
    fields.Elements(count, mInputs, [&](const Input &input) { fields(input.mKey, input.mState); });
    fields.Unused(fields.Value(0u)); // more of later versions
}

extern const EntityClass KovraEntityClass_LogicTrigger = {
    LogicTrigger::kClass, "KovraEntityClass_LogicTrigger", CreateEntity<LogicTrigger>};
}
