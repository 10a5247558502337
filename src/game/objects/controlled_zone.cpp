#include "game/objects/controlled_zone.h"

#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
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

static void ReadLook(Stream &stream, ZoneLook &look)
{
    look.mColour = ReadVector4(stream);
    look.mValue = ReadStreamU32(stream);
    look.mScale = ReadStreamFiniteF32(stream);
    look.mOffset = ReadStreamFiniteF32(stream);
    ReadStreamString(stream, look.mName);
}

static void WriteLook(Stream &stream, const ZoneLook &look)
{
    WriteVector4(stream, look.mColour);
    WriteStreamU32(stream, look.mValue);
    WriteStreamF32(stream, look.mScale);
    WriteStreamF32(stream, look.mOffset);
    WriteStreamString(stream, look.mName.GetText());
}

void ZoneData::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kNewestData)
    {
        return;
    }
    mKind = version > 4 ? ReadStreamU32(stream) : mKind;
    mPosition = ReadVector3(stream);
    for (u32 side = 0; side < kSides; ++side)
    {
        SkipStreamBytes(stream, version <= 2 ? 8 : 0);
        ReadLook(stream, mLooks[side]);
        if (version > 3)
        {
            ReadLook(stream, mOtherLooks[side]);
        }
    }
    mRadius = ReadStreamFiniteF32(stream);
    mHeight = ReadStreamFiniteF32(stream);
    if (version > 3)
    {
        mNear = ReadStreamFiniteF32(stream);
        mFar = ReadStreamFiniteF32(stream);
    }
    if (version > 5)
    {
        mOtherRadius = ReadStreamFiniteF32(stream);
        mOtherHeight = ReadStreamFiniteF32(stream);
    }
    mCount = version > 1 ? ReadStreamU32(stream) : mCount;
}

void ZoneData::Write(Stream &stream) const
{
    WriteStreamU32(stream, kNewestData);
    WriteStreamU32(stream, mKind);
    WriteStreamVector3(stream, mPosition);
    for (u32 side = 0; side < kSides; ++side)
    {
        WriteLook(stream, mLooks[side]);
        WriteLook(stream, mOtherLooks[side]);
    }
    for (const f32 value : {mRadius, mHeight, mNear, mFar, mOtherRadius, mOtherHeight})
    {
        WriteStreamF32(stream, value);
    }
    WriteStreamU32(stream, mCount);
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
        mData.Write(data);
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

void ControlledZone::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kNewestZone)
    {
        return;
    }
    BaseEntity::Read(stream);
    mData.Read(stream);
    if (version > 1)
    {
        mIsForSide[0] = ReadStreamBool(stream);
        mIsForSide[1] = ReadStreamBool(stream);
    }
    mExtraFlag = version > 2 ? ReadStreamBool(stream) : mExtraFlag;
    mZoneOwner = version > 3 ? ReadStreamU32(stream) : mZoneOwner;
    SetUpdateListExcluded(true);
    mOwnState &= ~Enabled;
}

void ControlledZone::Write(Stream &stream) const
{
    WriteStreamU32(stream, kNewestZone);
    BaseEntity::Write(stream);
    mData.Write(stream);
    WriteStreamBool(stream, mIsForSide[0]);
    WriteStreamBool(stream, mIsForSide[1]);
    WriteStreamBool(stream, mExtraFlag);
    WriteStreamU32(stream, mZoneOwner);
}

bool ControlledZoneClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::ZoneOwner)
    {
        const auto *owner = message.GetPayload<FlagPayload>();
        mTeam = owner ? std::min<i32>(owner->mValue, kNoTeam) : mTeam;
        mBeams.Update(mData.mPosition, mTeam);
        return true;
    }
    if (message.mId != MessageId::CreateClient)
    {
        return ClientObject::HandleMessage(message);
    }
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    ZoneData data;
    data.Read(stream);
    if (!stream.HasFailed())
    {
        mData = std::move(data);
        mBeams.Update(mData.mPosition, mTeam);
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
