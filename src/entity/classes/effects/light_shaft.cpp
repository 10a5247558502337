#include "entity/classes/effects/light_shaft.h"

#include "core/streams/bit_fields.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"

#include <utility>

namespace Kovra
{
static constexpr u32 kNewestVersion = 4;

static constinit ClassInstanceTable<LightShaftClient> sClients{64};

static void TransferFields(RecordFields &fields, const LightShaftSettings::End &end)
{
    fields(end.mRadius, end.mDistance, end.mColour);
}

static void TransferFields(RecordFields &fields, const LightShaftSettings::Picture &picture)
{
    fields(picture.mName);
    fields.UnusedTexts(1, nullptr);
    fields(picture.mScale, picture.mScrollRate);
}

static void TransferFields(RecordFields &fields, const LightShaftSettings &shaft, u32 version = kNewestVersion)
{
    fields(shaft.mPosition, shaft.mOrientation, shaft.mUnused, shaft.mEnds, shaft.mPictures);
    fields.If(version >= 1, shaft.mFarFadeStart, shaft.mFarFadeLength);
    fields.If(version >= 4, shaft.mNearFadeStart, shaft.mNearFadeLength);
    if (version >= 2)
    {
        fields(shaft.mGlow);
        fields.UnusedTexts(1, nullptr);
        fields(shaft.mGlowSize, shaft.mGlowFacing, shaft.mGlowScale, shaft.mGlowColour);
    }
}

// On the way to other machines

static constexpr u32 kLargestShaftRecord = 212; // bytes

template <class Fields, class Shaft>
static void PassShaft(Fields &fields, Shaft &shaft)
{
    fields.Position(shaft.mPosition);
    fields.Rotation(shaft.mOrientation);
    for (auto &end : shaft.mEnds)
    {
        fields.Floats(end.mRadius, end.mDistance);
    }
    for (auto &picture : shaft.mPictures)
    {
        fields.Floats(picture.mScale, picture.mScrollRate);
    }
    fields.Floats(shaft.mFarFadeStart, shaft.mFarFadeLength, shaft.mNearFadeStart, shaft.mNearFadeLength);
    fields.Floats(shaft.mGlowSize, shaft.mGlowFacing, shaft.mGlowScale);
}

/// What isn't packed.
static void TransferWords(RecordFields &fields, const LightShaftSettings &shaft)
{
    fields(shaft.mUnused, shaft.mEnds[0].mColour, shaft.mEnds[1].mColour);
    fields(shaft.mPictures[0].mName, shaft.mPictures[1].mName, shaft.mGlow, shaft.mGlowColour);
}

static void WriteLightShaftRecord(const LightShaftSettings &shaft, Stream &stream)
{
    RecordFields words(stream, false);
    TransferWords(words, shaft);
    WriteBitBlock<kLargestShaftRecord>(stream,
                                       [&](auto &fields)
                                       {
                                           PassShaft(fields, shaft);
                                           fields.Id(kNoEntity); // its light says by itself that it drives it
                                       });
}

static void ReadLightShaftRecord(LightShaftSettings &shaft, Stream &stream)
{
    RecordFields words(stream, true);
    TransferWords(words, shaft);
    ReadBitBlock<kLargestShaftRecord>(stream,
                                      [&](auto &fields)
                                      {
                                          EntityId light;
                                          PassShaft(fields, shaft);
                                          fields.Id(light);
                                      });
}

LightShaft::LightShaft(EntityId id) : BaseEntity(kClass, id)
{
    AddToSyncTable(*this, false);
    SetUpdateListExcluded(true);
    mFreezable = false;
}

bool LightShaft::GetPosition(Vector3 &outPosition) const
{
    outPosition = mShaft.mPosition;
    return true;
}

void LightShaft::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kNewestVersion);
    if (version > kNewestVersion)
    {
        return;
    }
    if (version >= 3)
    {
        BaseEntity::TransferFields(fields);
    }
    Kovra::TransferFields(fields, mShaft, version);
    fields.Set(mFreezable, false);
}

void LightShaft::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &data = GetScratchStream();
    IsNetworkGame() ? WriteLightShaftRecord(mShaft, data) : WriteRecord(data, mShaft);
    SendCreationData(*this, data, player, reliable);
}

