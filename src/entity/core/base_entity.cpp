#include "entity/core/base_entity.h"

#include "core/streams/record_fields.h"
#include "entity/classes/logic/flow_graph_properties.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
constexpr EntityId kFirstRunTimeId = 10'000'000; // below: level data
constexpr u32 kRecordVersion = 6;

EntityId sNextEntityId = kFirstRunTimeId;
}

BaseEntity::BaseEntity(u16 classId, EntityId id) : EntityObject(classId, id == kNoEntity ? AllocateEntityId() : id)
{
    JoinAllEntities(*this);
    AddToSyncTable(*this, true);
    SetUpdateListExcluded(false);
}

BaseEntity::~BaseEntity()
{
    if (gEntityHooks.mForgetReplication)
    {
        gEntityHooks.mForgetReplication(GetId());
    }
    RemoveFromSyncTable(*this);
    SetUpdateListExcluded(true);
    LeaveAllEntities(*this);
}

bool BaseEntity::SetEventLinks(Span<const EventLinkRef> links)
{
    DynamicArray<EventLinkRef> copy;
    if (!copy.ReserveArray(links.mCount))
    {
        return false;
    }
    for (const EventLinkRef &link : links)
    {
        copy.AppendToArray(link);
    }
    mLinks = std::move(copy);
    return true;
}

void BaseEntity::SetUpdateListExcluded(bool excluded)
{
    mWasUpdated = mIsResting = false;
    EntityList &list = GetEntityLists().mUpdatedEntities;
    excluded ? list.Leave(*this) : list.Join(*this);
}

void BaseEntity::ReapplyState()
{
    Wake();
    SetEntityEnabled((mOwnState & Enabled) != 0);
}

void BaseEntity::Activate()
{
    if (mWasUpdated)
    {
        SetUpdateListExcluded(false);
    }
    ResumeSync(*this);
}

void BaseEntity::Deactivate()
{
    const bool wasUpdated = mWasUpdated || mIsResting || GetEntityLists().mUpdatedEntities.Has(*this);
    SetUpdateListExcluded(true);
    mWasUpdated = wasUpdated;
    PauseSync(*this);
}

// The links of these two events may switch the entity back or destroy it. Its client halves have then been told the
// later state already.

void BaseEntity::OnActivated()
{
    FireEvent(EventActivated);
    if (!MirrorsStateToClient() || !IsEntityLive(*this))
    {
        return;
    }
    if (HasClientClass())
    {
        ReplicateState(kNoEntity, true); // most have no further state that would make it good
    }
    else
    {
        SendToClientObjects(*this, MessageId::Activate);
    }
}

void BaseEntity::OnDeactivated()
{
    FireEvent(EventDeactivated);
    if (MirrorsStateToClient() && !IsActive())
    {
        const bool keepsClients = !HasClientClass() || IsToldWhenInactive();
        SendToClientObjects(*this, keepsClients ? MessageId::Deactivate : MessageId::Destroy);
    }
}

void BaseEntity::FireEvent(u16 event)
{
    FireEntityEvent(*this, event);
}

bool BaseEntity::HasClientClass() const
{
    const EntityClass *entityClass = FindEntityClass(GetClassId());
    return entityClass && entityClass->mOnCreate;
}

bool BaseEntity::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::Destroy:
        DestroyEntityAndNotify(*this);
        return true;
    case MessageId::PropertyRequest:
        EvaluateForEntity(*this, {static_cast<const u8 *>(message.mPayload), message.mPayloadSize});
        return true;
    case MessageId::RequestState:
        if (!HasClientClass())
        {
            return false;
        }
        if (HasStarted() && !IsActive() && !IsToldWhenInactive())
        {
            return true; // it has no client halves
        }
        // Another machine is answered alone, whoever it says that it is.
        if (const EntityId asker = message.mSenderMachine == 0 ? GetLocalMachineId() : message.mSenderPlayer;
            asker != kNoEntity)
        {
            ReplicateState(asker, !IsInSyncTable(*this));
        }
        return true;
    default:
        return EntityObject::HandleMessage(message);
    }
}

void BaseEntity::Write(Stream &stream) const
{
    RecordFields fields(stream, false);
    TransferFields(fields);
}

void BaseEntity::Read(Stream &stream)
{
    RecordFields fields(stream, true);
    TransferFields(fields);
}

void BaseEntity::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kRecordVersion);
    if (version < 2)
    {
        return;
    }
    fields(mBlueprintName, mBlueprintCategory);
    if (version == 2)
    {
        fields.Set(mOwnState, fields.Value(0u) != 0 ? Enabled : 0);
    }
    else if (version < 5)
    {
        fields.Set(mOwnState, fields.Value(false) ? Enabled : 0);
        fields.Set(mOuterState, fields.Value(false) ? Enabled : 0);
        fields.Unused(2);
    }
    else
    {
        fields(mOwnState, mOuterState);
        fields.Set(mFreezable, true);
        fields.If(version >= 6, mFreezable);
    }
    fields.Set(mStateApplied, false);
    if (fields.IsReading() && IsReadingSavedState())
    {
        ApplyObjectBlueprint(fields.Edit(*this));
    }
    fields.List(mLinks, [&](const EventLinkRef &link) { fields(link.mEvent, link.mLinkSet); });
    for (const EventLinkRef &link : mLinks)
    {
        fields.Set(link.mLinkSet, version > 3 ? link.mLinkSet : kNoLinkSet);
    }
}

EntityId AllocateEntityId()
{
    // After the last id that messages can carry it begins again.
    EntityId id;
    do
    {
        id = sNextEntityId;
        sNextEntityId = id < kLastEntityId ? id + 1 : kFirstRunTimeId;
    } while (FindEntity(id));
    return id;
}

void KeepEntityIdsAbove(EntityId id)
{
    if (id >= sNextEntityId && id < kLastEntityId)
    {
        sNextEntityId = id + 1;
    }
}

void ResetEntityIdState()
{
    sNextEntityId = kFirstRunTimeId;
}

void DestroyEntityAndNotify(BaseEntity &entity)
{
    entity.MarkForDestroy();
    SendToClientObjects(entity, MessageId::Destroy);
}
}
