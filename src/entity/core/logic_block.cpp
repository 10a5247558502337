#include "entity/core/logic_block.h"

#include "core/streams/primitives.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
LogicBlock::LogicBlock(u16 classId, EntityId id) : BaseEntity(classId, id)
{
    RemoveFromSyncTable(*this);
}

void LogicBlock::OnActivated()
{
    BaseEntity::OnActivated();
    OnActivate();
}

void LogicBlock::OnDeactivated()
{
    BaseEntity::OnDeactivated();
    OnDeactivate();
}

bool LogicBlock::HandleMessage(const EntityMessage &message)
{
    if (IsMarkedForDestroy() || IsWorldBeingTornDown())
    {
        return true; // nothing fires in the last frame
    }
    switch (message.mId)
    {
    case MessageId::Destroy:
        OnDestroy();
        SetEntityEnabled(false);
        return true;
    case MessageId::Trigger:
        if (IsActive())
        {
            OnTrigger();
        }
        return true;
    case MessageId::Untrigger:
        if (IsActive())
        {
            OnUntrigger();
        }
        return true;
    default:
        return BaseEntity::HandleMessage(message);
    }
}

void LogicBlock::Read(Stream &stream)
{
    ReadLogicRecord(stream);
}

u32 LogicBlock::ReadLogicRecord(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version >= 3)
    {
        BaseEntity::Read(stream);
    }
    if (version < 4)
    {
        mOwnState = ReadStreamU32(stream) != 0 ? Enabled : 0;
        mStateApplied = false;
    }
    return version;
}

void LogicBlock::Write(Stream &stream) const
{
    WriteStreamU32(stream, 4);
    BaseEntity::Write(stream);
}
}
