#include "entity/classes/triggers/volume_trigger.h"

#include "core/streams/primitives.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"
#include "entity/messages/entity_message.h"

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

void VolumeTrigger::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    VolumeTriggerBase::Read(stream);
    if (version > 1)
    {
        return;
    }
    mModes = ReadStreamU32(stream);
    mTarget = version == 1 ? ReadStreamU32(stream) : kNoEntity;
}

void VolumeTrigger::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    VolumeTriggerBase::Write(stream);
    WriteStreamU32(stream, mModes);
    WriteStreamU32(stream, mTarget);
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
