#include "entity/classes/effects/music_trigger.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"

namespace Kovra
{
void DynamicMusicTrigger::OnTrigger()
{
    if (mKind == Kind::Cue)
    {
        SendReliably(
            *this, CreateEntityMessage(MessageId::QueueMusicCue, MusicCuePayload{mCue, 1}, kClass), ToAllMachines);
    }
    else if (mKind == Kind::Sequence)
    {
        SendEntityMessage(
            *this, CreateEntityMessage(MessageId::SetMusicState, WordPayload{mCue}, kClass), ToGameSystem);
    }
    TriggerBase::OnTrigger();
}

void DynamicMusicTrigger::TransferFields(RecordFields &fields) const
{
    TriggerBase::TransferFields(fields);
    const u32 version = fields.Value(3u);
    fields(mCue);
    fields.If(version >= 3, mKind);
}

BackgroundSoundController::BackgroundSoundController(EntityId id) : BaseEntity(kClass, id)
{
    RemoveFromSyncTable(*this);
    SetUpdateListExcluded(true);
}

void BackgroundSoundController::SwitchZone(bool isOn)
{
    constexpr u32 kIsHeard = 1;
    const SoundZonePayload zone = {.mMask = kIsHeard, .mBits = isOn ? kIsHeard : 0, .mZone = mZone};
    SendReliably(*this, CreateEntityMessage(MessageId::SetSoundZone, zone, kClass), ToAllMachines);
}

void BackgroundSoundController::OnActivated()
{
    SwitchZone(true);
    BaseEntity::OnActivated();
}

void BackgroundSoundController::OnDeactivated()
{
    SwitchZone(false);
    BaseEntity::OnDeactivated();
}

void BackgroundSoundController::TransferFields(RecordFields &fields) const
{
    fields.Unused(4);
    BaseEntity::TransferFields(fields);
    fields(mZone);
}

extern const EntityClass KovraEntityClass_DynamicMusicTrigger = {
    DynamicMusicTrigger::kClass, "KovraEntityClass_DynamicMusicTrigger", CreateEntity<DynamicMusicTrigger>};
extern const EntityClass KovraEntityClass_StreamingBackgroundSoundController = {
    BackgroundSoundController::kClass,
    "KovraEntityClass_StreamingBackgroundSoundController",
    CreateEntity<BackgroundSoundController>};
}
