#include "entity/classes/places/teleporter.h"

#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
TeleportDestination::TeleportDestination(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

void TeleportDestination::TransferFields(RecordFields &fields) const
{
    if (fields.Value(1u) > 0)
    {
        BaseEntity::TransferFields(fields);
    }
    fields(mPosition, mRotation);
}

Teleporter::Teleporter(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

static const TeleportDestination *FindDestination(EntityId id)
{
    const BaseEntity *entity = FindEntity(id);
    const bool isDestination = entity && entity->GetClassId() == TeleportDestination::kClass;
    return isDestination ? static_cast<const TeleportDestination *>(entity) : nullptr;
}

void Teleporter::TeleportPlayers()
{
    TeleportPayload request;
    for (u32 i = 0; i < 2; ++i)
    {
        if (const TeleportDestination *destination = FindDestination(mDestinations[i]))
        {
            request.mDestinations |= 1u << i;
            request.mPositions[i] = destination->mPosition;
            request.mRotations[i] = destination->mRotation;
        }
    }
    if (mFlags & Fades)
    {
        request.mFirstFadeTime = mFirstFadeTime;
        request.mSecondFadeTime = mSecondFadeTime;
        request.mColour = mFadeColour;
    }
    if (EntityMessage *message = CreateEntityMessage(MessageId::TeleportPlayers, request))
    {
        message->mReliable = true;
        SendEntityMessage(*this, message, ToAllMachines);
    }
}

bool Teleporter::HandleMessage(const EntityMessage &message)
{
    const auto *traveller = message.GetPayload<WordPayload>();
    switch (message.mId)
    {
    case MessageId::Activate:
        mFlags |= IsOn;
        return true;
    case MessageId::Deactivate:
        mFlags &= ~u32(IsOn);
        return true;
    case MessageId::Trigger:
        if (mFlags & IsOn)
        {
            TeleportPlayers();
        }
        return true;
    case MessageId::TeleportEntity:
        if (const TeleportDestination *destination = FindDestination(mDestinations[0]);
            destination && traveller && (mFlags & IsOn) && gLogicHooks.mPlaceObject)
        {
            gLogicHooks.mPlaceObject(
                traveller->mValue, destination->mPosition, MatrixFromQuaternion(destination->mRotation));
        }
        return true;
    default:
        return BaseEntity::HandleMessage(message);
    }
}

void Teleporter::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(1u);
    if (version > 1)
    {
        return;
    }
    if (version == 1)
    {
        BaseEntity::TransferFields(fields);
    }
    fields(mFlags, mFirstFadeTime, mSecondFadeTime, mFadeColour);
    const u32 count = fields.Count(2, sizeof(EntityId));
    fields.If(count > 0, mDestinations[0]);
    fields.If(count > 1, mDestinations[1]);
    fields.Unused(count > 2 ? (count - 2) * u32(sizeof(EntityId)) : 0);
}

extern const EntityClass KovraEntityClass_TeleportDestination = {
    TeleportDestination::kClass, "KovraEntityClass_TeleportDestination", CreateEntity<TeleportDestination>};
extern const EntityClass KovraEntityClass_Teleporter = {
    Teleporter::kClass, "KovraEntityClass_Teleporter", CreateEntity<Teleporter>};
}
