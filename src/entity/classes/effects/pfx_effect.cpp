#include "entity/classes/effects/pfx_effect.h"

#include "core/streams/bit_fields.h"
#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_record.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kNewestVersion = 11;
static constexpr u32 kSettingsVersion = 1;

static constinit ClassInstanceTable<PfxEffectClient> sClients{256};

void TransferFields(RecordFields &fields, const PfxEffectSettings &settings)
{
    if (fields.Value(kSettingsVersion) > kSettingsVersion)
    {
        return;
    }
    fields(settings.mEffect, settings.mPosition, settings.mPackedRotation, settings.mPlanePoint, settings.mPlaneNormal);
    fields(settings.mShape);
    fields(settings.mLeastDelay, settings.mMostDelay, settings.mFlags);
    if (settings.mFlags & PfxEffectSettings::HasPath)
    {
        fields.With(ReadSpline, WriteSpline, settings.mPath);
    }
}

// On the way to other machines

template <class Fields, class Shape>
static void PassShape(Fields &fields, Shape &shape)
{
    constexpr u32 kSizes[] = {0, 6, 1, 3, 2, 3}; // by SpawnShape::Kind
    fields.Bits(shape.mFlags, 2);
    for (u32 i = 0; u32(shape.mKind) < 6 && i < kSizes[u32(shape.mKind)]; ++i)
    {
        fields.Floats(shape.mSize[i]);
    }
}

template <class Fields, class Place>
static void PassPlace(Fields &fields, Place &place)
{
    fields.Position(place.mPosition);
    fields.Bits(place.mPackedRotation, 32);
    fields.Position(place.mPlanePoint);
    fields.Position(place.mPlaneNormal);
    fields.Floats(place.mLeastDelay, place.mMostDelay);
}

static constexpr u32 kLargestShape = 32, kLargestPlace = 80; // bytes

static void WriteEffectPlacement(const PfxEffectSettings &place, Stream &stream)
{
    WriteStreamU32(stream, place.mEffect);
    WriteStreamU32(stream, u32(place.mShape.mKind));
    WriteBitBlock<kLargestShape>(stream, [&](auto &fields) { PassShape(fields, place.mShape); });
    WriteStreamU32(stream, place.mFlags);
    if (place.mFlags & PfxEffectSettings::HasPath)
    {
        WriteSpline(place.mPath, stream);
    }
    WriteBitBlock<kLargestPlace>(stream, [&](auto &fields) { PassPlace(fields, place); });
}

static void ReadEffectPlacement(PfxEffectSettings &place, Stream &stream)
{
    place.mEffect = ReadStreamU32(stream);
    place.mShape.mKind = SpawnShape::Kind(ReadStreamU32(stream));
    ReadBitBlock<kLargestShape>(stream, [&](auto &fields) { PassShape(fields, place.mShape); });
    place.mFlags = ReadStreamU32(stream);
    if (place.mFlags & PfxEffectSettings::HasPath)
    {
        ReadSpline(place.mPath, stream);
    }
    ReadBitBlock<kLargestPlace>(stream, [&](auto &fields) { PassPlace(fields, place); });
}

/// The settings of versions 8 and 9.
static void TransferOldSettings(RecordFields &fields, const PfxEffectSettings &settings)
{
    fields(settings.mPosition, settings.mPackedRotation, settings.mEffect, settings.mPlanePoint, settings.mPlaneNormal);
    fields.Unused(4);
    fields(settings.mLeastDelay, settings.mMostDelay, settings.mFlags);
    fields.Set(settings.mFlags, settings.mFlags & ~PfxEffectSettings::HasPath);
    fields(settings.mShape);
}

PfxEffect::PfxEffect(EntityId id) : BaseEntity(kClass, id)
{
    SetUpdateListExcluded(true);
    RemoveFromSyncTable(*this);
}

bool PfxEffect::GetPosition(Vector3 &outPosition) const
{
    outPosition = mPlace.mPosition;
    return true;
}

/// Asks the client half, if this machine shows the effect.
f32 PfxEffect::GetPartBehind() const
{
    const PfxEffectClient *client = IsEntityLive(*this) ? sClients.FindClassInstance(GetId()) : nullptr;
    return client && client->IsActive() ? client->GetProgress() : mPartBehind;
}

void PfxEffect::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kNewestVersion);
    if (version >= 9)
    {
        BaseEntity::TransferFields(fields);
    }
    if (version >= 10)
    {
        fields(mPlace);
        const f32 part = fields.Value(GetPartBehind());
        fields.Set(mPartBehind, IsReadingSavedState() ? part : 0); // effects restart with the level
    }
    else
    {
        TransferOldSettings(fields, mPlace);
    }
    if (version < kNewestVersion)
    {
        fields.Edit(*this).SetEntityEnabled(mPlace.mFlags & PfxEffectSettings::Enabled);
    }
}

void PfxEffect::ReplicateState(EntityId player, bool reliable)
{
    MemoryStream &data = GetScratchStream();
    IsNetworkGame() ? WriteEffectPlacement(mPlace, data) : WriteRecord(data, mPlace);
    WriteStreamF32(data, GetPartBehind());
    WriteStreamBool(data, IsActive());
    mPartBehind = 0; // switched off and on again it plays from its beginning
    SendCreationData(*this, data, player, reliable);
}

