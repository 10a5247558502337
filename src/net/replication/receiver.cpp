#include "core/streams/packed_values.h"
#include "entity/messages/entity_message.h"
#include "net/replication/batch_format.h"
#include "net/replication/descriptor.h"
#include "net/replication/replication.h"

#include <cmath>
#include <cstring>
#include <new>

namespace Kovra
{
/// After a pause in its changes, an entity's old state is repeated with a time this many seconds before the new one.
/// Else the change would seem to have taken the whole pause.
static constexpr f32 kPauseEnd = 0.1f;

struct ReplicationReceiver::ReplicatedStateRecord
{
    ReplicatedStateRecord(const ReplicationDescriptor &descriptor, EntityId entity)
        : mDescriptor(descriptor), mEntity(entity), mState(new (std::nothrow) u8[descriptor.mStateSize]())
    {
    }
    ~ReplicatedStateRecord() { delete[] mState; }
    ReplicatedStateRecord(const ReplicatedStateRecord &) = delete;
    ReplicatedStateRecord &operator=(const ReplicatedStateRecord &) = delete;

    const ReplicationDescriptor &mDescriptor;
    const EntityId mEntity;
    ReplicatedStateRecord *mNext = nullptr; // of the same entity
    u8 *const mState;
};

ReplicationReceiver::ReplicatedStateRecord *ReplicationReceiver::Find(const ReplicationDescriptor &descriptor,
                                                                      EntityId entity) const
{
    ReplicatedStateRecord **first = mRecords.FindHashEntry(entity);
    ReplicatedStateRecord *record = first ? *first : nullptr;
    while (record && &record->mDescriptor != &descriptor)
    {
        record = record->mNext;
    }
    return record;
}

ReplicationReceiver::ReplicatedStateRecord *
ReplicationReceiver::CreateReplicatedStateRecord(const ReplicationDescriptor &descriptor, EntityId entity)
{
    auto *record = new (std::nothrow) ReplicatedStateRecord(descriptor, entity);
    ReplicatedStateRecord **first = mRecords.FindHashEntry(entity);
    if (!record || !record->mState || (!first && !mRecords.InsertHashEntry(entity, record)))
    {
        delete record;
        return nullptr;
    }
    if (first)
    {
        record->mNext = *first;
        *first = record;
    }
    return record;
}

/// Returns false if a field doesn't exist, as nothing behind it can be read.
static bool ReadUpdate(BitReader &reader, const ReplicationDescriptor &descriptor, u8 *state, bool &outHadPause)
{
    const Span<const ReplicationField> fields = descriptor.GetFields();
    for (;;)
    {
        const u32 code = reader.ReadBits(kFieldCodeBits);
        if (reader.HasFailed() || (code >= fields.mCount && code < kEndOfChanges))
        {
            return false;
        }
        if (code == kAllFields)
        {
            for (const ReplicationField &field : fields)
            {
                if (field.mMode != SendMode::Never)
                {
                    ReadReplicatedField(reader, field, state);
                }
            }
        }
        if (code >= kEndOfChanges)
        {
            break;
        }
        ReadReplicatedField(reader, fields[code], state);
    }
    outHadPause = reader.ReadBool();
    return !reader.HasFailed();
}

static EntityMessage *MakeStateMessage(const ReplicationDescriptor &descriptor, u16 classId, EntityId entity,
                                       const u8 *state, f32 time)
{
    EntityMessage *message = CreateEntityMessage(descriptor.mMessage, descriptor.mStateSize, classId);
    if (message)
    {
        memcpy(message->mPayload, state, descriptor.mStateSize);
        message->mAddress = ToClientObjects;
        message->mSecondId = entity;
        message->mTimeStamp = time;
    }
    return message;
}

bool ReplicationReceiver::ReadReplicatedUpdate(BitReader &reader, f32 batchTime, f32 &time,
                                               void (*deliver)(EntityMessage &message))
{
    auto id = MessageId::ClassState;
    if (reader.ReadBool())
    {
        id = MessageId(ReadMessageIdCode(reader));
        if (id == MessageId::None)
        {
            time = batchTime + f32(reader.ReadBits(kTimeBits)) * 0.001f;
            return !reader.HasFailed();
        }
    }
    const u16 classId = reader.ReadBool() ? ReadClassIdCode(reader) : kDefaultClass;
    const EntityId entity = reader.ReadBool() ? ReadVarUInt(reader) : kFirstShortId + reader.ReadBits(kShortIdBits);
    const ReplicationDescriptor *descriptor = FindReplicationDescriptor(id, classId);
    if (reader.HasFailed() || !descriptor)
    {
        return false;
    }
    ReplicatedStateRecord *record = Find(*descriptor, entity);
    const bool isNew = !record && reader.PeekBits(kFieldCodeBits) == kAllFields;
    if (isNew)
    {
        record = CreateReplicatedStateRecord(*descriptor, entity);
    }
    u8 state[512];
    static_assert(sizeof state >= 196);
    memset(state, 0, sizeof state);
    if (record)
    {
        memcpy(state, record->mState, descriptor->mStateSize);
    }
    bool hadPause;
    if (!ReadUpdate(reader, *descriptor, state, hadPause))
    {
        return false;
    }
    // Changes are useless without a record, so wait for the next full update.
    if (!record)
    {
        return true;
    }
    EntityMessage *before =
        hadPause && !isNew ? MakeStateMessage(*descriptor, classId, entity, record->mState, time - kPauseEnd) : nullptr;
    memcpy(record->mState, state, descriptor->mStateSize);
    EntityMessage *now = MakeStateMessage(*descriptor, classId, entity, state, time);
    // Handlers may end the entity, and with it the record.
    for (EntityMessage *message : {before, now})
    {
        if (message)
        {
            deliver(*message);
            ReleaseEntityMessage(message);
        }
    }
    return true;
}

void ReplicationReceiver::DecodeReplicationBatch(const EntityMessage &batch, void (*deliver)(EntityMessage &message))
{
    BitReader reader(batch.mPayload, batch.mPayloadSize);
    const u32 entries = reader.ReadBits(8);
    const f32 batchTime = std::isfinite(batch.mTimeStamp) ? batch.mTimeStamp : 0;
    f32 time = batchTime;
    for (u32 i = 0; i < entries && ReadReplicatedUpdate(reader, batchTime, time, deliver); ++i)
    {
    }
}

void ReplicationReceiver::ForgetEntityReplicationState(EntityId entity)
{
    ReplicatedStateRecord **first = mRecords.FindHashEntry(entity);
    ReplicatedStateRecord *record = first ? *first : nullptr;
    mRecords.RemoveHashEntry(entity);
    while (record)
    {
        ReplicatedStateRecord *next = record->mNext;
        delete record;
        record = next;
    }
}

void ReplicationReceiver::Clear()
{
    for (auto &entry : mRecords)
    {
        for (ReplicatedStateRecord *record = entry.mValue; record;)
        {
            ReplicatedStateRecord *next = record->mNext;
            delete record;
            record = next;
        }
    }
    mRecords.DestroyHashTable();
}
}
