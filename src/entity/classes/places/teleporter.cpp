#include "entity/classes/places/teleporter.h"

#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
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

void TeleportDestination::Read(Stream &stream)
{
    if (ReadStreamU32(stream) != 0)
    {
        BaseEntity::Read(stream);
    }
    mPosition = ReadVector3(stream);
    mRotation = ReadQuaternion(stream);
}

void TeleportDestination::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    BaseEntity::Write(stream);
    WriteStreamVector3(stream, mPosition);
    WriteQuaternion(stream, mRotation);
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

void Teleporter::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > 1)
    {
        return;
    }
    if (version == 1)
    {
        BaseEntity::Read(stream);
    }
    mFlags = ReadStreamU32(stream);
    mFirstFadeTime = ReadStreamF32(stream);
    mSecondFadeTime = ReadStreamF32(stream);
    mFadeColour = ReadStreamU32(stream);
    const u32 count = ReadStreamCount(stream, sizeof(EntityId));
    for (u32 i = 0; i < 2; ++i)
    {
        mDestinations[i] = i < count ? ReadStreamU32(stream) : kNoEntity;
    }
    SkipStreamBytes(stream, count > 2 ? (count - 2) * u32(sizeof(EntityId)) : 0);
}

void Teleporter::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    BaseEntity::Write(stream);
    WriteStreamU32(stream, mFlags);
    WriteStreamF32(stream, mFirstFadeTime);
    WriteStreamF32(stream, mSecondFadeTime);
    WriteStreamU32(stream, mFadeColour);
    WriteStreamU32(stream, 2);
    for (const EntityId destination : mDestinations)
    {
        WriteStreamU32(stream, destination);
    }
}

extern const EntityClass KovraEntityClass_TeleportDestination = {
    TeleportDestination::kClass, "KovraEntityClass_TeleportDestination", CreateEntity<TeleportDestination>};
extern const EntityClass KovraEntityClass_Teleporter = {
    Teleporter::kClass, "KovraEntityClass_Teleporter", CreateEntity<Teleporter>};
}