PfxEffectClient::PfxEffectClient(EntityId id) : ClientObject(PfxEffect::kClass, id)
{
    sClients.AddClassInstance(*this);
}

PfxEffectClient::~PfxEffectClient()
{
    ReleaseEffect(mHandle);
    sClients.RemoveClassInstance(*this);
}

f32 PfxEffectClient::GetProgress() const
{
    constexpr f32 kAlmostAll = 0.999f; // of a pass that begins again, or whose last particles still fly
    if (!IsEntityLive(*this) || mWasOver)
    {
        return 1;
    }
    const bool isOver = mHandle != kNoEffect && GetEffectState(mHandle) == EffectState::Finished;
    return isOver ? 1 : std::min(GetEffectElapsed(mHandle), kAlmostAll);
}

void PfxEffectClient::Play()
{
    const SpawnShape *shape = mPlace.mShape.mKind == SpawnShape::Kind::Point ? nullptr : &mPlace.mShape;
    mHandle = SpawnEffect(mPlace.mPosition, mPlace.GetOrientation(), mPlace.mEffect, kEffectInAllViews, GetId(), shape);
    if (mPlace.mFlags & (PfxEffectSettings::IsFar | PfxEffectSettings::IsBelowWater))
    {
        SetEffectBucket(mHandle,
                        mPlace.mFlags & PfxEffectSettings::IsFar ? EffectBucket::Far : EffectBucket::BelowWater);
    }
    if (!(mPlace.mPlaneNormal == Vector3{}))
    {
        SetEffectPlane(mHandle, mPlace.mPlanePoint, mPlace.mPlaneNormal);
    }
    if (mPlace.mFlags & PfxEffectSettings::HasPath)
    {
        SetEffectPath(mHandle, &mPlace.mPath);
    }
    if (mStart > 0)
    {
        SetEffectElapsed(mHandle, mPlace.mFlags & PfxEffectSettings::BeginsAnywhere ? RandomUnitFloat() : mStart);
    }
    mStart = 0;
    mWasOver = false;
    mNextTime = 0;
}

/// Existing particles live on, unless they follow a path that may disappear.
void PfxEffectClient::Stop()
{
    if (mPlace.mFlags & PfxEffectSettings::HasPath)
    {
        return ReleaseEffect(mHandle);
    }
    StopEffect(mHandle, false);
    mHandle = kNoEffect;
}

bool PfxEffectClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::Destroy)
    {
        ReleaseEffect(mHandle); // with all that still flies
    }
    if (message.mId != MessageId::CreateClient)
    {
        return ClientObject::HandleMessage(message);
    }
    ReleaseEffect(mHandle);
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    IsNetworkGame() ? ReadEffectPlacement(mPlace, stream) : ReadRecord(stream, mPlace);
    mStart = ReadStreamFiniteF32(stream);
    mWasOver = mStart >= 1;
    mOwnState = ReadStreamBool(stream) && !stream.HasFailed() ? Enabled : 0;
    IsActive() ? Activate() : Deactivate();
    return true;
}

void PfxEffectClient::Update()
{
    if (GetEffectState(mHandle) != EffectState::Finished)
    {
        return;
    }
    const f32 now = gFrameTimer.mScaledTime;
    const bool isMissing = IsLastingEffectMissing(mHandle, mPlace.mEffect);
    if (mNextTime == 0)
    {
        mNextTime = now + (isMissing ? kEffectRetryTime : RandomFloatInRange(mPlace.mLeastDelay, mPlace.mMostDelay));
    }
    else if (now >= mNextTime)
    {
        Play();
        if (mPlace.mMostDelay <= 0 && mHandle != kNoEffect)
        {
            LeaveClientUpdateList();
        }
    }
}

void PfxEffectClient::Activate()
{
    if (IsEntityLive(*this) && mPlace.mEffect && mHandle == kNoEffect)
    {
        if (!mWasOver)
        {
            Play();
        }
        if (mPlace.mMostDelay > 0 || (!mWasOver && IsLastingEffectMissing(mHandle, mPlace.mEffect)))
        {
            JoinClientUpdateList();
        }
    }
}

void PfxEffectClient::Deactivate()
{
    LeaveClientUpdateList();
    Stop();
    mWasOver = false;
}

void PfxEffectClient::MarkForDestroy()
{
    ClientObject::MarkForDestroy();
    Stop(); // it may have a successor before it is deleted
}

bool PfxEffectClient::GetPosition(Vector3 &outPosition) const
{
    outPosition = mPlace.mPosition;
    return true;
}

void SwitchPfxEffect(EntityId id, bool isOn)
{
    PfxEffectClient *client = sClients.FindClassInstance(id);
    if (client && client->IsActive() != isOn)
    {
        client->SetEntityEnabled(isOn);
    }
}

void MovePfxEffect(EntityId id, const Vector3 &position, const Matrix3 &orientation, bool carry)
{
    if (PfxEffectClient *client = sClients.FindClassInstance(id))
    {
        client->mPlace.mPosition = position;
        client->mPlace.SetOrientation(orientation);
        SetEffectTransform(client->mHandle, position, orientation, carry);
    }
}

extern const EntityClass KovraEntityClass_PFX_Effect = {
    .mId = PfxEffect::kClass,
    .mName = "KovraEntityClass_PFX_Effect",
    .mCreate = CreateEntity<PfxEffect>,
    .mOnCreate = CreateClientFromMessage<PfxEffectClient, EntityMessage>,
};
}