LightShaftClient *FindLightShaft(EntityId id)
{
    return sClients.FindClassInstance(id);
}

LightShaftClient::LightShaftClient(EntityId id) : ClientObject(LightShaft::kClass, id)
{
    sClients.AddClassInstance(*this);
}

LightShaftClient::~LightShaftClient()
{
    FreeLightShaft(mRecord);
    sClients.RemoveClassInstance(*this);
}

bool LightShaftClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::CreateClient)
    {
        return ClientObject::HandleMessage(message);
    }
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    IsNetworkGame() ? ReadLightShaftRecord(mSettings, stream) : ReadRecord(stream, mSettings);
    if (!stream.HasFailed())
    {
        SyncObjectLight();
    }
    return true;
}

static void FillRecord(LightShaftRecord &record, const LightShaftSettings &shaft)
{
    record.mStartRadius = shaft.mEnds[0].mRadius;
    record.mEndRadius = shaft.mEnds[1].mRadius;
    record.mStartDistance = shaft.mEnds[0].mDistance;
    record.mEndDistance = shaft.mEnds[1].mDistance;
    record.mNearColour = shaft.mEnds[0].mColour;
    record.mFarColour = shaft.mEnds[1].mColour;
    record.mTexture = GetTextureIndex(shaft.mPictures[0].mName);
    record.mTexture2 = GetTextureIndex(shaft.mPictures[1].mName);
    record.mTextureScale = {shaft.mPictures[0].mScale, shaft.mPictures[1].mScale};
    record.mTextureScrollRate = {shaft.mPictures[0].mScrollRate, shaft.mPictures[1].mScrollRate};
    record.mFarFadeStart = shaft.mFarFadeStart;
    record.mFarFadeLength = shaft.mFarFadeLength;
    record.mNearFadeStart = shaft.mNearFadeStart;
    record.mNearFadeLength = shaft.mNearFadeLength;
    record.mGlowTexture = GetTextureIndex(shaft.mGlow);
    record.mGlowSize = shaft.mGlowSize;
    record.mGlowFacing = shaft.mGlowFacing;
    record.mGlowScale = shaft.mGlowScale;
    record.mGlowColour = shaft.mGlowColour;
}

void LightShaftClient::SyncObjectLight()
{
    mRecord = mRecord ? mRecord : AllocLightShaft();
    if (!mRecord)
    {
        return;
    }
    FillRecord(*mRecord, mSettings);
    if (!mIsDriven)
    {
        mRecord->mPosition = mSettings.mPosition;
        mRecord->mOrientation = mSettings.mOrientation;
        mRecord->mIsEnabled = IsEntityLive(*this);
    }
    UpdateLightShaftBounds(*mRecord);
}

void LightShaftClient::MarkForDestroy()
{
    ClientObject::MarkForDestroy();
    FreeLightShaft(std::exchange(mRecord, nullptr)); // it may have a successor before it is deleted
}

void LightShaftClient::SetDriven(bool isDriven)
{
    mIsDriven = isDriven;
    if (!isDriven && mRecord)
    {
        mRecord->mColourMultiplier = {1, 1, 1, 1};
        SyncObjectLight();
    }
}

void LightShaftClient::FollowLight(const Vector3 &position, const Matrix3 &orientation, const Vector3 &colour,
                                   bool isLit)
{
    if (mRecord)
    {
        mRecord->mPosition = position;
        mRecord->mOrientation = orientation;
        mRecord->mColourMultiplier = {colour.x, colour.y, colour.z, 1};
        mRecord->mIsEnabled = isLit && IsEntityLive(*this);
        UpdateLightShaftBounds(*mRecord);
    }
}

bool LightShaftClient::GetPosition(Vector3 &outPosition) const
{
    outPosition = mRecord ? mRecord->mPosition : mSettings.mPosition;
    return true;
}

extern const EntityClass KovraEntityClass_LightShaft = {
    .mId = LightShaft::kClass,
    .mName = "KovraEntityClass_LightShaft",
    .mCreate = CreateEntity<LightShaft>,
    .mOnCreate = CreateClientFromMessage<LightShaftClient, EntityMessage>,
};
}
