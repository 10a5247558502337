#include "entity/classes/effects/light_shaft.h"

#include "core/streams/bit_fields.h"
#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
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

static Vector4 ReadFiniteVector4(Stream &stream)
{
    const f32 x = ReadStreamFiniteF32(stream), y = ReadStreamFiniteF32(stream);
    const f32 z = ReadStreamFiniteF32(stream), w = ReadStreamFiniteF32(stream);
    return {x, y, z, w};
}

/// A name for people, which the hash stands for.
static void SkipName(Stream &stream)
{
    char name[256];
    (void)ReadStreamString(stream, name, sizeof(name));
}

static void ReadSettings(LightShaftSettings &shaft, Stream &stream, u32 version)
{
    shaft.mPosition = ReadVector3(stream);
    shaft.mOrientation = ReadMatrix3x3(stream);
    shaft.mUnused = ReadStreamU32(stream);
    for (LightShaftSettings::End &end : shaft.mEnds)
    {
        end.mRadius = ReadStreamFiniteF32(stream);
        end.mDistance = ReadStreamFiniteF32(stream);
        end.mColour = ReadFiniteVector4(stream);
    }
    for (LightShaftSettings::Picture &picture : shaft.mPictures)
    {
        picture.mName = ReadStreamU32(stream);
        SkipName(stream);
        picture.mScale = ReadStreamFiniteF32(stream);
        picture.mScrollRate = ReadStreamFiniteF32(stream);
    }
    if (version >= 1)
    {
        shaft.mFarFadeStart = ReadStreamFiniteF32(stream);
        shaft.mFarFadeLength = ReadStreamFiniteF32(stream);
    }
    if (version >= 4)
    {
        shaft.mNearFadeStart = ReadStreamFiniteF32(stream);
        shaft.mNearFadeLength = ReadStreamFiniteF32(stream);
    }
    if (version >= 2)
    {
        shaft.mGlow = ReadStreamU32(stream);
        SkipName(stream);
        shaft.mGlowSize = ReadStreamFiniteF32(stream);
        shaft.mGlowFacing = ReadStreamFiniteF32(stream);
        shaft.mGlowScale = ReadStreamFiniteF32(stream);
        shaft.mGlowColour = ReadFiniteVector4(stream);
    }
}

static void WriteSettings(const LightShaftSettings &shaft, Stream &stream)
{
    WriteStreamVector3(stream, shaft.mPosition);
    WriteMatrix3x3(stream, shaft.mOrientation);
    WriteStreamU32(stream, shaft.mUnused);
    for (const LightShaftSettings::End &end : shaft.mEnds)
    {
        WriteStreamF32(stream, end.mRadius);
        WriteStreamF32(stream, end.mDistance);
        WriteVector4(stream, end.mColour);
    }
    for (const LightShaftSettings::Picture &picture : shaft.mPictures)
    {
        WriteStreamU32(stream, picture.mName);
        WriteStreamString(stream, nullptr);
        WriteStreamF32(stream, picture.mScale);
        WriteStreamF32(stream, picture.mScrollRate);
    }
    for (const f32 value : {shaft.mFarFadeStart, shaft.mFarFadeLength, shaft.mNearFadeStart, shaft.mNearFadeLength})
    {
        WriteStreamF32(stream, value);
    }
    WriteStreamU32(stream, shaft.mGlow);
    WriteStreamString(stream, nullptr);
    WriteStreamF32(stream, shaft.mGlowSize);
    WriteStreamF32(stream, shaft.mGlowFacing);
    WriteStreamF32(stream, shaft.mGlowScale);
    WriteVector4(stream, shaft.mGlowColour);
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

static void WriteLightShaftRecord(const LightShaftSettings &shaft, Stream &stream)
{
    WriteStreamU32(stream, shaft.mUnused);
    for (const LightShaftSettings::End &end : shaft.mEnds)
    {
        WriteVector4(stream, end.mColour);
    }
    for (const LightShaftSettings::Picture &picture : shaft.mPictures)
    {
        WriteStreamU32(stream, picture.mName);
    }
    WriteStreamU32(stream, shaft.mGlow);
    WriteVector4(stream, shaft.mGlowColour);
    WriteBitBlock<kLargestShaftRecord>(stream,
                                       [&](auto &fields)
                                       {
                                           PassShaft(fields, shaft);
                                           fields.Id(kNoEntity); // its light says by itself that it drives it
                                       });
}

static void ReadLightShaftRecord(LightShaftSettings &shaft, Stream &stream)
{
    shaft.mUnused = ReadStreamU32(stream);
    for (LightShaftSettings::End &end : shaft.mEnds)
    {
        end.mColour = ReadFiniteVector4(stream);
    }
    for (LightShaftSettings::Picture &picture : shaft.mPictures)
    {
        picture.mName = ReadStreamU32(stream);
    }
    shaft.mGlow = ReadStreamU32(stream);
    shaft.mGlowColour = ReadFiniteVector4(stream);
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

void LightShaft::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kNewestVersion)
    {
        return;
    }
    if (version >= 3)
    {
        BaseEntity::Read(stream);
    }
    ReadSettings(mShaft, stream, version);
    SetUpdateListExcluded(true);
    mFreezable = false;
}

void LightShaft::Write(Stream &stream) const
{
    WriteStreamU32(stream, kNewestVersion);
    BaseEntity::Write(stream);
    WriteSettings(mShaft, stream);
}

void LightShaft::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &data = GetScratchStream();
    IsNetworkGame() ? WriteLightShaftRecord(mShaft, data) : WriteSettings(mShaft, data);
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
    IsNetworkGame() ? ReadLightShaftRecord(mSettings, stream) : ReadSettings(mSettings, stream, kNewestVersion);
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
