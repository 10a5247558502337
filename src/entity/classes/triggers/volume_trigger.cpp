#include "entity/classes/triggers/volume_trigger.h"

#include "core/streams/record_fields.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
void VolumeTrigger::ReapplyState()
{
    if (mModes & kOnEachMachine)
    {
        mTriggerFlags |= HasClient;
    }
    VolumeTriggerBase::ReapplyState();
}

/// Its client halves switch themselves off when they untrigger, while the entity stays on.
bool VolumeTrigger::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::Activate && IsActive() && MirrorsStateToClient())
    {
        SendToClientObjects(*this, MessageId::Activate);
    }
    return VolumeTriggerBase::HandleMessage(message);
}

/// Tests entities by their position alone. The game tests those that have a body.
bool VolumeTrigger::IsNamedEntityInside() const
{
    constexpr u16 kPhysicalObject = 2;
    BaseEntity *entity = mModes & kNamedEntity ? FindEntity(mFilter) : nullptr;
    Vector3 position;
    return entity && entity->IsActive() && !entity->IsKindOf(kPhysicalObject) && GetEntityPosition(*entity, position) &&
           ContainsPoint(position);
}

EntityId VolumeTrigger::SelectOccupant()
{
    if (IsNamedEntityInside())
    {
        return mFilter;
    }
    return gLogicHooks.mSelectVolumeEntity ? gLogicHooks.mSelectVolumeEntity(*this) : kNoEntity;
}

u32 VolumeTrigger::CountOccupants()
{
    const u32 others = gLogicHooks.mCountVolumeEntities ? gLogicHooks.mCountVolumeEntities(*this) : 0;
    return others + (IsNamedEntityInside() ? 1 : 0);
}

void VolumeTrigger::WriteClientState(Stream &stream) const
{
    VolumeTriggerBase::WriteClientState(stream);
    WriteStreamU32(stream, mModes);
}

void VolumeTrigger::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(1u);
    VolumeTriggerBase::TransferFields(fields);
    fields.If(version <= 1, mModes);
    fields.If(version == 1, mTarget);
}

void VolumeTriggerWatcher::ReadCreationData(Stream &stream)
{
    VolumeTriggerClient::ReadCreationData(stream);
    mModes = ReadStreamU32(stream);
}

bool VolumeTriggerWatcher::IsOccupied() const
{
    return (mModes & VolumeTrigger::kOnEachMachine) && gLogicHooks.mIsCharacterInVolume &&
           gLogicHooks.mIsCharacterInVolume(mVolume);
}

extern const EntityClass KovraEntityClass_VolumeTrigger = {
    .mId = VolumeTrigger::kClass,
    .mName = "KovraEntityClass_VolumeTrigger",
    .mCreate = CreateEntity<VolumeTrigger>,
    .mOnCreate = CreateClientFromMessage<VolumeTriggerWatcher>,
};
}
