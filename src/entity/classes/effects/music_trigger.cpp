#include "entity/classes/effects/music_trigger.h"

#include "core/streams/primitives.h"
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

void DynamicMusicTrigger::Read(Stream &stream)
{
    TriggerBase::Read(stream);
    const u32 version = ReadStreamU32(stream);
    mCue = ReadStreamU32(stream);
    mKind = version >= 3 ? static_cast<Kind>(ReadStreamU32(stream)) : Kind::Cue;
    SetUpdateListExcluded(true);
}

void DynamicMusicTrigger::Write(Stream &stream) const
{
    TriggerBase::Write(stream);
    WriteStreamU32(stream, 3);
    WriteStreamU32(stream, mCue);
    WriteStreamU32(stream, static_cast<u32>(mKind));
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

void BackgroundSoundController::Read(Stream &stream)
{
    ReadStreamU32(stream);
    BaseEntity::Read(stream);
    mZone = ReadStreamU32(stream);
}

void BackgroundSoundController::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    BaseEntity::Write(stream);
    WriteStreamU32(stream, mZone);
}

extern const EntityClass KovraEntityClass_DynamicMusicTrigger = {
    DynamicMusicTrigger::kClass, "KovraEntityClass_DynamicMusicTrigger", CreateEntity<DynamicMusicTrigger>};
extern const EntityClass KovraEntityClass_StreamingBackgroundSoundController = {
    BackgroundSoundController::kClass,
    "KovraEntityClass_StreamingBackgroundSoundController",
    CreateEntity<BackgroundSoundController>};
}
