#include "game/objects/controlled_zone.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/remote_messages.h"
#include "play/game_settings.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
static constexpr u32 kNewestData = 6;
static constexpr u32 kNewestZone = 4;

ZoneData::ZoneData()
{
    mLooks[1].mOffset = mOtherLooks[1].mOffset = 0.1f; // avoids flicker where the two overlap
}

static void TransferFields(RecordFields &fields, const ZoneLook &look)
{
    fields(look.mColour, look.mValue, look.mScale, look.mOffset, look.mName);
}

void ZoneData::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kNewestData);
    if (version > kNewestData)
    {
        return;
    }
    fields.If(version > 4, mKind);
    fields(mPosition);
    for (u32 side = 0; side < kSides; ++side)
    {
        fields.Unused(version <= 2 ? 8 : 0);
        fields(mLooks[side]);
        fields.If(version > 3, mOtherLooks[side]);
    }
    fields(mRadius, mHeight);
    fields.If(version > 3, mNear, mFar);
    fields.If(version > 5, mOtherRadius, mOtherHeight);
    fields.If(version > 1, mCount);
}

ControlledZone::ControlledZone(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
    mOwnState &= ~Enabled; // until its match begins
}

bool ControlledZone::ContainsPoint(const Vector3 &point) const
{
    return VolumeCylinder(mData.mPosition, mData.mRadius, mData.mHeight).Contains(point);
}

bool ControlledZone::GetPosition(Vector3 &outPosition) const
{
    outPosition = mData.mPosition;
    return true;
}

void ControlledZone::ReplicateState(EntityId player, bool reliable)
{
    if (gGameSettings.mMode == GameMode::Domination)
    {
        MemoryStream &data = GetScratchStream();
        WriteRecord(data, mData);
        SendCreationData(*this, data, player, reliable);
        TellOwner();
    }
}

void ControlledZone::SetOwner(i32 team)
{
    mTeam = team;
    TellOwner();
}

void ControlledZone::TellOwner() const
{
    SendReliably(
        *this, CreateEntityMessage(MessageId::ZoneOwner, FlagPayload{static_cast<u8>(mTeam)}, kClass), ToClientObjects);
}

void ControlledZone::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kNewestZone);
    if (version > kNewestZone)
    {
        return;
    }
    BaseEntity::TransferFields(fields);
    fields(mData);
    fields.If(version > 1, mIsForSide);
    fields.If(version > 2, mExtraFlag);
    fields.If(version > 3, mZoneOwner);
    fields.Set(mOwnState, mOwnState & ~Enabled);
}

bool ControlledZoneClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::ZoneOwner)
    {
        const auto *owner = message.GetPayload<FlagPayload>();
        mTeam = owner ? std::min<i32>(owner->mValue, kNoTeam) : mTeam;
        return true;
    }
    if (message.mId != MessageId::CreateClient)
    {
        return ClientObject::HandleMessage(message);
    }
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    ZoneData data;
    ReadRecord(stream, data);
    if (!stream.HasFailed())
    {
        mData = std::move(data);
    }
    return true;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_CONTROLLEDZONE = {
    .mId = ControlledZone::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_CONTROLLEDZONE",
    .mCreate = CreateEntity<ControlledZone>,
    .mOnCreate = CreateClientFromMessage<ControlledZoneClient, EntityMessage>,
};
}
