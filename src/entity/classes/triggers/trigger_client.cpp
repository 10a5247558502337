#include "entity/classes/triggers/trigger_client.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_trigger_base.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"

namespace Kovra
{
namespace
{
/// Reads what any trigger stores.
class RecordedTrigger : public TriggerBase
{
public:
    explicit RecordedTrigger(u16 classId) : TriggerBase(classId, kReaderId) {}

protected:
    bool ShouldTrigger() override { return false; }
};
}

bool LogicClient::HandleMessage(const EntityMessage &message)
{
    if (IsMarkedForDestroy() || IsWorldBeingTornDown())
    {
        return true;
    }
    switch (message.mId)
    {
    case MessageId::Destroy:
        OnDestroyed();
        SetEntityEnabled(false);
        return true;
    case MessageId::Trigger:
        if (IsActive())
        {
            OnTriggered();
        }
        return true;
    case MessageId::Untrigger:
        if (IsActive())
        {
            OnUntriggered();
        }
        return true;
    default:
        return ClientObject::HandleMessage(message);
    }
}

void LogicClient::Read(Stream &stream)
{
    RecordedTrigger entity(GetClassId());
    entity.Read(stream);
    mOwnState = entity.GetEffectiveState();
    TakeEntityRecord(entity);
}

TriggerClient::TriggerClient(u16 classId, EntityId id) : LogicClient(classId, id)
{
    JoinClientUpdateList();
}

void TriggerClient::TakeEntityRecord(const BaseEntity &entity)
{
    mLinks.TruncateArray(0);
    const Span<const EventLinkRef> links = entity.GetEventLinks();
    if (mLinks.ReserveArray(links.mCount))
    {
        for (const EventLinkRef &link : links)
        {
            mLinks.AppendToArray(link);
        }
    }
}

void TriggerClient::FireClientEvent(u16 event)
{
    for (u32 i = 0; FiresEvents() && i < mLinks.GetCount(); ++i)
    {
        if (mLinks[i].mEvent == event)
        {
            FireLinkSetByIndex(mLinks[i].mLinkSet, GetId());
        }
    }
}

void TriggerClient::OnActivated()
{
    FireClientEvent(EventActivated);
}

void TriggerClient::OnDeactivated()
{
    FireClientEvent(EventDeactivated);
}

void TriggerClient::OnTriggered()
{
    FireClientEvent(EventTriggered);
}

void TriggerClient::OnUntriggered()
{
    FireClientEvent(EventUntriggered);
}

void TriggerClient::OnDestroyed()
{
    MarkForDestroy();
    FireClientEvent(EventDestroyed);
}

bool TriggerClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::CreateClient)
    {
        return LogicClient::HandleMessage(message);
    }
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    ReadCreationData(stream);
    if (stream.HasFailed())
    {
        SetEntityEnabled(false); // half a trigger could go off anywhere
    }
    return true;
}

void TriggerClient::ReadCreationData(Stream &stream)
{
    const auto readLink = [&] { return EventLinkRef{ReadStreamU16(stream), ReadStreamU16(stream)}; };
    ReadStoredArray(stream, mLinks, sizeof(EventLinkRef), readLink);
}

void VolumeTriggerClient::ReadCreationData(Stream &stream)
{
    TriggerClient::ReadCreationData(stream);
    mTriggerFlags = ReadStreamU32(stream);
    mFilter = ReadStreamU32(stream);
    mHoldTime = ReadStreamF32(stream);
    ReadRecord(stream, mVolume);
}

void VolumeTriggerClient::Update()
{
    if (!(mTriggerFlags & VolumeTriggerBase::HasClient))
    {
        return;
    }
    if (ShouldTrigger())
    {
        OnTriggered();
    }
    else if (ShouldUntrigger())
    {
        OnUntriggered();
    }
    if ((mTriggerFlags & VolumeTriggerBase::Triggered) && !IsActive())
    {
        mTriggerFlags &= ~u32(VolumeTriggerBase::Triggered);
        OnUntriggered();
    }
}

bool VolumeTriggerClient::IsWanted() const
{
    return IsOccupied() != ((mTriggerFlags & VolumeTriggerBase::Inverted) != 0);
}

bool VolumeTriggerClient::ShouldTrigger()
{
    if ((mTriggerFlags & VolumeTriggerBase::Triggered) || !IsWanted())
    {
        return false;
    }
    mTriggerFlags |= VolumeTriggerBase::Triggered;
    mUntriggerTime = mHoldTime >= 0 ? gFrameTimer.mScaledTime + mHoldTime : 1e30f;
    return true;
}

bool VolumeTriggerClient::ShouldUntrigger()
{
    if (!(mTriggerFlags & VolumeTriggerBase::Triggered) || (IsWanted() && gFrameTimer.mScaledTime <= mUntriggerTime))
    {
        return false;
    }
    mTriggerFlags &= ~u32(VolumeTriggerBase::Triggered);
    return true;
}

void VolumeTriggerClient::OnUntriggered()
{
    TriggerClient::OnUntriggered();
    if (mTriggerFlags & VolumeTriggerBase::DisabledWhenUntriggered)
    {
        SetEntityEnabled(false);
    }
}
}
