#include "entity/core/logic_block.h"

#include "core/streams/record_fields.h"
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

u32 LogicBlock::TransferLogicRecord(RecordFields &fields) const
{
    const u32 version = fields.Value(4u);
    if (version >= 3)
    {
        BaseEntity::TransferFields(fields);
    }
    if (version < 4)
    {
        fields.Set(mOwnState, fields.Value(0u) != 0 ? Enabled : 0);
        fields.Set(mStateApplied, false);
    }
    return version;
}

void LogicBlock::TransferFields(RecordFields &fields) const
{
    TransferLogicRecord(fields);
}
}
