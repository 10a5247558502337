#include "entity/classes/logic/logic_trigger.h"

#include "core/streams/primitives.h"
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

void LogicTrigger::Read(Stream &stream)
{
    LogicBlock::Read(stream);
    const u32 version = ReadStreamU32(stream);
    mMode = static_cast<Mode>(ReadStreamU32(stream));
    const u32 count = ReadStreamCount(stream, sizeof(Input));
    mTrueLinkSet = ReadStreamU16(stream);
    mFalseLinkSet = ReadStreamU16(stream);
    if (version < 3)
    {
        mTrueLinkSet = mFalseLinkSet = kNoLinkSet;
    }
    mFlags = version >= 2 ? ReadStreamU32(stream) : FiresOnChange;
    mInputs.TruncateArray(0);
    if (!mInputs.ReserveArray(count))
    {
        stream.Fail("no memory for the inputs of a logic trigger");
        return;
    }
    for (u32 i = 0; i < count; ++i)
    {
        const u32 key = ReadStreamU32(stream);
        mInputs.AppendToArray({key, ReadStreamU32(stream)});
    }
    SkipStreamBytes(stream, ReadStreamU32(stream)); // more of later versions
}

void LogicTrigger::Write(Stream &stream) const
{
    LogicBlock::Write(stream);
    WriteStreamU32(stream, 3);
    WriteStreamU32(stream, static_cast<u32>(mMode));
    WriteStreamU32(stream, mInputs.GetCount());
    WriteStreamU16(stream, mTrueLinkSet);
    WriteStreamU16(stream, mFalseLinkSet);
    WriteStreamU32(stream, mFlags);
    for (const Input &input : mInputs)
    {
        WriteStreamU32(stream, input.mKey);
        WriteStreamU32(stream, input.mState);
    }
    WriteStreamU32(stream, 0);
}

extern const EntityClass KovraEntityClass_LogicTrigger = {
    LogicTrigger::kClass, "KovraEntityClass_LogicTrigger", CreateEntity<LogicTrigger>};
}
